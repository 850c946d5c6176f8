import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { CoreError } from "../../core/kernel/CoreError";
import { AccountAvatarCache, groupKey } from "./AccountAvatarCache";
import type { AvatarApi } from "./avatarReads";

const INSTANCE = "0b0f5a52-2f5c-4c38-8a34-1d6f0a7f1c11";
type Photo = Awaited<ReturnType<AvatarApi["getAvatar"]>>;

interface Request {
  readonly userId: string;
  readonly signal: AbortSignal | undefined;
  readonly answer: (photo: Photo) => void;
  readonly fail: (cause: unknown) => void;
}

let requests: Request[];
let files: Set<string>;
let cache: AccountAvatarCache;
/** The media id of each group's photo, where it isn't the group's own id. */
let groupPhotos: Map<string, string>;

beforeEach(() => {
  vi.useFakeTimers();
  requests = [];
  files = new Set();
  groupPhotos = new Map();
  cache = openCache();
});
afterEach(() => {
  cache.close();
  vi.useRealTimers();
});

function openCache(): AccountAvatarCache {
  const api = {
    getAvatar: (userId: string, signal?: AbortSignal) =>
      new Promise<Photo>((answer, fail) => {
        requests.push({ userId, signal, answer, fail });
      }),
    getGroupAvatar: async (groupId: string) => ({
      instanceId: groupId === "foreign" ? "another" : INSTANCE,
      mediaId: groupPhotos.get(groupId) ?? groupId,
      thumbnail: { byteLength: 10 },
    }),
    getPrivateImageAccess: async (mediaId: string) => ({ url: `https://chat.test/${mediaId}` }),
  } as unknown as AvatarApi;
  return new AccountAvatarCache(
    api,
    { groups: true, instanceId: INSTANCE },
    {
      diagnose: () => undefined,
      download: async (url) => {
        const uri = `file:///${url.split("/").at(-1)}`;
        files.add(uri);
        return {
          uri,
          cleanup: async () => {
            files.delete(uri);
          },
        };
      },
    },
  );
}

const settle = () => vi.advanceTimersByTimeAsync(0);
const photo = (version = "a", contentBase64 = "AAAA"): Photo => ({
  version: version.repeat(64),
  mimeType: "image/jpeg",
  contentBase64,
});
const asked = () => requests.map(({ userId }) => userId);

async function show(userId: string, answer: Photo): Promise<void> {
  cache.load(userId);
  requests.at(-1)?.answer(answer);
  await settle();
}

it("asks once for the same photo and starts again for another version", async () => {
  const drawn = vi.fn();
  cache.subscribe("anna", drawn);
  cache.load("anna");
  cache.load("anna");
  expect(asked()).toEqual(["anna"]);
  cache.load("anna", photo("b").version);
  expect(requests[0]?.signal?.aborted).toBe(true);
  requests[0]?.answer(photo("a"));
  requests[1]?.answer(photo("b"));
  await settle();
  expect(cache.peek("anna")).toMatchObject({
    uri: "data:image/jpeg;base64,AAAA",
    version: photo("b").version,
  });
  expect(drawn).toHaveBeenCalledTimes(1);
});

it("loads six at a time, queues the newest 24 and skips those that left the screen", async () => {
  const leave = new Map<string, () => void>();
  const everyone = Array.from({ length: 6 + 30 }, (_, index) => `user${index}`);
  for (const user of everyone) {
    leave.set(
      user,
      cache.subscribe(user, () => undefined),
    );
    cache.load(user);
  }
  expect(asked()).toEqual(everyone.slice(0, 6));
  leave.get("user12")?.();
  for (let at = 0; at < requests.length; at += 1) {
    requests[at]?.answer(photo());
    await settle();
  }
  expect(asked()).toEqual([...everyone.slice(0, 6), ...everyone.slice(13)]);
});

it("remembers a missing photo for ten seconds, unless asked for a fresh one", async () => {
  cache.load("anna");
  requests[0]?.fail(new CoreError("HTTP_ERROR", "没有头像。", { status: 404 }));
  await settle();
  expect(cache.peek("anna")?.uri).toBeUndefined();
  vi.advanceTimersByTime(9999);
  cache.load("anna");
  expect(requests).toHaveLength(1);
  cache.load("anna", undefined, true);
  expect(requests).toHaveLength(2);
});

it("keeps a known photo through a lost connection only when its version was asked for", async () => {
  const { version } = photo();
  const lost = () => new CoreError("NETWORK_ERROR", "网络连接失败。");
  await show("anna", photo());
  vi.advanceTimersByTime(30_000);
  cache.load("anna", version);
  requests.at(-1)?.fail(lost());
  await settle();
  expect(cache.peek("anna")?.uri).toBeDefined();
  cache.load("anna", version);
  expect(requests).toHaveLength(2);
  vi.advanceTimersByTime(10_000);
  cache.load("anna");
  requests.at(-1)?.fail(lost());
  await settle();
  expect(cache.peek("anna")?.uri).toBeUndefined();
});

it("keeps the picture object and redraws nothing when the server has the same version", async () => {
  await show("anna", photo());
  const held = cache.peek("anna");
  const drawn = vi.fn();
  cache.subscribe("anna", drawn);
  vi.advanceTimersByTime(30_000);
  await show("anna", photo());
  expect(cache.peek("anna")).toBe(held);
  expect(drawn).not.toHaveBeenCalled();
});

it("holds eleven of the largest photos and gives up the least used one that nobody sees", async () => {
  const large = photo("a", "A".repeat(524_288));
  const users = Array.from({ length: 11 }, (_, index) => `user${index}`);
  for (const user of users) await show(user, large);
  cache.subscribe("user0", () => undefined);
  cache.load("user1");
  await show("twelfth", large);
  const held = [...users, "twelfth"].filter((user) => cache.peek(user));
  expect(held).toEqual([...users.filter((user) => user !== "user2"), "twelfth"]);
});

it("keeps the photo of a group while its groups change, until the group has another", async () => {
  await show("anna", photo());
  const hikers = groupKey("hikers");
  const drawn = vi.fn();
  cache.subscribe(hikers, drawn);
  cache.load(hikers);
  cache.load(groupKey("foreign"));
  await settle();
  const held = cache.peek(hikers);
  expect(held?.uri).toBe("file:///hikers");
  expect(cache.peek(groupKey("foreign"))?.uri).toBeUndefined();

  for (let revision = 1; revision <= 40; revision += 1) {
    cache.invalidateGroups(revision);
    await vi.advanceTimersByTimeAsync(50);
    expect(cache.peek(hikers)).toBe(held);
  }
  expect(drawn).toHaveBeenCalledTimes(1);

  groupPhotos.set("hikers", "summit");
  cache.invalidateGroups(41);
  await vi.advanceTimersByTimeAsync(1000);
  expect([cache.peek(hikers)?.uri, ...files]).toEqual(["file:///summit", "file:///summit"]);
  expect(drawn).toHaveBeenCalledTimes(2);

  cache.close();
  await settle();
  expect([cache.peek("anna"), files.size]).toEqual([undefined, 0]);
});

it("asks again for those on the screen when a contact has changed, and keeps what it can't get", async () => {
  cache.subscribe("anna", () => undefined);
  await show("anna", photo("a"));
  await show("ben", photo("a"));
  cache.invalidatePeople(1);
  cache.invalidatePeople(2);
  await vi.advanceTimersByTimeAsync(1000);
  expect(asked()).toEqual(["anna", "ben", "anna"]);
  requests.at(-1)?.answer(photo("b"));
  await settle();
  expect(cache.peek("anna")?.version).toBe(photo("b").version);

  cache.invalidatePeople(3);
  await vi.advanceTimersByTimeAsync(1000);
  requests.at(-1)?.fail(new CoreError("NETWORK_ERROR", ""));
  await settle();
  expect(cache.peek("anna")?.version).toBe(photo("b").version);
});

it("refuses ids that no user or group can have", () => {
  for (const key of ["", "a\u0007b", "x".repeat(257), "group:"]) cache.load(key);
  expect(requests).toHaveLength(0);
});
