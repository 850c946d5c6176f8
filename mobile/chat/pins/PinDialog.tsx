import { useEffect, useState } from "react";
import { Pressable, StyleSheet, Text, View } from "react-native";
import { messagePinText } from "../../../core/i18n/messageTexts";
import type { ChatMessage } from "../../../core/messages/chatMessage";
import type { MessagePin } from "../../../core/messages/pinRecords";
import type { PinnedChat } from "../../../core/messages/pins/PinnedChat";
import type { PinnedChatState } from "../../../core/messages/pins/pinnedChatState";
import { useLocale } from "../../i18n/LocaleContext";
import { Action } from "../../ui/Action";
import { DialogWindow } from "../../ui/feedback/DialogWindow";
import { FeedbackCard } from "../../ui/feedback/FeedbackCard";
import { HeaderButton } from "../../ui/HeaderButton";
import { useChatPage } from "../../ui/page/productContext";
import { errorText } from "../../ui/page/texts";
import { s } from "../../ui/theme/styles";
import { useTheme } from "../../ui/theme/ThemeContext";
import type { MobileTheme } from "../../ui/theme/theme";
import { UnbrokenText } from "../../ui/theme/UnbrokenText";

export interface PinDialogProps {
  readonly visible: boolean;
  readonly store: PinnedChat;
  readonly view: PinnedChatState;
  /** With a message the dialog pins it, else it lists all pins. */
  readonly target: ChatMessage | undefined;
  readonly group: boolean;
  readonly close: () => void;
  readonly onOpen: (pin: MessagePin) => void;
}

export function PinDialog({ visible, store, view, target, group, close, onOpen }: PinDialogProps) {
  const theme = useTheme();
  const { choose, language, textAlign } = useLocale();
  const { busy, error, refreshError } = view;
  const leave = () => {
    if (!busy) close();
  };
  const failure = error ?? refreshError;
  const title = choose("置顶消息", "Pinned messages");
  return (
    <DialogWindow visible={visible} label={title} shade="#00000087" onClose={leave}>
      <FeedbackCard title={title}>
        {target ? (
          <PinQuestion store={store} view={view} target={target} group={group} onPinned={close} />
        ) : (
          <PinList store={store} view={view} group={group} onOpen={onOpen} />
        )}
        {failure === undefined ? null : (
          <Text role="alert" style={[styles.failure, { color: theme.danger, textAlign }]}>
            {errorText(failure, language)}
          </Text>
        )}
        {refreshError === undefined ? null : (
          <Action title="重新加载" secondary onPress={() => void store.refresh()} />
        )}
        <Action title="取消" secondary disabled={busy} onPress={leave} />
      </FeedbackCard>
    </DialogWindow>
  );
}

interface PinQuestionProps extends Pick<PinDialogProps, "store" | "view" | "group"> {
  readonly target: ChatMessage;
  readonly onPinned: () => void;
}

function PinQuestion({ store, view, target, group, onPinned }: PinQuestionProps) {
  const { choose } = useLocale();
  const { ready } = useChatPage();
  const [visibility, setVisibility] = useState<MessagePin["visibility"]>("personal");
  // Each message is asked about anew.
  useEffect(() => {
    setVisibility("personal");
  }, [target, group]);
  const pin = async () => {
    if (await store.pin(target, group ? "shared" : visibility)) onPinned();
  };
  const choice = (value: MessagePin["visibility"], label: string) => (
    <VisibilityChoice
      label={label}
      chosen={visibility === value}
      onPress={() => setVisibility(value)}
    />
  );
  return (
    <>
      {group ? null : (
        <View role="radiogroup" style={styles.choices}>
          {choice("personal", choose("仅自己可见", "Only visible to me"))}
          {choice("shared", choose("双方可见", "Visible to both"))}
        </View>
      )}
      <Action
        title={choose("确认置顶", "Pin message")}
        disabled={!ready || view.busy || (group && !view.canManageShared)}
        onPress={() => void pin()}
      />
    </>
  );
}

interface VisibilityChoiceProps {
  readonly label: string;
  readonly chosen: boolean;
  readonly onPress: () => void;
}

function VisibilityChoice({ label, chosen, onPress }: VisibilityChoiceProps) {
  const theme = useTheme();
  return (
    <Pressable
      role="radio"
      aria-checked={chosen}
      onPress={onPress}
      style={({ pressed }) => [
        styles.choice,
        { borderColor: chosen ? theme.accentLine : lineOnCard(theme) },
        pressed && s.dim,
      ]}
    >
      <UnbrokenText style={[styles.choiceText, { color: theme.text }]}>{label}</UnbrokenText>
    </Pressable>
  );
}

function PinList({
  store,
  view,
  group,
  onOpen,
}: Pick<PinDialogProps, "store" | "view" | "group" | "onOpen">) {
  const theme = useTheme();
  const { choose, language, rowDirection, textAlign } = useLocale();
  const { pins, busy, canManageShared } = view;
  const audience = ({ visibility }: MessagePin) => {
    if (visibility === "personal") return choose("仅自己可见", "Only visible to me");
    return group ? choose("群内可见", "Visible to group") : choose("双方可见", "Visible to both");
  };
  return pins.map((pin) => (
    <View
      key={pin.id}
      style={[styles.row, { flexDirection: rowDirection, borderColor: lineOnCard(theme) }]}
    >
      <Pressable
        role="button"
        disabled={busy || !pin.available}
        onPress={() => onOpen(pin)}
        style={({ pressed }) => [styles.pin, (pressed || !pin.available) && s.dim]}
      >
        <Text numberOfLines={2} style={[styles.text, { color: theme.text, textAlign }]}>
          {messagePinText(pin, language)}
        </Text>
        <UnbrokenText style={[styles.audience, { color: theme.secondary, textAlign }]}>
          {audience(pin)}
        </UnbrokenText>
      </Pressable>
      {pin.visibility === "personal" || canManageShared ? (
        <HeaderButton
          title={choose("取消置顶", "Unpin")}
          icon="close"
          color={theme.secondary}
          disabled={busy}
          onPress={() => void store.remove(pin)}
        />
      ) : null}
    </View>
  ));
}

/** The card of a dark dialog is almost as light as the lines of pages. */
const lineOnCard = ({ dark, line }: MobileTheme) => (dark ? "#ffffff24" : line);

const styles = StyleSheet.create({
  failure: { marginTop: 12, fontSize: 14, lineHeight: 20 },
  choices: { gap: 10, marginBottom: 14 },
  choice: {
    minHeight: 46,
    paddingHorizontal: 14,
    borderRadius: 14,
    borderWidth: 1.5,
    justifyContent: "center",
  },
  choiceText: { fontSize: 15, lineHeight: 21 },
  row: { alignItems: "center", borderBottomWidth: StyleSheet.hairlineWidth },
  pin: { flex: 1, minWidth: 0, minHeight: 56, paddingVertical: 8, justifyContent: "center" },
  text: { fontSize: 15, lineHeight: 20 },
  audience: { fontSize: 12, lineHeight: 17 },
});
