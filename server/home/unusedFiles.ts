import { GroupStatus } from "../../core/openim/library/values";
import { parseGroupAvatarFaceUrl } from "../../core/social/groupPhotoPointer";
import { logFailure } from "../failureLog";
import type { Hub } from "../Hub";
import { slicedWork } from "../Turns";
import { isExpired, UNSENT } from "./mediaItems";

/** A new photo is uploaded first and shown afterwards, by a change that may have to be repeated. */
const PHOTO_GRACE_MS = 12 * 3_600_000;

/** Lets go of what nobody can see any more. Others are served meanwhile. */
export async function removeUnusedFiles(hub: Hub): Promise<void> {
  try {
    const pause = slicedWork();
    // In this order the mark of an upload goes after its files.
    const names = (await hub.blobs.names()).sort();
    const unsent = new Set(names.filter((name) => name.endsWith(`.${UNSENT}`)));
    for (const name of names) {
      const [, mediaId] = /^([0-9a-f-]{36})\./.exec(name) ?? [];
      const isUnsent = unsent.has(`${mediaId}.${UNSENT}`);
      if (mediaId && !hub.isClosed && !isUsed(hub, mediaId, isUnsent)) await hub.blobs.remove(name);
      await pause();
    }
  } catch (error) {
    // The next time finds it again.
    logFailure(error, "Unused files stay:");
  }
}

function isUsed(hub: Hub, mediaId: string, isUnsent: boolean): boolean {
  const media = hub.tables.media.get(mediaId);
  if (media?.state === "cancelled") return false;
  // Whatever else is not here may be there in newer data: somebody tries an older copy, and is about to put the
  // newest back.
  if (media?.state !== "staged" && media?.state !== "retained") return true;
  if (isExpired(hub, media)) return !isUnsent;
  const { target, input, createdAtMs } = media;
  if ("recipientUserId" in target) return true;
  const group = hub.tables.group.get(target.groupId);
  const isGone =
    group?.createTime !== target.groupCreatedAtMs || group.status === GroupStatus.Dismissed;
  if (isGone) return false;
  if (!input.purpose || createdAtMs > hub.now() - PHOTO_GRACE_MS) return true;
  const photo = parseGroupAvatarFaceUrl(group.faceURL, group.createTime);
  return photo?.mediaId.toLowerCase() === mediaId;
}
