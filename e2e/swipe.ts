import type { Locator, Page } from "playwright-core";
import { moveFingers } from "./fingers";

/** Moves one finger sideways over an element, from its middle. */
export async function swipe(page: Page, element: Locator, distance: number): Promise<void> {
  // A page that is still sliding in takes no swipe.
  await element.click({ trial: true });
  const box = await element.boundingBox();
  if (!box) throw new Error("Nothing to swipe");
  const from = { x: box.x + box.width * 0.6, y: box.y + box.height / 2 };
  await swipeFrom(page, from, distance);
}

export async function swipeFrom(
  page: Page,
  from: { x: number; y: number },
  distance: number,
): Promise<void> {
  await moveFingers(page, [
    [from.x, from.y],
    [from.x + distance, from.y],
  ]);
}
