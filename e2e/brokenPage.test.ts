import { expect, test } from "vitest";
import { withApp } from "./app";
import { registerAccount } from "./steps";

const app = withApp();

test("an error while drawing takes away one page, and neither the tabs nor what lies under it", async () => {
  const phone = await app.openPhone();
  await registerAccount(phone, "Ann Lee");
  const { page } = phone;
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  const failure = page.getByRole("alert").filter({ hasText: "Unable to load. Tap to retry" });

  // Lists of contacts are sorted while they are drawn.
  await page.evaluate(() => {
    const { Collator } = Intl;
    const broken = () => {
      throw new Error("No order today");
    };
    Object.assign(Intl, { Collator: broken, mend: () => Object.assign(Intl, { Collator }) });
  });
  await button("New").click();
  await failure.waitFor();
  await button("Back").click();
  await failure.waitFor({ state: "hidden" });

  await page.getByRole("tab", { name: "Contacts" }).click();
  await failure.waitFor();
  expect(await button("Back").count()).toBe(0);
  await page.getByRole("tab", { name: "Settings" }).click();
  await button("Log Out").waitFor();

  await page.getByRole("tab", { name: "Contacts" }).click();
  await page.evaluate(() => (Intl as unknown as { mend(): void }).mend());
  await button("Reload").click();
  await page.getByRole("button", { name: /Friend Requests/ }).waitFor();
  expect(await failure.count()).toBe(0);
});

test("a notice shows although its badge can't be fetched, and gets it once it can", async () => {
  const phone = await app.openPhone();
  const { page } = phone;
  await page.route("**/SuccessBadge-*.js", (route) => route.abort());
  await registerAccount(phone, "Amy Lane");
  await page.getByRole("tab", { name: "Settings" }).click();
  await page.getByRole("button", { name: /^Edit Profile/ }).click();
  const notice = page.getByText("Saved.", { exact: true });
  const checkMark = notice.locator("..").locator("img");
  const save = async (name: string) => {
    await page.getByLabel("Display name", { exact: true }).fill(name);
    await page.getByRole("button", { name: "Save" }).click();
    await notice.waitFor();
  };
  await save("Amy Lake");
  expect(await checkMark.count()).toBe(0);
  await notice.waitFor({ state: "detached" });
  await page.unroute("**/SuccessBadge-*.js");
  await save("Amy Land");
  await checkMark.waitFor();
});
