import "@napi-rs/webcodecs/polyfill";
import {
  AudioSampleSink,
  BufferSource,
  BufferTarget,
  Conversion,
  type ConversionOptions,
  Input,
  type InputFormat,
  Logging,
  LogLevel,
  MP3,
  MP4,
  Mp4OutputFormat,
  OGG,
  Output,
  QTFF,
  registerVideoSampleTransformer,
  VideoSample,
  VideoSampleSink,
  WAVE,
  WEBM,
} from "mediabunny";
import sharp from "sharp";
import { MAX_PRIVATE_VIDEO_DURATION_MS } from "../../core/messages/mediaLimits";
import { removePlace } from "./filmPlace";
import type { MadeMedia, MediaWork } from "./mediaProcess";
import { SMALL_SIDE, webp } from "./webp";

/** Opens films and sound by decoding them. */

const MAX_FILM_SIDE = 4096;
/** What a reference can say; the app itself records one minute. */
const MAX_VOICE_MS = 300_000;
/** Short enough that half a second still fills every bar of a voice message's wave. */
const LEVELS_PER_SECOND = 200;
const COPY_BYTES = 44 * 1024 * 1024;
/** Encoding larger pictures takes more memory than a process may have. */
const COPY_SIDE = 1280;
const COPY_SOUND_BITRATE = 96_000;

/**
 * By name, never all that the library knows: a playlist would make it open other files. A file must be what
 * it says, since those who receive it go by that.
 */
const FORMATS: Readonly<Record<string, InputFormat>> = {
  "video/mp4": MP4,
  "video/webm": WEBM,
  "audio/mp4": MP4,
  "audio/webm": WEBM,
  "audio/ogg": OGG,
  "audio/wav": WAVE,
  "audio/mpeg": MP3,
};

// What is wrong with a file is told to whoever sent it, not to the server's log.
Logging.level = LogLevel.Silent;

export const readFilm: MediaWork = async (bytes, contentType) => {
  const film = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length);
  const isChanged = contentType === "video/mp4" && removePlace(film);
  const { files, facts } = await measureFilm(film, contentType);
  return { files: isChanged ? { ...files, original: film } : files, facts };
};

const measureFilm = opened(async (input) => {
  const track = await input.getPrimaryVideoTrack();
  if (!track) throw new Error("There is no film in it");
  // Before anything is decoded, then once more: a film can be larger than its header says.
  assertSides(await track.getCodedWidth(), await track.getCodedHeight());
  const durationMs = await readDuration(input, MAX_PRIVATE_VIDEO_DURATION_MS);
  const frame = await new VideoSampleSink(track).getSample(await track.getFirstTimestamp());
  if (!frame) throw new Error("There is no picture in it");
  const { displayWidth: width, displayHeight: height } = frame;
  assertSides(width, height);
  const scale = Math.min(1, SMALL_SIDE / Math.max(width, height));
  const picture = await scaled(frame, {
    width: Math.max(1, Math.round(width * scale)),
    height: Math.max(1, Math.round(height * scale)),
  });
  frame.close();
  const preview = await webp(picture.removeAlpha(), 80);
  return {
    files: { preview: preview.bytes },
    facts: { durationMs, width, height, preview: preview.facts },
  };
});

/** A picture of a film, upright. Its pixels may have been wider than high. */
async function scaled(frame: VideoSample, size: { width: number; height: number }) {
  const pixels = new Uint8Array(frame.allocationSize({ format: "RGBX" }));
  await frame.copyTo(pixels, { format: "RGBX" });
  const { width, height } = frame.visibleRect;
  return sharp(pixels, { raw: { width, height, channels: 4 } })
    .rotate(frame.rotation)
    .resize({ ...size, fit: "fill" });
}

// The library itself can do so in a browser alone.
registerVideoSampleTransformer(async (frame, { width, height }) => {
  const { timestamp, duration } = frame;
  const pixels = await (await scaled(frame, { width, height })).raw().toBuffer();
  const size = { codedWidth: width, codedHeight: height };
  // What the encoder makes of them; it would name another one, and the colours would be pale.
  const matrix = "smpte170m";
  const colorSpace = { primaries: matrix, transfer: matrix, matrix, fullRange: false } as const;
  return new VideoSample(pixels, { format: "RGBX", ...size, colorSpace, timestamp, duration });
});

function assertSides(...sides: number[]): void {
  if (Math.max(...sides) > MAX_FILM_SIDE) throw new Error("The picture is too large");
}

export const readVoice = opened(async (input) => {
  const track = await input.getPrimaryAudioTrack();
  if (!track) throw new Error("There is no sound in it");
  const durationMs = await readDuration(input, MAX_VOICE_MS);
  const levels: number[] = [];
  let heardMs = 0;
  for await (const sample of new AudioSampleSink(track).samples()) {
    const { numberOfFrames, numberOfChannels, sampleRate } = sample;
    // It can go on for longer than it says.
    heardMs += (numberOfFrames * 1000) / sampleRate;
    if (heardMs > MAX_VOICE_MS + 1000) throw new Error("It takes too long");
    const sound = new Float32Array(numberOfFrames * numberOfChannels);
    sample.copyTo(sound, { format: "f32", planeIndex: 0 });
    sample.close();
    const step = Math.ceil(sampleRate / LEVELS_PER_SECOND) * numberOfChannels;
    for (let start = 0; start < sound.length; start += step) {
      levels.push(rootMeanSquare(sound.subarray(start, start + step)));
    }
  }
  return { files: {}, facts: { durationMs, levels } };
});

function rootMeanSquare(sound: Float32Array): number {
  let sum = 0;
  for (const value of sound) sum += value * value;
  return Math.sqrt(sum / sound.length);
}

async function readDuration(input: Input, max: number): Promise<number> {
  const durationMs = Math.max(1, Math.round((await input.computeDuration()) * 1000));
  if (durationMs > max) throw new Error("It takes too long");
  return durationMs;
}

/** A film that every phone plays. A track that is such already is taken over as it is. */
export const copyFilm = opened(async (input) => {
  const seconds = Math.max(1, await input.computeDuration());
  const bitrate = Math.min(4_000_000, Math.floor((COPY_BYTES * 8) / seconds) - COPY_SOUND_BITRATE);
  return convert(input, {
    video: async (track) => {
      if ((await track.getCodec()) === "avc") return { codec: "avc" };
      const [width, height] = [await track.getDisplayWidth(), await track.getDisplayHeight()];
      const scale = Math.min(1, COPY_SIDE / Math.max(width, height));
      // The whole picture, which has each one drawn anew: only then is its memory free in time.
      const crop = { left: 0, top: 0, width, height };
      return { codec: "avc", bitrate, crop, width: 2 * Math.ceil((width * scale) / 2) };
    },
    audio: async (track) =>
      (await track.getCodec()) === "aac"
        ? { codec: "aac" }
        : { codec: "aac", bitrate: COPY_SOUND_BITRATE },
  });
});

export const copyVoice = opened((input) =>
  convert(input, {
    video: { discard: true },
    audio: { codec: "aac", bitrate: 64_000, numberOfChannels: 1, sampleRate: 48_000 },
  }),
);

/** Opens a file before the work, and closes it after. */
function opened(work: (input: Input) => Promise<MadeMedia>): MediaWork {
  return async (bytes, contentType) => {
    const format = FORMATS[contentType];
    if (!format) throw new Error(`${contentType} is not read here`);
    // Films of an iPhone are QuickTime, which plays where an MP4 does.
    const formats = format === MP4 ? [MP4, QTFF] : [format];
    const input = new Input({ source: new BufferSource(bytes), formats });
    try {
      return await work(input);
    } finally {
      input.dispose();
    }
  };
}

async function convert(
  input: Input,
  options: Pick<ConversionOptions, "video" | "audio">,
): Promise<MadeMedia> {
  const target = new BufferTarget();
  const output = new Output({ format: new Mp4OutputFormat({ fastStart: "in-memory" }), target });
  const conversion = await Conversion.init({ input, output, tracks: "primary", ...options });
  await conversion.execute();
  return { files: { playback: new Uint8Array(target.buffer ?? []) }, facts: {} };
}
