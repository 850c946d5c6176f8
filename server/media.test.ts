import sharp from "sharp";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { mediaBodyBuffer } from "../core/api/mediaBytes";
import { type ApiClient, createApiClient } from "../core/index";
import {
  createTestService,
  TEST_ORIGIN,
  TEST_PASSWORD,
  type TestService,
} from "../e2e/testService";

let service: TestService;
let ann: Account;
let ben: Account;

interface Account {
  api: ApiClient;
  id: string;
}

beforeAll(async () => {
  service = createTestService();
  ann = await account("Ann");
  ben = await account("Ben");
});
afterAll(() => service.close());

async function account(displayName: string): Promise<Account> {
  const { fetch } = service;
  const api = createApiClient({
    serverOrigin: TEST_ORIGIN,
    allowInsecureHttp: true,
    fetch,
    uploadTransport: (url, { body, ...init }) =>
      fetch(url, { ...init, body: mediaBodyBuffer(body) }),
  });
  await api.discover();
  const requestId = crypto.randomUUID();
  const { im } = await api.register({ requestId, displayName, password: TEST_PASSWORD });
  return { api, id: im.userId };
}

function picture(width: number, height: number) {
  return sharp({ create: { width, height, channels: 3, background: "#3a7" } });
}

test("a picture comes back in the sizes that its reference states", async () => {
  const bytes = await picture(900, 600).jpeg().toBuffer();
  const { mediaId } = await ann.api.preparePrivateImage({
    recipientUserId: ben.id,
    clientUploadId: crypto.randomUUID(),
    contentType: "image/jpeg",
    byteLength: bytes.length,
  });
  const reference = await ann.api.uploadPrivateImage(mediaId, bytes);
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
  const eve = await account("Eve");
  await expect(eve.api.getPrivateImageAccess(mediaId, "full")).rejects.toMatchObject({
    serverCode: "MEDIA_FORBIDDEN",
  });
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
  const upload = async (bytes: Buffer) => {
    const { mediaId } = await ann.api.preparePrivateAttachment({
      recipientUserId: ben.id,
      clientUploadId: crypto.randomUUID(),
      fileName: "wave.gif",
      kind: "gif",
      contentType: "image/gif",
      byteLength: bytes.length,
    });
    return ann.api.uploadPrivateAttachment(mediaId, bytes);
  };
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
