import { randomUUID } from "node:crypto";
import type { PreparePrivateAttachmentInput } from "../core/messages/attachments";
import type { OpenImMessage } from "../core/openim/library/records";
import type { Correspondent } from "./Correspondent";

/** What people send each other besides text, without an app. Each gives the id of the media. */

export async function sendPicture(
  from: Correspondent,
  to: Pick<Correspondent, "id">,
  jpeg: Buffer,
  { retained = true } = {},
): Promise<string> {
  const { mediaId } = await from.api.preparePrivateImage({
    recipientUserId: to.id,
    clientUploadId: randomUUID(),
    contentType: "image/jpeg",
    byteLength: jpeg.length,
  });
  const reference = await from.api.uploadPrivateImage(mediaId, jpeg);
  // One that is not can still be taken away, as the server does with what nobody sent.
  if (retained) await from.api.retainPrivateImage(mediaId);
  await sendReference(from, to, reference, "velmar.image.v1");
  return mediaId;
}

export interface SentFile {
  readonly kind: PreparePrivateAttachmentInput["kind"];
  readonly contentType: string;
  readonly fileName: string;
  readonly bytes: Buffer;
}

export async function sendFile(
  from: Correspondent,
  to: Pick<Correspondent, "id">,
  { bytes, ...file }: SentFile,
): Promise<string> {
  const { mediaId } = await from.api.preparePrivateAttachment({
    recipientUserId: to.id,
    clientUploadId: randomUUID(),
    byteLength: bytes.length,
    ...file,
  } as PreparePrivateAttachmentInput);
  const reference = await from.api.uploadPrivateAttachment(mediaId, bytes);
  await from.api.retainPrivateAttachment(mediaId);
  await sendReference(from, to, reference, "velmar.private-attachment.v1");
  return mediaId;
}

async function sendReference(
  { im }: Correspondent,
  to: Pick<Correspondent, "id">,
  reference: unknown,
  extension: string,
): Promise<OpenImMessage> {
  const data = JSON.stringify(reference);
  const message = await im.createCustomMessage({ data, extension, description: "" });
  return im.sendMessage({ recvID: to.id, groupID: "", message });
}
