import { useEffect, useLayoutEffect, useMemo, useState } from "react";
import {
  type ComposedGesture,
  Gesture,
  type GestureTouchEvent,
} from "react-native-gesture-handler";
import { type SharedValue, useSharedValue } from "react-native-reanimated";
import { scheduleOnRN } from "react-native-worklets";
import {
  boundNativeImage,
  type ImageViewport,
  INITIAL_IMAGE_VIEWPORT,
  panNativeImage,
  pinchNativeImage,
  type Size,
  sampleTouches,
  type Touches,
  zoomNativeImage,
} from "./imageGeometry";
import { CLOSING_DISTANCE, endSwipe } from "./swipeToClose";

const SWIPE_START = 10;
/** A swipe is steeper than this. */
const SWIPE_SLOPE = 1.15;
const DOUBLE_TAP_SCALE = 2;

export interface ViewportInput {
  readonly uri: string;
  readonly view: Size;
  readonly image: Size;
  readonly enabled: boolean;
  /** How far a swipe has pulled the picture down. */
  readonly dismissOffsetY: SharedValue<number> | undefined;
  readonly onDismiss: (() => void) | undefined;
}

export interface ViewportControls {
  readonly gesture: ComposedGesture;
  readonly viewport: SharedValue<ImageViewport>;
  /** The zoom when the fingers last left the picture. */
  readonly percent: number;
  /** Zooms around the middle, to a scale made of the one before. */
  readonly zoomTo: (next: (scale: number) => number) => void;
}

/** Where the fingers were, and the picture with them, when their number last changed. */
interface Anchor extends Touches {
  readonly viewport: ImageViewport;
}

/** Zooms and moves a picture under the fingers; an unzoomed one can be swiped away. */
export function useViewportGestures(input: ViewportInput): ViewportControls {
  const { uri, enabled, dismissOffsetY, onDismiss } = input;
  const view = useSameSize(input.view);
  const image = useSameSize(input.image);
  const viewport = useSharedValue(INITIAL_IMAGE_VIEWPORT);
  const anchor = useSharedValue<Anchor | undefined>(undefined);
  // Where the view lies in the window: a swipe moves it along, so that it can't tell how far the finger went.
  const corner = useSharedValue({ x: 0, y: 0 });
  const dismissing = useSharedValue(false);
  const [percent, setPercent] = useState(100);

  useEffect(() => {
    anchor.value = undefined;
    viewport.value = boundNativeImage(viewport.value, view, image);
  }, [view, image, anchor, viewport]);
  // Another picture, and one that comes back to the front, begin whole.
  useLayoutEffect(() => {
    viewport.value = INITIAL_IMAGE_VIEWPORT;
    anchor.value = undefined;
    setPercent(100);
  }, [uri, enabled, anchor, viewport]);

  const gesture = useMemo(() => {
    const report = () => {
      "worklet";
      scheduleOnRN(setPercent, Math.round(viewport.value.scale * 100));
    };
    const follow = (touches: Touches) => {
      "worklet";
      const from = anchor.value;
      if (from?.count !== touches.count) {
        if (dismissing.value && dismissOffsetY) dismissOffsetY.value = 0;
        dismissing.value = false;
        anchor.value = { ...touches, viewport: viewport.value };
        return;
      }
      const delta = { x: touches.point.x - from.point.x, y: touches.point.y - from.point.y };
      if (touches.count === 2 && from.distance > 0) {
        const ratio = touches.distance / from.distance;
        const { point } = touches;
        viewport.value = pinchNativeImage(from.viewport, from.point, point, ratio, view, image);
      } else if (from.viewport.scale > 1) {
        viewport.value = panNativeImage(from.viewport, delta, view, image);
      } else if (touches.count === 1 && dismissOffsetY) {
        const isSwipe = delta.y > SWIPE_START && delta.y > Math.abs(delta.x) * SWIPE_SLOPE;
        dismissing.value ||= isSwipe;
        if (dismissing.value) dismissOffsetY.value = Math.max(0, delta.y);
      }
    };
    const sample = ({ allTouches }: GestureTouchEvent) => {
      "worklet";
      const { x, y } = corner.value;
      return sampleTouches(
        allTouches.map(({ absoluteX, absoluteY }) => ({ x: absoluteX - x, y: absoluteY - y })),
      );
    };
    const fingers = Gesture.Pan()
      .enabled(enabled)
      .minDistance(0)
      .onTouchesDown((event) => {
        const [first] = event.allTouches;
        if (first && event.numberOfTouches === 1) {
          corner.value = { x: first.absoluteX - first.x, y: first.absoluteY - first.y };
        }
        const touches = sample(event);
        anchor.value = touches && { ...touches, viewport: viewport.value };
      })
      .onTouchesMove((event) => {
        const touches = sample(event);
        if (touches) follow(touches);
      })
      .onTouchesUp(() => {
        anchor.value = undefined;
      })
      .onFinalize(() => {
        anchor.value = undefined;
        if (dismissing.value && dismissOffsetY) {
          endSwipe(dismissOffsetY, dismissOffsetY.value > CLOSING_DISTANCE, onDismiss);
        }
        dismissing.value = false;
        report();
      });
    const doubleTap = Gesture.Tap()
      .enabled(enabled)
      .numberOfTaps(2)
      .maxDelay(300)
      .maxDistance(8)
      .onEnd((_, completed) => {
        if (!completed) return;
        const scale = viewport.value.scale > 1 ? 1 : DOUBLE_TAP_SCALE;
        viewport.value = zoomNativeImage(viewport.value, scale, view, image);
        report();
      });
    return Gesture.Simultaneous(fingers, doubleTap);
  }, [enabled, view, image, viewport, anchor, corner, dismissing, dismissOffsetY, onDismiss]);

  const zoomTo = (next: (scale: number) => number) => {
    if (!enabled) return;
    const zoomed = zoomNativeImage(viewport.value, next(viewport.value.scale), view, image);
    viewport.value = zoomed;
    setPercent(Math.round(zoomed.scale * 100));
  };
  return { gesture, viewport, percent, zoomTo };
}

/** The same object for the same measures. */
function useSameSize({ width, height }: Size): Size {
  return useMemo(() => ({ width, height }), [width, height]);
}
