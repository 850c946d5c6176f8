import { z } from "zod";
import { groupId, timeMs, userId, uuid } from "../kernel/fields";
import { accessGrant, integerBetween, preparedUpload, smallRendition } from "./mediaFields";
import {
  MAX_PRIVATE_IMAGE_BYTES,
  MAX_PRIVATE_IMAGE_PIXELS,
  MAX_PRIVATE_THUMBNAIL_BYTES,
} from "./mediaLimits";

const full = z
  .object({
    contentType: z.literal("image/webp"),
    byteLength: integerBetween(1, MAX_PRIVATE_IMAGE_BYTES),
    width: integerBetween(1, 8192),
    height: integerBetween(1, 8192),
  })
  .strict()
  .refine(({ width, height }) => width * height <= MAX_PRIVATE_IMAGE_PIXELS);

const itemFields = { instanceId: uuid, mediaId: uuid, ownerUserId: userId };
const renditionFields = { full, thumbnail: smallRendition(MAX_PRIVATE_THUMBNAIL_BYTES) };
const groupFields = { groupId, groupCreatedAtMs: timeMs };

export const PrivateImageReferenceV1Schema = z
  .object({
    schemaVersion: z.literal(1),
    ...itemFields,
    recipientUserId: userId,
    ...renditionFields,
    createdAtMs: timeMs,
  })
  .strict();
export const PrivateImageReferenceV2Schema = z
  .object({
    schemaVersion: z.literal(2),
    ...itemFields,
    ...renditionFields,
    createdAtMs: timeMs,
    ...groupFields,
  })
  .strict();
export const PrivateImageReferenceSchema = z.discriminatedUnion("schemaVersion", [
  PrivateImageReferenceV1Schema,
  PrivateImageReferenceV2Schema,
]);
export type PrivateImageReferenceV2 = z.infer<typeof PrivateImageReferenceV2Schema>;
export type PrivateImageReference = z.infer<typeof PrivateImageReferenceSchema>;

const upload = {
  clientUploadId: uuid,
  contentType: z.enum(["image/jpeg", "image/png", "image/webp"]),
  byteLength: integerBetween(1, MAX_PRIVATE_IMAGE_BYTES),
};
export const PreparePrivateImageInputSchema = z.union([
  z.object({ recipientUserId: userId, ...upload }).strict(),
  z.object({ ...upload, groupId, purpose: z.literal("group-avatar").optional() }).strict(),
]);
export type PreparePrivateImageInput = z.infer<typeof PreparePrivateImageInputSchema>;

export const PreparedPrivateImageSchema = preparedUpload;
export type PreparedPrivateImage = z.infer<typeof PreparedPrivateImageSchema>;

const unfinished = {
  createdAtMs: timeMs,
  state: z.enum(["prepared", "processing", "cancelled", "failed"]),
  uploadExpiresAtMs: timeMs,
};
const staged = { state: z.literal("staged"), stagedUntilMs: timeMs };
const retained = { state: z.literal("retained") };

export const PrivateImageMetadataSchema = z.union([
  z
    .object({ schemaVersion: z.literal(1), ...itemFields, recipientUserId: userId, ...unfinished })
    .strict(),
  z.object({ schemaVersion: z.literal(2), ...itemFields, ...groupFields, ...unfinished }).strict(),
  PrivateImageReferenceV1Schema.extend(staged).strict(),
  PrivateImageReferenceV2Schema.extend(staged).strict(),
  PrivateImageReferenceV1Schema.extend(retained).strict(),
  PrivateImageReferenceV2Schema.extend(retained).strict(),
]);
export type PrivateImageMetadata = z.infer<typeof PrivateImageMetadataSchema>;

export const PrivateImageAccessSchema = accessGrant;
export type PrivateImageAccess = z.infer<typeof PrivateImageAccessSchema>;
