import type { Phone } from "./app";

/** What a person does again and again. The phones of the tests speak English. */

export const PASSWORD = "correct horse";

/** From the first screen to the sign-in form of the server that the page came from. */
export async function enterServer({ page }: Phone): Promise<void> {
  await page.getByRole("button", { name: "Continue", exact: true }).click();
  await page.getByLabel("Password", { exact: true }).waitFor();
}

/** Ends with the account open; its chats may still be on their way. */
export async function registerAccount(phone: Phone, displayName: string): Promise<void> {
  const { page } = phone;
  await enterServer(phone);
  await page.getByRole("button", { name: "Create an account on this server" }).click();
  await fillRegistration(phone, displayName);
  await page.getByRole("button", { name: "Register and sign in" }).click();
  await untilSignedIn(phone);
}

/** "Ann Lee" becomes ann_lee. */
export async function fillRegistration({ page }: Phone, displayName: string): Promise<void> {
  const username = displayName.toLowerCase().replace(/\W+/g, "_").padEnd(3, "_");
  await page.getByLabel("Username", { exact: true }).fill(username);
  await page.getByLabel("Display name", { exact: true }).fill(displayName);
  await page.getByLabel("Password", { exact: true }).fill(PASSWORD);
}

/** From the sign-in form. */
export async function signIn(phone: Phone, name: string, password = PASSWORD): Promise<void> {
  const { page } = phone;
  await page.getByLabel("Display name or username").fill(name);
  await page.getByLabel("Password", { exact: true }).fill(password);
  await page.getByRole("button", { name: "Sign in", exact: true }).click();
}

export async function untilSignedIn({ page }: Phone): Promise<void> {
  await page.getByRole("tab", { name: /^Settings/ }).waitFor();
}

/** The page as a new tab shows it: nobody is signed in. */
export async function startAnew({ page }: Phone): Promise<void> {
  await page.evaluate(() => {
    sessionStorage.clear();
    history.replaceState(null, "");
  });
  await page.reload();
}

/** Ends with the server picker. */
export async function signOut({ page }: Phone): Promise<void> {
  await page.getByRole("tab", { name: /^Settings/ }).click();
  await page.getByRole("button", { name: "Log Out" }).click();
  const question = page.getByRole("dialog");
  await question.getByRole("button", { name: "Continue" }).click();
  await question.getByRole("button", { name: "Log Out" }).click();
  await page.getByRole("button", { name: "Continue", exact: true }).waitFor();
}
