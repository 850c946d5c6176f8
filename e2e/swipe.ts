import type { Locator, Page } from "playwright-core";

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
  const session = await page.context().newCDPSession(page);
  const touch = (type: "touchStart" | "touchMove" | "touchEnd", x?: number) =>
    session.send("Input.dispatchTouchEvent", {
      type,
      touchPoints: x === undefined ? [] : [{ x, y: from.y }],
    });
  await touch("touchStart", from.x);
  for (let step = 1; step <= 12; step += 1) {
    await touch("touchMove", from.x + (distance * step) / 12);
    await page.waitForTimeout(16);
  }
  await touch("touchEnd");
  await session.detach();
}
