import { withoutPiledMarks } from "../kernel/textBounds";
import { attachmentLabel } from "../messages/attachments";
import type { AttachmentMessage, ChatMessage, SystemMessage } from "../messages/chatMessage";
import { shownFileName } from "../messages/fileDisplay";
import type { MessagePin } from "../messages/pinRecords";
import type { InvitationShareResult } from "../social/contacts/groupInvitationLink";
import { parseGroupInvitation } from "../social/contacts/groupInvitationLink";
import {
  messageCardLabel,
  parseContactShare,
  parseMessageCard,
} from "../social/contacts/shareLinks";
import { productErrorMessage } from "./failureTexts";
import { localize } from "./localize";

export const systemEventTexts: Readonly<Record<SystemMessage["event"], string>> = {
  "friend-added": "You are now contacts. You can start chatting.",
  "group-created": "Group created",
  "group-info-updated": "Group info updated",
  "group-member-left": "A member left the group",
  "group-owner-transferred": "Group owner changed",
  "group-member-removed": "A member was removed",
  "group-members-invited": "Members joined the group",
  "group-member-joined": "A member joined the group",
  "group-dismissed": "Group disbanded",
  "group-member-muted": "A member was muted",
  "group-member-unmuted": "A member was unmuted",
  "group-muted": "Group muted",
  "group-unmuted": "Group unmuted",
  "group-announcement-updated": "Group announcement updated",
  "group-name-updated": "Group name updated",
};

/** One line for a message, as the chat list and the timeline's badges show it. */
export function chatMessageText(message: ChatMessage, language = "zh-CN"): string {
  switch (message.kind) {
    case "text": {
      const card = parseMessageCard(message.text);
      return card
        ? messageCardLabel(card, (zh, en) => localize(zh, en, language))
        : withoutPiledMarks(message.text);
    }
    case "image":
      return localize("图片", "Photo", language);
    case "attachment":
      return attachmentText(message.attachment, language);
    case "system":
      return localize(message.label, systemEventTexts[message.event], language);
    case "revoked":
      return localize(message.label, "Message deleted", language);
    default:
      return localize(message.label, "Unsupported message", language);
  }
}

const attachmentTexts = {
  voice: "Voice message",
  video: "Video",
  gif: "GIF sticker",
} as const;

function attachmentText(attachment: AttachmentMessage["attachment"], language: string): string {
  if (attachment.kind === "file") return shownFileName(attachment.fileName);
  return localize(attachmentLabel(attachment), attachmentTexts[attachment.kind], language);
}

/** One line for a pinned message, from the short text that the server keeps of it. */
export function messagePinText(pin: MessagePin | undefined, language: string): string {
  if (!pin?.available) return localize("原消息不可用", "Original message unavailable", language);
  return shortMessageText(pin.preview, language) || localize("媒体消息", "Media message", language);
}

/** One line for the beginning of a text, as it is quoted: nobody reads the link of a card. */
export function shortMessageText(preview: string, language: string): string {
  // The server cuts what is long, a link maybe within a letter of the name.
  const link = preview.replace(/%[0-9A-F]?$/, "");
  if (preview.startsWith("velmar-chat://group?")) {
    const title = localize("群组邀请", "Group invitation", language);
    return withName(title, parseGroupInvitation(link)?.name);
  }
  if (preview.startsWith("velmar-chat://contact?")) {
    const title = localize("联系人名片", "Contact card", language);
    return withName(title, parseContactShare(link)?.displayName);
  }
  return preview;
}

function withName(title: string, name: string | undefined): string {
  return name === undefined ? title : `${title} · ${name.replace(/\s*\ufffd+$/, "")}`;
}

/** What became of a group invitation that was shared into one chat. */
export function invitationShareResultLabel(
  result: InvitationShareResult,
  language: string,
): string {
  if (result.status === "rejected") return productErrorMessage(result.error, language);
  if (result.status === "confirmed") return localize("已分享", "Shared", language);
  return localize(
    "发送结果尚未确认，请在会话中核对。",
    "Delivery is unconfirmed. Check the conversation.",
    language,
  );
}
