import { useCallback, useEffect, useRef, useState } from "react";
import {
  ActivityIndicator,
  FlatList,
  Pressable,
  StyleSheet,
  Text,
  useWindowDimensions,
  View,
} from "react-native";
import Animated, { useAnimatedStyle } from "react-native-reanimated";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { sortMessagesForForward } from "../../../core/session/forwarding";
import { keepsFieldFocus } from "../../../platform/fieldFocus";
import type { ShareTarget } from "../../contacts/sharing/shareTargets";
import { useShareTargets } from "../../contacts/sharing/useShareTargets";
import { useLocale } from "../../i18n/LocaleContext";
import { Empty } from "../../ui/Empty";
import { SecondTapShield } from "../../ui/feedback/SecondTapShield";
import { useCloseOnBack } from "../../ui/feedback/useCloseOnBack";
import { useDialogFocus } from "../../ui/feedback/useDialogFocus";
import { HeaderButton } from "../../ui/HeaderButton";
import { RowVisibility, useRowVisibility } from "../../ui/lists/rowVisibility";
import { SearchField } from "../../ui/lists/SearchField";
import { useProduct } from "../../ui/page/productContext";
import { errorText } from "../../ui/page/texts";
import { useLatest } from "../../ui/page/useLatest";
import { useStore } from "../../ui/page/useStore";
import { useTheme } from "../../ui/theme/ThemeContext";
import { UnbrokenText } from "../../ui/theme/UnbrokenText";
import { useChatKeyboard } from "../composer/keyboardArea";
import type { ForwardSheetProps } from "../media/view/ForwardSheet";
import { ForwardRun } from "./ForwardRun";
import { ForwardTargetRow } from "./ForwardTargetRow";
import { forwardNativeMessages } from "./forwardNativeMessages";
import { useOpeningMotion } from "./useOpeningMotion";

const SPRING = { damping: 26, stiffness: 320, mass: 0.72, overshootClamping: true };
const CLOSING_MS = 150;

/** Asks where messages go, and sends them there. */
export function MessageForwardSheet(props: ForwardSheetProps) {
  const { messages, currentConversationId } = props;
  const product = useProduct();
  const { api, session, active } = product;
  const theme = useTheme();
  const { choose, language, rowDirection, textAlign } = useLocale();
  const { height } = useWindowDimensions();
  const { top, bottom } = useSafeAreaInsets();
  const keyboard = useChatKeyboard();
  const dialog = useDialogFocus();
  const [query, setQuery] = useState("");
  const targets = useShareTargets(product, query, "forward");
  const { visibleKeys, viewabilityConfig, onViewableItemsChanged } = useRowVisibility();

  const [run] = useState(() => new ForwardRun(forwardNativeMessages));
  const { progress, failure } = useStore(run);
  const { shown, cancel } = useSheetMotion(run, props.onClose, props.onLeft);
  const choice = useLatest(async (target: ShareTarget) => {
    const done = await run.to(target, messages, api, session);
    if (done) props.onCompleted(done.target, done.title, done.result);
  });
  const onPress = useCallback((target: ShareTarget) => void choice.current(target), [choice]);

  const backdrop = useAnimatedStyle(() => ({ opacity: shown.value }));
  const sheet = useAnimatedStyle(() => ({
    transform: [{ translateY: (1 - shown.value) * height * 0.72 }],
  }));
  return (
    <View
      ref={dialog}
      {...keepsFieldFocus}
      accessibilityViewIsModal
      aria-modal
      role="dialog"
      aria-label={choose("转发给…", "Forward to…")}
      style={[styles.overlay, { paddingTop: top + 8, paddingBottom: keyboard.height }]}
    >
      <Animated.View style={[styles.backdrop, backdrop]}>
        <Pressable
          role="button"
          aria-label={choose("取消", "Cancel")}
          tabIndex={-1}
          onPress={cancel}
          style={styles.fill}
        />
      </Animated.View>
      <Animated.View
        style={[
          styles.sheet,
          { height: Math.min(560, height * 0.78) },
          { paddingBottom: keyboard.height > 0 ? 12 : Math.max(12, bottom) },
          { backgroundColor: theme.dark ? "#1b1817" : theme.surface },
          sheet,
        ]}
      >
        <View style={[styles.handle, { backgroundColor: theme.line }]} />
        <View style={[styles.header, { flexDirection: rowDirection }]}>
          <View style={styles.titles}>
            <UnbrokenText role="heading" style={[styles.title, { color: theme.text, textAlign }]}>
              {choose("转发给…", "Forward to…")}
            </UnbrokenText>
            <Text
              aria-live="polite"
              style={[styles.subtitle, { color: theme.secondary, textAlign }]}
            >
              {progress
                ? choose("正在转发 {value0} / {value1}…", "Forwarding {value0} / {value1}…", {
                    value0: progress.done,
                    value1: progress.total,
                  })
                : choose("共 {value0} 条消息", "{value0} messages", {
                    value0: sortMessagesForForward(messages).length,
                  })}
            </Text>
          </View>
          {progress ? (
            <ActivityIndicator color={theme.accentText} style={styles.spinner} />
          ) : (
            <HeaderButton title="取消" icon="close" color={theme.secondary} onPress={cancel} />
          )}
        </View>
        <SearchField
          value={query}
          onChangeText={setQuery}
          placeholder={choose("搜索聊天或联系人", "Search chats or contacts")}
        />
        {failure ? (
          <Text role="alert" style={[styles.failure, { color: theme.danger, textAlign }]}>
            {errorText(failure.cause, language)}
          </Text>
        ) : null}
        <FlatList
          data={targets}
          keyExtractor={({ key }) => key}
          extraData={progress !== undefined}
          keyboardShouldPersistTaps="handled"
          viewabilityConfig={viewabilityConfig}
          onViewableItemsChanged={onViewableItemsChanged}
          ListEmptyComponent={
            <Empty
              title={choose("没有可转发的聊天", "No chats available")}
              detail={choose(
                "请先添加联系人或打开一个聊天。",
                "Add a contact or open a chat first.",
              )}
            />
          }
          renderItem={({ item }) => (
            <RowVisibility store={visibleKeys} id={item.key}>
              {(visible) => (
                <ForwardTargetRow
                  target={item}
                  isCurrentChat={
                    item.kind === "conversation" && item.conversation.id === currentConversationId
                  }
                  disabled={progress !== undefined}
                  readPhoto={visible && active}
                  onPress={onPress}
                />
              )}
            </RowVisibility>
          )}
        />
      </Animated.View>
      <SecondTapShield />
    </View>
  );
}

/**
 * The sheet comes up, and closes once: by its button, beside it, or by the back button. Only the first two stop what is
 * on its way: whoever goes back, or is led elsewhere, has forwarded it all the same.
 */
function useSheetMotion(run: ForwardRun, onClose: () => void, onLeft?: () => void) {
  const { progress, leave } = useOpeningMotion({ spring: SPRING, closingMs: CLOSING_MS, onClose });
  // Taken away by another page, it has closed as well.
  const isMounted = useRef(false);
  useEffect(() => {
    isMounted.current = true;
    return () => {
      isMounted.current = false;
      // React may take a page away and bring it back in the same moment.
      queueMicrotask(() => {
        if (!isMounted.current) run.close();
      });
    };
  }, [run]);
  const close = () => {
    if (run.close()) leave();
  };
  const cancel = () => {
    run.stop();
    close();
  };
  useCloseOnBack(() => {
    if (run.getSnapshot().progress) onLeft?.();
    close();
  });
  return { shown: progress, cancel };
}

const styles = StyleSheet.create({
  overlay: {
    ...StyleSheet.absoluteFill,
    zIndex: 110,
    justifyContent: "flex-end",
  },
  fill: { flex: 1 },
  backdrop: {
    ...StyleSheet.absoluteFill,
    backgroundColor: "#00000087",
  },
  sheet: {
    flexShrink: 1,
    paddingTop: 8,
    borderTopLeftRadius: 24,
    borderTopRightRadius: 24,
  },
  handle: { alignSelf: "center", width: 36, height: 4, borderRadius: 2 },
  header: { minHeight: 56, paddingHorizontal: 20, alignItems: "center", gap: 8 },
  titles: { flex: 1, minWidth: 0 },
  title: { fontSize: 17, lineHeight: 23, fontWeight: "600" },
  subtitle: { fontSize: 13, lineHeight: 18 },
  spinner: { width: 44 },
  failure: { paddingHorizontal: 20, paddingBottom: 8, fontSize: 14, lineHeight: 20 },
});
