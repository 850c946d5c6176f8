import type { Locator, Page } from "playwright-core";

/** From the list of chats. */
export async function openChat(page: Page, title: string): Promise<void> {
  await page.getByRole("button", { name: new RegExp(`^${title},`) }).click();
  await composer(page).waitFor();
}

export const composer = (page: Page): Locator => page.getByLabel("Message", { exact: true });

export async function send(page: Page, text: string): Promise<void> {
  await composer(page).fill(text);
  await page.getByRole("button", { name: "Send message" }).click();
}

/** The bubble with this text; of several the newest. */
export const bubble = (page: Page, text: string): Locator =>
  page.getByRole("group", { name: text }).last();

/** Holds a message until its menu opens, and chooses there. */
export async function choose(page: Page, text: string, action: string): Promise<void> {
  const box = await restingBox(page, bubble(page, text));
  const item = page.getByRole("button", { name: action, exact: true });
  await page.mouse.move(box.x + box.width / 2, box.y + box.height / 2);
  await page.mouse.down();
  await item.waitFor();
  await page.mouse.up();
  await item.click();
}

/** A list that still finds its place takes a held finger for a scroll. */
async function restingBox(page: Page, of: Locator) {
  for (let before = await of.boundingBox(); ; ) {
    await page.waitForTimeout(300);
    const now = await of.boundingBox();
    if (now && now.y === before?.y) return now;
    before = now;
  }
}

/** Takes the network away until the open chat has noticed, and waits until it is back. */
export async function breakLine(page: Page): Promise<void> {
  const waiting = page.getByPlaceholder("Send when connected");
  await page.context().setOffline(true);
  await waiting.waitFor();
  await page.context().setOffline(false);
  await waiting.waitFor({ state: "detached" });
}
