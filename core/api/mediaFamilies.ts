import { z } from "zod";
import {
  PreparedPrivateAttachmentSchema,
  PreparePrivateAttachmentInputSchema,
  PrivateAttachmentAccessSchema,
  PrivateAttachmentMetadataSchema,
  PrivateAttachmentReferenceSchema,
} from "../messages/attachments";
import {
  PreparedPrivateImageSchema,
  PreparePrivateImageInputSchema,
  PrivateImageAccessSchema,
  PrivateImageMetadataSchema,
  PrivateImageReferenceSchema,
} from "../messages/images";
import { MAX_PRIVATE_ATTACHMENT_BYTES, MAX_PRIVATE_IMAGE_BYTES } from "../messages/mediaLimits";
import type { MediaTarget, UploadTicket } from "./ApiCore";

type Checks<Value> = z.ZodType<Value, z.ZodTypeDef, unknown>;

export interface MediaReference {
  readonly mediaId: string;
  readonly ownerUserId: string;
  readonly schemaVersion: 1 | 2;
  readonly groupId?: string;
  readonly recipientUserId?: string;
}

/** Images and attachments go the same way; this is all in which they differ. */
export interface MediaFamily<
  Input extends MediaTarget,
  Reference extends MediaReference,
  Metadata extends { mediaId: string },
  Variant extends string,
> {
  readonly name: UploadTicket["family"];
  readonly preparePath: string;
  readonly itemPath: string;
  readonly maxBytes: number;
  readonly input: Checks<Input>;
  readonly prepared: Checks<{
    mediaId: string;
    uploadExpiresAtMs: number;
    uploadToken?: string | undefined;
  }>;
  readonly reference: Checks<Reference>;
  readonly metadata: Checks<Metadata>;
  readonly access: Checks<{ url: string; expiresAtMs: number }>;
  readonly variant: Checks<Variant>;
  readonly texts: Readonly<
    Record<
      | "noTicket"
      | "size"
      | "network"
      | "staleUpload"
      | "foreignUpload"
      | "staleInfo"
      | "foreignInfo"
      | "staleAddress"
      | "addressParts"
      | "addressExpiry",
      string
    >
  >;
}

const uploadToken = {
  uploadToken: z
    .string()
    .regex(/^[A-Za-z0-9_-]{43}$/)
    .optional(),
};

function describeFamily<
  Input extends MediaTarget,
  Reference extends MediaReference,
  Metadata extends { mediaId: string },
  Variant extends string,
>(family: MediaFamily<Input, Reference, Metadata, Variant>) {
  return family;
}

export const imageFamily = describeFamily({
  name: "image",
  preparePath: "/v1/media/images",
  itemPath: "/v1/media",
  maxBytes: MAX_PRIVATE_IMAGE_BYTES,
  input: PreparePrivateImageInputSchema,
  prepared: PreparedPrivateImageSchema.extend(uploadToken),
  reference: PrivateImageReferenceSchema,
  metadata: PrivateImageMetadataSchema,
  access: PrivateImageAccessSchema,
  variant: z.enum(["full", "thumbnail"]),
  texts: {
    noTicket: "上传票据不可用，请先查询图片状态或重新准备上传。",
    size: "图片大小须在 20 MiB 以内。",
    network: "图片上传未完成，请检查网络并查询上传结果。",
    staleUpload: "会话已切换，已丢弃图片操作结果。",
    foreignUpload: "图片上传结果不属于当前账号与目标。",
    staleInfo: "会话已切换，已丢弃图片信息。",
    foreignInfo: "服务器返回了其他图片。",
    staleAddress: "会话已切换，已丢弃图片地址。",
    addressParts: "图片地址含无效组成。",
    addressExpiry: "图片地址有效期不正确。",
  },
});

export const attachmentFamily = describeFamily({
  name: "attachment",
  preparePath: "/v1/attachments",
  itemPath: "/v1/attachments",
  maxBytes: MAX_PRIVATE_ATTACHMENT_BYTES,
  input: PreparePrivateAttachmentInputSchema,
  prepared: PreparedPrivateAttachmentSchema.extend(uploadToken),
  reference: PrivateAttachmentReferenceSchema,
  metadata: PrivateAttachmentMetadataSchema,
  access: PrivateAttachmentAccessSchema,
  variant: z.enum(["original", "preview"]),
  texts: {
    noTicket: "上传票据不可用，请先查询附件状态或重新准备上传。",
    size: "附件大小须在 50 MiB 以内。",
    network: "附件上传未完成，请检查网络并查询上传结果。",
    staleUpload: "会话已切换，已丢弃附件操作结果。",
    foreignUpload: "附件上传结果不属于当前账号与目标。",
    staleInfo: "会话已切换，已丢弃附件信息。",
    foreignInfo: "服务器返回了其他附件。",
    staleAddress: "会话已切换，已丢弃附件地址。",
    addressParts: "附件地址含无效组成。",
    addressExpiry: "附件地址有效期不正确。",
  },
});
