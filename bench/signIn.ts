import type { Page } from "playwright-core";
import { PASSWORD } from "./crowdedServer";

export const PHONE = { width: 390, height: 844 };

/** Opens the app and signs in as the person whose chats `fillServer` has made. */
export async function signIn(page: Page, origin: string): Promise<void> {
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  await page.goto(origin);
  await button("Continue").click();
  await page.getByLabel("Display name or username").fill("owner");
  await page.getByLabel("Password", { exact: true }).fill(PASSWORD);
  await button("Sign in").click();
  await page
    .getByRole("button", { name: /unread/ })
    .first()
    .waitFor({ timeout: 120_000 });
}
