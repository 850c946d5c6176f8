import {
  type ReactNode,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import { Keyboard, StyleSheet, View } from "react-native";
import Animated, { useAnimatedStyle, useSharedValue, withTiming } from "react-native-reanimated";
import { scheduleOnRN } from "react-native-worklets";
import { keepsFieldFocus } from "../../../platform/fieldFocus";
import { useLatest } from "../../ui/page/useLatest";
import { useTheme } from "../../ui/theme/ThemeContext";
import { inputAreaHeight, KEYBOARD_ANIMATION_MS } from "./inputHeights";
import { IOS_KEYBOARD_EASING, useChatKeyboard } from "./keyboardArea";

/** What stands in the keyboard's place; "draft" has a height of its own and stands above the keyboard. */
export type ComposerPanel = "emoji" | "gif" | "attachments" | "draft";

export interface ComposerPanelFrameProps {
  readonly panel: ComposerPanel | undefined;
  readonly active: boolean;
  readonly immediateClose: boolean;
  readonly reduceMotion: boolean;
  /** How much of the chat the keyboard and the panel cover. */
  readonly onPanelHeight: (height: number) => void;
  readonly onKeyboardState: (height: number, settled: boolean) => void;
  /** Set while the keyboard has to go as soon as a panel covers its place. */
  readonly dismissForPicker: RefObject<boolean>;
  readonly closedBottom: number;
  readonly renderPanel: (panel: ComposerPanel) => ReactNode;
  readonly children: ReactNode;
}

const DOCK_GAP = 8;

/** Holds the dock at the foot of the chat and opens panels below it without a gap to the keyboard. */
export function ComposerPanelFrame(props: ComposerPanelFrameProps) {
  const { panel, active, immediateClose, reduceMotion, dismissForPicker, renderPanel } = props;
  const theme = useTheme();
  const keyboard = useChatKeyboard();
  // A closed panel stays drawn until it has moved out of sight.
  const [remembered, setRemembered] = useState(panel);
  if (panel && panel !== remembered) setRemembered(panel);
  const [draftHeight, setDraftHeight] = useState(0);

  const shown = panel ?? remembered;
  const heightOf = (which: ComposerPanel | undefined) =>
    which === undefined ? 0 : which === "draft" ? draftHeight : keyboard.pickerHeight;
  const target = heightOf(panel);
  const slotHeight = heightOf(shown);
  const isDraft = shown === "draft";
  const isPicker = shown !== undefined && !isDraft;
  const handOver = isPicker && (keyboard.height > 0 || dismissForPicker.current);

  const changes = useRef(0);
  // It counts the changes of the panel.
  useLayoutEffect(() => {
    changes.current += 1;
  }, [panel]);
  const finishClose = useLatest((change: number) => {
    if (change === changes.current && !panel) setRemembered(undefined);
  });

  // The keyboard lies over the chat: pickers stand behind it, a draft on top of it.
  const overKeyboard = isDraft ? keyboard.height : 0;
  const lift = Math.max(props.closedBottom - DOCK_GAP, isDraft ? 0 : keyboard.height);
  const motion = useAndroidPanelMotion(lift, slotHeight, handOver, target);
  const { visibleHeight } = motion;
  const isOpen = panel !== undefined;
  const atOnce = handOver || reduceMotion || immediateClose || !shown;
  // Another panel of the same height also ends a closing.
  useLayoutEffect(() => {
    const change = changes.current;
    const finish = () => finishClose.current(change);
    if (atOnce) {
      visibleHeight.value = target;
      if (!isOpen) finish();
      return;
    }
    visibleHeight.value = withTiming(
      target,
      { duration: KEYBOARD_ANIMATION_MS, easing: IOS_KEYBOARD_EASING },
      (finished) => {
        if (finished && !isOpen) scheduleOnRN(finish);
      },
    );
  }, [visibleHeight, isOpen, shown, target, atOnce]);

  const { onPanelHeight, onKeyboardState } = props;
  const covered = inputAreaHeight(keyboard.height, target, panel === "draft");
  // A draft that comes in a picker's place is measured a moment later: until then the rows stay.
  const isMeasured = panel !== "draft" || draftHeight > 0;
  useLayoutEffect(() => {
    if (isMeasured) onPanelHeight(covered);
  }, [onPanelHeight, covered, isMeasured]);
  useEffect(() => {
    onKeyboardState(keyboard.height, keyboard.settled);
  }, [onKeyboardState, keyboard.height, keyboard.settled]);

  const dismissWhenCovered = (height: number) => {
    const isCovered = panel && panel !== "draft" && Math.abs(height - target) <= 1;
    if (!isCovered || !dismissForPicker.current) return;
    dismissForPicker.current = false;
    Keyboard.dismiss();
  };
  const slot = useRef<View>(null);
  const latestDismissal = useLatest(dismissWhenCovered);
  // Each opened panel is looked at once.
  useEffect(() => {
    const frame = requestAnimationFrame(() =>
      slot.current?.measure((_x, _y, _width, height) => latestDismissal.current(height)),
    );
    return () => cancelAnimationFrame(frame);
  }, [panel]);

  const content = useMemo(() => shown && renderPanel(shown), [shown, renderPanel]);
  return (
    <View
      {...keepsFieldFocus}
      {...(active && { nativeID: "pelio-chat-ime-dock" })}
      collapsable={false}
      style={[styles.frame, { bottom: overKeyboard }]}
    >
      <Animated.View
        nativeID="pelio-chat-panel-dock"
        collapsable={false}
        // A browser knows this style only from a style sheet, which a view that moves has not.
        pointerEvents="box-none"
        style={[styles.dock, motion.slide]}
      >
        {props.children}
      </Animated.View>
      <Animated.View
        ref={slot}
        nativeID="pelio-chat-panel-slot"
        collapsable={false}
        onLayout={({ nativeEvent }) => dismissWhenCovered(nativeEvent.layout.height)}
        style={[
          styles.slot,
          { height: slotHeight, pointerEvents: isOpen ? "auto" : "none" },
          motion.reveal,
        ]}
      >
        <View
          {...(isDraft && { nativeID: "pelio-chat-media-draft" })}
          collapsable={false}
          onLayout={({ nativeEvent }) => {
            if (panel === "draft") setDraftHeight(Math.ceil(nativeEvent.layout.height));
          }}
          style={
            isPicker && {
              height: keyboard.pickerHeight,
              backgroundColor: theme.dark ? "#110e0d" : "#fbf8f5",
            }
          }
        >
          {content}
        </View>
      </Animated.View>
    </View>
  );
}

/** Moves dock and slot with the visible height of the panel, without drawing anything anew. */
export function useAndroidPanelMotion(
  restingLift: number,
  slotHeight: number,
  handOver: boolean,
  target: number,
) {
  const visibleHeight = useSharedValue(0);
  const slide = useAnimatedStyle(() => {
    const height = handOver ? target : visibleHeight.value;
    return { transform: [{ translateY: -Math.max(restingLift, height) }] };
  });
  const reveal = useAnimatedStyle(() => {
    const height = handOver ? target : visibleHeight.value;
    // What comes in the place of a higher panel is in its own at once: the dock sinks onto it.
    return { transform: [{ translateY: Math.max(0, slotHeight - height) }] };
  });
  return { visibleHeight, slide, reveal };
}

const styles = StyleSheet.create({
  frame: {
    position: "absolute",
    top: 0,
    left: 0,
    right: 0,
    zIndex: 10,
    overflow: "hidden",
    pointerEvents: "box-none",
  },
  dock: {
    position: "absolute",
    left: 0,
    right: 0,
    bottom: 0,
    paddingBottom: DOCK_GAP,
  },
  slot: { position: "absolute", left: 0, right: 0, bottom: 0, overflow: "hidden" },
});
