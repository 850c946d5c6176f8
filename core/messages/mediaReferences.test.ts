import { describe, expect, it } from "vitest";
import {
  AttachmentFileNameSchema,
  PrivateAttachmentMetadataSchema,
  PrivateAttachmentReferenceSchema,
  PrivateVoicePlaybackSchema,
} from "./attachments";
import { fileTypeBadgeMeta, formatFileSize } from "./fileDisplay";
import { PrivateImageMetadataSchema, PrivateImageReferenceSchema } from "./images";
import { INSTANCE_ID, imageMessage } from "./messageFixtures";
import { MessageWindowRequestSchema } from "./pinRecords";
import { BUILTIN_STICKERS, PrivateStickerIdentitySchema, woboStickerLabel } from "./stickers";

const { image } = imageMessage({});
const preview = { contentType: "image/webp", byteLength: 1, width: 1, height: 1 };
const common = {
  schemaVersion: 1,
  instanceId: INSTANCE_ID,
  mediaId: image.mediaId,
  ownerUserId: "peer",
  recipientUserId: "me",
  fileName: "a",
  createdAtMs: 1,
  byteLength: 1,
};
const voice = { ...common, kind: "voice", contentType: "audio/mp4", durationMs: 300_000 };
const gif = {
  ...common,
  kind: "gif",
  contentType: "image/gif",
  width: 1,
  height: 1,
  frameCount: 300,
  preview,
};
const file = { ...common, kind: "file", contentType: "application/octet-stream" };
const { recipientUserId: _peer, ...bare } = voice;
const groupVoice = { ...bare, schemaVersion: 2, groupId: "g1", groupCreatedAtMs: 1 };

describe("media references", () => {
  const full = (width: number, height: number) => ({
    ...image,
    full: { ...image.full, width, height },
  });
  it.each([
    [PrivateImageReferenceSchema, full(8000, 3000), full(8192, 2930)],
    [PrivateAttachmentReferenceSchema, voice, { ...voice, durationMs: 300_001 }],
    [
      PrivateAttachmentReferenceSchema,
      { ...voice, waveform: Array(48).fill(100) },
      { ...voice, waveform: Array(47).fill(100) },
    ],
    [PrivateAttachmentReferenceSchema, gif, { ...gif, frameCount: 301 }],
    [PrivateAttachmentReferenceSchema, file, { ...file, contentType: "application/pdf" }],
    [PrivateAttachmentReferenceSchema, groupVoice, { ...groupVoice, recipientUserId: "me" }],
    [
      PrivateAttachmentMetadataSchema,
      { ...groupVoice, state: "staged", stagedUntilMs: 1 },
      { ...groupVoice, state: "staged" },
    ],
    [
      PrivateImageMetadataSchema,
      { ...image, state: "retained" },
      { ...image, state: "retained", stagedUntilMs: 1 },
    ],
    [
      PrivateStickerIdentitySchema,
      { packId: "velmar-basic-v1", stickerId: "velmar-star" },
      { packId: "velmar-basic-v1", stickerId: "wobo-hi" },
    ],
    [
      MessageWindowRequestSchema,
      { conversationId: "chat", recipient: { kind: "user", id: "u" }, begin: 5, end: 44 },
      { conversationId: "chat", recipient: { kind: "user", id: "u" }, begin: 5, end: 45 },
    ],
  ])("keep to their bounds (%#)", (schema, valid, invalid) => {
    expect(schema.parse(valid)).toEqual(valid);
    expect(schema.safeParse(invalid).success).toBe(false);
  });

  it("take a voice playback whose text has the length of its bytes", () => {
    const { instanceId, mediaId } = common;
    const accepts = (byteLength: number, base64: string) =>
      PrivateVoicePlaybackSchema.safeParse({
        instanceId,
        mediaId,
        contentType: "audio/mp4",
        byteLength,
        base64,
      }).success;
    expect([accepts(4, "AAAAAA=="), accepts(7, "AAAAAA=="), accepts(3, "A==A")]).toEqual([
      true,
      false,
      false,
    ]);
  });

  it("name files safely", () => {
    const accepted = [" a ", "😀".repeat(80), "a".repeat(160), "\u202ecod.exe"];
    const refused = ["", "  ", ".", "..", "a/b", "a\\b", "a\nb", "\ud83d", "a".repeat(161)];
    expect(accepted.map((name) => AttachmentFileNameSchema.parse(name))[0]).toBe("a");
    expect(refused.filter((name) => AttachmentFileNameSchema.safeParse(name).success)).toEqual([]);
  });
});

it("describes files", () => {
  const names = ["a.tar.gz", ".profile", "a.", "a.PPTX", "a.markdown"];
  expect(names.map((name) => fileTypeBadgeMeta(name).ext)).toEqual(["gz", "", "", "pptx", "markd"]);
  expect(fileTypeBadgeMeta("a.tar.gz").color).toBe("#f0863a");
  const sizes = [1, 1025, 1_048_575, 1_048_576, 52_428_800];
  expect(sizes.map((bytes) => formatFileSize(bytes, "en"))).toEqual([
    "1 KB",
    "2 KB",
    "1,024 KB",
    "1.0 MB",
    "50.0 MB",
  ]);
});

it("knows its stickers", () => {
  expect(BUILTIN_STICKERS).toHaveLength(15);
  expect(BUILTIN_STICKERS[0]).toMatchObject({ id: "wobo-hi", title: "打招呼", enTitle: "Hello" });
  expect(woboStickerLabel("wobo-thinking", "ja")).toBe("あれ？");
});
