import { Pressable, StyleSheet, Text, View } from "react-native";
import { shortMessageText } from "../../../core/i18n/messageTexts";
import { shownTime } from "../../../core/messages/chatMessage";
import type { ReplyReference } from "../../../core/messages/replyReference";
import { GroupInvitationMessage } from "../../contacts/sharing/GroupInvitationMessage";
import { useLocale } from "../../i18n/LocaleContext";
import { messageText } from "../../ui/page/texts";
import { useTheme } from "../../ui/theme/ThemeContext";
import { NativeMentionTargets } from "../composer/mentionChips";
import { isMessageRow, mediaLook } from "../state/rowKinds";
import { chatCalendar } from "./chatCalendar";
import { MediaContent } from "./MediaContent";
import { NativeMessageReceipt } from "./MessageReceipt";
import type { MessageRowProps } from "./MessageRow";

export interface MessageContentProps extends MessageRowProps {
  readonly own: boolean;
  readonly showSender: boolean;
  readonly showActions: () => void;
}

/** What stands inside a bubble, from the sender's name down to the time. */
export function MessageContent(props: MessageContentProps) {
  const { message, own, showSender } = props;
  const theme = useTheme();
  const color = own ? theme.outgoingText : theme.text;
  const secondary = own ? theme.outgoingSecondary : theme.secondary;
  const look = mediaLook(message);
  const isOverPicture = look === "gif" || look === "picture";
  const footer = <Footer {...props} color={isOverPicture ? "#ffffff" : secondary} />;
  const reply = message.kind === "text" ? message.replyTo : undefined;
  return (
    <>
      {showSender && look !== "gif" ? (
        <View style={look === "picture" && styles.nameOverPicture}>
          <SenderName {...props} />
        </View>
      ) : null}
      {message.kind === "text" ? <NativeMentionTargets mentions={message.mentions} /> : null}
      {reply ? <Quote reply={reply} own={own} color={color} secondary={secondary} /> : null}
      {look ? (
        <MediaContent {...props} footer={footer} />
      ) : (
        <>
          <Body {...props} color={color} />
          {footer}
        </>
      )}
    </>
  );
}

function SenderName({ message, recipient, events }: MessageContentProps) {
  const theme = useTheme();
  const { textAlign } = useLocale();
  const name = ("senderName" in message && message.senderName) || message.senderId;
  const contact = { userId: message.senderId, displayName: name };
  return (
    <Pressable
      role="button"
      onPress={() => events.current.push({ kind: "contact", contact, groupId: recipient.id })}
    >
      <Text style={[styles.sender, { color: theme.accentText, textAlign }]}>{name}</Text>
    </Pressable>
  );
}

interface QuoteProps {
  readonly reply: ReplyReference;
  readonly own: boolean;
  readonly color: string;
  readonly secondary: string;
}

function Quote({ reply, own, color, secondary }: QuoteProps) {
  const theme = useTheme();
  const { language, t, rtl, textAlign } = useLocale();
  const line = own ? theme.outgoingQuoteLine : theme.accentLine;
  const side = rtl
    ? { borderRightWidth: 2, paddingRight: 8 }
    : { borderLeftWidth: 2, paddingLeft: 8 };
  const quoted =
    reply.state === "available"
      ? shortMessageText(reply.text, language)
      : t(reply.state === "revoked" ? "消息已撤回" : "原消息暂不可用");
  return (
    <View style={[side, { borderColor: line }]}>
      <Text numberOfLines={1} style={[styles.quotedName, { color, textAlign }]}>
        {reply.senderName || t("引用消息")}
      </Text>
      <Text numberOfLines={2} style={[styles.quoted, { color: secondary, textAlign }]}>
        {quoted}
      </Text>
    </View>
  );
}

function Body(props: MessageContentProps & { readonly color: string }) {
  const { message, color, messageSize, latestInvitation, showActions } = props;
  const { language, textAlign } = useLocale();
  if (message.kind === "text") {
    return (
      <GroupInvitationMessage
        text={message.text}
        color={color}
        messageSize={messageSize}
        latestInvitation={latestInvitation}
        onLongPress={showActions}
      />
    );
  }
  const text = isMessageRow(message) ? messageText(message, language) : "";
  const size = { fontSize: messageSize, lineHeight: messageSize + 6 };
  return <Text style={[size, { color, textAlign }]}>{text}</Text>;
}

function Footer({
  message,
  own,
  cell,
  recipient,
  color,
  showActions,
}: MessageContentProps & { readonly color: string }) {
  const { choose, language, rowDirection, rtl } = useLocale();
  const isEdited = isMessageRow(message) && (message.editedAtMs || (message.editRevision ?? 0) > 0);
  return (
    <View
      style={[
        styles.footer,
        { flexDirection: rowDirection, alignSelf: rtl ? "flex-start" : "flex-end" },
      ]}
    >
      {isEdited ? <Text style={[styles.time, { color }]}>{choose("已编辑", "edited")}</Text> : null}
      <Text style={[styles.time, { color }]}>
        {chatCalendar(language).time.format(shownTime(message))}
      </Text>
      {own ? (
        <NativeMessageReceipt
          source={cell}
          group={recipient.kind === "group"}
          color={color}
          onHold={showActions}
        />
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  sender: { fontSize: 13, lineHeight: 18, fontWeight: "600" },
  nameOverPicture: { paddingHorizontal: 12, paddingTop: 8 },
  quotedName: { fontSize: 13, lineHeight: 18, fontWeight: "600" },
  quoted: { fontSize: 13, lineHeight: 18 },
  footer: { alignItems: "center", gap: 4 },
  time: { fontSize: 11, lineHeight: 15, fontVariant: ["tabular-nums"] },
});
