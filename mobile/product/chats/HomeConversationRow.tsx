import { memo } from "react";
import { Pressable, StyleSheet, Text, View } from "react-native";
import type { ConversationSummary } from "../../../core/messages/chats/ConversationSummary";
import { quotedText } from "../../../core/messages/replyReference";
import { useLocale } from "../../i18n/LocaleContext";
import { Avatar } from "../../ui/Avatar";
import { CheckCircle } from "../../ui/icons/CheckCircle";
import { NativeIcon } from "../../ui/icons/NativeIcon";
import { UnreadBadge } from "../../ui/icons/UnreadBadge";
import { RowVisibility, useVisibleKey } from "../../ui/lists/rowVisibility";
import type { VisibleKeyStore } from "../../ui/lists/VisibleKeyStore";
import { messageText } from "../../ui/page/texts";
import { GlassMaterial } from "../../ui/theme/GlassMaterial";
import { decoration } from "../../ui/theme/hidden";
import { useTheme } from "../../ui/theme/ThemeContext";
import { BellMark } from "./BellMark";
import { SwipeChatRow } from "./SwipeChatRow";

/** What a row can ask of its screen. */
export interface ChatRowActions {
  readonly openSwipe: (conversationId: string) => void;
  readonly closeSwipe: (conversationId: string) => void;
  readonly updateConversation: (conversation: ConversationSummary, change: "pin" | "mute") => void;
  readonly confirmDelete: (conversation: ConversationSummary, title: string) => void;
  readonly prepareRow: (conversationId: string) => void;
  readonly pressRow: (conversation: ConversationSummary) => void;
}

export interface HomeConversationRowProps {
  readonly item: ConversationSummary;
  readonly title: string;
  readonly time: string;
  readonly divider: boolean;
  readonly open: boolean;
  readonly visibleKeys: VisibleKeyStore;
  readonly editing: boolean;
  readonly checked: boolean;
  readonly disabled: boolean;
  readonly swipeDisabled: boolean;
  /** Always the same object, so that new handlers redraw no row. */
  readonly actions: { readonly current: ChatRowActions };
}

export const HomeConversationRow = memo(function HomeConversationRow({
  item,
  title,
  time,
  divider,
  open,
  visibleKeys,
  editing,
  checked,
  disabled,
  swipeDisabled,
  actions,
}: HomeConversationRowProps) {
  const theme = useTheme();
  const { rowDirection } = useLocale();
  const label = useRowLabel(item, title, editing ? checked : undefined);
  const { id, recipient, unreadCount } = item;
  // Of a closed row only the picture follows what is on the screen.
  const isOpenInSight = useVisibleKey(visibleKeys, id, open);
  return (
    <SwipeChatRow
      conversation={item}
      open={open}
      visible={isOpenInSight}
      disabled={swipeDisabled}
      onOpen={() => actions.current.openSwipe(id)}
      onClose={() => actions.current.closeSwipe(id)}
      onPin={() => actions.current.updateConversation(item, "pin")}
      onMute={() => actions.current.updateConversation(item, "mute")}
      onDelete={() => actions.current.confirmDelete(item, title)}
    >
      <Pressable
        role="button"
        aria-label={label}
        aria-pressed={editing ? checked : undefined}
        disabled={disabled}
        onPressIn={() => actions.current.prepareRow(id)}
        onPress={() => actions.current.pressRow(item)}
        style={({ pressed }) => [
          styles.row,
          { flexDirection: rowDirection },
          pressed && { backgroundColor: theme.field },
        ]}
      >
        {unreadCount > 0 ? <GlassMaterial tone="row-unread" /> : null}
        {editing ? <CheckCircle checked={checked} /> : null}
        <RowVisibility store={visibleKeys} id={id}>
          {(visible) => (
            <Avatar
              name={item.title}
              size={56}
              showPresence
              readEnabled={visible}
              {...(recipient.kind === "user"
                ? { userId: recipient.id }
                : { groupId: recipient.id })}
            />
          )}
        </RowVisibility>
        {/* The label of the row says it all. */}
        <View
          {...decoration}
          style={[styles.texts, divider && [styles.divider, { borderTopColor: theme.line }]]}
        >
          <View style={[styles.line, { flexDirection: rowDirection }]}>
            <ChatRowTitle title={title} />
            <Text style={[styles.time, { color: theme.secondary }]}>{time}</Text>
          </View>
          <Preview item={item} />
        </View>
      </Pressable>
    </SwipeChatRow>
  );
});

export function ChatRowTitle({ title }: { readonly title: string }) {
  const theme = useTheme();
  const { textAlign } = useLocale();
  return (
    <Text numberOfLines={1} style={[styles.title, { color: theme.text, textAlign }]}>
      {title}
    </Text>
  );
}

function Preview({ item }: { readonly item: ConversationSummary }) {
  const theme = useTheme();
  const { t, language, rowDirection, textAlign } = useLocale();
  const { latestMessage, notificationsMuted, isPinned, unreadCount } = item;
  const text = latestMessage ? quotedText(messageText(latestMessage, language)) : t("开始对话");
  return (
    <View style={[styles.line, { flexDirection: rowDirection }]}>
      <Text numberOfLines={1} style={[styles.preview, { color: theme.secondary, textAlign }]}>
        {text}
      </Text>
      {notificationsMuted ? <BellMark size={16} color={theme.secondary} crossed /> : null}
      {isPinned ? (
        <View style={styles.upward}>
          <NativeIcon name="chevron-right" size={14} color={theme.secondary} />
        </View>
      ) : null}
      <UnreadBadge count={unreadCount} />
    </View>
  );
}

function useRowLabel(
  { isPinned, notificationsMuted, unreadCount }: ConversationSummary,
  title: string,
  selected: boolean | undefined,
): string {
  const { choose } = useLocale();
  const selection =
    selected === undefined
      ? ""
      : selected
        ? choose("，已选择", ", selected")
        : choose("，未选择", ", not selected");
  return choose(
    "{value0}，{value1} 条未读{value2}{value3}{value4}",
    "{value0}, {value1} unread{value2}{value3}{value4}",
    {
      value0: title,
      value1: unreadCount,
      value2: isPinned ? choose("，已置顶", ", pinned") : "",
      value3: notificationsMuted ? choose("，已静音", ", muted") : "",
      value4: selection,
    },
  );
}

const styles = StyleSheet.create({
  row: { minHeight: 78, paddingHorizontal: 16, alignItems: "center", gap: 12 },
  texts: { flex: 1, minWidth: 0, minHeight: 78, justifyContent: "center", gap: 4 },
  divider: { borderTopWidth: StyleSheet.hairlineWidth },
  line: { alignItems: "center", gap: 8 },
  title: { flex: 1, fontSize: 16, lineHeight: 22, fontWeight: "600" },
  time: { fontSize: 13, lineHeight: 18, fontVariant: ["tabular-nums"] },
  preview: { flex: 1, minHeight: 24, fontSize: 14, lineHeight: 24 },
  upward: { transform: [{ rotate: "-90deg" }] },
});
