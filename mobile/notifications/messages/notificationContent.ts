import type { AccountPreferences } from "../../../core/api/accountRecords";
import { translate } from "../../../core/i18n/localizedText";
import { chatMessageText } from "../../../core/i18n/messageTexts";
import { type AccountLanguage, resolveAccountLanguage } from "../../../core/kernel/languages";
import type { ChatMessage, TextMessage } from "../../../core/messages/chatMessage";
import { type NativeNotificationContext, nativeNotificationTitle } from "./notificationContext";
import type { NativeNotificationTarget } from "./notificationTarget";

const PREVIEW_LENGTH = 80;

const ATTACHMENT_WORDS = {
  voice: "语音消息",
  video: "视频",
  gif: "GIF 表情",
  file: "文件",
} as const;

/** What a message notification says and carries. `locales`: the person's languages, the preferred one first. */
export function messageNotificationContent(
  context: NativeNotificationContext,
  target: NativeNotificationTarget,
  message: ChatMessage,
  preferences: AccountPreferences,
  locales: readonly string[],
) {
  const { preview, sound } = preferences.notifications;
  const language = resolveAccountLanguage(preferences.language, locales);
  const { scopeKey, generation, conversationId, clientMsgId, ownerId } = target;
  return {
    title: nativeNotificationTitle({ ...context, preferences }, target),
    body:
      preview && message.kind === "text"
        ? textOf(message, language)
        : translate(preview ? wordFor(message) : "收到一条新消息", language),
    sound,
    data: { scopeKey, generation, conversationId, clientMsgId, ownerId, preview },
  };
}

function wordFor(message: ChatMessage): string {
  if (message.kind === "image") return "图片";
  if (message.kind === "attachment") return ATTACHMENT_WORDS[message.attachment.kind];
  return "新消息";
}

/** A shared contact or an invitation goes by its label, as in the list of chats. */
function textOf(message: TextMessage, language: AccountLanguage): string {
  const text = chatMessageText(message, language);
  return text === message.text ? shortened(text) : text;
}

/** An emoji is two units long: one that the end would cut in half is left out. */
function shortened(text: string): string {
  const isCut = (text.codePointAt(PREVIEW_LENGTH - 1) ?? 0) > 0xffff;
  return text.slice(0, isCut ? PREVIEW_LENGTH - 1 : PREVIEW_LENGTH);
}
