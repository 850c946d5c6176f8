import { describe, expect, it } from "vitest";
import { text } from "../../../core/messages/messageFixtures";
import { HistoryRecoveryTimer } from "../../../core/session/chat/HistoryRecoveryTimer";
import type { ChatMemory } from "./ChatMemory";
import {
  advanceHistoryBridge,
  type BridgeCompletion,
  beginHistoryBridge,
  claimEntryHistoryBuffer,
  type HistoryPage,
  initialHistoryPage,
  interruptCachedHistories,
  startHistoryBridgeTiming,
} from "./historyBridge";
import { NativeDraftStore } from "./NativeDraftStore";
import { NativeMediaDraftStore } from "./NativeMediaDraftStore";

const memory = (fields: Partial<ChatMemory> = {}): ChatMemory => ({
  drafts: new NativeDraftStore(),
  media: new NativeMediaDraftStore(),
  edits: new Map(),
  offset: 0,
  initialized: true,
  ...fields,
});
const message = (clientMsgId: string, more = {}) => text({ clientMsgId, ...more });
const page = (ids: string[], nextCursor?: string): HistoryPage => ({
  items: ids.map((id) => message(id)),
  nextCursor,
});

describe("the bridge over an interruption", () => {
  const sending = message("b", { status: "sending" });
  const bridge = beginHistoryBridge([message("a"), sending], undefined);

  it("ends at a message that was confirmed before, or where the history ends", () => {
    const first = advanceHistoryBridge(bridge, page(["z", "b"], "c1"));
    expect(first?.cursor).toBe("c1");
    expect(advanceHistoryBridge(first ?? bridge, page(["y", "a"], "c2"))).toBeUndefined();
    expect(advanceHistoryBridge(first ?? bridge, page(["y"]))).toBeUndefined();
  });

  it("fails when the history goes in circles", () => {
    const second = advanceHistoryBridge({ ...bridge, cursor: "c0" }, page(["z"], "c1"));
    const third = advanceHistoryBridge(second ?? bridge, page(["y"], "c2"));
    expect(() => advanceHistoryBridge(third ?? bridge, page(["x"], "c1"))).toThrow(
      "历史游标未推进。",
    );
    expect(() => advanceHistoryBridge(third ?? bridge, page(["x"], "c2"))).toThrow();
  });

  it("times only a run that began at the newest message and had something to reach", () => {
    let now = 0;
    const timer = new HistoryRecoveryTimer<BridgeCompletion>(() => now);
    const timed = startHistoryBridgeTiming(bridge, timer);
    now = 40;
    advanceHistoryBridge(timed, page(["a"], "c1"), timer);
    expect(timer.snapshot).toEqual({
      status: "completed",
      durationMs: 40,
      completion: "confirmed-boundary",
    });
    startHistoryBridgeTiming({ anchors: new Set() }, timer);
    expect(timer.snapshot).toMatchObject({ reason: "no-confirmed-boundary" });
    startHistoryBridgeTiming({ ...bridge, cursor: "c1" }, timer);
    expect(timer.snapshot).toMatchObject({ reason: "start-not-observed" });
  });

  it("opens in every chat with history and keeps the anchors of an open one", () => {
    const anchors = new Set(["old"]);
    const memories = new Map([
      ["chat", memory({ initialPage: Promise.resolve(page([])) })],
      ["new", memory({ initialized: false })],
      ["open", memory({ historyBridge: { anchors, cursor: "c1", visited: new Set(["c1"]) } })],
    ]);
    const other = message("x", { conversationId: "elsewhere" });
    interruptCachedHistories(memories, [message("a"), sending, other]);
    expect(memories.get("chat")?.historyBridge).toEqual({ anchors: new Set(["a"]) });
    expect(memories.get("chat")?.initialPage).toBeUndefined();
    expect(memories.get("new")?.historyBridge).toBeUndefined();
    expect(memories.get("open")?.historyBridge).toEqual({ anchors });
  });
});

it("a first page is read once for all who ask meanwhile, and anew after a failure", async () => {
  const chat = memory();
  let reads = 0;
  const read = () => {
    reads += 1;
    return Promise.reject(new Error("offline"));
  };
  const both = [initialHistoryPage(chat, read), initialHistoryPage(chat, read)];
  expect(both[0]).toBe(both[1]);
  await expect(both[0]).rejects.toThrow("offline");
  await expect(initialHistoryPage(chat, read)).rejects.toThrow();
  expect(reads).toBe(2);
});

it("a chat claims one page more than it shows, once, and only with little above the screen", () => {
  const chat = memory();
  expect(claimEntryHistoryBuffer(chat, 601, 600, 700)).toBe(false);
  expect(claimEntryHistoryBuffer(chat, 900, 600, 700)).toBe(true);
  expect(claimEntryHistoryBuffer(chat, 900, 600, 700)).toBe(false);
  expect(claimEntryHistoryBuffer(memory(), 1300, 600, 700)).toBe(false);
});
