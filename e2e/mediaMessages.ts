import { randomUUID } from "node:crypto";
import type { PreparePrivateAttachmentInput } from "../core/messages/attachments";
import type { OpenImMessage } from "../core/openim/library/records";
import type { Correspondent } from "./Correspondent";

/** What people send each other besides text, without an app. Each gives the id of the media. */

/** A person, or a group by its id. */
type Recipient = Pick<Correspondent, "id"> | { readonly groupId: string };

const targetOf = (to: Recipient) =>
  "groupId" in to ? { groupId: to.groupId } : { recipientUserId: to.id };

export async function sendPicture(
  from: Correspondent,
  to: Recipient,
  bytes: Buffer,
  { retained = true, contentType = "image/jpeg" as "image/jpeg" | "image/png" } = {},
): Promise<string> {
  const { mediaId } = await from.api.preparePrivateImage({
    ...targetOf(to),
    clientUploadId: randomUUID(),
    contentType,
    byteLength: bytes.length,
  });
  const reference = await from.api.uploadPrivateImage(mediaId, bytes);
  // One that is not can still be taken away, as the server does with what nobody sent.
  if (retained) await from.api.retainPrivateImage(mediaId);
  await sendReference(from, to, reference, "velmar.image");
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
  to: Recipient,
  { bytes, ...file }: SentFile,
): Promise<string> {
  const { mediaId } = await from.api.preparePrivateAttachment({
    ...targetOf(to),
    clientUploadId: randomUUID(),
    byteLength: bytes.length,
    ...file,
  } as PreparePrivateAttachmentInput);
  const reference = await from.api.uploadPrivateAttachment(mediaId, bytes);
  await from.api.retainPrivateAttachment(mediaId);
  await sendReference(from, to, reference, "velmar.private-attachment");
  return mediaId;
}

async function sendReference(
  { im }: Correspondent,
  to: Recipient,
  reference: unknown,
  kind: string,
): Promise<OpenImMessage> {
  const data = JSON.stringify(reference);
  const extension = `${kind}.${"groupId" in to ? "v2" : "v1"}`;
  const message = await im.createCustomMessage({ data, extension, description: "" });
  const target =
    "groupId" in to ? { recvID: "", groupID: to.groupId } : { recvID: to.id, groupID: "" };
  return im.sendMessage({ ...target, message });
}
