import type {
  AttachmentMessage,
  ChatMessage,
  ImageMessage,
} from "../../../core/messages/chatMessage";
import type { MediaDraft } from "./NativeMediaDraftStore";

/** Stands before the first message of a local day. */
export interface DayRow {
  readonly kind: "day";
  readonly clientMsgId: string;
  /** Local midnight. */
  readonly sentAtMs: number;
}

/** Stands for an own voice message or GIF until its message exists. */
export interface UploadRow {
  readonly kind: "voice-upload" | "gif-upload";
  readonly clientMsgId: string;
  readonly draft: MediaDraft;
  readonly sentAtMs: number;
  readonly senderId: string;
  readonly status: "failed" | "sending";
}

export type ChatItem = ChatMessage | UploadRow;
export type ChatTimelineRow = DayRow | ChatItem;

/** Messages belong to an account; day rows and upload rows do not. */
export const isMessageRow = (row: ChatTimelineRow): row is ChatMessage => "scopeKey" in row;

export const hasMedia = ({ kind }: ChatTimelineRow): boolean =>
  kind === "image" || kind === "attachment" || kind === "gif-upload" || kind === "voice-upload";

/** What shows a picture of itself: neither a recording nor a file. */
export const hasPicture = (row: ChatTimelineRow): row is ImageMessage | AttachmentMessage =>
  row.kind === "image" ||
  (row.kind === "attachment" && ["gif", "video"].includes(row.attachment.kind));

/** Few messages, but tall ones: their list scrolls although hardly anything is loaded. */
export const isShortMediaChat = (messages: readonly ChatMessage[]): boolean =>
  messages.length <= 12 && messages.filter(hasPicture).length >= 3;

export const isFriendNotice = (row: ChatTimelineRow): boolean =>
  row.kind === "system" && row.event === "friend-added";

export function uploadRow(draft: MediaDraft, ownUserId: string): UploadRow {
  return {
    kind: draft.selection.kind === "voice" ? "voice-upload" : "gif-upload",
    clientMsgId: `upload:${draft.clientUploadId}`,
    draft,
    sentAtMs: draft.createdAtMs,
    senderId: ownUserId,
    status: draft.failure || draft.error ? "failed" : "sending",
  };
}

/** The uploads that the chat still remembers, so that a sent message takes over its upload's row. */
export interface RememberedUploads {
  gifForMessage(mediaId: string): MediaDraft | undefined;
  voiceUploadId(message: AttachmentMessage): string | undefined;
}

/** The id of an upload row and of the message that took its place is the same. */
export function chatRowId(row: ChatItem, ownUserId: string, uploads: RememberedUploads): string {
  if (row.kind !== "attachment" || row.senderId !== ownUserId) return row.clientMsgId;
  const { kind, mediaId } = row.attachment;
  const uploadId =
    kind === "gif"
      ? uploads.gifForMessage(mediaId)?.clientUploadId
      : kind === "voice"
        ? uploads.voiceUploadId(row)
        : undefined;
  return uploadId === undefined ? row.clientMsgId : `upload:${uploadId}`;
}

export function chatCellKey(
  row: ChatTimelineRow,
  ownUserId: string,
  uploads: RememberedUploads,
): string {
  return row.kind === "day" ? row.clientMsgId : `msg:${chatRowId(row, ownUserId, uploads)}`;
}

/** Rows of one type look alike enough for the list to reuse their views. */
export function chatCellType(row: ChatTimelineRow, ownUserId: string): string {
  switch (row.kind) {
    case "voice-upload":
      return "att:voice";
    case "gif-upload":
      return "att:gif";
    case "attachment":
      return `att:${row.attachment.kind}`;
    case "text":
      return row.senderId === ownUserId ? "text-out" : "text-in";
    default:
      return row.kind;
  }
}

/** How a row with media stands in the chat: GIFs without a ground, pictures to the edge of their bubble. */
export type MediaLook = "gif" | "picture" | "voice" | "file";

export function mediaLook(row: ChatItem): MediaLook | undefined {
  switch (row.kind) {
    case "gif-upload":
      return "gif";
    case "voice-upload":
      return "voice";
    case "image":
      return "picture";
    case "attachment":
      return row.attachment.kind === "video" ? "picture" : row.attachment.kind;
    default:
      return undefined;
  }
}
