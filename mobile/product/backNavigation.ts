import { useEffect, useLayoutEffect, useMemo } from "react";
import { Keyboard } from "react-native";
import { Gesture, type PanGesture, PointerType } from "react-native-gesture-handler";
import { Easing, type SharedValue, withTiming } from "react-native-reanimated";
import { scheduleOnRN } from "react-native-worklets";
import { findSnapshotConversation } from "../../core/messages/chats/snapshotConversations";
import type { SessionController } from "../../core/session/SessionController";
import { backButton } from "../../platform/backButton";
import type { NavigationState } from "../ui/page/contracts";
import { useReducedEffects } from "../ui/theme/reducedEffects";
import type { NavigationStore } from "./NavigationStore";
import { frontStack, showsTabBar } from "./navigation";

/** The system's back button: back a page, to the chats, and then out of the app. */
export function useHardwareBack(navigation: NavigationStore): void {
  useEffect(
    () =>
      backButton.subscribe(() => {
        const state = navigation.getSnapshot();
        if (showsTabBar(state) && state.tab === "chats") return false;
        Keyboard.dismiss();
        navigation.dispatch({ type: "back" });
        return true;
      }),
    [navigation],
  );
}

export interface SwipeBackValues {
  readonly dragProgress: SharedValue<number>;
  readonly dragPageKey: SharedValue<number>;
}

const EDGE = 44;
const ACTIVATION = 14;
const SIDEWAYS = 18;
const EASE = Easing.out(Easing.cubic);
const RETURN = { duration: 180, easing: EASE };

/** A swipe from the edge of the screen takes the page on top away. */
export function useSwipeBack(
  navigation: NavigationStore,
  state: NavigationState,
  { dragProgress, dragPageKey }: SwipeBackValues,
  width: number,
  rtl: boolean,
): PanGesture {
  const { reduceMotion, screenReader } = useReducedEffects();
  const stack = frontStack(state);
  const topKey = stack.at(-1)?.key ?? -1;
  const enabled = stack.length > 1 && !reduceMotion && !screenReader;

  // A new page on top begins in its place.
  useLayoutEffect(() => {
    if (state.motion) return;
    dragProgress.value = 0;
    dragPageKey.value = -1;
  }, [state.motion, topKey, dragProgress, dragPageKey]);

  return useMemo(() => {
    const inward = rtl ? -1 : 1;
    const commit = (pageKey: number) => {
      if (!navigation.isOnTop(pageKey)) return;
      Keyboard.dismiss();
      navigation.dispatch({ type: "back", pageKey });
    };
    const giveBack = () => {
      "worklet";
      dragProgress.value = withTiming(0, RETURN, (completed) => {
        if (completed) dragPageKey.value = -1;
      });
    };
    return Gesture.Pan()
      .enabled(enabled)
      .hitSlop(rtl ? { right: 0, width: EDGE } : { left: 0, width: EDGE })
      .activeOffsetX(inward * ACTIVATION)
      .failOffsetY([-SIDEWAYS, SIDEWAYS])
      .onTouchesDown(({ pointerType }, manager) => {
        // A mouse marks text, which begins at the edge.
        if (pointerType === PointerType.MOUSE) manager.fail();
      })
      .onBegin(() => {
        dragPageKey.value = topKey;
      })
      .onUpdate(({ translationX }) => {
        const share = (translationX * inward) / Math.max(1, width);
        dragProgress.value = Math.min(1, Math.max(0, share));
      })
      .onEnd(({ translationX, velocityX }, succeeded) => {
        if (!succeeded) return;
        const isGoing = translationX * inward > 0.28 * width || velocityX * inward > 480;
        if (!isGoing) {
          giveBack();
          return;
        }
        const rest = Math.round((1 - dragProgress.value) * 240);
        const duration = Math.max(90, Math.min(220, rest));
        dragProgress.value = withTiming(1, { duration, easing: EASE }, (completed) => {
          if (completed) scheduleOnRN(commit, topKey);
        });
      })
      .onFinalize((_, succeeded) => {
        if (succeeded || dragProgress.value >= 0.98) return;
        if (dragProgress.value > 0) giveBack();
        else dragPageKey.value = -1;
      });
  }, [navigation, enabled, rtl, topKey, width, dragProgress, dragPageKey]);
}

/** Where a tapped notification leads. */
export function notificationTargets(navigation: NavigationStore, session: SessionController) {
  return {
    onConversation(conversationId: string) {
      const { conversations } = session.snapshot;
      const conversation = findSnapshotConversation(conversations, conversationId);
      if (conversation) navigation.dispatch({ type: "open-chat", conversation });
    },
    onFriendRequests: () => navigation.dispatch({ type: "open-incoming-requests" }),
    onGroupRequests: (groupId: string) =>
      navigation.dispatch({ type: "open-incoming-requests", groupId }),
  };
}
