import { useRef } from "react";
import { Pressable, StyleSheet, Vibration, View } from "react-native";
import { onContextMenu } from "../../../platform/contextMenu";
import { useLocale } from "../../i18n/LocaleContext";
import { Action } from "../../ui/Action";
import { Avatar } from "../../ui/Avatar";
import { useVisibleKey } from "../../ui/lists/rowVisibility";
import { useTheme } from "../../ui/theme/ThemeContext";
import type { ChatCell } from "../state/chatCellSource";
import { nativeMessageHasActions } from "../state/messageActionRules";
import { type ChatItem, isMessageRow, mediaLook } from "../state/rowKinds";
import { BUBBLE_RADIUS } from "./bubblePaint";
import type { ChatRowProps } from "./ChatRow";
import { MessageContent } from "./MessageContent";
import { HOLD_MS } from "./MessageReceipt";
import { rowLabel } from "./rowLabel";

export interface MessageRowProps extends ChatRowProps {
  readonly message: ChatItem;
  readonly cell: ChatCell;
  readonly busy: boolean;
  readonly deleting: boolean;
}

/** Where the menu opens when the bubble can't be measured. */
const SOMEWHERE = { x: 16, y: 180, width: 200, height: 48 };

/** A bubble on its sender's side; in a group with the sender's picture beside it. */
export function MessageRow(props: MessageRowProps) {
  const { message, recipient, ownUserId, originalTitle, paint, selectMode, events } = props;
  const theme = useTheme();
  const locale = useLocale();
  const { choose, rowDirection } = locale;
  const bubble = useRef<View>(null);
  const own = message.senderId === ownUserId;
  const showSender = !own && recipient.kind === "group";
  const { style, fill } = own ? paint.outgoing : paint.incoming;
  const look = mediaLook(message);
  const isPainted = look !== "gif" && look !== "picture";

  const canAct = isMessageRow(message) && !selectMode && !props.deleting;
  const hasActions =
    canAct &&
    props.active &&
    props.ready &&
    !props.busy &&
    nativeMessageHasActions(message, ownUserId);
  const showActions = () => {
    if (!canAct) return;
    try {
      Vibration.vibrate(12);
    } catch {
      // Without a motor the menu opens all the same.
    }
    const open = (anchor: typeof SOMEWHERE) => events.current.actions(message, anchor);
    if (!bubble.current) open(SOMEWHERE);
    bubble.current?.measureInWindow((x, y, width, height) =>
      open(width > 0 ? { x, y, width, height } : SOMEWHERE),
    );
  };

  return (
    <View
      style={[
        styles.line,
        { flexDirection: rowDirection, justifyContent: own ? "flex-end" : "flex-start" },
        selectMode && styles.untouchable,
      ]}
    >
      {showSender ? <SenderAvatar {...props} /> : null}
      <Pressable
        ref={bubble}
        role="group"
        aria-label={rowLabel(message, { ownUserId, originalTitle, locale })}
        {...(hasActions && {
          accessibilityHint: choose(
            "可使用“消息操作”辅助动作。",
            "Use the Message Actions accessibility action.",
          ),
          accessibilityActions: [
            { name: "show-message-actions", label: choose("消息操作", "Message Actions") },
          ],
          onAccessibilityAction: showActions,
          ...onContextMenu(showActions),
        })}
        delayLongPress={HOLD_MS}
        onLongPress={showActions}
        style={[
          styles.bubble,
          { maxWidth: showSender ? "84%" : "86%" },
          isPainted ? style : look === "picture" && { backgroundColor: style.backgroundColor },
          look === "gif" && styles.bare,
          look === "voice" && styles.voice,
        ]}
      >
        {isPainted ? fill : null}
        <MessageContent {...props} own={own} showSender={showSender} showActions={showActions} />
        {own && isMessageRow(message) && message.status === "failed" ? (
          <Action
            title="重试发送"
            secondary
            color={theme.outgoingText}
            disabled={!props.canSend || props.busy}
            onPress={() => events.current.retry(message)}
          />
        ) : null}
      </Pressable>
    </View>
  );
}

function SenderAvatar({
  message,
  recipient,
  originalTitle,
  active,
  visibleStore,
  events,
}: MessageRowProps) {
  const { choose } = useLocale();
  const visible = useVisibleKey(visibleStore, message.clientMsgId);
  const name = ("senderName" in message && message.senderName) || originalTitle;
  const userId = message.senderId;
  const open = () =>
    events.current.push({
      kind: "contact",
      contact: { userId, displayName: name },
      groupId: recipient.id,
    });
  return (
    <Pressable
      role="button"
      aria-label={`${choose("个人资料", "Personal profile")} · ${name}`}
      onPress={open}
      style={styles.avatar}
    >
      <Avatar name={name} userId={userId} size={36} readEnabled={active && visible} />
    </Pressable>
  );
}

const styles = StyleSheet.create({
  line: { flex: 1, minWidth: 0, alignItems: "flex-end", gap: 8 },
  untouchable: { pointerEvents: "none" },
  avatar: { flexShrink: 0 },
  bubble: { borderRadius: BUBBLE_RADIUS, overflow: "hidden", gap: 4, minWidth: 0 },
  bare: { overflow: "visible" },
  voice: { width: 310, maxWidth: "100%", flexShrink: 1 },
});
