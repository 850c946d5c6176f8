import { describe, expect, it, vi } from "vitest";
import {
  clientFor,
  EXPIRES,
  heldReply,
  INSTANCE,
  NOW,
  OPENIM_PEER,
  OPENIM_USER,
  OTHER_INSTANCE,
  refusal,
  reply,
} from "./apiFixtures";
import type { ApiClientOptions } from "./contract";
import type { UploadRequest } from "./http";
import { mediaBodyBuffer } from "./mediaBytes";

const MEDIA = "44444444-4444-4444-4444-444444444444";
const TOKEN = "t".repeat(43);
const PREPARE = "POST /v1/media/images";
const ACCESS = `POST /v1/media/${MEDIA}/access`;
const VIDEO = `POST /v1/attachments/${MEDIA}/video-playback`;
const STICKER = "POST /v1/attachments/builtin-sticker";

const input = {
  recipientUserId: OPENIM_PEER,
  clientUploadId: INSTANCE,
  contentType: "image/png",
  byteLength: 3,
} as const;
const picture = { contentType: "image/webp", byteLength: 3, width: 2, height: 2 };
const reference = {
  schemaVersion: 1,
  instanceId: INSTANCE,
  mediaId: MEDIA,
  ownerUserId: OPENIM_USER,
  recipientUserId: OPENIM_PEER,
  full: picture,
  thumbnail: picture,
  createdAtMs: NOW,
};
const prepared = { mediaId: MEDIA, uploadExpiresAtMs: NOW + 1000, uploadToken: TOKEN };
const location = { instanceId: INSTANCE, mediaId: MEDIA };

async function uploader(
  answer: () => Response | Promise<Response> = () => reply(reference),
  options: Partial<ApiClientOptions> = {},
) {
  const uploads: (UploadRequest & { url: string })[] = [];
  const server = clientFor(
    { [PREPARE]: () => reply(prepared) },
    {
      uploadTransport: async (url, request) => {
        uploads.push({ url, ...request });
        return answer();
      },
      ...options,
    },
  );
  await server.signIn();
  return { ...server, uploads };
}

describe("uploads", () => {
  it("go once with the token of their preparation, which nobody else sees", async () => {
    const { client, uploads } = await uploader();
    expect(await client.preparePrivateImage(input)).toEqual({
      mediaId: MEDIA,
      uploadExpiresAtMs: NOW + 1000,
    });
    const onProgress = vi.fn();
    const bytes = new Uint8Array(3);
    expect(await client.uploadPrivateImage(MEDIA, bytes, { onProgress })).toEqual(reference);
    expect(uploads[0]).toMatchObject({
      url: `https://chat.example/v1/media/${MEDIA}/content`,
      headers: { Authorization: `Bearer ${TOKEN}`, "Content-Type": "application/octet-stream" },
      body: bytes,
    });
    uploads[0]?.onProgress?.(1, 3);
    client.clearSession();
    uploads[0]?.onProgress?.(3, 3);
    expect(onProgress.mock.calls).toEqual([[1, 3]]);
  });

  it("may take as long as they get on, and no longer", async () => {
    const { client, uploads } = await uploader(() => new Promise(() => {}));
    await client.preparePrivateImage(input);
    vi.useFakeTimers();
    const upload = client.uploadPrivateImage(MEDIA, new Uint8Array(3)).catch(({ code }) => code);
    for (const sent of [1, 2, 3]) {
      await vi.advanceTimersByTimeAsync(59_000);
      uploads[0]?.onProgress?.(sent, 3);
    }
    expect(uploads[0]?.signal.aborted).toBe(false);
    await vi.advanceTimersByTimeAsync(60_000);
    expect(await upload).toBe("REQUEST_TIMEOUT");
    vi.useRealTimers();
  });

  it.each([0, 20_971_521])("of %i bytes are refused and use the ticket up", async (length) => {
    const { client, uploads } = await uploader();
    await client.preparePrivateImage(input);
    await expect(client.uploadPrivateImage(MEDIA, new Uint8Array(length))).rejects.toMatchObject({
      code: "INVALID_MESSAGE",
      message: "图片大小须在 20 MiB 以内。",
    });
    await expect(client.uploadPrivateImage(MEDIA, new Uint8Array(3))).rejects.toMatchObject({
      code: "IM_NOT_READY",
    });
    expect(uploads).toEqual([]);
  });

  it.each([
    ["without a token", { ...prepared, uploadToken: undefined }],
    ["that is over", { ...prepared, uploadExpiresAtMs: NOW }],
  ])("need a preparation (here one %s)", async (_, answer) => {
    const { client, routes } = await uploader();
    routes[PREPARE] = () => reply(answer);
    await client.preparePrivateImage(input);
    await expect(client.uploadPrivateImage(MEDIA, new Uint8Array(3))).rejects.toMatchObject({
      message: "上传票据不可用，请先查询图片状态或重新准备上传。",
    });
  });

  it("are forgotten by a cancellation, even one that fails", async () => {
    const { client, routes } = await uploader();
    await client.preparePrivateImage(input);
    routes[`POST /v1/media/${MEDIA}/cancel`] = () => refusal(409, "MEDIA_RETAINED");
    await expect(client.cancelPrivateImage(MEDIA)).rejects.toMatchObject({ status: 409 });
    await expect(client.uploadPrivateImage(MEDIA, new Uint8Array(3))).rejects.toMatchObject({
      code: "IM_NOT_READY",
    });
  });

  it.each([
    ["of another owner", { ownerUserId: OPENIM_PEER }],
    ["for another peer", { recipientUserId: OPENIM_USER }],
    ["of another item", { mediaId: OTHER_INSTANCE }],
    [
      "for a group",
      { schemaVersion: 2, recipientUserId: undefined, groupId: "g", groupCreatedAtMs: 1 },
    ],
  ])("refuse a reference %s", async (_, change) => {
    const { client } = await uploader(() => reply({ ...reference, ...change }));
    await client.preparePrivateImage(input);
    await expect(client.uploadPrivateImage(MEDIA, new Uint8Array(3))).rejects.toMatchObject({
      message: "图片上传结果不属于当前账号与目标。",
    });
  });

  it("say that a broken transfer is uncertain, and leave the sign-in alone", async () => {
    let answer = () => refusal(401, "AUTH_EXPIRED");
    const { client } = await uploader(() => answer());
    await client.preparePrivateImage(input);
    await expect(client.uploadPrivateImage(MEDIA, new Uint8Array(3))).rejects.toMatchObject({
      status: 401,
    });
    answer = () => {
      throw new Error("socket");
    };
    await client.preparePrivateImage(input);
    await expect(client.uploadPrivateImage(MEDIA, new Uint8Array(3))).rejects.toMatchObject({
      code: "NETWORK_ERROR",
      message: "图片上传未完成，请检查网络并查询上传结果。",
    });
  });

  it("tell a preparation that has run out", async () => {
    const { client, routes } = await uploader();
    routes[PREPARE] = () => refusal(410, "MEDIA_EXPIRED", "r-9");
    await expect(client.preparePrivateImage(input)).rejects.toMatchObject({
      code: "MEDIA_PREPARATION_EXPIRED",
      requestId: "r-9",
    });
  });
});

describe("access addresses", () => {
  it.each([
    ["https://cdn.example/a?s=1", NOW + 32_000, undefined],
    ["https://cdn.example/a", NOW + 32_001, "图片地址有效期不正确。"],
    ["https://cdn.example/a", NOW, "图片地址有效期不正确。"],
    ["https://cdn.example/a#", NOW + 9, "图片地址含无效组成。"],
    ["https://me@cdn.example/a", NOW + 9, "图片地址含无效组成。"],
    ["http://cdn.example/a", NOW + 9, "服务器必须使用安全连接；本机或局域网测试需显式允许。"],
  ])("are checked: %s until %i", async (url, expiresAtMs, message) => {
    const { client, signIn } = clientFor({ [ACCESS]: () => reply({ url, expiresAtMs }) });
    await signIn();
    const access = client.getPrivateImageAccess(MEDIA, "full");
    if (message) await expect(access).rejects.toMatchObject({ message });
    else expect(await access).toEqual({ url, expiresAtMs });
  });

  it.each([
    ["https://chat.example", "https://192.168.1.1/a", false],
    ["https://chat.example", "https://127.1/a", false],
    ["https://chat.example", "https://0.0.0.0/a", false],
    ["https://chat.example", "https://localhost./a", false],
    ["https://chat.example", "https://[::1]/a", false],
    ["https://chat.example", "https://[::ffff:10.0.0.1]/a", false],
    ["https://chat.example", "https://[::ffff:8.8.8.8]/a", true],
    ["https://chat.example", "https://0.example/a", true],
    ["https://192.168.1.5", "https://192.168.1.6/a", true],
  ])("of %s may lead to %s: %s", async (serverOrigin, url, isAllowed) => {
    const answer = { [ACCESS]: () => reply({ url, expiresAtMs: NOW + 9 }) };
    const { client, signIn } = clientFor(answer, { serverOrigin });
    await signIn();
    const access = client.getPrivateImageAccess(MEDIA, "full");
    if (isAllowed) expect(await access).toMatchObject({ url });
    else await expect(access).rejects.toMatchObject({ message: "图片地址含无效组成。" });
  });

  it.each([-86_400_000, -5000, 60_000])("hold by a clock that is %i ms ahead", async (ahead) => {
    const now = NOW + ahead;
    const headers = { Date: new Date(NOW).toUTCString() };
    const url = "https://cdn.example/a";
    const { client, signIn } = clientFor(
      {
        [ACCESS]: () => reply({ url, expiresAtMs: NOW + 30_000 }, 200, headers),
        [PREPARE]: () => reply(prepared, 200, headers),
      },
      { now: () => now, uploadTransport: async () => reply(reference) },
    );
    await signIn();
    const access = await client.getPrivateImageAccess(MEDIA, "full");
    expect(access).toEqual({ url, expiresAtMs: now + 30_000 });
    await client.preparePrivateImage(input);
    expect(await client.uploadPrivateImage(MEDIA, new Uint8Array(3))).toEqual(reference);
  });

  it("never outlive the sign-in", async () => {
    const now = EXPIRES - 10;
    const { client, signIn } = clientFor(
      { [ACCESS]: () => reply({ url: "https://cdn.example/a", expiresAtMs: EXPIRES + 1 }) },
      { now: () => now },
    );
    await signIn();
    await expect(client.getPrivateImageAccess(MEDIA, "thumbnail")).rejects.toMatchObject({
      message: "图片地址有效期不正确。",
    });
  });
});

describe("built-in stickers", () => {
  const sticker = { packId: "velmar-wobo-v1", stickerId: "wobo-hi" } as const;
  const request = { clientUploadId: INSTANCE, sticker, recipientUserId: OPENIM_PEER };
  const gif = {
    schemaVersion: 1,
    instanceId: INSTANCE,
    mediaId: MEDIA,
    ownerUserId: OPENIM_USER,
    recipientUserId: OPENIM_PEER,
    fileName: "hi.gif",
    createdAtMs: NOW,
    kind: "gif",
    contentType: "image/gif",
    byteLength: 9,
    width: 2,
    height: 2,
    frameCount: 2,
    preview: picture,
    sticker,
  };

  it("are asked for until the server shows that it has none", async () => {
    const { client, signIn, routes, requests } = clientFor({ [STICKER]: () => reply(gif) });
    await signIn();
    expect(await client.retainBuiltinSticker(request)).toEqual(gif);
    routes[STICKER] = () => reply({ ...gif, sticker: { ...sticker, stickerId: "wobo-ok" } });
    await expect(client.retainBuiltinSticker(request)).rejects.toMatchObject({
      message: "服务器返回了其他表情或会话的附件。",
    });
    routes[STICKER] = () => refusal(404, "NOT_FOUND");
    expect(await client.retainBuiltinSticker(request)).toBeUndefined();
    expect(await client.retainBuiltinSticker(request)).toBeUndefined();
    expect(requests).toHaveLength(3);
    await signIn();
    await client.retainBuiltinSticker(request);
    expect(requests).toHaveLength(1);
  });
});

describe("video playback", () => {
  const headers = { "X-Velmar-Media-Id": MEDIA, "Content-Type": "Video/MP4; a=b" };
  const stream =
    (chunks: number[][], change: Record<string, string> = {}) =>
    () => {
      const body = new ReadableStream({
        start(controller) {
          for (const chunk of chunks) controller.enqueue(new Uint8Array(chunk));
          controller.close();
        },
      });
      return new Response(body, {
        headers: { "X-Velmar-Instance-Id": INSTANCE, "Content-Length": "3", ...headers, ...change },
      });
    };
  const play = async (answer: () => Response) => {
    const { client, signIn } = clientFor({ [VIDEO]: answer });
    await signIn();
    const received: number[] = [];
    const outcome = client.readPrivateVideoPlayback(location, (chunk) => received.push(...chunk));
    return { received, outcome: await outcome.catch((failure) => failure.message) };
  };

  it("hands the chunks over in order", async () => {
    expect(await play(stream([[1, 2], [3]]))).toEqual({ received: [1, 2, 3], outcome: 3 });
  });

  it.each([
    ["one byte short", stream([[1, 2]]), [1, 2], "文件下载未完成，请重新获取。"],
    [
      "one byte long",
      stream([
        [1, 2],
        [3, 4],
      ]),
      [1, 2],
      "文件下载未完成，请重新获取。",
    ],
    ["no length", stream([[1]], { "Content-Length": "" }), [], "服务器响应格式不正确。"],
    ["too long", stream([[1]], { "Content-Length": "52428801" }), [], "服务器响应格式不正确。"],
    [
      "another item",
      stream([[1]], { "X-Velmar-Media-Id": INSTANCE }),
      [],
      "服务器响应格式不正确。",
    ],
    ["a page", stream([[1]], { "Content-Type": "text/html" }), [], "服务器响应格式不正确。"],
    ["a refusal", () => refusal(404, "MEDIA_NOT_FOUND"), [], "图片不存在或已清理。"],
  ])("refuses a stream that is %s", async (_, answer, received, message) => {
    expect(await play(answer)).toEqual({ received, outcome: message });
  });

  it("ends with the sign-in and with its caller", async () => {
    const { client, signIn } = clientFor({ [VIDEO]: heldReply().reply });
    await signIn();
    const cancel = new AbortController();
    const cancelled = client.readPrivateVideoPlayback(location, vi.fn(), cancel.signal);
    const stale = client.readPrivateVideoPlayback(location, vi.fn());
    cancel.abort();
    await expect(cancelled).rejects.toMatchObject({ code: "REQUEST_CANCELLED" });
    client.clearSession();
    await expect(stale).rejects.toMatchObject({
      code: "STALE_SESSION",
      message: "会话已切换，已丢弃操作结果。",
    });
  });

  it("belongs to one server instance", async () => {
    const { client, signIn, requests } = clientFor({});
    await signIn();
    const foreign = { ...location, instanceId: OTHER_INSTANCE };
    await expect(client.readPrivateVideoPlayback(foreign, vi.fn())).rejects.toMatchObject({
      message: "此视频不属于当前实例。",
    });
    await expect(client.getPrivateVoicePlayback(foreign)).rejects.toMatchObject({
      message: "此语音不属于当前实例。",
    });
    expect(requests).toEqual([]);
  });
});

it("copies upload bytes only when they are a part of their buffer", () => {
  const whole = new Uint8Array([1, 2, 3]);
  expect(mediaBodyBuffer(whole)).toBe(whole.buffer);
  expect([...new Uint8Array(mediaBodyBuffer(whole.subarray(1)))]).toEqual([2, 3]);
});
