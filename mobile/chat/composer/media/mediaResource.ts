import type { ApiClient } from "../../../../core/api/contract";
import { CoreError } from "../../../../core/kernel/CoreError";
import { PrivateAttachmentReferenceSchema } from "../../../../core/messages/attachments";
import { PrivateImageReferenceSchema } from "../../../../core/messages/images";
import {
  validatePrivateAttachmentReference,
  validatePrivateImageReference,
} from "../../../../core/messages/mediaPayloads";
import type { MediaDraft } from "../../state/NativeMediaDraftStore";
import type { DraftWork, MediaChat } from "./DraftWork";

export type MediaResource = NonNullable<MediaDraft["resource"]>;

export const uploadTarget = ({ recipient }: MediaChat) =>
  recipient.kind === "group" ? { groupId: recipient.id } : { recipientUserId: recipient.id };

/** Images and everything else have calls of their own for the same steps. */
export function mediaCalls(api: ApiClient, kind: string) {
  return kind === "image"
    ? {
        inspect: api.getPrivateImage,
        retain: api.retainPrivateImage,
        cancel: api.cancelPrivateImage,
      }
    : {
        inspect: api.getPrivateAttachment,
        retain: api.retainPrivateAttachment,
        cancel: api.cancelPrivateAttachment,
      };
}

/** Refuses what belongs to another server, account or chat. */
export function validateResource<Resource extends MediaResource>(
  { page, conversation }: Pick<DraftWork, "page" | "conversation">,
  resource: Resource,
): Resource {
  const ownUserId = page.user.openImUserId;
  const context = {
    instanceId: page.instance.instanceId,
    ownUserId,
    senderId: ownUserId,
    recipient: conversation.recipient,
  };
  if (resource.kind === "image") validatePrivateImageReference(resource.value, context);
  else validatePrivateAttachmentReference(resource.value, context);
  return resource;
}

/** What the server tells of media that it holds, less the state of it, is its reference. */
export function storedResource(
  work: Pick<DraftWork, "page" | "conversation">,
  kind: string,
  record: object,
): MediaResource {
  const { state: _state, stagedUntilMs: _until, ...value } = record as Record<string, unknown>;
  return validateResource(
    work,
    kind === "image"
      ? { kind: "image", value: PrivateImageReferenceSchema.parse(value) }
      : { kind: "attachment", value: PrivateAttachmentReferenceSchema.parse(value) },
  );
}

/** Sent again, this file would be refused again: it is damaged, too large, or not what it says. */
export const isFaultOfFile = (failure: unknown): boolean =>
  failure instanceof CoreError &&
  (failure.status === undefined
    ? failure.code === "INVALID_MESSAGE"
    : [400, 413, 415, 422].includes(failure.status));

/** The line was lost, the server is away, or the time or the sign-in has ended: nothing was refused. */
export const isFaultOfLine = (failure: unknown): boolean => {
  if (!(failure instanceof CoreError)) return false;
  const { status = 0, code } = failure;
  // Some proxies have numbers of their own for a server that is away.
  return [401, 502, 503, 504].includes(status) || status >= 520 || LINE_FAULTS.has(code);
};

const LINE_FAULTS = new Set([
  "AUTH_REQUIRED",
  "NETWORK_ERROR",
  "REQUEST_TIMEOUT",
  "IM_NOT_READY",
  "MEDIA_PREPARATION_EXPIRED",
]);

/** The server has forgotten the media, so nothing of it is left to use or to cancel. */
export const isGone = (failure: unknown): boolean =>
  failure instanceof CoreError && (failure.status === 404 || failure.status === 410);
