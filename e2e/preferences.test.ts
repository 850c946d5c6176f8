import { expect, test } from "vitest";
import { withApp } from "./app";
import { registerAccount } from "./steps";

const app = withApp();

test("what an account prefers holds at once, and after a change without an answer it is read again", async () => {
  const phone = await app.openPhone();
  const { page } = phone;
  const button = (name: string | RegExp) => page.getByRole("button", { name });
  await registerAccount(phone, "Ann Lee");
  await page.getByRole("tab", { name: /^Settings/ }).click();

  await button(/^Privacy & Security/).click();
  const search = page.getByRole("switch", { name: "Allow Username Search" });
  await expect.poll(() => search.getAttribute("aria-checked")).toBe("true");
  await search.click();
  await page.getByText("Saved.").waitFor();
  expect(await search.getAttribute("aria-checked")).toBe("false");

  // The server makes the change, and its answer is lost.
  await page.route("**/v1/account/preferences/change", async (route) => {
    await route.fetch();
    await route.abort();
  });
  await search.click();
  await button("Reload account settings").waitFor();
  expect(await search.getAttribute("aria-disabled")).toBe("true");
  await page.unroute("**/v1/account/preferences/change");
  await button("Reload account settings").click();
  await expect.poll(() => search.getAttribute("aria-checked")).toBe("true");
  await page.getByRole("button", { name: "Back", exact: true }).click();

  await button(/^Language/).click();
  await button("العربية").click();
  await page.getByRole("heading", { name: "اللغة" }).waitFor();
  await button("Deutsch").click();
  await page.getByRole("heading", { name: "Sprache" }).waitFor();
});
