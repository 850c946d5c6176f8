import { z } from "zod";
import { positiveTimeMs, uuid } from "../kernel/fields";

/** Names the private image that is a group's photo. It travels in the face URL of the group's record. */
export const GroupAvatarPointerSchema = z
  .object({ instanceId: uuid, mediaId: uuid, groupCreatedAtMs: positiveTimeMs })
  .strict();
export type GroupAvatarPointer = z.infer<typeof GroupAvatarPointerSchema>;

const PREFIX = "velmar-group-avatar:v1:";
const MAX_FACE_URL_LENGTH = 160;

/** The face URL that carries the pointer; without a photo it is empty. */
export function groupAvatarFaceUrl(pointer: GroupAvatarPointer | null): string {
  if (pointer === null) return "";
  const { instanceId, groupCreatedAtMs, mediaId } = GroupAvatarPointerSchema.parse(pointer);
  return `${PREFIX}${instanceId}:${groupCreatedAtMs}:${mediaId}`;
}

/** Any other address, and the photo of an earlier group with the same id, mean that the group has no photo. */
export function parseGroupAvatarFaceUrl(
  faceUrl: unknown,
  groupCreatedAtMs: number,
): GroupAvatarPointer | undefined {
  if (
    typeof faceUrl !== "string" ||
    !faceUrl.startsWith(PREFIX) ||
    faceUrl.length > MAX_FACE_URL_LENGTH
  ) {
    return undefined;
  }
  const [instanceId, generation, mediaId, ...rest] = faceUrl.slice(PREFIX.length).split(":");
  if (rest.length > 0 || generation === undefined || !/^[1-9][0-9]{0,15}$/.test(generation))
    return undefined;
  const pointer = GroupAvatarPointerSchema.safeParse({
    instanceId,
    groupCreatedAtMs: Number(generation),
    mediaId,
  });
  return pointer.success && pointer.data.groupCreatedAtMs === groupCreatedAtMs
    ? pointer.data
    : undefined;
}

export function sameGroupAvatar(
  a: GroupAvatarPointer | null | undefined,
  b: GroupAvatarPointer | null | undefined,
): boolean {
  if (!a || !b) return !a && !b;
  return (
    a.instanceId === b.instanceId &&
    a.mediaId === b.mediaId &&
    a.groupCreatedAtMs === b.groupCreatedAtMs
  );
}
