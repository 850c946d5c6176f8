import type { GroupSummary } from "../../social/groupRecords";
import type { ConversationAssetCategory } from "../assetRecords";
import type { AttachmentMessage, ChatMessage, ImageMessage, TextMessage } from "../chatMessage";
import { compareTexts } from "./messageKeys";
import { extractMessageLinks } from "./messageLinks";

type MediaMessage = ImageMessage | AttachmentMessage;
type TextReference = Pick<
  TextMessage,
  "scopeKey" | "conversationId" | "clientMsgId" | "editRevision"
>;

export interface MediaAsset {
  readonly kind: "media";
  readonly message: MediaMessage;
}
export interface FileAsset {
  readonly kind: "file";
  readonly message: AttachmentMessage;
}
export interface LinkAsset {
  readonly kind: "link";
  readonly message: TextMessage;
  readonly urls: readonly string[];
}
/** Never shown: it keeps the place of a text that an edit may give a link. */
export interface TextWithoutLinks {
  readonly kind: "text-without-links";
  readonly message: TextReference;
}
export interface GroupAsset {
  readonly kind: "group";
  readonly group: GroupSummary;
}
export type MessageAsset = MediaAsset | FileAsset | LinkAsset | TextWithoutLinks;
export type ConversationAsset = MessageAsset | GroupAsset;

/** What the messages share of one category, newest first, with the places of texts without links. */
export function conversationAssetSources(
  messages: readonly ChatMessage[],
  category: ConversationAssetCategory,
): MessageAsset[] {
  return messages
    .filter(({ status }) => status === "server-confirmed")
    .sort(newestFirst)
    .flatMap((message) => assetOf(message, category) ?? []);
}

export function conversationAssetEntries(
  messages: readonly ChatMessage[],
  category: ConversationAssetCategory,
): MessageAsset[] {
  return conversationAssetSources(messages, category).filter(
    ({ kind }) => kind !== "text-without-links",
  );
}

function assetOf(
  message: ChatMessage,
  category: ConversationAssetCategory,
): MessageAsset | undefined {
  if (message.status !== "server-confirmed") return undefined;
  if (message.kind === "text" && category === "links") {
    const urls = extractMessageLinks(message.text);
    return urls.length > 0 ? { kind: "link", message, urls } : withoutText(message);
  }
  if (message.kind === "image" && category === "media") return { kind: "media", message };
  if (message.kind !== "attachment") return undefined;
  if (message.attachment.kind === "file") {
    return category === "files" ? { kind: "file", message } : undefined;
  }
  return category === "media" ? { kind: "media", message } : undefined;
}

function withoutText(message: TextReference): TextWithoutLinks {
  const { scopeKey, conversationId, clientMsgId, editRevision } = message;
  return {
    kind: "text-without-links",
    message: { scopeKey, conversationId, clientMsgId, editRevision },
  };
}

function newestFirst(a: ChatMessage, b: ChatMessage): number {
  if (a.sentAtMs !== b.sentAtMs) return b.sentAtMs - a.sentAtMs;
  if (a.sequence !== undefined && b.sequence !== undefined && a.sequence !== b.sequence) {
    return b.sequence - a.sequence;
  }
  return compareTexts(b.clientMsgId, a.clientMsgId);
}

/** An entry as it is to be shown now, given what the session holds of its message: one entry or none. */
export function visibleConversationAsset(
  asset: ConversationAsset,
  current: ChatMessage | undefined,
): ConversationAsset[] {
  if (asset.kind === "group") return [asset];
  if (!current || !isSameMessage(asset.message, current)) {
    return asset.kind === "text-without-links" ? [] : [asset];
  }
  if (current.kind === "revoked") return [];
  if (asset.kind === "media" || asset.kind === "file") {
    if (current === asset.message) return [asset];
    return toList(assetOf(current, asset.kind === "file" ? "files" : "media"));
  }
  const edited =
    current.kind === "text" &&
    current.status === "server-confirmed" &&
    (current.editRevision ?? 0) > (asset.message.editRevision ?? 0);
  const shown = edited ? assetOf(current, "links") : asset;
  return shown?.kind === "text-without-links" ? [] : toList(shown);
}

function toList(asset: MessageAsset | undefined): MessageAsset[] {
  return asset ? [asset] : [];
}

function isSameMessage(reference: TextReference, message: ChatMessage): boolean {
  return (
    reference.scopeKey === message.scopeKey &&
    reference.conversationId === message.conversationId &&
    reference.clientMsgId === message.clientMsgId
  );
}
