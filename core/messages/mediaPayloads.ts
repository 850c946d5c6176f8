import { z } from "zod";
import { CoreError } from "../kernel/CoreError";
import { boundedText } from "../kernel/fields";
import { type PrivateAttachmentReference, PrivateAttachmentReferenceSchema } from "./attachments";
import { type PrivateImageReference, PrivateImageReferenceSchema } from "./images";
import type { ImRecipient } from "./recipient";

export const PRIVATE_IMAGE_EXTENSION = "velmar.image.v1";
export const PRIVATE_GROUP_IMAGE_EXTENSION = "velmar.image.v2";
export const PRIVATE_ATTACHMENT_EXTENSION = "velmar.private-attachment.v1";
export const PRIVATE_GROUP_ATTACHMENT_EXTENSION = "velmar.private-attachment.v2";

/** The account and the message that a media reference must belong to. */
export interface PrivateMediaContext {
  readonly instanceId: string;
  readonly ownUserId: string;
  readonly senderId: string;
  readonly recipient: ImRecipient;
}

export function privateImageExtension(image: Pick<PrivateImageReference, "schemaVersion">) {
  return image.schemaVersion === 2 ? PRIVATE_GROUP_IMAGE_EXTENSION : PRIVATE_IMAGE_EXTENSION;
}

export function privateAttachmentExtension(
  attachment: Pick<PrivateAttachmentReference, "schemaVersion">,
) {
  return attachment.schemaVersion === 2
    ? PRIVATE_GROUP_ATTACHMENT_EXTENSION
    : PRIVATE_ATTACHMENT_EXTENSION;
}

export function privateMediaMatches(
  reference: PrivateImageReference | PrivateAttachmentReference,
  { instanceId, ownUserId, senderId, recipient }: PrivateMediaContext,
): boolean {
  if (reference.instanceId !== instanceId || reference.ownerUserId !== senderId) return false;
  if (reference.schemaVersion === 2) {
    return recipient.kind === "group" && recipient.id === reference.groupId;
  }
  if (recipient.kind !== "user") return false;
  if (senderId === ownUserId) return reference.recipientUserId === recipient.id;
  return senderId === recipient.id && reference.recipientUserId === ownUserId;
}

export function validatePrivateImageReference(
  value: unknown,
  context: PrivateMediaContext,
): PrivateImageReference {
  const result = PrivateImageReferenceSchema.safeParse(value);
  if (result.success && privateMediaMatches(result.data, context)) return result.data;
  throw new CoreError("INVALID_MESSAGE", "图片引用不属于当前实例账号与会话。");
}

export function validatePrivateAttachmentReference(
  value: unknown,
  context: PrivateMediaContext,
): PrivateAttachmentReference {
  const result = PrivateAttachmentReferenceSchema.safeParse(value);
  if (result.success && privateMediaMatches(result.data, context)) return result.data;
  throw new CoreError("INVALID_MESSAGE", "附件引用不属于当前实例账号与会话。");
}

const elementFields = { data: boundedText(1, 8192), description: boundedText(0, 256) };
const ImageElementSchema = z
  .object({
    ...elementFields,
    extension: z.enum([PRIVATE_IMAGE_EXTENSION, PRIVATE_GROUP_IMAGE_EXTENSION]),
  })
  .strict();
const AttachmentElementSchema = z
  .object({
    ...elementFields,
    extension: z.enum([PRIVATE_ATTACHMENT_EXTENSION, PRIVATE_GROUP_ATTACHMENT_EXTENSION]),
  })
  .strict();

/** The image of a received custom message; undefined for any other message, or for a foreign image. */
export function decodePrivateImageCustom(
  element: unknown,
  context: PrivateMediaContext,
): PrivateImageReference | undefined {
  const parsed = ImageElementSchema.safeParse(element);
  if (!parsed.success) return undefined;
  try {
    const image = validatePrivateImageReference(JSON.parse(parsed.data.data), context);
    return privateImageExtension(image) === parsed.data.extension ? image : undefined;
  } catch {
    // What cannot be read as an image is shown as an unsupported message.
    return undefined;
  }
}

export function decodePrivateAttachmentCustom(
  element: unknown,
  context: PrivateMediaContext,
): PrivateAttachmentReference | undefined {
  const parsed = AttachmentElementSchema.safeParse(element);
  if (!parsed.success) return undefined;
  try {
    const attachment = validatePrivateAttachmentReference(JSON.parse(parsed.data.data), context);
    return privateAttachmentExtension(attachment) === parsed.data.extension
      ? attachment
      : undefined;
  } catch {
    return undefined;
  }
}

// Checked records have their fields in one order, so their texts tell whether they are equal.
export function samePrivateImageReference(a: unknown, b: unknown): boolean {
  return sameText(PrivateImageReferenceSchema.parse(a), PrivateImageReferenceSchema.parse(b));
}

export function samePrivateAttachmentReference(a: unknown, b: unknown): boolean {
  return sameText(
    PrivateAttachmentReferenceSchema.parse(a),
    PrivateAttachmentReferenceSchema.parse(b),
  );
}

function sameText(a: object, b: object): boolean {
  return JSON.stringify(a) === JSON.stringify(b);
}
