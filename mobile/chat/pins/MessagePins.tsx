import { memo, useEffect, useState } from "react";
import { Pressable, StyleSheet, Text } from "react-native";
import { messagePinText } from "../../../core/i18n/messageTexts";
import type { ChatMessage } from "../../../core/messages/chatMessage";
import type { MessagePin } from "../../../core/messages/pinRecords";
import type { PinnedChat } from "../../../core/messages/pins/PinnedChat";
import type { PinnedChatState } from "../../../core/messages/pins/pinnedChatState";
import { useLocale } from "../../i18n/LocaleContext";
import { Feedback } from "../../ui/feedback/feedback";
import { HeaderButton } from "../../ui/HeaderButton";
import { useChatPage } from "../../ui/page/productContext";
import { errorText } from "../../ui/page/texts";
import { useKeptWhileAway } from "../../ui/page/useKeptWhileAway";
import { useSideBySide } from "../../ui/theme/narrowWindow";
import { s } from "../../ui/theme/styles";
import { useTheme } from "../../ui/theme/ThemeContext";
import { ChatGlassPill } from "../composer/GlassPill";
import { PinDialog } from "./PinDialog";

export interface MessagePinsProps {
  readonly store: PinnedChat;
  readonly view: PinnedChatState;
  /** The loaded history, in which a pinned message may already be. */
  readonly getLoaded: () => readonly ChatMessage[];
  /** The message that is about to be pinned. */
  readonly target: ChatMessage | undefined;
  readonly clearTarget: () => void;
  readonly group: boolean;
}

/** The bar of pinned messages below the header, with its list and the question how to pin. */
export const MessagePins = memo(function MessagePins({
  store,
  view,
  getLoaded,
  target,
  clearTarget,
  group,
}: MessagePinsProps) {
  const { active, ready } = useChatPage();
  const { language } = useLocale();
  const [listing, setListing] = useState(false);
  // The list belongs to its store.
  useEffect(() => {
    setListing(false);
  }, [store]);

  const locate = (pin: MessagePin) => void store.locate(pin, getLoaded());
  const close = () => {
    setListing(false);
    clearTarget();
    store.clearError();
  };
  const isOpen = active && (listing || target !== undefined);
  const { selectedId, busy, error, refreshError } = view;
  const pins =
    useKeptWhileAway(view.pins.length > 0 ? view.pins : undefined, active && ready) ?? [];
  const readable = pins.filter(({ available }) => available);
  const shown = readable.find(({ id }) => id === selectedId) ?? readable[0] ?? pins[0];
  return (
    <>
      <Feedback
        error={error === undefined ? undefined : errorText(error, language)}
        // An open dialog goes on showing it.
        setError={isOpen ? undefined : () => store.clearError()}
      />
      {shown ? (
        <PinnedBar
          pin={shown}
          busy={busy}
          onPress={() => locate(shown)}
          onList={() => setListing(true)}
        />
      ) : refreshError !== undefined ? (
        <FailedBar onPress={() => void store.refresh()} />
      ) : null}
      <PinDialog
        visible={isOpen}
        store={store}
        view={view}
        target={target}
        group={group}
        close={close}
        onOpen={(pin) => {
          setListing(false);
          locate(pin);
        }}
      />
    </>
  );
});

interface PinnedBarProps {
  readonly pin: MessagePin;
  readonly busy: boolean;
  readonly onPress: () => void;
  readonly onList: () => void;
}

function PinnedBar({ pin, busy, onPress, onList }: PinnedBarProps) {
  const theme = useTheme();
  const { choose, language, rowDirection, textAlign } = useLocale();
  const sideBySide = useSideBySide();
  const title = [
    choose("置顶", "Pinned"),
    ...(pin.visibility === "personal" ? [choose("仅自己", "Only me")] : []),
  ].join(" · ");
  return (
    <ChatGlassPill radius={18} style={[styles.bar, { flexDirection: rowDirection }]}>
      <Pressable
        role="button"
        disabled={busy}
        onPress={onPress}
        style={({ pressed }) => [styles.main, sideBySide, (pressed || busy) && s.dim]}
      >
        <Text numberOfLines={1} style={[styles.title, { color: theme.accentText, textAlign }]}>
          {title}
        </Text>
        <Text numberOfLines={1} style={[styles.text, { color: theme.text, textAlign }]}>
          {messagePinText(pin, language)}
        </Text>
      </Pressable>
      <HeaderButton
        title={choose("所有置顶消息", "All pinned messages")}
        icon="more"
        color={theme.secondary}
        onPress={onList}
      />
    </ChatGlassPill>
  );
}

function FailedBar({ onPress }: { readonly onPress: () => void }) {
  const theme = useTheme();
  const { choose, rowDirection, textAlign } = useLocale();
  return (
    <ChatGlassPill radius={18} style={[styles.bar, { flexDirection: rowDirection }]}>
      <Pressable
        role="button"
        onPress={onPress}
        style={({ pressed }) => [styles.main, { flexDirection: rowDirection }, pressed && s.dim]}
      >
        <Text numberOfLines={1} style={[styles.text, { color: theme.secondary, textAlign }]}>
          {`${choose("置顶消息", "Pinned messages")} · ${choose("加载失败，点击重试", "Unable to load. Tap to retry")}`}
        </Text>
      </Pressable>
    </ChatGlassPill>
  );
}

const styles = StyleSheet.create({
  bar: { minHeight: 42, marginTop: 2, marginHorizontal: 18, alignItems: "center" },
  main: { flex: 1, minHeight: 42, paddingHorizontal: 14, alignItems: "center", gap: 8 },
  title: { flexShrink: 0, fontSize: 13, lineHeight: 18, fontWeight: "600" },
  text: { flex: 1, minWidth: 0, fontSize: 14, lineHeight: 19 },
});
