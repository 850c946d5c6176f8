import type { Page } from "playwright-core";

type Place = readonly [x: number, y: number];

/** Moves fingers over a touch screen, each from one place to another, and lifts them. */
export async function moveFingers(
  page: Page,
  ...paths: readonly (readonly [from: Place, to: Place])[]
): Promise<void> {
  const session = await page.context().newCDPSession(page);
  const touch = (type: "touchStart" | "touchMove" | "touchEnd", share: number, fingers: number) =>
    session.send("Input.dispatchTouchEvent", {
      type,
      touchPoints: paths.slice(0, fingers).map(([from, to], id) => ({
        id,
        x: from[0] + (to[0] - from[0]) * share,
        y: from[1] + (to[1] - from[1]) * share,
      })),
    });
  // Never quite at the same time.
  for (let fingers = 1; fingers <= paths.length; fingers += 1)
    await touch("touchStart", 0, fingers);
  for (let step = 1; step <= 12; step += 1) {
    await touch("touchMove", step / 12, paths.length);
    await page.waitForTimeout(16);
  }
  await touch("touchEnd", 1, 0);
  await session.detach();
}
