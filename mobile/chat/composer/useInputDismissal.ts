import { useMemo } from "react";
import { type GestureResponderEvent, Keyboard, type PointerEvent } from "react-native";
import type { ChatPage } from "../state/ChatPage";

const TAP_DISTANCE = 10;
const TAP_MS = 240;

/** A tap beside the messages closes the composer's panels and the keyboard; a scroll does not. */
export function useInputDismissal(page: ChatPage, closePickers: () => void) {
  return useMemo(() => {
    let start: { x: number; y: number; at: number } | undefined;
    const press = (x: number, y: number) => {
      const { selectMode, menu } = page.getSnapshot();
      start = selectMode || menu ? undefined : { x, y, at: Date.now() };
    };
    const release = (x: number, y: number) => {
      if (!start || Date.now() - start.at >= TAP_MS) return;
      if (Math.hypot(x - start.x, y - start.y) >= TAP_DISTANCE) return;
      closePickers();
      if (Keyboard.isVisible() || page.hasInputFocus) Keyboard.dismiss();
    };
    const isMouse = ({ nativeEvent }: PointerEvent) => nativeEvent.pointerType === "mouse";
    return {
      onTouchStart({ nativeEvent: { touches, pageX, pageY } }: GestureResponderEvent) {
        if (touches.length === 1) press(pageX, pageY);
        else start = undefined;
      },
      onTouchEnd: ({ nativeEvent: { pageX, pageY } }: GestureResponderEvent) =>
        release(pageX, pageY),
      onPointerDown(event: PointerEvent) {
        if (isMouse(event)) press(event.nativeEvent.pageX, event.nativeEvent.pageY);
      },
      onPointerUp(event: PointerEvent) {
        if (isMouse(event)) release(event.nativeEvent.pageX, event.nativeEvent.pageY);
      },
    };
  }, [page, closePickers]);
}
