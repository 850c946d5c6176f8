import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import {
  MovOutputFormat,
  Mp3OutputFormat,
  Mp4OutputFormat,
  OggOutputFormat,
  type OutputFormat,
  WavOutputFormat,
  WebMOutputFormat,
} from "mediabunny";
import sharp from "sharp";
import { afterAll, beforeAll, describe, expect, test, vi } from "vitest";
import { createTestService, type TestService } from "../e2e/testService";
import { MediaReader, mediaReader } from "./home/MediaReader";
import { type MediaAccount, mediaAccount } from "./mediaFixtures";
import { record } from "./recordingFixtures";

let service: TestService;
let ann: MediaAccount;
let ben: MediaAccount;

beforeAll(async () => {
  service = createTestService();
  ann = await mediaAccount(service, "Ann");
  ben = await mediaAccount(service, "Ben");
});
afterAll(() => service.close());

async function download(mediaId: string, variant: "original" | "preview"): Promise<Buffer> {
  const { url } = await ben.api.getPrivateAttachmentAccess(mediaId, variant);
  return Buffer.from(await (await service.fetch(url)).arrayBuffer());
}

async function leftAndRight(bytes: Buffer): Promise<string[]> {
  const { data, info } = await sharp(bytes).raw().toBuffer({ resolveWithObject: true });
  const row = Math.floor(info.height / 2) * info.width;
  return [row + 4, row + info.width - 5].map((pixel) =>
    (data[pixel * info.channels] ?? 0) > 128 ? "red" : "blue",
  );
}

describe("a film is measured, and its first picture stands for it", () => {
  test.each([
    ["video/mp4", new Mp4OutputFormat(), "avc", "aac", 0, { width: 480, height: 270 }],
    ["video/mp4", new Mp4OutputFormat(), "hevc", undefined, 180, { width: 480, height: 270 }],
    ["video/mp4", new Mp4OutputFormat(), "avc", undefined, 90, { width: 270, height: 480 }],
    ["video/mp4", new MovOutputFormat(), "hevc", "aac", 90, { width: 270, height: 480 }],
    ["video/webm", new WebMOutputFormat(), "vp9", "opus", 0, { width: 480, height: 270 }],
  ] as const)("%s %#", async (contentType, format, codec, sound, rotation, size) => {
    const film = { codec, width: 480, height: 270, rotation };
    const bytes = await record(format, 1, { film, ...(sound ? { sound } : undefined) });
    const reference = await ann.upload(
      bytes,
      { recipientUserId: ben.id },
      { kind: "video", contentType },
    );
    if (reference.kind !== "video") throw new Error(reference.kind);
    const scale = 320 / 480;
    expect(reference).toMatchObject({
      ...size,
      preview: { width: size.width * scale, height: size.height * scale },
    });
    expect(Math.abs(reference.durationMs - 1000)).toBeLessThan(50);
    expect((await download(reference.mediaId, "original")).equals(bytes)).toBe(true);
    const preview = await download(reference.mediaId, "preview");
    expect(preview.length).toBe(reference.preview.byteLength);
    if (size.width > size.height) {
      const seen = rotation === 180 ? ["blue", "red"] : ["red", "blue"];
      expect(await leftAndRight(preview)).toEqual(seen);
    } else {
      // The left side is at the top now.
      const back = await sharp(preview).rotate(-90).toBuffer();
      expect(await leftAndRight(back)).toEqual(["red", "blue"]);
    }

    let copied = 0;
    await ben.api.readPrivateVideoPlayback(reference, (chunk) => {
      copied += chunk.length;
    });
    expect(copied).toBeGreaterThan(500);
  });
});

test.each(["udta", "mdir", "mdta"] as const)(
  "a film does not tell where it was made (%s)",
  async (metadataFormat) => {
    const place = "+52.3702+004.8952/";
    const film = { codec: "avc", width: 64, height: 48 } as const;
    const raw = { "\xa9xyz": place, loci: Buffer.from(place) };
    const format = new Mp4OutputFormat({ metadataFormat });
    const bytes = await record(format, 1, { film, tags: { raw } });
    expect(bytes.includes(place)).toBe(true);
    const type = { contentType: "video/mp4", kind: "video" } as const;
    const sent = await ann.upload(bytes, { recipientUserId: ben.id }, type);
    const received = await download(sent.mediaId, "original");
    expect([received.length, received.includes(place)]).toEqual([bytes.length, false]);
    const pictures = bytes.subarray(bytes.indexOf("mdat"));
    expect(received.subarray(-pictures.length).equals(pictures)).toBe(true);

    const asFile = { kind: "file", contentType: "application/octet-stream" } as const;
    const { mediaId } = await ann.upload(bytes, { recipientUserId: ben.id }, asFile);
    expect((await download(mediaId, "original")).equals(bytes)).toBe(true);
  },
);

describe("a voice message gets its length and its wave", () => {
  test.each<
    [
      "audio/mp4" | "audio/webm" | "audio/ogg" | "audio/wav" | "audio/mpeg",
      OutputFormat,
      "aac" | "opus" | "pcm-s16" | "mp3",
    ]
  >([
    ["audio/mp4", new Mp4OutputFormat(), "aac"],
    ["audio/mp4", new Mp4OutputFormat({ fastStart: "fragmented" }), "opus"],
    ["audio/webm", new WebMOutputFormat(), "opus"],
    ["audio/ogg", new OggOutputFormat(), "opus"],
    ["audio/wav", new WavOutputFormat(), "pcm-s16"],
    ["audio/mpeg", new Mp3OutputFormat(), "mp3"],
  ])("%s %#", async (contentType, format, sound) => {
    const bytes = await record(format, 1, { sound });
    const reference = await ann.upload(
      bytes,
      { recipientUserId: ben.id },
      { kind: "voice", contentType },
    );
    if (reference.kind !== "voice") throw new Error(reference.kind);
    expect(Math.abs(reference.durationMs - 1000)).toBeLessThan(60);
    const { waveform = [] } = reference;
    expect(waveform).toHaveLength(48);
    expect(waveform[12]).toBeGreaterThan(15);
    expect(waveform[24]).toBeGreaterThan(40);
    expect(waveform[24]).toBeLessThan(60);
    expect(waveform[44]).toBeGreaterThan(85);
    const playback = await ben.api.getPrivateVoicePlayback(reference);
    expect(Buffer.from(playback.base64, "base64").toString("latin1", 4, 8)).toBe("ftyp");
  });
});

test("what is no recording of its type, or too large, is refused alone", async () => {
  const target = { recipientUserId: ben.id };
  const film = await record(new Mp4OutputFormat(), 1, {
    film: { codec: "avc", width: 64, height: 48 },
  });
  // Its header now claims a picture of 32,832 points a row.
  const huge = Buffer.from(film);
  huge[huge.indexOf("avc1", huge.indexOf("stsd")) + 28] = 0x80;
  const playlist = Buffer.from("#EXTM3U\n#EXTINF:1,\nfile:///etc/passwd\n");
  const uploads = [
    ann.upload(playlist, target, { kind: "video", contentType: "video/mp4" }),
    ann.upload(film, target, { kind: "video", contentType: "video/webm" }),
    ann.upload(film, target, { kind: "voice", contentType: "audio/mp4" }),
    ann.upload(huge, target, { kind: "video", contentType: "video/mp4" }),
    ann.upload(film, target, { kind: "video", contentType: "video/mp4" }),
  ];
  const outcomes = await Promise.allSettled(uploads);
  expect(outcomes.map((outcome) => "reason" in outcome && outcome.reason.serverCode)).toEqual([
    ...Array(4).fill("MEDIA_INVALID_ATTACHMENT"),
    false,
  ]);
});

test("a file that takes too long ends its process, and nobody else waits for it", async () => {
  const folder = await mkdtemp(join(tmpdir(), "pelio-recording-"));
  const bytes = await record(new Mp4OutputFormat(), 1, { sound: "aac" });
  await writeFile(join(folder, "original"), bytes);
  const reader = new MediaReader();
  const file = { folder, contentType: "audio/mp4" };
  const slow = expect(reader.open("voice", file, "Ann", 0)).rejects.toThrow("has ended");
  const others = [reader.open("voice", file, "Ann"), reader.open("voice", file, "Ben")];
  for (const { levels } of await Promise.all(others)) expect(levels.length).toBeGreaterThan(100);
  await slow;
  await rm(folder, { recursive: true });
});

test("a machine that lacks the decoders blames no file", async () => {
  vi.stubEnv("NAPI_RS_NATIVE_LIBRARY_PATH", "/none");
  const reader = new MediaReader();
  vi.spyOn(mediaReader, "open").mockImplementation((...job) => reader.open(...job));
  const bytes = await record(new Mp4OutputFormat(), 1, { sound: "aac" });
  const type = { kind: "voice", contentType: "audio/mp4" } as const;
  const upload = ann.upload(bytes, { recipientUserId: ben.id }, type);
  await expect(upload).rejects.toMatchObject({ serverCode: "MEDIA_UNAVAILABLE" });
  vi.restoreAllMocks();
  vi.unstubAllEnvs();
});
