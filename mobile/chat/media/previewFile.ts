import type { AttachmentMessage, ImageMessage } from "../../../core/messages/chatMessage";

/** How the account belongs to a chat; undefined while that is not settled. */
export type MediaMembership =
  | "direct"
  | { readonly groupId: string; readonly createdAtMs: number; readonly joinedAtMs: number }
  | undefined;

/** One picture of a message as the preview cache knows it. */
export interface PreviewDescriptor {
  readonly key: string;
  readonly size: number;
  readonly variant: "thumbnail" | "full" | "preview" | "original";
  /** Of the media. */
  readonly id: string;
}

/**
 * Undefined for what has no picture, and for media that this membership does not cover: a picture from before the
 * account left a group is not shown after it has joined again.
 */
export function previewFile(
  message: ImageMessage | AttachmentMessage,
  scopeKey: string,
  membership: MediaMembership,
  variant: "thumbnail" | "full" = "full",
): PreviewDescriptor | undefined {
  if (message.scopeKey !== scopeKey || message.status !== "server-confirmed") return undefined;
  const reference = message.kind === "image" ? message.image : message.attachment;
  const picture = pictureOf(message, variant);
  if (!picture || !isCovered(reference, membership)) return undefined;
  const { mediaId, createdAtMs } = reference;
  const key = JSON.stringify([
    scopeKey,
    membership,
    message.conversationId,
    message.clientMsgId,
    message.senderId,
    mediaId,
    createdAtMs,
    picture.variant,
    picture.size,
  ]);
  return { ...picture, key, id: mediaId };
}

function pictureOf(
  message: ImageMessage | AttachmentMessage,
  variant: "thumbnail" | "full",
): Pick<PreviewDescriptor, "size" | "variant"> | undefined {
  if (message.kind === "image") return { variant, size: message.image[variant].byteLength };
  const { attachment } = message;
  switch (attachment.kind) {
    case "video":
      return { variant: "preview", size: attachment.preview.byteLength };
    case "gif":
      return { variant: "original", size: attachment.byteLength };
    default:
      return undefined;
  }
}

function isCovered(
  reference: ImageMessage["image"] | AttachmentMessage["attachment"],
  membership: MediaMembership,
): boolean {
  if (reference.schemaVersion === 1) return membership === "direct";
  return (
    typeof membership === "object" &&
    membership.groupId === reference.groupId &&
    membership.createdAtMs === reference.groupCreatedAtMs
  );
}
