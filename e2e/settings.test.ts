import sharp from "sharp";
import { expect, test } from "vitest";
import { withApp } from "./app";
import { enterServer, registerAccount, signIn, signOut, untilSignedIn } from "./steps";

const app = withApp();

test("the look that a person has chosen stays, also for who signs in next", async () => {
  const phone = await app.openPhone();
  const { page } = phone;
  const button = (name: string | RegExp) =>
    page.getByRole("button", typeof name === "string" ? { name, exact: true } : { name });
  const isFocused = (name: string | RegExp) =>
    button(name).evaluate((node) => node === document.activeElement);
  await registerAccount(phone, "Ann");
  await page.getByRole("tab", { name: /^Settings/ }).click();
  await button(/^Appearance/).click();
  for (const choice of ["Ocean Blue", "Dark", "19 pt"]) {
    await button(choice).press("Enter");
    await expect.poll(() => button(choice).getAttribute("aria-pressed")).toBe("true");
    // By keyboard one goes on from there.
    expect(await isFocused(choice)).toBe(true);
  }
  await button("Back").click();
  // A page asks nothing until it rests. Then the focus is back on the row that led away.
  await expect.poll(() => isFocused(/^Appearance/)).toBe(true);

  // Logging out asks twice, and either question can be turned down.
  await button("Log Out").click();
  await page.getByRole("dialog").getByRole("button", { name: "Continue" }).click();
  // A key that is still held must not confirm the second one too.
  await expect.poll(() => page.evaluate("document.activeElement.textContent")).toBe("Cancel");
  await page.getByRole("dialog").getByRole("button", { name: "Cancel" }).click();
  await button(/^Appearance/).waitFor();
  await signOut(phone);

  await page.reload();
  await enterServer(phone);
  await signIn(phone, "Ann");
  await untilSignedIn(phone);
  await page.getByRole("tab", { name: /^Settings/ }).click();
  await page.getByText("Dark · Ocean Blue · 19 pt").waitFor();
});

test("where the system chooses the colours, a switch still shows what it says", async () => {
  const phone = await app.openPhone({ forcedColors: "active", colorScheme: "dark" });
  const { page } = phone;
  await registerAccount(phone, "Ben");
  await page.getByRole("tab", { name: /^Settings/ }).click();
  await page.getByRole("button", { name: /^Notifications/ }).click();
  const contrast = async () => {
    const { channels } = await sharp(await page.getByRole("switch").first().screenshot()).stats();
    return Math.max(...channels.map(({ stdev }) => stdev));
  };
  await expect.poll(contrast).toBeGreaterThan(20);
});
