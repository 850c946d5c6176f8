/*
 * Checks the geometry of the zoomed picture with plain numbers: fitting, limits at the edges,
 * pinching around the fingers, decode size and the reading of touches. Most cases share one
 * portrait view and one landscape picture, and change only what they test.
 */
import { expect, it } from "vitest";
import {
  boundNativeImage,
  fitNativeImage,
  INITIAL_IMAGE_VIEWPORT,
  imageDecodeScale,
  panNativeImage,
  pinchNativeImage,
  sampleTouches,
  zoomNativeImage,
} from "./imageGeometry";

/**
 * The picture fits at a tenth of its size, 400 by 300, which leaves it lower than the view.
 */
const view = { width: 400, height: 800 };
const image = { width: 4000, height: 3000 };

it("fits pictures of every size, and nothing that has none", () => {
  expect(fitNativeImage(view, image)).toEqual({ width: 400, height: 300 });
  // Both sides allow a factor of 100, so the tiny picture fills the view exactly.
  expect(fitNativeImage(view, { width: 4, height: 8 })).toEqual(view);
  // One bad side is enough to make both sides zero.
  for (const width of [0, -1, Number.NaN, Number.POSITIVE_INFINITY]) {
    expect(fitNativeImage(view, { width, height: 10 })).toEqual({ width: 0, height: 0 });
  }
});

it("moves a picture no further than its edges", () => {
  const far = { x: 1000, y: 1000 };
  expect(panNativeImage(INITIAL_IMAGE_VIEWPORT, far, view, image)).toEqual(INITIAL_IMAGE_VIEWPORT);
  // Twice as wide as the view, and still lower than it.
  const zoomed = zoomNativeImage(INITIAL_IMAGE_VIEWPORT, 2, view, image);
  // At 2 the picture is 800 by 600. That leaves (800 - 400) / 2 = 200 to move sideways, and
  // nothing up or down, as 600 is less than 800.
  expect(panNativeImage(zoomed, far, view, image)).toEqual({ scale: 2, x: 200, y: 0 });
  expect(boundNativeImage({ scale: Number.NaN, x: Number.NaN, y: 0 }, view, image)).toEqual(
    INITIAL_IMAGE_VIEWPORT,
  );
});

it("keeps what lies under the fingers under them", () => {
  const start = { x: 120, y: 380 };
  const end = { x: 150, y: 410 };
  // High enough that no edge gets in the way.
  const square = { width: 100, height: 200 };
  // The scale becomes 1.5 * 1.6 = 2.4 and x becomes 94, well within the bound of 280.
  const first = { scale: 1.5, x: 10, y: -20 };
  const next = pinchNativeImage(first, start, end, 1.6, view, square);
  // Undoes the viewport: from a point on the view to the place on the fitted picture, measured
  // from its middle. Here x is -60 before and after.
  const under = (viewport: typeof first, point: typeof start) => ({
    x: (point.x - view.width / 2 - viewport.x) / viewport.scale,
    y: (point.y - view.height / 2 - viewport.y) / viewport.scale,
  });
  expect(next.scale).toBeCloseTo(2.4);
  expect(under(next, end).x).toBeCloseTo(under(first, start).x);
  expect(under(next, end).y).toBeCloseTo(under(first, start).y);
});

// Too large a ratio ends at the largest scale, too small a one at 1, and one that is no number
// leaves the scale alone.
it.each([
  [10, 4],
  [0.1, 1],
  [Number.NaN, 1],
])("pinched by %s ends at %s times", (ratio, scale) => {
  // Start and end are both the middle of the view, so the picture must not shift.
  const middle = { x: 200, y: 400 };
  const next = pinchNativeImage(INITIAL_IMAGE_VIEWPORT, middle, middle, ratio, view, image);
  expect(next).toEqual({ scale, x: 0, y: 0 });
});

// At density 2, 1600 pixels over 400 points allow only 2, though the zoom asks for 4. 400 pixels
// would allow a half, which is raised to 1. A density of 0 counts as 1.
it.each([
  [image, 1, 2, 1],
  [image, 2, 2, 2],
  [image, 4, 2, 4],
  [image, 4, 0, 4],
  [{ width: 1600, height: 1200 }, 4, 2, 2],
  [{ width: 400, height: 300 }, 4, 2, 1],
])("a picture of %o at %s times and density %s is decoded %s times as large", (...given) => {
  const [size, scale, density, expected] = given;
  expect(imageDecodeScale({ width: 400, height: 300 }, size, scale, density)).toBe(expected);
});

// The first two fingers are 30 and 40 apart along the axes, so 50 in all; the far third one must
// change neither the middle nor the count.
it("follows two fingers and no third", () => {
  const fingers = [
    { x: 0, y: 0 },
    { x: 30, y: 40 },
    { x: 500, y: 500 },
  ];
  expect(sampleTouches([])).toBeUndefined();
  expect(sampleTouches(fingers.slice(0, 1))).toMatchObject({ distance: 0, count: 1 });
  expect(sampleTouches(fingers)).toEqual({ point: { x: 15, y: 20 }, distance: 50, count: 2 });
});
