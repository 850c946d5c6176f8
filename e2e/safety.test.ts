import { expect, test } from "vitest";
import { type Phone, withApp } from "./app";
import { Correspondent } from "./Correspondent";
import { enterServer, PASSWORD, registerAccount, signIn, untilSignedIn } from "./steps";

const app = withApp();

const button = ({ page }: Phone, name: string | RegExp) =>
  page.getByRole("button", typeof name === "string" ? { name, exact: true } : { name });

test("a request to delete the account is followed by its receipt, also when the answer was lost", async () => {
  const phone = await app.openPhone();
  const { page } = phone;
  await registerAccount(phone, "Ann Lee");
  await page.getByRole("tab", { name: /^Settings/ }).click();
  await button(phone, /^Privacy & Security/).click();
  await button(phone, "Delete account").click();

  const submit = button(phone, "Request account deletion");
  const confirmation = page.getByLabel("Type DELETE to confirm");
  await page.getByLabel("Current password").fill(PASSWORD);
  await confirmation.fill("DELETE ");
  expect(await submit.isDisabled()).toBe(true);
  await confirmation.fill("DELETE");
  // Nothing waits for the line here.
  await page.context().setOffline(true);
  await page.getByRole("heading", { name: "Waiting for network…" }).waitFor();
  expect(await submit.isDisabled()).toBe(true);
  await page.context().setOffline(false);
  await page.route("**/v1/safety/deletion", async (route) => {
    await route.fetch();
    await route.abort();
  });
  await submit.click();
  await page.getByText(/^The receipt has not arrived/).waitFor();
  expect(await submit.isDisabled()).toBe(true);

  await button(phone, "Check progress").click();
  await page.getByRole("heading", { name: "Deletion request received" }).waitFor();
  await button(phone, "Show private receipt").click();
  const receipt = JSON.parse(await page.getByText(/^\{"server"/).innerText());
  expect(Object.keys(receipt)).toEqual(["server", "id", "secret"]);
  await button(phone, "Back").click();
  await button(phone, "Delete account").click();
  expect(await page.getByText(/^\{"server"/).count()).toBe(0);

  // Asked once more, it is the same request.
  await page.unroute("**/v1/safety/deletion");
  await page.getByLabel("Current password").fill(PASSWORD);
  await confirmation.fill("DELETE");
  await submit.click();
  await button(phone, "Show private receipt").click();
  expect(JSON.parse(await page.getByText(/^\{"server"/).innerText())).toEqual(receipt);
});

test("a report is sent once, however often it is tried, and its answer can be found", async () => {
  const ann = await Correspondent.register(app.server.origin, "Ann Moor");
  const ben = await Correspondent.register(app.server.origin, "Ben Moor");
  await ben.befriend(ann);
  const phone = await app.openPhone();
  const { page } = phone;
  await enterServer(phone);
  await signIn(phone, "Ann Moor");
  await untilSignedIn(phone);
  await page.getByRole("tab", { name: /^Contacts/ }).click();
  await button(phone, "Ben Moor").click();
  await button(phone, "More").click();
  await page
    .getByRole("dialog", { name: "More" })
    .getByRole("button", { name: /^Report/ })
    .click();

  await button(phone, "Spam").click();
  await page.getByLabel("Additional details (optional)").fill("Sells boats.");
  let losesAnswer = true;
  await page.route("**/v1/safety/reports", async (route) => {
    const response = await route.fetch();
    if (losesAnswer) await route.abort();
    else await route.fulfill({ response });
  });
  await button(phone, "Submit report").click();
  const again = button(phone, "Retry this report");
  // It is there while the first try runs, and can be pressed after it.
  await expect.poll(() => again.isEnabled()).toBe(true);
  losesAnswer = false;
  await again.click();
  await page.getByRole("heading", { name: "Report received" }).waitFor();
  await button(phone, "View report history").click();
  await page.getByText("Awaiting administrator review.").waitFor();
  expect(await page.getByText("Report received · Spam").count()).toBe(1);
  await Promise.all([ann.leave(), ben.leave()]);
});

test("the server page tells of the connection, and can renew it", async () => {
  const phone = await app.openPhone();
  const { page } = phone;
  await registerAccount(phone, "Ben Ode");
  await page.getByRole("tab", { name: /^Settings/ }).click();
  await button(phone, /localhost/).click();
  await page.getByText("Open registration").waitFor();
  await button(phone, "Expand local connection diagnostics").click();
  await page
    .getByText(/^[\d.,]+ ms$/)
    .first()
    .waitFor();
  await button(phone, "Check Connection").click();
  await page.getByText(/^Reconnection requested/).waitFor();
});
