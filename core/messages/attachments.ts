import { z } from "zod";
import { groupId, timeMs, userId, uuid } from "../kernel/fields";
import { isWithinUnicodeLength } from "../kernel/textBounds";
import { accessGrant, integerBetween, preparedUpload, smallRendition } from "./mediaFields";
import {
  MAX_PRIVATE_ATTACHMENT_BYTES,
  MAX_PRIVATE_ATTACHMENT_PREVIEW_BYTES,
  MAX_PRIVATE_GIF_BYTES,
  MAX_PRIVATE_GIF_FRAMES,
  MAX_PRIVATE_VIDEO_DURATION_MS,
  MAX_PRIVATE_VOICE_BYTES,
  MAX_VOICE_PLAYBACK_BYTES,
} from "./mediaLimits";
import { PrivateStickerIdentitySchema } from "./stickers";

/** Names must stay safe as a single path segment on every device that saves them. */
export const AttachmentFileNameSchema = z
  .string()
  .trim()
  .min(1)
  .max(160)
  .refine(
    (name) =>
      isWithinUnicodeLength(name, 160) &&
      !/[\u0000-\u001f\u007f/\\]/.test(name) &&
      name !== "." &&
      name !== "..",
  );

const content = {
  voice: {
    kind: z.literal("voice"),
    contentType: z.enum(["audio/webm", "audio/mp4", "audio/ogg", "audio/wav", "audio/mpeg"]),
    byteLength: integerBetween(1, MAX_PRIVATE_VOICE_BYTES),
  },
  video: {
    kind: z.literal("video"),
    contentType: z.enum(["video/mp4", "video/webm"]),
    byteLength: integerBetween(1, MAX_PRIVATE_ATTACHMENT_BYTES),
  },
  file: {
    kind: z.literal("file"),
    contentType: z.literal("application/octet-stream"),
    byteLength: integerBetween(1, MAX_PRIVATE_ATTACHMENT_BYTES),
  },
  gif: {
    kind: z.literal("gif"),
    contentType: z.literal("image/gif"),
    byteLength: integerBetween(1, MAX_PRIVATE_GIF_BYTES),
  },
};
const sticker = PrivateStickerIdentitySchema.optional();
const preview = smallRendition(MAX_PRIVATE_ATTACHMENT_PREVIEW_BYTES);

/** The four kinds of a stored attachment between the fields of their version or state. */
function storedKinds<Head extends z.ZodRawShape, Tail extends z.ZodRawShape>(
  head: Head,
  tail: Tail,
) {
  return z.discriminatedUnion("kind", [
    z
      .object({
        ...head,
        ...content.voice,
        durationMs: integerBetween(1, 300_000),
        waveform: z.array(integerBetween(0, 100)).length(48).optional(),
        ...tail,
      })
      .strict(),
    z
      .object({
        ...head,
        ...content.video,
        durationMs: integerBetween(1, MAX_PRIVATE_VIDEO_DURATION_MS),
        width: integerBetween(1, 4096),
        height: integerBetween(1, 4096),
        preview,
        ...tail,
      })
      .strict(),
    z.object({ ...head, ...content.file, ...tail }).strict(),
    z
      .object({
        ...head,
        ...content.gif,
        width: integerBetween(1, 2048),
        height: integerBetween(1, 2048),
        frameCount: integerBetween(2, MAX_PRIVATE_GIF_FRAMES),
        preview,
        sticker,
        ...tail,
      })
      .strict(),
  ]);
}

const itemFields = { instanceId: uuid, mediaId: uuid, ownerUserId: userId };
const nameFields = { fileName: AttachmentFileNameSchema, createdAtMs: timeMs };
const directFields = {
  schemaVersion: z.literal(1),
  ...itemFields,
  recipientUserId: userId,
  ...nameFields,
};
const groupHead = { schemaVersion: z.literal(2), ...itemFields, ...nameFields };
const groupTail = { groupId, groupCreatedAtMs: timeMs };

export const PrivateAttachmentReferenceV1Schema = storedKinds(directFields, {});
export const PrivateAttachmentReferenceV2Schema = storedKinds(groupHead, groupTail);
export const PrivateAttachmentReferenceSchema = z.union([
  PrivateAttachmentReferenceV1Schema,
  PrivateAttachmentReferenceV2Schema,
]);
export type PrivateAttachmentReference = z.infer<typeof PrivateAttachmentReferenceSchema>;

export function attachmentLabel(
  attachment: Pick<PrivateAttachmentReference, "kind" | "fileName">,
): string {
  if (attachment.kind === "voice") return "语音消息";
  if (attachment.kind === "video") return "视频";
  if (attachment.kind === "gif") return "GIF 表情";
  return attachment.fileName;
}

function uploadKinds<Target extends z.ZodRawShape>(target: Target) {
  const head = { ...target, clientUploadId: uuid, fileName: AttachmentFileNameSchema };
  return z.discriminatedUnion("kind", [
    z.object({ ...head, ...content.voice }).strict(),
    z.object({ ...head, ...content.video }).strict(),
    z.object({ ...head, ...content.file }).strict(),
    z.object({ ...head, ...content.gif, sticker }).strict(),
  ]);
}
export const PreparePrivateAttachmentInputSchema = z.union([
  uploadKinds({ recipientUserId: userId }),
  uploadKinds({ groupId }),
]);
export type PreparePrivateAttachmentInput = z.infer<typeof PreparePrivateAttachmentInputSchema>;

export const PreparedPrivateAttachmentSchema = preparedUpload;
export type PreparedPrivateAttachment = z.infer<typeof PreparedPrivateAttachmentSchema>;

const unfinished = {
  kind: z.enum(["voice", "video", "file", "gif"]),
  state: z.enum(["prepared", "processing", "cancelled", "failed"]),
  uploadExpiresAtMs: timeMs,
};
const staged = { state: z.literal("staged"), stagedUntilMs: timeMs };
const retained = { state: z.literal("retained") };

/** A staged or retained item less these state fields is exactly its reference. */
export const PrivateAttachmentMetadataSchema = z.union([
  z.object({ ...directFields, ...unfinished }).strict(),
  z.object({ ...groupHead, ...groupTail, ...unfinished }).strict(),
  storedKinds(directFields, staged),
  storedKinds(groupHead, { ...groupTail, ...staged }),
  storedKinds(directFields, retained),
  storedKinds(groupHead, { ...groupTail, ...retained }),
]);
export type PrivateAttachmentMetadata = z.infer<typeof PrivateAttachmentMetadataSchema>;

export const PrivateAttachmentAccessSchema = accessGrant;
export type PrivateAttachmentAccess = z.infer<typeof PrivateAttachmentAccessSchema>;

/** A voice attachment that the server has transcoded for playing. */
export const PrivateVoicePlaybackSchema = z
  .object({
    instanceId: uuid,
    mediaId: uuid,
    contentType: z.literal("audio/mp4"),
    byteLength: integerBetween(1, MAX_VOICE_PLAYBACK_BYTES),
    base64: z
      .string()
      .min(4)
      .max(4_194_304)
      .regex(/^[A-Za-z0-9+/]+={0,2}$/),
  })
  .strict()
  .refine(({ base64, byteLength }) => base64.length === 4 * Math.ceil(byteLength / 3));
export type PrivateVoicePlayback = z.infer<typeof PrivateVoicePlaybackSchema>;
