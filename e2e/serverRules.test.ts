import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { seriousFaults } from "./accessibility";
import { screenshot, withApp } from "./app";
import { enterServer, fillRegistration, registerAccount, untilSignedIn } from "./steps";

const app = withApp();

/** Android's three keys lie over the foot of every window. */
const KEYS = 48;

test("who registers agrees to the server's rules first", async () => {
  const window = { width: 390, height: 500 };
  const phone = await app.openPhone({ viewport: window });
  const { page } = phone;
  const tools = await page.context().newCDPSession(page);
  await tools.send("Emulation.setSafeAreaInsetsOverride", { insets: { bottom: KEYS } });
  await publishRules(page);
  await enterServer(phone);
  await page.getByRole("button", { name: "Create an account on this server" }).click();
  await fillRegistration(phone, "Gil");
  await page.keyboard.press("Enter");
  await page.getByRole("heading", { name: "Terms of use" }).waitFor();
  expect(await seriousFaults(page)).toEqual([]);
  const agree = page.getByRole("button", { name: "I agree, continue registration" });
  await page.mouse.move(window.width / 2, window.height / 2);
  await page.mouse.wheel(0, 10_000);
  const foot = async () => {
    const { y = 0, height = 0 } = (await agree.boundingBox()) ?? {};
    return window.height - y - height;
  };
  await expect.poll(foot).toBeGreaterThan(KEYS);
  const registration = page.waitForRequest("**/v1/auth/register");
  await agree.click();
  expect((await registration).postDataJSON()).toMatchObject({ policyRevision: 1 });
  await untilSignedIn(phone);
});

test("new rules cover the app until the person agrees; a lost answer is looked up", async () => {
  const phone = await app.openPhone();
  const { page } = phone;
  await registerAccount(phone, "Hal");
  const rules = await publishRules(page);
  rules.accepted = 0;
  rules.losesAnswer = true;
  await page.getByRole("tab", { name: /^Contacts/ }).click();
  const agree = page.getByRole("button", { name: "I have read and agree to the terms" });
  await agree.waitFor();
  await page.waitForTimeout(400);
  await screenshot(page, "rules required");
  expect(await seriousFaults(page)).toEqual([]);
  await page.keyboard.press("Escape");
  await agree.click();
  await page.getByText("Your agreement could not be confirmed.").waitFor();
  expect(await agree.isDisabled()).toBe(true);
  await page.getByRole("button", { name: "Reload server rules" }).click();
  await agree.waitFor({ state: "detached" });
});

/** Rules of revision 1, which the account has accepted or not. */
async function publishRules(page: Page) {
  const rules = { accepted: 1, losesAnswer: false };
  const policy = {
    operator: "The house of Ann",
    contactEmail: "ann@example.org",
    privacyUrl: "https://example.org/privacy",
    deletionUrl: "https://example.org/deletion",
    terms: "Be kind to each other.",
    privacy: "Nobody but the operator can read what is stored.",
    retention: "Messages stay until they are deleted.",
    deletionInstructions: "Ask the operator.",
    dataDisclosure: "No other service takes part.",
  };
  const { instanceId } = await (await page.request.get(`${app.server.origin}/v1/instance`)).json();
  const headers = { "x-velmar-instance-id": instanceId };
  await page.route("**/v1/safety/policy", (route) =>
    route.fulfill({ headers, json: { revision: 1, publishedAt: 1, policy } }),
  );
  await page.route("**/v1/safety/consent", async (route) => {
    if (route.request().method() === "POST") {
      rules.accepted = 1;
      if (rules.losesAnswer) return route.abort();
    }
    const json = { requiredRevision: 1, acceptedRevision: rules.accepted };
    return route.fulfill({ headers, json });
  });
  return rules;
}
