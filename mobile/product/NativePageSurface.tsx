import { type ReactNode, useLayoutEffect, useRef } from "react";
import {
  type StyleProp,
  StyleSheet,
  type View,
  type ViewProps,
  type ViewStyle,
} from "react-native";
import Animated, { type SharedValue, useAnimatedStyle } from "react-native-reanimated";
import { usePageFocus } from "../../platform/pageFocus";
import { placedPage, SLIDE_MS, slidePages, slidingPage } from "../../platform/pageSlide";
import { hiddenPage, movingPage, shownPage } from "../../platform/pageVisibility";
import type { PageMotion } from "../ui/page/contracts";
import { useLatest } from "../ui/page/useLatest";

export interface NativePageSurfaceProps {
  readonly pageKey: number;
  readonly visible: boolean;
  /** The page that the one in front uncovers when it goes. */
  readonly underlay: boolean;
  /** The motion of the other page, while this one lies under it. */
  readonly underlayMotion?: PageMotion["kind"] | undefined;
  readonly isRoot: boolean;
  readonly motion?: PageMotion | undefined;
  readonly onFinish: (motion: PageMotion) => void;
  readonly rtl: boolean;
  readonly width: number;
  readonly reduceMotion: boolean;
  /** 0 in place, 1 moved out by the finger. */
  readonly dragProgress?: SharedValue<number> | undefined;
  /** The page that the finger moves; -1 for none. */
  readonly dragPageKey?: SharedValue<number> | undefined;
  /** 0 at the start of a motion, 1 at its end. */
  readonly transitionProgress?: SharedValue<number> | undefined;
  readonly style?: StyleProp<ViewStyle>;
  readonly children?: ReactNode;
}

/** How long the drawing of a new page may take before it comes in without a motion. */
const PATIENCE_MS = 500;
/** How far a page moves aside for the one above it, as a share of the width. */
const DEPTH = 0.28;

/**
 * For the page frame of a browser, which keeps what has the focus above the bar. Never taken away: the browser would
 * look at every element of all pages.
 */
const underTabs = { dataSet: { tabs: true } } as ViewProps;

/**
 * One page of a stack: comes in from the side, goes out to it, and follows a swipe back. A hidden page keeps
 * its layout, so that its lists stay where they are.
 */
export function NativePageSurface({
  pageKey,
  visible,
  underlay,
  underlayMotion,
  isRoot,
  motion,
  onFinish,
  rtl,
  width,
  reduceMotion,
  dragProgress,
  dragPageKey,
  transitionProgress,
  style,
  children,
}: NativePageSurfaceProps) {
  usePageMotion(motion, onFinish, reduceMotion, transitionProgress);
  const isMoving = motion !== undefined || underlayMotion !== undefined;
  const page = useRef<View>(null);
  usePageFocus(page, visible && !isMoving);
  const kind = motion?.kind;
  const away = rtl ? -width : width;
  const placed = useAnimatedStyle(() => {
    // An animation that begins within a long frame starts below zero.
    const progress = Math.max(0, transitionProgress?.value ?? 1);
    const isDragging = dragProgress !== undefined && (dragPageKey?.value ?? -1) >= 0;
    const drag = isDragging ? Math.min(1, Math.max(0, dragProgress.value)) : 0;
    let share = 0;
    if (kind === "enter") share = 1 - progress;
    else if (kind === "exit") share = progress;
    else if (underlayMotion === "enter") share = -DEPTH * progress;
    else if (underlayMotion === "exit") share = -DEPTH * (1 - progress);
    else if (underlay) share = isDragging ? -DEPTH * (1 - drag) : 0;
    else if (dragPageKey?.value === pageKey) share = drag;
    const isSeen = visible || isMoving || (underlay && isDragging);
    return {
      transform: [{ translateX: reduceMotion ? 0 : share * away }],
      ...(isSeen ? shownPage : hiddenPage),
      ...(isMoving && progress === 1 ? slidingPage : placedPage),
    };
  });
  return (
    <Animated.View
      ref={page}
      {...(isRoot && underTabs)}
      aria-hidden={!visible}
      importantForAccessibility={visible ? "auto" : "no-hide-descendants"}
      style={[
        StyleSheet.absoluteFill,
        style,
        // What still comes in takes no press: it was meant for what was there before.
        { zIndex: isRoot ? 2 : 5, pointerEvents: visible && kind !== "enter" ? "auto" : "none" },
        placed,
        isMoving && movingPage,
      ]}
    >
      {children}
    </Animated.View>
  );
}

/** Runs the motion of this page and reports its end once, also where no animation ever ends. */
function usePageMotion(
  motion: PageMotion | undefined,
  onFinish: (motion: PageMotion) => void,
  reduceMotion: boolean,
  progress: SharedValue<number> | undefined,
): void {
  const latest = useLatest({ onFinish, reduceMotion });
  useLayoutEffect(() => {
    if (!motion || !progress) return undefined;
    const finish = () => latest.current.onFinish(motion);
    // A page that was swiped out has no way left to go.
    const rest = latest.current.reduceMotion ? 0 : 1 - progress.value;
    const duration = Math.round(SLIDE_MS * rest);
    if (duration === 0) progress.value = 1;
    // A timer, not the end of the animation: browsers stop animations in a hidden tab.
    let timer = setTimeout(finish, duration && duration + PATIENCE_MS);
    const start = () => {
      clearTimeout(timer);
      timer = setTimeout(finish, duration);
      slidePages(progress);
    };
    // Not before the new page was drawn once, which takes longer than a frame.
    let frame =
      duration &&
      requestAnimationFrame(() => {
        frame = requestAnimationFrame(start);
      });
    return () => {
      clearTimeout(timer);
      cancelAnimationFrame(frame);
    };
  }, [motion, progress, latest]);
}
