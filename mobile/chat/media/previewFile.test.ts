import { expect, it } from "vitest";
import type { AttachmentMessage } from "../../../core/messages/chatMessage";
import { INSTANCE_ID, imageMessage } from "../../../core/messages/messageFixtures";
import { previewFile } from "./previewFile";

const direct = imageMessage({});
const { recipientUserId: _, ...shared } = direct.image as {
  recipientUserId: string;
} & typeof direct.image;
const inGroup = imageMessage({
  image: { ...shared, schemaVersion: 2, groupId: "g1", groupCreatedAtMs: 5 } as typeof direct.image,
});
const member = { groupId: "g1", createdAtMs: 5, joinedAtMs: 7 };

const rendition = { contentType: "image/webp", byteLength: 77, width: 10, height: 10 };
const attachment = (kind: string) =>
  ({
    ...direct,
    kind: "attachment",
    attachment: {
      schemaVersion: 1,
      instanceId: INSTANCE_ID,
      mediaId: "m",
      byteLength: 5000,
      createdAtMs: 1,
      preview: rendition,
      kind,
    },
  }) as unknown as AttachmentMessage;

it("knows which picture stands for a message, and its size", () => {
  const found = (message: AttachmentMessage | typeof direct, variant?: "thumbnail") => {
    const preview = previewFile(message, "account", "direct", variant);
    return preview && [preview.variant, preview.size];
  };
  expect(found(direct)).toEqual(["full", 9000]);
  expect(found(direct, "thumbnail")).toEqual(["thumbnail", 900]);
  expect(found(attachment("video"))).toEqual(["preview", 77]);
  expect(found(attachment("gif"))).toEqual(["original", 5000]);
  expect(found(attachment("voice"))).toBeUndefined();
  expect(found(attachment("file"))).toBeUndefined();
});

it.each([
  ["another account", direct, "other", "direct"],
  ["a message on its way", imageMessage({ status: "sending" }), "account", "direct"],
  ["a chat whose membership is not settled", direct, "account", undefined],
  ["a direct picture in a group", direct, "account", member],
  ["a group's picture in a direct chat", inGroup, "account", "direct"],
  ["a later group of the same id", inGroup, "account", { ...member, createdAtMs: 6 }],
] as const)("keeps nothing for %s", (_case, message, scopeKey, membership) => {
  expect(previewFile(message, scopeKey, membership)).toBeUndefined();
});

it("keeps apart what was seen before and after leaving a group", () => {
  const before = previewFile(inGroup, "account", member);
  const after = previewFile(inGroup, "account", { ...member, joinedAtMs: 8 });
  expect(before?.key).toBeTruthy();
  expect(after?.key).not.toBe(before?.key);
});
