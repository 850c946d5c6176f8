import { MAX_PRIVATE_VIDEO_DURATION_MS } from "../../core/messages/mediaLimits";
import { voiceWaveform } from "../../core/session/chat/voiceWaveform";
import { SingleFlight } from "../../lib/singleFlight";
import { HomeError } from "../failures";
import type { Hub } from "../Hub";
import type { MediaRow } from "../store/records";
import { changeMedia, isExpired, removeMediaFiles, stageMedia } from "./mediaItems";
import { RecordingReader } from "./RecordingReader";
import { gifRendition, imageRenditions, UnreadableMedia } from "./renditions";
import type { MadeRendition } from "./webp";

/** What a reference can say; the app itself records one minute. */
const MAX_VOICE_MS = 300_000;
const RECORDING_LIMIT_MS = 30_000;
const recordings = new RecordingReader();
const running = new SingleFlight<string, MediaRow>();

/** Makes what the client will show, and keeps it. The same upload coming twice is taken once. */
export function receiveMedia(hub: Hub, mediaId: string, bytes: Uint8Array): Promise<MediaRow> {
  return running.run(mediaId, async () => {
    const media = hub.tables.media.get(mediaId);
    if (media?.state === "staged" || media?.state === "retained") return media;
    if (media?.state !== "prepared" || isExpired(hub, media)) {
      throw new HomeError(410, "MEDIA_EXPIRED");
    }
    changeMedia(hub, mediaId, { state: "processing" });
    hub.save();
    try {
      return await keep(hub, mediaId, await make(media, bytes));
    } catch (error) {
      await removeMediaFiles(hub, mediaId);
      throw refusal(hub, mediaId, media, error);
    }
  });
}

async function keep(hub: Hub, mediaId: string, { files, facts }: Made): Promise<MediaRow> {
  for (const [variant, content] of Object.entries(files)) {
    await hub.blobs.write(`${mediaId}.${variant}`, content);
  }
  if (hub.tables.media.get(mediaId)?.state !== "processing") {
    // It was cancelled meanwhile.
    throw new HomeError(410, "MEDIA_EXPIRED");
  }
  const staged = stageMedia(hub, mediaId, facts);
  hub.save();
  return staged;
}

/** Only a file that can't be read has failed for good; after any other trouble it may come again. */
function refusal(hub: Hub, mediaId: string, { family }: MediaRow, error: unknown): unknown {
  if (error instanceof HomeError) return error;
  const isUnreadable = error instanceof UnreadableMedia;
  if (hub.tables.media.get(mediaId)?.state === "processing") {
    changeMedia(hub, mediaId, { state: isUnreadable ? "failed" : "prepared" });
    hub.save();
  }
  if (isUnreadable) return new HomeError(422, `MEDIA_INVALID_${family.toUpperCase()}`);
  const isFull = (error as NodeJS.ErrnoException).code === "ENOSPC";
  return isFull ? new HomeError(507, "MEDIA_STORAGE_FULL") : error;
}

interface Made {
  /** By the name of their variant. */
  files: Record<string, Uint8Array>;
  /** What the reference says about them. */
  facts: Record<string, unknown>;
}

async function make({ family, input }: MediaRow, bytes: Uint8Array): Promise<Made> {
  if (bytes.length !== input.byteLength) throw new UnreadableMedia("It is not all there");
  if (family === "image") {
    const { full, thumbnail } = await imageRenditions(bytes);
    return {
      files: { full: full.bytes, thumbnail: thumbnail.bytes },
      facts: { full: full.facts, thumbnail: thumbnail.facts },
    };
  }
  const { preview, ...facts } = await readAttachment(input, bytes);
  const { kind, contentType, byteLength } = input;
  return {
    files: { original: bytes, ...(preview ? { preview: preview.bytes } : undefined) },
    facts: {
      kind,
      contentType,
      byteLength,
      ...facts,
      ...(preview ? { preview: preview.facts } : undefined),
    },
  };
}

interface AttachmentFacts {
  preview?: MadeRendition;
  [fact: string]: unknown;
}

async function readAttachment(
  { kind, contentType, sticker }: MediaRow["input"],
  bytes: Uint8Array,
): Promise<AttachmentFacts> {
  const recording = {
    contentType: String(contentType),
    bytes,
    limitMs: RECORDING_LIMIT_MS,
  };
  if (kind === "video") {
    const maxDurationMs = MAX_PRIVATE_VIDEO_DURATION_MS;
    return { ...(await recordings.open("film", { ...recording, maxDurationMs })) };
  }
  if (kind === "voice") {
    const maxDurationMs = MAX_VOICE_MS;
    const voice = await recordings.open("voice", { ...recording, maxDurationMs });
    return { durationMs: voice.durationMs, waveform: voiceWaveform(voice.levels) };
  }
  if (kind === "gif") {
    return { ...(await gifRendition(bytes)), ...(sticker ? { sticker } : undefined) };
  }
  return {};
}
