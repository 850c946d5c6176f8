import { copyFile, mkdtemp, rename, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { crc32, deflateSync } from "node:zlib";
import sharp from "sharp";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { WOBO_STICKER_IDS } from "../core/messages/stickers";
import { groupAvatarFaceUrl } from "../core/social/groupPhotoPointer";
import { createTestService, TEST_ORIGIN, type TestService } from "../e2e/testService";
import { changeMedia, retainMedia } from "./home/mediaItems";
import { removeUnusedFiles } from "./home/unusedFiles";
import { type MediaAccount, type MediaTarget, mediaAccount, picture } from "./mediaFixtures";

let service: TestService;
let ann: MediaAccount;
let ben: MediaAccount;
/** Added to the server's clock. */
let later = 0;

beforeAll(async () => {
  service = createTestService({ now: () => Date.now() + later });
  ann = await mediaAccount(service, "Ann");
  ben = await mediaAccount(service, "Ben");
});
afterAll(() => service.close());

test("a picture comes back in the sizes that its reference states", async () => {
  const bytes = await picture(900, 600).jpeg().toBuffer();
  const reference = await ann.uploadPicture(bytes, { recipientUserId: ben.id });
  const { mediaId } = reference;
  expect(reference).toMatchObject({
    full: { width: 900, height: 600 },
    thumbnail: { width: 320, height: 213 },
  });
  await ann.api.retainPrivateImage(mediaId);
  expect(await ann.api.getPrivateImage(mediaId)).toEqual({ ...reference, state: "retained" });
  await expect(ann.api.cancelPrivateImage(mediaId)).rejects.toMatchObject({
    status: 409,
    serverCode: "MEDIA_RETAINED",
  });

  for (const variant of ["full", "thumbnail"] as const) {
    const { url } = await ben.api.getPrivateImageAccess(mediaId, variant);
    const file = await (await service.fetch(url)).arrayBuffer();
    expect(file.byteLength).toBe(reference[variant].byteLength);
    const forged = url.replace(/signature=.{4}/, "signature=AAAA");
    expect((await service.fetch(forged)).status).toBe(403);
  }
  const eve = await mediaAccount(service, "Eve");
  await expect(eve.api.getPrivateImageAccess(mediaId, "full")).rejects.toMatchObject({
    serverCode: "MEDIA_FORBIDDEN",
  });
});

test("an upload is confirmed once its files are kept", async () => {
  const { blobs, tables } = service.hub;
  const rename = blobs.keep.bind(blobs);
  const keep = vi.spyOn(blobs, "keep").mockImplementation(async (path, name) => {
    const [mediaId = ""] = name.split(".");
    await new Promise((resolve) => setTimeout(resolve, 50));
    expect(tables.media.get(mediaId)?.state).toBe("processing");
    await rename(path, name);
  });
  const bytes = await picture(40, 30).jpeg().toBuffer();
  const { mediaId } = await ann.uploadPicture(bytes, { recipientUserId: ben.id });
  expect(await blobs.names()).toEqual(
    expect.arrayContaining([`${mediaId}.full`, `${mediaId}.thumbnail`]),
  );
  expect(keep).toHaveBeenCalledTimes(3);
  keep.mockRestore();
});

test("an upload that is cancelled while the server works on it stays cancelled", async () => {
  const bytes = await picture(900, 600).jpeg().toBuffer();
  const { mediaId } = await ann.api.preparePrivateImage({
    recipientUserId: ben.id,
    clientUploadId: crypto.randomUUID(),
    contentType: "image/jpeg",
    byteLength: bytes.length,
  });
  const upload = expect(ann.api.uploadPrivateImage(mediaId, bytes)).rejects.toMatchObject({
    serverCode: "MEDIA_EXPIRED",
  });
  const isWorking = () => service.hub.tables.media.get(mediaId)?.state === "processing";
  await vi.waitUntil(isWorking, { interval: 1 });
  await ann.api.cancelPrivateImage(mediaId);
  await upload;
  expect((await ann.api.getPrivateImage(mediaId)).state).toBe("cancelled");
  expect(await service.hub.blobs.read(`${mediaId}.full`)).toBeUndefined();
});

test.each([
  ["media/images", "media", { contentType: "image/jpeg" }],
  // Needs no work, so the last may be done before the others have given way.
  [
    "attachments",
    "attachments",
    { contentType: "application/octet-stream", kind: "file", fileName: "a" },
  ],
])(
  "an upload arriving three times at once is taken once, and all are answered: %s",
  async (preparing, path, type) => {
    const bytes = await picture(900, 600).jpeg().toBuffer();
    const post = async (place: string, token: string, body: BodyInit) => {
      const headers = { authorization: `Bearer ${token}` };
      const url = `${TEST_ORIGIN}/v1/${place}`;
      return (await service.fetch(url, { method: "POST", headers, body })).json();
    };
    for (let round = 0; round < 5; round += 1) {
      const input = {
        recipientUserId: ben.id,
        clientUploadId: crypto.randomUUID(),
        byteLength: bytes.length,
        ...type,
      };
      const token = ann.auth.accessToken;
      const { mediaId, uploadToken } = await post(preparing, token, JSON.stringify(input));
      const upload = () => post(`${path}/${mediaId}/content`, uploadToken, bytes as BodyInit);
      const [first, ...others] = await Promise.all([upload(), upload(), upload()]);
      expect(first).toMatchObject({ mediaId, ownerUserId: ann.id });
      expect(others).toEqual([first, first]);
    }
  },
);

test("an upload that came to a halt is answered with the one that was sent after it", async () => {
  const post = async (path: string, token: string, body: BodyInit) => {
    const headers = { authorization: `Bearer ${token}` };
    const request = { method: "POST", headers, body, duplex: "half" };
    return (await service.fetch(`${TEST_ORIGIN}/v1/attachments${path}`, request)).json();
  };
  const input = {
    recipientUserId: ben.id,
    clientUploadId: crypto.randomUUID(),
    contentType: "application/octet-stream",
    kind: "file",
    fileName: "a",
    byteLength: 5,
  };
  const { mediaId, uploadToken } = await post("", ann.auth.accessToken, JSON.stringify(input));
  const upload = (body: BodyInit) => post(`/${mediaId}/content`, uploadToken, body);
  const [halted, whole] = await Promise.all([upload(new ReadableStream()), upload("whole")]);
  expect(whole).toMatchObject({ mediaId, ownerUserId: ann.id });
  expect(halted).toEqual(whole);
});

test("retaining and cancelling may be repeated; what is over must be prepared anew", async () => {
  const bytes = await picture(40, 30).jpeg().toBuffer();
  const target = { recipientUserId: ben.id };
  const kept = await ann.uploadPicture(bytes, target);
  await ann.api.retainPrivateImage(kept.mediaId);
  await ann.api.retainPrivateImage(kept.mediaId);

  const input = {
    ...target,
    clientUploadId: crypto.randomUUID(),
    contentType: "image/png",
    byteLength: 4,
  } as const;
  const { mediaId } = await ann.api.preparePrivateImage(input);
  await expect(ann.api.uploadPrivateImage(mediaId, Buffer.from("nope"))).rejects.toMatchObject({
    serverCode: "MEDIA_INVALID_IMAGE",
  });
  expect((await ann.api.getPrivateImage(mediaId)).state).toBe("failed");
  await ann.api.cancelPrivateImage(mediaId);
  await ann.api.cancelPrivateImage(mediaId);
  await expect(ann.api.preparePrivateImage(input)).rejects.toMatchObject({
    code: "MEDIA_PREPARATION_EXPIRED",
  });

  const forgotten = await ann.uploadPicture(bytes, target);
  later += 25 * 3_600_000;
  await expect(ann.api.retainPrivateImage(forgotten.mediaId)).rejects.toMatchObject({
    status: 410,
    serverCode: "MEDIA_EXPIRED",
  });
  expect((await ann.api.getPrivateImage(forgotten.mediaId)).state).toBe("cancelled");
  await ann.api.cancelPrivateImage(forgotten.mediaId);
  later = 0;
});

test("an address ends after half a minute, and with the membership", async () => {
  const [annDevice, benDevice] = await Promise.all([
    service.device(ann.auth),
    service.device(ben.auth),
  ]);
  const groupId = "media-group";
  await service.befriend(annDevice, benDevice);
  await annDevice.im.createGroup({
    memberUserIDs: [ben.id],
    groupInfo: { groupID: groupId, groupName: "Garden", groupType: 2, ex: "" },
  });
  const { mediaId } = await ben.uploadPicture(await picture(40, 30).jpeg().toBuffer(), { groupId });
  const { url } = await ben.api.getPrivateImageAccess(mediaId, "full");
  const status = async () => (await service.fetch(url)).status;
  expect(await status()).toBe(200);
  later += 30_000;
  expect(await status()).toBe(403);
  later = 0;
  expect(await status()).toBe(200);
  await benDevice.im.quitGroup(groupId);
  expect(await status()).toBe(403);
  await expect(ben.api.getPrivateImageAccess(mediaId, "full")).rejects.toMatchObject({
    serverCode: "MEDIA_FORBIDDEN",
  });
  await ann.api.getPrivateImageAccess(mediaId, "full");
});

test("a message that is taken back takes its picture along", async () => {
  const device = await service.device(ann.auth);
  const target = { recipientUserId: ben.id };
  const image = await ann.uploadPicture(await picture(40, 30).jpeg().toBuffer(), target);
  await ann.api.retainPrivateImage(image.mediaId);
  const message = await device.im.createCustomMessage({
    data: JSON.stringify(image),
    extension: "velmar.image.v1",
    description: "",
  });
  const sent = await device.im.sendMessage({ recvID: ben.id, groupID: "", message });
  await ben.api.getPrivateImageAccess(image.mediaId, "full");
  const [conversation] = await device.im.getConversationListSplit({ offset: 0, count: 1 });
  await device.im.revokeMessage({
    conversationID: conversation?.conversationID ?? "",
    clientMsgID: sent.clientMsgID,
  });
  await expect(ben.api.getPrivateImageAccess(image.mediaId, "full")).rejects.toMatchObject({
    serverCode: "MEDIA_NOT_FOUND",
  });
  const hasFile = async () => (await service.hub.blobs.names()).includes(`${image.mediaId}.full`);
  await vi.waitUntil(async () => !(await hasFile()));
});

test("files that nobody can see any more go", async () => {
  const device = await service.device(ann.auth);
  const photo = await picture(40, 30).jpeg().toBuffer();
  const groupIDs = ["photos", "dismissed"];
  for (const groupID of groupIDs) {
    const groupInfo = { groupID, groupName: "Boat", groupType: 2, ex: "" };
    await device.im.createGroup({ memberUserIDs: [], groupInfo });
  }
  const unsent = await ann.uploadPicture(photo, { recipientUserId: ben.id });
  const kept = async (target: MediaTarget) => {
    const { mediaId } = await ann.uploadPicture(photo, target);
    await ann.api.retainPrivateImage(mediaId);
    return mediaId;
  };
  const sent = await kept({ recipientUserId: ben.id });
  const inGroup = await kept({ groupId: "photos" });
  const replaced = await kept({ groupId: "photos", purpose: "group-avatar" });
  const shown = await kept({ groupId: "photos", purpose: "group-avatar" });
  const unseen = await kept({ groupId: "dismissed" });
  const takenBack = await kept({ recipientUserId: ben.id });
  // The server was stopped before it got to the files.
  changeMedia(service.hub, takenBack, { state: "cancelled" });
  const groupCreatedAtMs = service.hub.tables.group.get("photos")?.createTime ?? 0;
  const { instanceId } = service.hub.instance;
  const faceURL = groupAvatarFaceUrl({ instanceId, groupCreatedAtMs, mediaId: shown });
  await device.im.setGroupInfo({ groupID: "photos", faceURL });
  await device.im.dismissGroup("dismissed");

  later += 25 * 3_600_000;
  await removeUnusedFiles(service.hub);
  later = 0;
  const names = await service.hub.blobs.names();
  const left = [unsent.mediaId, sent, inGroup, replaced, shown, unseen, takenBack].map((mediaId) =>
    names.includes(`${mediaId}.full`),
  );
  expect(left).toEqual([false, true, true, false, true, false, false]);
});

test("an upload whose day ends while the server is off goes, but not what newer data than this carries", async () => {
  const dataDir = await mkdtemp(join(tmpdir(), "pelio-"));
  const data = join(dataDir, "accounts-and-messages.sqlite");
  const bytes = await picture(40, 30).jpeg().toBuffer();
  const before = createTestService({ dataDir });
  const eve = await mediaAccount(before, "Eve");
  const { mediaId } = await eve.uploadPicture(bytes, { recipientUserId: eve.id });
  const unsent = await eve.uploadPicture(bytes, { recipientUserId: eve.id });
  await before.close();
  await copyFile(data, `${data}.older`);

  const newest = createTestService({ dataDir });
  retainMedia(newest.hub, mediaId);
  const fay = await mediaAccount(newest, "Fay");
  await fay.api.updateAvatar({ contentBase64: bytes.toString("base64") });
  const names = await newest.hub.blobs.names();
  const sent = names.filter((name) => !name.startsWith(unsent.mediaId));
  expect([names.length, sent.length]).toEqual([6, 3]);
  await newest.close();

  await rename(`${data}.older`, data);
  const older = createTestService({ dataDir, now: () => Date.now() + 25 * 3_600_000 });
  await removeUnusedFiles(older.hub);
  expect(await older.hub.blobs.names()).toEqual(sent);
  await older.close();
  await rm(dataDir, { recursive: true });
});

test("a photo can be sent with the slight faults that cameras and copies leave, but no part of one", async () => {
  const photo = await picture(90, 60).jpeg().toBuffer();
  const unmarked = Buffer.from(photo);
  // Where a scan says which frequencies it has, some phones leave zeros.
  const scan = photo.indexOf("ffda", 0, "hex");
  unmarked.fill(0, scan + 11, scan + 14);
  for (const bytes of [unmarked, photo.subarray(0, -2)]) {
    const { full } = await ann.uploadPicture(bytes, { recipientUserId: ben.id });
    expect(full).toMatchObject({ width: 90, height: 60 });
  }
  const part = ann.uploadPicture(photo.subarray(0, photo.length / 2), { recipientUserId: ben.id });
  await expect(part).rejects.toMatchObject({ serverCode: "MEDIA_INVALID_IMAGE" });
});

test("a picture is read without its comments, however large they get", async () => {
  const png = await picture(10, 10).png().toBuffer();
  const comment = Buffer.concat([
    Buffer.from("Comment\0\0"),
    deflateSync(Buffer.alloc(7 * 1024 * 1024, "a"), { level: 9 }),
  ]);
  const part = Buffer.alloc(comment.length + 12);
  part.writeUInt32BE(comment.length);
  part.write("zTXt", 4);
  comment.copy(part, 8);
  part.writeUInt32BE(crc32(part.subarray(4, -4)), part.length - 4);
  // Behind the header, which has 25 bytes.
  const bytes = Buffer.concat([png.subarray(0, 33), ...Array(200).fill(part), png.subarray(33)]);
  const reference = await ann.uploadPicture(bytes, { recipientUserId: ben.id });
  expect(reference.full).toMatchObject({ width: 10, height: 10 });
});

test.each([
  ["bytes=0-3", 206, "0123", "bytes 0-3/10"],
  ["bytes=7-", 206, "789", "bytes 7-9/10"],
  ["bytes=-2", 206, "89", "bytes 8-9/10"],
  ["bytes=4-99", 206, "456789", "bytes 4-9/10"],
  ["bytes=10-", 416, "", "bytes */10"],
  ["bytes=0-1,4-5", 200, "0123456789", null],
])("a player may ask for a part of a file: %s", async (range, status, text, contentRange) => {
  const { mediaId } = await ann.upload(
    Buffer.from("0123456789"),
    { recipientUserId: ben.id },
    { kind: "file", contentType: "application/octet-stream" },
  );
  const { url } = await ben.api.getPrivateAttachmentAccess(mediaId, "original");
  const answer = await service.fetch(url, { headers: { range } });
  expect(answer.status).toBe(status);
  expect(answer.headers.get("content-range")).toBe(contentRange);
  expect(await answer.text()).toBe(text);
});

test("an animation is measured; a still that claims to be one is refused", async () => {
  const frames = [0, 90, 180].map((red) => ({ r: red, g: 80, b: 120 }));
  const stills = await Promise.all(
    frames.map((background) =>
      sharp({ create: { width: 40, height: 30, channels: 3, background } })
        .png()
        .toBuffer(),
    ),
  );
  const gif = await sharp(stills, { join: { animated: true } })
    .gif()
    .toBuffer();
  const upload = (bytes: Buffer) =>
    ann.upload(bytes, { recipientUserId: ben.id }, { kind: "gif", contentType: "image/gif" });
  expect(await upload(gif)).toMatchObject({
    width: 40,
    height: 30,
    frameCount: 3,
    byteLength: gif.length,
    preview: { width: 40, height: 30 },
  });
  await expect(upload(await picture(40, 30).gif().toBuffer())).rejects.toMatchObject({
    serverCode: "MEDIA_INVALID_ATTACHMENT",
  });
});

test("each sticker of the app becomes a kept animation, unless the server has none", async () => {
  const send = (stickerId: (typeof WOBO_STICKER_IDS)[number]) =>
    ann.api.retainBuiltinSticker({
      recipientUserId: ben.id,
      clientUploadId: crypto.randomUUID(),
      sticker: { packId: "velmar-wobo-v1", stickerId },
    });
  const sent = await Promise.all(WOBO_STICKER_IDS.map(send));
  for (const [index, reference] of sent.entries()) {
    if (reference?.kind !== "gif") throw new Error(WOBO_STICKER_IDS[index]);
    expect(reference.sticker?.stickerId).toBe(WOBO_STICKER_IDS[index]);
    expect(reference.frameCount).toBeGreaterThan(10);
    const { state } = await ann.api.getPrivateAttachment(reference.mediaId);
    expect(state).toBe("retained");
  }
  service.hub.switches.withoutBuiltinStickers = true;
  expect(await send("wobo-hi")).toBeUndefined();
  service.hub.switches.clear();
});

test("an account's photo is made square and can be taken back", async () => {
  const contentBase64 = (await picture(700, 300).png().toBuffer()).toString("base64");
  const [first] = await Promise.all(
    [ann, ann, ben].map(({ api }) => api.updateAvatar({ contentBase64 })),
  );
  const avatar = await ben.api.getAvatar(ann.id);
  expect(avatar.version).toBe(first?.avatarVersion);
  const size = await sharp(Buffer.from(avatar.contentBase64, "base64")).metadata();
  expect(size).toMatchObject({ format: "jpeg", width: 512, height: 512 });
  await ann.api.removeAvatar();
  expect((await ann.api.getAvatar(ben.id)).version).toBe(avatar.version);
  const other = (await picture(300, 300).negate().png().toBuffer()).toString("base64");
  await ben.api.updateAvatar({ contentBase64: other });
  await ben.api.removeAvatar();
  const names = await service.hub.blobs.names();
  expect(names.filter((name) => name.endsWith(".avatar"))).toEqual([]);
  await expect(ben.api.getAvatar(ann.id)).rejects.toMatchObject({ serverCode: "AVATAR_NOT_FOUND" });
});
