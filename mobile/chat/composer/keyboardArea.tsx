import { createContext, type ReactNode, useContext, useEffect, useMemo, useState } from "react";
import { StyleSheet, useWindowDimensions, View } from "react-native";
import { Easing } from "react-native-reanimated";
import { keyboard } from "../../../platform/keyboard";
import { secureStore } from "../../../platform/secureStore";
import { selectionFrameHeight } from "./inputHeights";

const curve = Easing.bezierFn(0.22, 0.92, 0.28, 1);

/** An animation that begins within a long frame starts below zero, where the curve goes the other way. */
export const IOS_KEYBOARD_EASING = (progress: number): number => {
  "worklet";
  return curve(Math.max(0, progress));
};

export interface ChatKeyboardState {
  readonly height: number;
  /** The height of a panel that takes the keyboard's place. */
  readonly pickerHeight: number;
  readonly settled: boolean;
}

const KeyboardContext = createContext<ChatKeyboardState>({
  height: 0,
  pickerHeight: 300,
  settled: false,
});

export const useChatKeyboard = (): ChatKeyboardState => useContext(KeyboardContext);

/** Where the keyboard last came to rest, for each size of the window. */
const restingHeights = new Map<string, number>();

const HIDDEN = { height: 0, settled: false };

export interface ChatKeyboardAreaProps {
  readonly backgroundColor: string;
  readonly active?: boolean;
  readonly children: ReactNode;
}

/** Follows the keyboard for the chat inside it, and remembers its height over restarts. */
export function ChatKeyboardArea({
  backgroundColor,
  active = true,
  children,
}: ChatKeyboardAreaProps) {
  const { width, height: toldHeight } = useWindowDimensions();
  // A browser has to lay out the page for it.
  const windowHeight = useMemo(() => keyboard.windowHeight(toldHeight), [toldHeight]);
  const sizeKey = `chat.keyboard.${Math.round(width)}x${Math.round(windowHeight)}`;
  const [shown, setShown] = useState({ sizeKey, ...HIDDEN });
  const [, redraw] = useState(0);

  useEffect(() => {
    if (restingHeights.has(sizeKey)) return;
    let isCurrent = true;
    secureStore.get(sizeKey).then(
      (text) => {
        const height = Number(text);
        if (!isCurrent || restingHeights.has(sizeKey) || !isHeight(height)) return;
        restingHeights.set(sizeKey, height);
        redraw((count) => count + 1);
      },
      // The usual height does as well.
      () => undefined,
    );
    return () => {
      isCurrent = false;
    };
  }, [sizeKey]);

  useEffect(() => {
    if (!active) {
      setShown({ sizeKey, ...HIDDEN });
      return;
    }
    const apply = (height: number, settled: boolean) => {
      if (settled && restingHeights.get(sizeKey) !== height) {
        restingHeights.set(sizeKey, height);
        secureStore.set(sizeKey, String(height)).catch(() => undefined);
      }
      setShown((before) =>
        before.sizeKey === sizeKey && before.height === height && before.settled === settled
          ? before
          : { sizeKey, height, settled },
      );
    };
    const now = keyboard.height();
    if (now > 0) apply(restingHeights.get(sizeKey) ?? now, true);
    return keyboard.subscribe((height, settled) => apply(height, settled && height > 0));
  }, [sizeKey, active]);

  const { height, settled } = active && shown.sizeKey === sizeKey ? shown : HIDDEN;
  const pickerHeight = selectionFrameHeight(
    { width, height: windowHeight },
    height || restingHeights.get(sizeKey),
  );
  const state = useMemo(
    () => ({ height, pickerHeight, settled: height > 0 && settled }),
    [height, pickerHeight, settled],
  );
  return (
    <KeyboardContext value={state}>
      <View style={[styles.area, { backgroundColor }]}>{children}</View>
    </KeyboardContext>
  );
}

const isHeight = (height: number) => Number.isFinite(height) && height > 0;

const styles = StyleSheet.create({ area: { flex: 1 } });
