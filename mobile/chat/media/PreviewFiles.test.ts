import { beforeEach, expect, it, vi } from "vitest";
import { preview, previewDevice } from "./previewFixtures";

let device: ReturnType<typeof previewDevice>;
let anna: ReturnType<ReturnType<typeof device.start>["chatPreviewFiles"]>;

beforeEach(() => {
  device = previewDevice();
  anna = device.start().chatPreviewFiles("anna");
});

const load = (id: string, { signal, size }: { signal?: AbortSignal; size?: number } = {}) =>
  anna.load(preview(id, size), device.api, signal ?? new AbortController().signal);

it("fetches a picture once, also for the next start of the app", async () => {
  const [first, second] = await Promise.all([load("a"), load("a")]);
  expect(second).toBe(first);
  expect(anna.peek(preview("a").key)).toBe(first);

  anna = device.start().chatPreviewFiles("anna");
  expect(anna.peek(preview("a").key)).toBeUndefined();
  expect(await anna.find(preview("a"))).toBe(first);
  expect(anna.peek(preview("a").key)).toBe(first);
  expect(await anna.find(preview("b"))).toBeUndefined();
  expect(await load("a")).toBe(first);
  expect(device.asked).toEqual(["a full"]);
});

it("goes on for those who still wait, and ends with the last of them", async () => {
  device.hold(true);
  const [one, two, three] = [new AbortController(), new AbortController(), new AbortController()];
  const first = load("a", one);
  const second = load("a", two);
  await vi.waitFor(() => expect(device.downloads()).toBe(1));
  one.abort();
  device.hold(false);
  expect(await second).toBe(await first);

  device.hold(true);
  const left = load("b", three);
  await vi.waitFor(() => expect(device.downloads()).toBe(2));
  three.abort();
  // Whoever comes now waits for the end of that one, and gets a download of their own.
  const next = load("b");
  device.hold(false);
  await expect(left).rejects.toThrow();
  expect(await next).toMatch(/^file:/);
  expect(device.downloads()).toBe(3);
});

it("keeps at most 64 MiB and 256 files, and of them those that were used last", async () => {
  for (const id of ["a", "b", "c"]) await load(id, { size: 20 });
  anna.touch(preview("a").key, anna.peek(preview("a").key) ?? "");
  await load("d", { size: 10 });
  const kept = (ids: string[]) => ids.filter((id) => anna.peek(preview(id).key));
  expect(kept(["a", "b", "c", "d"])).toEqual(["a", "c", "d"]);
  expect(device.files.size).toBe(3);

  const many = Array.from({ length: 257 }, (_, index) => `small ${index}`);
  for (const id of many) await load(id);
  expect(device.files.size).toBe(256);
  expect(kept([many[0] ?? "", many[1] ?? ""])).toEqual([many[1]]);
});

it("fetches anew what the system has deleted, and what could not be shown", async () => {
  const uri = await load("a");
  await anna.forget(preview("a").key, "file:///another");
  expect(device.files.size).toBe(1);
  await anna.forget(preview("a").key, uri);
  expect(device.files.size).toBe(0);
  await load("a");

  anna = device.start().chatPreviewFiles("anna");
  await anna.load(preview("b"), device.api, new AbortController().signal);
  device.files.clear();
  await load("a");
  expect(device.asked).toEqual(["a full", "a full", "b full", "a full"]);
});

it("leaves nothing of an account that signs out, whether its chats were opened or not", async () => {
  const caches = device.start();
  const held = caches.chatPreviewFiles("anna");
  await held.load(preview("a"), device.api, new AbortController().signal);
  device.hold(true);
  const late = held.load(preview("b"), device.api, new AbortController().signal);
  late.catch(() => undefined);
  await vi.waitFor(() => expect(device.downloads()).toBe(2));
  const cleared = caches.clearChatPreviewFiles("anna");
  device.hold(false);
  await cleared;
  expect(device.files.size).toBe(0);
  await expect(late).rejects.toThrow();
  await expect(held.load(preview("a"), device.api, new AbortController().signal)).rejects.toThrow(
    "Preview cancelled",
  );

  await load("a");
  await device.start().clearChatPreviewFiles("anna");
  expect(device.files.size).toBe(0);
  await expect(device.start().clearChatPreviewFiles("")).rejects.toMatchObject({
    code: "STALE_SESSION",
  });
});

it("leaves nothing of accounts that nobody is signed in to", async () => {
  await load("a");
  anna = device.start().chatPreviewFiles("ben");
  await load("b");
  await device.start().clearAbandonedPreviews(new Set(["ben", "ben reads a chat"]));
  expect(device.files.size).toBe(1);
  expect(await load("b")).toBe([...device.files.keys()].map((path) => `file:///${path}`)[0]);
  await device.start().clearAbandonedPreviews(new Set());
  expect(device.files.size).toBe(0);
});
