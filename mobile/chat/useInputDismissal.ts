import { useMemo } from "react";
import { type GestureResponderEvent, Keyboard } from "react-native";
import type { ChatPage } from "./ChatPage";

const TAP_DISTANCE = 10;
const TAP_MS = 240;

/** A tap beside the messages closes the composer's panels and the keyboard; a scroll does not. */
export function useInputDismissal(page: ChatPage, closePickers: () => void) {
  return useMemo(() => {
    let start: { x: number; y: number; at: number } | undefined;
    return {
      onTouchStart({ nativeEvent }: GestureResponderEvent) {
        const { selectMode, menu } = page.state();
        const { touches, pageX: x, pageY: y } = nativeEvent;
        start = touches.length === 1 && !selectMode && !menu ? { x, y, at: Date.now() } : undefined;
      },
      onTouchEnd({ nativeEvent }: GestureResponderEvent) {
        if (!start) return;
        const distance = Math.hypot(nativeEvent.pageX - start.x, nativeEvent.pageY - start.y);
        if (distance >= TAP_DISTANCE || Date.now() - start.at >= TAP_MS) return;
        closePickers();
        if (Keyboard.isVisible() || page.hasInputFocus) Keyboard.dismiss();
      },
    };
  }, [page, closePickers]);
}
