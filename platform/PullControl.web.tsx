import { useEffect, useRef, useState } from "react";
import { ActivityIndicator, StyleSheet, Text, View } from "react-native";
import type { PullControlProps } from "./doors";

/** The spinner follows the finger at this share of its way. */
const RESISTANCE = 0.45;
const FARTHEST = 84;
const ENOUGH = 56;
const SIZE = 40;
/** Turns of the wheel that follow each other sooner are one. */
const WHEEL_REST_MS = 200;
/** How long the button stays after the last turn: it lies over the first row. */
const BUTTON_MS = 3000;

/**
 * A list that is pulled down at its top refreshes. There is a button for it as well: a keyboard reaches it, and a mouse
 * that is asked to scroll on above the top brings it out.
 */
export function PullControl({
  refreshing,
  enabled,
  onRefresh,
  color,
  background,
  label,
  style,
  children,
  onLayout,
}: PullControlProps) {
  const frame = useRef<View>(null);
  const [pulled, setPulled] = useState(0);
  const [asked, setAsked] = useState(false);
  const latest = useRef({ enabled, refreshing, onRefresh });
  useEffect(() => {
    latest.current = { enabled, refreshing, onRefresh };
  });

  useEffect(() => {
    const element = frame.current as unknown as HTMLElement;
    let start: { x: number; y: number } | undefined;
    let way = 0;
    const move = (next: number) => {
      way = next;
      setPulled(next);
    };
    const begin = (event: TouchEvent) => {
      const [touch, second] = event.touches;
      const { enabled, refreshing } = latest.current;
      const isAtTop = !scrolledBetween(event.target, element);
      start = touch && !second && enabled && !refreshing && isAtTop ? place(touch) : undefined;
    };
    const pull = (event: TouchEvent) => {
      const [touch] = event.touches;
      if (!start || !touch) return;
      const x = touch.clientX - start.x;
      const y = touch.clientY - start.y;
      if (way === 0 && y <= Math.abs(x)) {
        // Scrolling or a swipe to the side: this touch is not a pull any more.
        start = undefined;
        return;
      }
      event.preventDefault();
      move(Math.min(FARTHEST, Math.max(0, y * RESISTANCE)));
    };
    const end = () => {
      if (way >= ENOUGH) latest.current.onRefresh();
      start = undefined;
      if (way > 0) move(0);
    };
    let turnedAt = 0;
    let beganAtTop = false;
    let hiding: ReturnType<typeof setTimeout> | undefined;
    const turn = ({ deltaY, timeStamp, target }: WheelEvent) => {
      // Not when the list only comes to its top.
      if (timeStamp - turnedAt > WHEEL_REST_MS) beganAtTop = !scrolledBetween(target, element);
      turnedAt = timeStamp;
      if (deltaY === 0) return;
      setAsked(deltaY < 0 && beganAtTop);
      clearTimeout(hiding);
      hiding = setTimeout(hide, BUTTON_MS);
    };
    const hide = () => setAsked(false);
    element.addEventListener("wheel", turn, { passive: true });
    element.addEventListener("pointerleave", hide);
    element.addEventListener("touchstart", begin, { passive: true });
    element.addEventListener("touchmove", pull, { passive: false });
    element.addEventListener("touchend", end);
    element.addEventListener("touchcancel", end);
    return () => {
      clearTimeout(hiding);
      element.removeEventListener("wheel", turn);
      element.removeEventListener("pointerleave", hide);
      element.removeEventListener("touchstart", begin);
      element.removeEventListener("touchmove", pull);
      element.removeEventListener("touchend", end);
      element.removeEventListener("touchcancel", end);
    };
  }, []);

  const way = refreshing ? ENOUGH : pulled;
  return (
    <View ref={frame} onLayout={onLayout} style={[styles.frame, style]}>
      {enabled ? (
        <RefreshButton
          asked={asked}
          label={label}
          color={color}
          background={background}
          refreshing={refreshing}
          press={onRefresh}
        />
      ) : null}
      {children}
      {way > 0 ? (
        <View
          role="progressbar"
          aria-label={label}
          style={[
            styles.spinner,
            {
              backgroundColor: background,
              opacity: Math.min(1, way / ENOUGH),
              transform: [{ translateY: way - SIZE }],
            },
          ]}
        >
          <ActivityIndicator animating={refreshing} hidesWhenStopped={false} color={color} />
        </View>
      ) : null}
    </View>
  );
}

interface RefreshButtonProps {
  readonly asked: boolean;
  readonly label: string;
  readonly color: string;
  readonly background: string;
  readonly refreshing: boolean;
  readonly press: () => void;
}

/** Seen only when it is asked for, or has the focus, which it keeps during the refresh that it began. */
function RefreshButton(props: RefreshButtonProps) {
  const { asked, label, color, background, refreshing, press } = props;
  const [focused, setFocused] = useState(false);
  const shown = asked || focused;
  return (
    <button
      type="button"
      aria-disabled={refreshing}
      onClick={press}
      // Not after a click.
      onFocus={({ target }) => setFocused(target.matches(":focus-visible"))}
      onBlur={() => setFocused(false)}
      style={{
        position: "absolute",
        zIndex: 2,
        top: 8,
        left: "50%",
        translate: "-50% 0",
        padding: "10px 18px",
        border: 0,
        borderRadius: 20,
        background,
        boxShadow: "0px 2px 8px rgba(0, 0, 0, 0.18)",
        cursor: "pointer",
        opacity: shown && !refreshing ? 1 : 0,
        pointerEvents: shown ? "auto" : "none",
      }}
    >
      <Text style={{ color }}>{label}</Text>
    </button>
  );
}

const place = (touch: Touch) => ({ x: touch.clientX, y: touch.clientY });

/** Whether anything between the touched element and the control has been scrolled down. */
function scrolledBetween(target: EventTarget | null, end: HTMLElement): boolean {
  for (let at = target; at instanceof Element && at !== end; at = at.parentElement) {
    if (at.scrollTop > 0) return true;
  }
  return false;
}

const styles = StyleSheet.create({
  frame: { flexGrow: 1, flexShrink: 1, overflow: "hidden" },
  spinner: {
    position: "absolute",
    zIndex: 1,
    top: 0,
    alignSelf: "center",
    width: SIZE,
    height: SIZE,
    borderRadius: SIZE / 2,
    alignItems: "center",
    justifyContent: "center",
    boxShadow: "0px 2px 8px rgba(0, 0, 0, 0.18)",
    pointerEvents: "none",
  },
});
