import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { AttachmentMessage } from "../../../core/messages/chatMessage";
import type { SoundStatus } from "../../../platform/soundPlayerDoor";
import { NOT_LOADED } from "../media/NativeAudio";
import { VoicePlayback } from "./VoicePlayback";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const voice = (clientMsgId: string) =>
  ({
    kind: "attachment",
    clientMsgId,
    scopeKey: "ann",
    conversationId: "chat",
    attachment: { kind: "voice", mediaId: clientMsgId, durationMs: 10_000 },
  }) as AttachmentMessage;

/** A chat whose clips are named after their messages. */
function chat() {
  const files = new Set<string>();
  const orders: string[] = [];
  const bar: number[] = [];
  const deleted = new Set<string>();
  const given = { accesses: 0, active: true, shown: true, downloadMs: 100 };
  let report: (change: Partial<SoundStatus>) => void = () => undefined;
  const playback = new VoicePlayback({
    conversationId: "chat",
    getScopeKey: () => "ann",
    isActive: () => given.active,
    messageById: (id) => (deleted.has(id) ? undefined : voice(id)),
    async getAccess({ mediaId }) {
      given.accesses += 1;
      return { url: mediaId, byteLength: 1, expiresAtMs: Date.now() + 30_000 };
    },
    async downloadPrivateToCache(uri) {
      await new Promise((resolve) => setTimeout(resolve, given.downloadMs));
      files.add(uri);
      return { uri, cleanup: async () => void files.delete(uri) };
    },
    prepareSound: () => (uri, tell) => {
      report = (change) => tell({ ...NOT_LOADED, isLoaded: true, duration: 10, ...change });
      const order = (name: string) => async () => void orders.push(`${uri} ${name}`);
      return {
        play: order("plays"),
        pause: order("pauses"),
        seek: async (seconds) => void orders.push(`${uri} to ${seconds}`),
        release: order("ends"),
      };
    },
    progress: { set: (fraction) => bar.push(fraction), glide: () => undefined },
  });
  const { signal } = new AbortController();
  const press = (id: string, fraction?: number) =>
    playback.play(voice(id), signal, () => given.shown, fraction);
  const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
  const tell = async (change: Partial<SoundStatus> = {}) => {
    report(change);
    await pass(0);
  };
  const start = async (id: string, fraction?: number) => {
    void press(id, fraction);
    await pass(given.downloadMs);
    await tell();
  };
  return { playback, files, orders, bar, deleted, given, press, start, pass, tell };
}

it("plays one clip at a time, which pauses, goes on and moves", async () => {
  const { playback, files, orders, start, press, tell, pass } = chat();
  await start("a");
  await tell({ playing: true, currentTime: 3.7 });
  expect(playback.clock.getSnapshot()).toMatchObject({ currentTime: 3, playing: true });
  await press("a");
  await tell({ currentTime: 3.7 });
  await press("a");
  await press("a", 0.5);
  await pass(0);
  await start("b", 0.2);
  expect(orders).toEqual([
    "a plays",
    "a pauses",
    "a plays",
    "a to 5",
    "a ends",
    "b to 2",
    "b plays",
  ]);
  expect([playback.messageId, ...files]).toEqual(["b", "b"]);
});

it("a clip that is paused while it loads waits for a press", async () => {
  const { playback, orders, given, press, pass, tell } = chat();
  void press("a");
  await pass(given.downloadMs);
  playback.pause();
  await tell();
  expect(orders).toEqual(["a pauses"]);
  await press("a");
  await pass(0);
  expect(orders).toEqual(["a pauses", "a plays"]);
});

it("leaves nothing behind of a clip that is not wanted any more when it comes", async () => {
  const { playback, files, given, press, pass } = chat();
  void press("a");
  await pass(50);
  void press("b");
  await pass(50);
  expect(playback.messageId).toBeUndefined();
  await pass(50);
  expect([playback.messageId, ...files]).toEqual(["b", "b"]);

  const ends = [
    () => playback.close(),
    () => {
      given.shown = false;
    },
    () => {
      given.active = false;
    },
  ];
  for (const end of ends) {
    void press("c");
    await pass(50);
    end();
    await pass(100);
    expect([playback.messageId, ...files]).toEqual([undefined]);
    given.shown = true;
  }
});

it("keeps the last clip for a moment after its end", async () => {
  const { playback, files, given, deleted, start, pass, tell } = chat();
  await start("a");
  await tell({ didJustFinish: true });
  expect([playback.messageId, ...files]).toEqual([undefined, "a"]);
  await start("a");
  expect([playback.messageId, given.accesses]).toEqual(["a", 1]);

  await tell({ didJustFinish: true });
  await pass(30_000);
  expect(files.size).toBe(0);
  await start("a");
  expect(given.accesses).toBe(2);

  await tell({ didJustFinish: true });
  deleted.add("a");
  playback.closeDeleted();
  await pass(0);
  expect(files.size).toBe(0);
  await start("b");
  deleted.add("b");
  playback.closeDeleted();
  await pass(0);
  expect([playback.messageId, files.size]).toEqual([undefined, 0]);
});

it("says when a clip breaks off or can't be had, and forgets it with the next one", async () => {
  const { playback, files, given, start, press, tell, pass } = chat();
  await start("a");
  await tell({ failed: true });
  expect(playback.getSnapshot()).toEqual({ failed: true });
  playback.close();
  expect(playback.getSnapshot()).toEqual({ failed: false });
  expect(files.size).toBe(0);
  void press("b");
  expect(playback.getSnapshot()).toEqual({ failed: false });
  await pass(given.downloadMs);
});
