import type { Page } from "playwright-core";

/** From the app as it opens to the profile of a group. */
export async function openGroupProfile(page: Page, group: string): Promise<void> {
  await page.getByRole("tab", { name: /^Contacts/ }).click();
  await page.getByRole("button", { name: "Groups", exact: true }).click();
  await page.getByRole("button", { name: new RegExp(`^.?${group}`) }).click();
  await page.getByRole("button", { name: /^Copy group ID/ }).waitFor();
}
