/**
 * Where a zoomed picture lies. Sizes and points are in layout points, but the size of a picture, which is in
 * pixels. All of it runs on the thread that follows the fingers.
 */

export interface Size {
  readonly width: number;
  readonly height: number;
}

export interface Point {
  readonly x: number;
  readonly y: number;
}

export interface ImageViewport {
  /** Of the picture as it fits into the view. */
  readonly scale: number;
  /** From the middle of the view to the middle of the picture. */
  readonly x: number;
  readonly y: number;
}

export const INITIAL_IMAGE_VIEWPORT: ImageViewport = { scale: 1, x: 0, y: 0 };

const LARGEST_SCALE = 4;

function finite(value: number, fallback = 0): number {
  "worklet";
  return Number.isFinite(value) ? value : fallback;
}

function limit(value: number, bound: number): number {
  "worklet";
  // Without the test a picture in the middle could lie at minus zero.
  return bound === 0 ? 0 : Math.min(bound, Math.max(-bound, finite(value)));
}

function zoom(value: number): number {
  "worklet";
  return Math.min(LARGEST_SCALE, Math.max(1, finite(value, 1)));
}

/** The size at which the whole picture just fits; small ones are enlarged. */
export function fitNativeImage(view: Size, image: Size): Size {
  "worklet";
  for (const side of [view.width, view.height, image.width, image.height]) {
    if (!Number.isFinite(side) || side <= 0) return { width: 0, height: 0 };
  }
  const fit = Math.min(view.width / image.width, view.height / image.height);
  return { width: image.width * fit, height: image.height * fit };
}

/** No edge of a picture comes further in than that of the view; where it is smaller, it stays in the middle. */
export function boundNativeImage(viewport: ImageViewport, view: Size, image: Size): ImageViewport {
  "worklet";
  const scale = zoom(viewport.scale);
  const fitted = fitNativeImage(view, image);
  return {
    scale,
    x: limit(viewport.x, Math.max(0, (fitted.width * scale - finite(view.width)) / 2)),
    y: limit(viewport.y, Math.max(0, (fitted.height * scale - finite(view.height)) / 2)),
  };
}

export function panNativeImage(
  viewport: ImageViewport,
  delta: Point,
  view: Size,
  image: Size,
): ImageViewport {
  "worklet";
  const x = viewport.x + finite(delta.x);
  const y = viewport.y + finite(delta.y);
  return boundNativeImage({ scale: viewport.scale, x, y }, view, image);
}

/** What lay under the start comes to lie under the end, and grows by the ratio. */
export function pinchNativeImage(
  viewport: ImageViewport,
  start: Point,
  end: Point,
  ratio: number,
  view: Size,
  image: Size,
): ImageViewport {
  "worklet";
  const first = boundNativeImage(viewport, view, image);
  const scale = zoom(first.scale * finite(ratio, 1));
  const actual = scale / first.scale;
  const middle = { x: view.width / 2, y: view.height / 2 };
  const x = end.x - middle.x - (start.x - middle.x - first.x) * actual;
  const y = end.y - middle.y - (start.y - middle.y - first.y) * actual;
  return boundNativeImage({ scale, x, y }, view, image);
}

/** Zooms around the middle of the view. */
export function zoomNativeImage(
  viewport: ImageViewport,
  scale: number,
  view: Size,
  image: Size,
): ImageViewport {
  "worklet";
  const middle = { x: view.width / 2, y: view.height / 2 };
  const ratio = zoom(scale) / zoom(viewport.scale);
  return pinchNativeImage(viewport, middle, middle, ratio, view, image);
}

/** How much larger than it fits a picture is decoded: as sharp as the zoom needs and its pixels allow. */
export function imageDecodeScale(
  fitted: Size,
  image: Size,
  scale: number,
  pixelRatio: number,
): number {
  if (fitted.width <= 0 || fitted.height <= 0) return 0;
  const density = pixelRatio > 0 ? pixelRatio : 1;
  const pixels = Math.min(
    image.width / (fitted.width * density),
    image.height / (fitted.height * density),
  );
  return Math.max(1, Math.min(zoom(scale), pixels));
}

export interface Touches {
  /** The finger, or the middle between two. */
  readonly point: Point;
  readonly distance: number;
  readonly count: 1 | 2;
}

/** Only the first two fingers count. */
export function sampleTouches(touches: readonly Point[]): Touches | undefined {
  "worklet";
  const [first, second] = touches;
  if (!first) return undefined;
  if (!second) return { point: { x: first.x, y: first.y }, distance: 0, count: 1 };
  return {
    point: { x: (first.x + second.x) / 2, y: (first.y + second.y) / 2 },
    distance: Math.hypot(second.x - first.x, second.y - first.y),
    count: 2,
  };
}
