import type { Locale } from "../../../core/i18n/locale";
import { messageText } from "../../ui/page/texts";
import { type ChatItem, isMessageRow } from "../state/rowKinds";
import { SEND_STATUS_LABELS } from "./sendStatusLabels";

interface RowLabelContext {
  readonly ownUserId: string;
  readonly originalTitle: string;
  readonly locale: Locale;
}

/** What a screen reader says of a row: who wrote, and what. */
export function rowLabel(
  message: ChatItem,
  { ownUserId, originalTitle, locale }: RowLabelContext,
): string {
  const { choose, t, language } = locale;
  const isOwn = message.senderId === ownUserId;
  const sender = ("senderName" in message && message.senderName) || originalTitle;
  const content = isMessageRow(message)
    ? messageText(message, language)
    : `${
        message.kind === "gif-upload" ? "GIF" : choose("语音消息", "Voice message")
      } · ${t(SEND_STATUS_LABELS[message.status])}`;
  return choose("{value0}：{value1}", "{value0}: {value1}", {
    value0: isOwn ? choose("你", "You") : sender,
    value1: content,
  });
}
