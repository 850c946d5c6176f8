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
  const item = page.getByRole("button", { name: action, exact: true });
  await hold(page, bubble(page, text), item);
  await item.click();
}

/** A list that still finds its place takes a held finger for a scroll: then it is held once more. */
export async function hold(page: Page, target: Locator, opens: Locator): Promise<void> {
  for (let tries = 0; tries < 5; tries += 1) {
    // Not by hovering: that scrolls to an element which the list may have given to another message by now.
    const box = await target.boundingBox();
    if (!box) continue;
    await page.mouse.move(box.x + box.width / 2, box.y + box.height / 2);
    await page.mouse.down();
    const isOpen = await opens.waitFor({ timeout: 3000 }).then(
      () => true,
      () => false,
    );
    await page.mouse.up();
    if (isOpen) return;
  }
  throw new Error(`Holding ${target} opens nothing`);
}

/** Takes the network away until the open chat has noticed, and waits until it is back. */
export async function breakLine(page: Page): Promise<void> {
  const waiting = page.getByPlaceholder("Send when connected");
  await page.context().setOffline(true);
  await waiting.waitFor();
  await page.context().setOffline(false);
  await waiting.waitFor({ state: "detached" });
}

/** The app lies behind others, as when a phone is put away. */
export async function putAway(page: Page, ms: number): Promise<void> {
  await show(page, "hidden");
  await page.waitForTimeout(ms);
  await show(page, "visible");
}

export const show = (page: Page, state: DocumentVisibilityState): Promise<void> =>
  page.evaluate((value) => {
    Object.defineProperty(document, "visibilityState", { configurable: true, value });
    document.dispatchEvent(new Event("visibilitychange"));
  }, state);
