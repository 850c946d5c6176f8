import {
  MAX_PRIVATE_ATTACHMENT_BYTES,
  MAX_PRIVATE_VIDEO_DURATION_MS,
  MAX_VOICE_PLAYBACK_BYTES,
} from "../../core/messages/mediaLimits";
import { SingleFlight } from "../../lib/singleFlight";
import { HomeError } from "../failures";
import type { Hub } from "../Hub";
import { readableMedia } from "./mediaItems";
import { RecordingReader } from "./RecordingReader";
import { UnreadableMedia } from "./renditions";

const COPY_LIMIT_MS = 600_000;
/** Apart from the one for uploads: a long film takes minutes. */
const recordings = new RecordingReader();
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
    const original = await hub.blobs.open(`${mediaId}.original`);
    if (!original) throw new HomeError(404, "MEDIA_NOT_FOUND");
    const { task, maxBytes } = copies[kind];
    const copy = await recordings
      .open(task, {
        contentType: String(media.input.contentType),
        bytes: new Uint8Array(await original.arrayBuffer()),
        maxDurationMs: MAX_PRIVATE_VIDEO_DURATION_MS,
        limitMs: COPY_LIMIT_MS,
      })
      .catch((error) => {
        throw error instanceof UnreadableMedia ? new HomeError(503, "MEDIA_UNAVAILABLE") : error;
      });
    if (copy.length > maxBytes) throw new HomeError(503, "MEDIA_UNAVAILABLE");
    // It may have been taken back meanwhile; then nothing of it is to stay.
    readableMedia(hub, own, "attachment", mediaId);
    await hub.blobs.write(name, copy);
    return new Blob([copy as BlobPart]);
  });
}
