import { randomUUID } from "node:crypto";
import { z } from "zod";
import { parseGroupAvatarFaceUrl } from "../../core/social/groupPhotoPointer";
import { HomeError } from "../failures";
import type { Hub } from "../Hub";
import { isActive, isManager, memberOf } from "../im/groupMembers";
import { parseJson } from "../json";
import { keepReceipt } from "../receipts";
import type { MediaRow, MessageRow, Stored } from "../store/records";
import { soon } from "../Turns";

const UPLOAD_LIFE_MS = 15 * 60_000;
const STAGED_LIFE_MS = 24 * 3_600_000;
/**
 * An empty file beside those of an upload, until a message carries it. The data can't tell that alone: it may be an
 * older copy that somebody is trying out.
 */
export const UNSENT = "unsent";

export type MediaFamily = MediaRow["family"];

/** What a client asks to upload, checked by the record of its family. */
export interface MediaInput {
  clientUploadId: string;
  byteLength: number;
  contentType: string;
  recipientUserId?: string;
  groupId?: string;
  purpose?: "group-avatar" | undefined;
  kind?: string;
  fileName?: string;
  sticker?: unknown;
}

/** The same upload asked for twice is one item. */
export function prepareMedia(
  hub: Hub,
  own: string,
  family: MediaFamily,
  input: MediaInput,
): { mediaId: string; media: MediaRow } {
  const key = `upload ${input.clientUploadId.toLowerCase()}`;
  const known = hub.tables.receipt.get(own, key)?.answer as string | undefined;
  const earlier = known === undefined ? undefined : hub.tables.media.get(known);
  if (known !== undefined && earlier) {
    const isSame = JSON.stringify(earlier.input) === JSON.stringify(input);
    if (earlier.family !== family || !isSame) throw new HomeError(409, "VALIDATION_ERROR");
    const isOver = earlier.state === "failed" || earlier.state === "cancelled";
    if (isOver || isExpired(hub, earlier)) throw new HomeError(410, "MEDIA_EXPIRED");
    return { mediaId: known, media: earlier };
  }
  if (!hub.allowance.take(own, "files", input.byteLength)) {
    throw new HomeError(429, "MEDIA_QUOTA_EXCEEDED");
  }
  const mediaId = randomUUID();
  const now = hub.now();
  const media: MediaRow = {
    family,
    ownerUserId: own,
    target: mediaTarget(hub, own, input),
    input: { ...input },
    state: "prepared",
    createdAtMs: now,
    uploadExpiresAtMs: now + UPLOAD_LIFE_MS,
  };
  hub.store.put("media", mediaId, "", media);
  keepReceipt(hub, own, key, mediaId);
  return { mediaId, media };
}

function mediaTarget(hub: Hub, own: string, input: MediaInput): MediaRow["target"] {
  const { recipientUserId, groupId, purpose } = input;
  if (recipientUserId !== undefined) {
    if (!hub.account(recipientUserId)) throw new HomeError(404, "USER_NOT_FOUND");
    return { recipientUserId };
  }
  const group = groupId === undefined ? undefined : hub.tables.group.get(groupId);
  const member = group && memberOf(hub, group.groupID, own);
  if (!group || !member || !isActive(group)) throw new HomeError(403, "MEDIA_FORBIDDEN");
  if (purpose && !isManager(member)) throw new HomeError(403, "MEDIA_FORBIDDEN");
  return { groupId: group.groupID, groupCreatedAtMs: group.createTime };
}

/** An upload that never came, or one that was never sent in a message. */
export function isExpired(hub: Hub, media: MediaRow): boolean {
  if (media.state === "retained") return false;
  if (media.state === "staged") return (media.stagedUntilMs ?? 0) <= hub.now();
  return media.uploadExpiresAtMs <= hub.now();
}

export function changeMedia(hub: Hub, mediaId: string, change: Partial<MediaRow>): MediaRow {
  const row = hub.tables.media.get(mediaId);
  if (!row) throw new HomeError(404, "MEDIA_NOT_FOUND");
  const changed = { ...row, ...change };
  hub.store.put("media", mediaId, "", changed);
  return changed;
}

export function stageMedia(hub: Hub, mediaId: string, facts: Record<string, unknown>): MediaRow {
  return changeMedia(hub, mediaId, {
    state: "staged",
    stagedUntilMs: hub.now() + STAGED_LIFE_MS,
    facts,
  });
}

/** Keeps an upload for good, because a message now carries it. */
export function retainMedia(hub: Hub, mediaId: string): MediaRow {
  const media = hub.tables.media.get(mediaId);
  if (media?.state === "retained") return media;
  if (media?.state === "prepared" || media?.state === "processing") {
    throw new HomeError(409, "MEDIA_UPLOAD_PENDING");
  }
  if (media?.state !== "staged" || isExpired(hub, media)) throw new HomeError(410, "MEDIA_EXPIRED");
  hub.blobs.removeNow(`${mediaId}.${UNSENT}`);
  return changeMedia(hub, mediaId, { state: "retained" });
}

/** A message that is taken back takes its picture, film or file along. */
export function dropMediaOf(hub: Hub, { sendID, element }: MessageRow): void {
  const carried = z.object({ data: z.string() }).safeParse(element);
  const reference = z
    .object({ mediaId: z.string() })
    .safeParse(carried.success && parseJson(carried.data.data));
  const mediaId = reference.success ? reference.data.mediaId.toLowerCase() : "";
  const media = hub.tables.media.get(mediaId);
  if (media?.ownerUserId !== sendID || media.input.purpose) return;
  changeMedia(hub, mediaId, { state: "cancelled" });
  // Once that is kept: on a full disk the message stays, and its picture with it.
  soon(() => {
    if (hub.isClosed) return;
    if (hub.tables.media.get(mediaId)?.state === "cancelled") void removeMediaFiles(hub, mediaId);
  });
}

export async function removeMediaFiles(hub: Hub, mediaId: string): Promise<void> {
  for (const variant of ["full", "thumbnail", "original", "preview", "playback", UNSENT]) {
    // One that stays behind only takes up room.
    await hub.blobs.remove(`${mediaId}.${variant}`).catch(console.error);
  }
}

/** The record that travels in a message: identity, target and what the server found out. */
export function mediaReference(hub: Hub, mediaId: string, media: MediaRow) {
  return { ...mediaIdentity(hub, mediaId, media), ...media.facts };
}

export function mediaMetadata(hub: Hub, mediaId: string, media: MediaRow) {
  const { uploadExpiresAtMs, stagedUntilMs } = media;
  // A client that is told so uploads it anew; otherwise it would try for ever to send it.
  const isGone = media.state === "staged" && isExpired(hub, media);
  const state = isGone ? "cancelled" : media.state;
  if (state === "retained") return { ...mediaReference(hub, mediaId, media), state };
  if (state === "staged") return { ...mediaReference(hub, mediaId, media), state, stagedUntilMs };
  const { kind } = media.input;
  const identity = mediaIdentity(hub, mediaId, media);
  return { ...identity, ...(kind ? { kind } : undefined), state, uploadExpiresAtMs };
}

function mediaIdentity(hub: Hub, mediaId: string, media: MediaRow) {
  const { ownerUserId, target, createdAtMs, input } = media;
  return {
    schemaVersion: "groupId" in target ? 2 : 1,
    instanceId: hub.shownInstanceId,
    mediaId,
    ownerUserId,
    ...target,
    ...(media.family === "attachment" ? { fileName: input.fileName } : undefined),
    createdAtMs,
  };
}

export function ownMedia(
  hub: Hub,
  own: string,
  family: MediaFamily,
  mediaId: string,
): Stored<MediaRow> {
  const media = hub.tables.media.get(mediaId);
  if (media?.family !== family) throw new HomeError(404, "MEDIA_NOT_FOUND");
  if (media.ownerUserId !== own) throw new HomeError(403, "MEDIA_FORBIDDEN");
  return media;
}

/** Media that an account may read: what it shares in a direct chat, and what its groups share. */
export function readableMedia(
  hub: Hub,
  own: string,
  family: MediaFamily,
  mediaId: string,
): Stored<MediaRow> {
  const media = hub.tables.media.get(mediaId);
  if (media?.family !== family) throw new HomeError(404, "MEDIA_NOT_FOUND");
  if (!mayRead(hub, own, mediaId, media)) throw new HomeError(403, "MEDIA_FORBIDDEN");
  const isReady = media.state === "retained" || media.state === "staged";
  if (!isReady || isExpired(hub, media)) throw new HomeError(404, "MEDIA_NOT_FOUND");
  return media;
}

/** In a group only membership counts: whoever left it can no longer read even their own pictures there. */
function mayRead(hub: Hub, own: string, mediaId: string, media: MediaRow): boolean {
  const { target, ownerUserId } = media;
  if ("recipientUserId" in target) return own === ownerUserId || own === target.recipientUserId;
  const group = hub.tables.group.get(target.groupId);
  if (group?.createTime !== target.groupCreatedAtMs) return false;
  return memberOf(hub, target.groupId, own) !== undefined || isPublicPhoto(group, mediaId);
}

/** The photo of a group in the directory shows to everyone who may find the group there. */
function isPublicPhoto(
  group: { faceURL: string; createTime: number; visibility: { isPublic: boolean } },
  mediaId: string,
): boolean {
  const photo = parseGroupAvatarFaceUrl(group.faceURL, group.createTime);
  return group.visibility.isPublic && photo?.mediaId.toLowerCase() === mediaId;
}
