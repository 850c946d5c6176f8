import { copyFile, stat } from "node:fs/promises";
import { join } from "node:path";
import {
  MAX_PRIVATE_ATTACHMENT_BYTES,
  MAX_VOICE_PLAYBACK_BYTES,
} from "../../core/messages/mediaLimits";
import { SingleFlight } from "../../lib/singleFlight";
import { HomeError } from "../failures";
import type { Hub } from "../Hub";
import { MediaReader, UnreadableMedia } from "./MediaReader";
import { readableMedia } from "./mediaItems";

/** Apart from the one for all others: a long film takes minutes. */
const reader = new MediaReader();
const running = new SingleFlight<string, Blob>();

const copies = {
  voice: { task: "voiceCopy", maxBytes: MAX_VOICE_PLAYBACK_BYTES },
  video: { task: "filmCopy", maxBytes: MAX_PRIVATE_ATTACHMENT_BYTES },
} as const;

/** A voice message or film as an MP4 that every device plays; made once, when first asked for. */
export function playbackCopy(
  hub: Hub,
  own: string,
  mediaId: string,
  kind: keyof typeof copies,
): Promise<Blob> {
  const media = readableMedia(hub, own, "attachment", mediaId);
  if (media.input.kind !== kind) throw new HomeError(404, "MEDIA_NOT_FOUND");
  return running.run(mediaId, async () => {
    const name = `${mediaId}.playback`;
    const made = await hub.blobs.open(name);
    if (made) return made;
    const { task, maxBytes } = copies[kind];
    await hub.blobs.work(async (folder) => {
      const file = { folder, contentType: String(media.input.contentType) };
      await copyFile(hub.blobs.pathOf(`${mediaId}.original`), join(folder, "original")).catch(
        () => {
          throw new HomeError(404, "MEDIA_NOT_FOUND");
        },
      );
      await reader.open(task, file, own).catch((error) => {
        throw error instanceof UnreadableMedia ? new HomeError(503, "MEDIA_UNAVAILABLE") : error;
      });
      if ((await stat(join(folder, "playback"))).size > maxBytes) {
        throw new HomeError(503, "MEDIA_UNAVAILABLE");
      }
      // It may have been taken back meanwhile; then nothing of it is to stay.
      readableMedia(hub, own, "attachment", mediaId);
      await hub.blobs.keep(join(folder, "playback"), name);
    });
    const copy = await hub.blobs.open(name);
    if (!copy) throw new HomeError(503, "MEDIA_UNAVAILABLE");
    return copy;
  });
}
