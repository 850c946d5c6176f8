import type { ReactNode } from "react";
import { Pressable, StyleSheet, Text, View } from "react-native";
import type { ConversationSummary } from "../../../core/messages/chats/ConversationSummary";
import { useLocale } from "../../i18n/LocaleContext";
import { NativeIcon } from "../../ui/icons/NativeIcon";
import { decoration } from "../../ui/theme/hidden";
import { s } from "../../ui/theme/styles";
import { BellMark } from "./BellMark";

export interface SwipeActionsProps {
  readonly conversation: ConversationSummary;
  /** The row is open; otherwise the buttons can't be seen, touched or read. */
  readonly enabled: boolean;
  readonly onPin: () => void;
  readonly onMute: () => void;
  readonly onDelete: () => void;
}

/** The three things that a swipe offers. They keep their places in every language. */
export function SwipeActions({
  conversation: { isPinned = false, notificationsMuted = false },
  enabled,
  onPin,
  onMute,
  onDelete,
}: SwipeActionsProps) {
  const { choose } = useLocale();
  return (
    <View
      {...(enabled ? undefined : decoration)}
      style={[styles.actions, { pointerEvents: enabled ? "auto" : "none" }]}
    >
      <SwipeAction
        label={isPinned ? choose("取消置顶", "Unpin") : choose("置顶", "Pin")}
        fill="#b8edd0"
        color="#165d3b"
        enabled={enabled}
        onPress={onPin}
      >
        <View style={styles.upward}>
          <NativeIcon name="chevron-right" size={22} color="#165d3b" />
        </View>
      </SwipeAction>
      <SwipeAction
        label={notificationsMuted ? choose("取消静音", "Sound on") : choose("静音", "Mute")}
        fill="#858991"
        color="#fff"
        enabled={enabled}
        onPress={onMute}
      >
        <BellMark size={22} color="#fff" crossed={!notificationsMuted} />
      </SwipeAction>
      <SwipeAction
        label={choose("删除", "Delete")}
        spoken={choose("删除聊天", "Delete chat")}
        hint={choose(
          "从你的所有设备删除，对方记录保留。",
          "Delete from all your devices. The other person keeps their copy.",
        )}
        fill="#f5222d"
        color="#fff"
        enabled={enabled}
        onPress={onDelete}
      >
        <NativeIcon name="trash" size={22} color="#fff" />
      </SwipeAction>
    </View>
  );
}

interface SwipeActionProps {
  readonly label: string;
  readonly spoken?: string;
  readonly hint?: string;
  readonly fill: string;
  readonly color: string;
  readonly enabled: boolean;
  readonly onPress: () => void;
  readonly children: ReactNode;
}

function SwipeAction({
  label,
  spoken = label,
  hint,
  fill,
  color,
  enabled,
  onPress,
  children,
}: SwipeActionProps) {
  return (
    <Pressable
      role="button"
      aria-label={spoken}
      accessibilityHint={hint}
      disabled={!enabled}
      tabIndex={enabled ? 0 : -1}
      onPress={onPress}
      style={({ pressed }) => [styles.action, { backgroundColor: fill }, pressed && s.dim]}
    >
      {color === "#fff" ? <View style={styles.shade} /> : null}
      {children}
      <Text numberOfLines={1} style={[styles.label, { color }]}>
        {label}
      </Text>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  actions: { flex: 1, flexDirection: "row" },
  action: { flex: 1, alignItems: "center", justifyContent: "center", gap: 6, padding: 4 },
  /** Under white text, which could hardly be read on the bare colours. */
  shade: { ...StyleSheet.absoluteFill, backgroundColor: "#00000024" },
  upward: { transform: [{ rotate: "-90deg" }] },
  label: { fontSize: 12, lineHeight: 16 },
});
