import { stat, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { voiceWaveform } from "../../core/session/chat/voiceWaveform";
import { SingleFlight } from "../../lib/singleFlight";
import { HomeError } from "../failures";
import type { Hub } from "../Hub";
import type { MediaRow } from "../store/records";
import { mediaReader, UnreadableMedia } from "./MediaReader";
import { changeMedia, isExpired, removeMediaFiles, stageMedia, UNSENT } from "./mediaItems";

const running = new SingleFlight<string, MediaRow>();

/** Writes the file that comes in. */
export type Arriving = (path: string, signal: AbortSignal) => Promise<void>;

interface Arrival {
  stop: AbortController;
  outcome: Promise<MediaRow>;
  /** The same file, sent again: it may be all there before this one has ended. */
  later?: Arrival;
}

const arrivals = new Map<string, Arrival>();

/**
 * Receives a file, makes what the client will show, and keeps both. A client that sends it again has given up
 * the time before: that one ends, and hears what becomes of the new one.
 */
export function receiveMedia(hub: Hub, mediaId: string, arriving: Arriving): Promise<MediaRow> {
  const media = hub.tables.media.get(mediaId);
  // On a slow line it may arrive long after its time: it must only begin before.
  if (!media || (media.state === "prepared" && isExpired(hub, media))) {
    throw new HomeError(410, "MEDIA_EXPIRED");
  }
  const earlier = arrivals.get(mediaId);
  const stop = new AbortController();
  const outcome = hub.blobs
    .work(async (folder) => {
      await arriving(join(folder, "original"), stop.signal);
      return running.run(mediaId, () => take(hub, mediaId, folder));
    })
    .catch((error) => {
      if (arrival.later) return arrival.later.outcome;
      throw error;
    })
    .finally(() => {
      if (arrivals.get(mediaId) === arrival) arrivals.delete(mediaId);
    });
  const arrival: Arrival = { stop, outcome };
  arrivals.set(mediaId, arrival);
  if (earlier) {
    earlier.later = arrival;
    earlier.stop.abort();
  }
  return outcome;
}

async function take(hub: Hub, mediaId: string, folder: string): Promise<MediaRow> {
  const media = hub.tables.media.get(mediaId);
  if (media?.state === "staged" || media?.state === "retained") return media;
  if (media?.state !== "prepared") throw new HomeError(410, "MEDIA_EXPIRED");
  changeMedia(hub, mediaId, { state: "processing" });
  hub.save();
  try {
    const { variants, facts } = await read(media, folder);
    await writeFile(join(folder, UNSENT), "");
    for (const variant of [UNSENT, ...variants]) {
      await hub.blobs.keep(join(folder, variant), `${mediaId}.${variant}`);
    }
    if (hub.tables.media.get(mediaId)?.state !== "processing") {
      // It was cancelled meanwhile.
      throw new HomeError(410, "MEDIA_EXPIRED");
    }
    const staged = stageMedia(hub, mediaId, facts);
    hub.save();
    return staged;
  } catch (error) {
    await removeMediaFiles(hub, mediaId);
    throw refusal(hub, mediaId, media, error);
  }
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

interface ReadMedia {
  /** The files that stay. */
  variants: string[];
  /** What the reference says about them. */
  facts: Record<string, unknown>;
}

async function read({ family, ownerUserId, input }: MediaRow, folder: string): Promise<ReadMedia> {
  const { size } = await stat(join(folder, "original"));
  if (size !== input.byteLength) throw new UnreadableMedia("It is not all there");
  if (family === "image") {
    const facts = await mediaReader.open("image", { folder }, ownerUserId);
    return { variants: ["full", "thumbnail"], facts: { ...facts } };
  }
  const { kind, contentType, byteLength, sticker } = input;
  const file = { folder, contentType: String(contentType) };
  const common = { kind, contentType, byteLength };
  if (kind === "video" || kind === "gif") {
    const facts = await mediaReader.open(kind === "gif" ? "gif" : "film", file, ownerUserId);
    return {
      variants: ["original", "preview"],
      facts: { ...common, ...facts, ...(kind === "gif" && sticker ? { sticker } : undefined) },
    };
  }
  if (kind === "voice") {
    const { durationMs, levels } = await mediaReader.open("voice", file, ownerUserId);
    const waveform = voiceWaveform(levels);
    return { variants: ["original"], facts: { ...common, durationMs, waveform } };
  }
  return { variants: ["original"], facts: common };
}
