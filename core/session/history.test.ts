/*
 * Checks how chat history is loaded, limited, timed and fetched ahead. The first group runs a
 * whole session over a fake client and tells the loaded history from messages read around a place.
 * The others test GroupHistoryAccess, HistoryRecoveryTimer and VisibleHistoryPrefetch alone, with
 * the reader, the clock or the loader passed in as a function, so that each test decides what they
 * see and when.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { GroupHistoryWindow } from "../social/groupHistoryRecords";
import { HistoryRecoveryTimer } from "./chat/HistoryRecoveryTimer";
import { VisibleHistoryPrefetch } from "./chat/VisibleHistoryPrefetch";
import { GroupHistoryAccess } from "./state/GroupHistoryAccess";
import { createReadySession, text } from "./testing/account";

const recipient = { kind: "user", id: "peer" } as const;
/**
 * Number, id and time rise together: 3 gives "m3", sent at 3000 ms.
 */
const numbered = (sequence: number) =>
  text({ clientMsgId: `m${sequence}`, sequence, sentAtMs: sequence * 1000 });

describe("history", () => {
  it("comes page by page, as copies of what the session holds", async () => {
    const { im, session } = await createReadySession();
    // Storing puts messages where the client can load them, without announcing them. The session
    // learns of them by asking.
    for (let sequence = 1; sequence <= 5; sequence += 1) im.store(numbered(sequence));
    const first = await session.loadHistory({ conversationId: "chat-peer", limit: 3 });
    const { nextCursor: cursor } = first;
    // The cursor leads to older messages: the first page holds 3 to 5, this one 1 and 2. The
    // snapshot joins both in ascending order.
    await session.loadHistory({ conversationId: "chat-peer", limit: 3, cursor });
    expect(session.snapshot.messages.map(({ sequence }) => sequence)).toEqual([1, 2, 3, 4, 5]);
    // Writes into the returned page. If its items were shared with the session, the change would
    // show up in the snapshot.
    Object.assign(first.items[0] ?? {}, { text: "changed by the caller" });
    expect(
      session.snapshot.messages.every((row) => row.kind === "text" && row.text === "hello"),
    ).toBe(true);
  });

  it("read around a place is found by id, updated by events, and not part of the loaded history", async () => {
    const { im, session } = await createReadySession();
    for (let sequence = 1; sequence <= 50; sequence += 1) im.store(numbered(sequence));
    // Both ends count, so 5 to 44 is 40 messages, the most that is allowed. An end of 45 makes 41
    // and is refused below.
    const window = { conversationId: "chat-peer", recipient, begin: 5, end: 44 };
    const { items } = await session.loadMessageWindow(window);
    expect(items).toHaveLength(40);
    expect(session.snapshot.messages).toEqual([]);
    const revision = session.locatedMessageRevision;
    // m7 lies inside the window that was read, so the event must reach that copy although the
    // loaded history is empty.
    im.receive({ ...numbered(7), text: "edited", editRevision: 1 });
    expect(session.messageById("chat-peer", "m7")).toMatchObject({ text: "edited" });
    expect(session.locatedMessageRevision).toBeGreaterThan(revision);
    expect(session.snapshot.messages).toEqual([]);
    await expect(session.loadMessageWindow({ ...window, end: 45 })).rejects.toThrow(
      "消息窗口最多40条。",
    );
  });
});

describe("a group's history window", () => {
  const group = { kind: "group", id: "g1" } as const;
  const { signal } = new AbortController();
  const windowOf = (fields: Partial<GroupHistoryWindow>) => ({
    groupId: "g1",
    minSequence: 0,
    maxSequence: 0,
    sinceMs: 0,
    ...fields,
  });

  // Zero sets no bound. A message without a number, or with 0, passes a lower bound, but one
  // without a number does not pass an upper bound, as it cannot be shown to lie below it. A
  // minimum above the maximum lets nothing through.
  it.each([
    { window: { minSequence: 5 }, message: { sequence: 4 }, allowed: false },
    { window: { minSequence: 5 }, message: { sequence: 5 }, allowed: true },
    { window: { minSequence: 5 }, message: { sequence: 0 }, allowed: true },
    { window: { minSequence: 5 }, message: {}, allowed: true },
    { window: { maxSequence: 9 }, message: { sequence: 9 }, allowed: true },
    { window: { maxSequence: 9 }, message: { sequence: 10 }, allowed: false },
    { window: { maxSequence: 9 }, message: {}, allowed: false },
    { window: { sinceMs: 100 }, message: { sequence: 1, sentAtMs: 99 }, allowed: false },
    { window: { minSequence: 2, maxSequence: 1 }, message: { sequence: 1 }, allowed: false },
  ])("$window lets $message through: $allowed", async ({ window, message, allowed }) => {
    const access = new GroupHistoryAccess(async () => windowOf(window));
    // Until the window has been read, the answer is no, even for a message that will be allowed.
    expect(access.allows(group, message)).toBe(false);
    await access.prepare([{ recipient: group }], signal);
    // The row is spread last, so its own time wins: 99 is refused where the default of 100 just
    // meets sinceMs.
    expect(access.allows(group, { sentAtMs: 100, ...message })).toBe(allowed);
  });

  it("is read once for all who wait, again after a failure, and never needed on a server without any", async () => {
    // An answer of undefined stands for a server without such windows. A third reading would fail
    // with "asked again".
    const answers = [Promise.reject(new Error("offline")), Promise.resolve(undefined)];
    const read = vi.fn(() => answers.shift() ?? Promise.reject(new Error("asked again")));
    const access = new GroupHistoryAccess(read);
    const items = [{ recipient: group }];
    // Both calls are made before the reading settles, so they share it and its failure.
    const waits = [access.prepare(items, signal), access.prepare(items, signal)];
    expect((await Promise.allSettled(waits)).map(({ status }) => status)).toEqual([
      "rejected",
      "rejected",
    ]);
    await access.prepare(items, signal);
    // Undefined and not a promise: there is nothing left to wait for, and a caller can go on at
    // once.
    expect(access.prepare(items, signal)).toBeUndefined();
    expect(access.allows(group, { sequence: 1 })).toBe(true);
    // One reading for the two who waited, one after the failure.
    expect(read).toHaveBeenCalledTimes(2);
  });

  it("may not disappear from a server that gave one", async () => {
    const answers = [windowOf({}), undefined];
    const access = new GroupHistoryAccess(async () => answers.shift());
    await access.prepare([{ recipient: group }], signal);
    // Asks for another group, because the window of g1 is already held. After one real window,
    // undefined no longer passes for a server that has none.
    await expect(
      access.prepare([{ recipient: { kind: "group", id: "g2" } }], signal),
    ).rejects.toMatchObject({ code: "INCOMPATIBLE_INSTANCE" });
  });
});

describe("the timer of a chat's catch-up", () => {
  // The first two rows fail by how the catch-up starts, the others by the clock: one reading is no
  // number, the other goes back from 10 to 9.
  it.each([
    { start: { hasConfirmedBoundary: false }, reason: "no-confirmed-boundary" },
    { start: { startsAtLatest: false }, reason: "start-not-observed" },
    { readings: [Number.NaN], reason: "clock-invalid" },
    { readings: [10, 9], reason: "clock-invalid" },
  ])("cannot measure: $reason", ({ start = {}, readings = [], reason }) => {
    const timer = new HistoryRecoveryTimer(() => readings.shift() ?? 0);
    const token = timer.begin({ hasConfirmedBoundary: true, startsAtLatest: true, ...start });
    // Completing must not replace the reason that was found at the start.
    timer.complete(token, "source-ended");
    expect(timer.snapshot).toEqual({ status: "not-measurable", reason });
  });

  it("measures the latest catch-up only", () => {
    let now = 5;
    const timer = new HistoryRecoveryTimer(() => now);
    const start = { hasConfirmedBoundary: true, startsAtLatest: true };
    const older = timer.begin(start);
    const token = timer.begin(start);
    now = 25;
    // The token of the replaced catch-up no longer counts, so the measurement goes on. The later
    // one then runs from 5 to 25, which makes 20.
    timer.complete(older, "source-ended");
    expect(timer.snapshot).toEqual({ status: "measuring" });
    timer.complete(token, "confirmed-boundary");
    expect(timer.snapshot).toMatchObject({ durationMs: 20, completion: "confirmed-boundary" });
  });
});

describe("prefetching visible chats", () => {
  beforeEach(() => void vi.useFakeTimers());
  afterEach(() => void vi.useRealTimers());

  it("prepares the first eight, one at a time, each once while it stays in view", async () => {
    const prepared: string[] = [];
    const prefetch = new VisibleHistoryPrefetch(async (id) => {
      prepared.push(id);
      // Each preparation fails, so the test also shows that a failure neither stops the queue nor
      // leads to another try while the chat stays in view.
      throw new Error("offline");
    });
    const ids = Array.from({ length: 9 }, (_, index) => `c${index}`);
    prefetch.setVisible(ids);
    await vi.advanceTimersByTimeAsync(179);
    expect(prepared).toEqual([]);
    // Enough time for ten turns, yet c8, the ninth chat, is not prepared.
    await vi.advanceTimersByTimeAsync(180 * 10);
    expect(prepared).toEqual(ids.slice(0, 8));
    // c0 leaves the view and returns without any time passing. That is enough for it to be
    // prepared again, while c1 stayed and is not.
    prefetch.setVisible(["c1"]);
    prefetch.setVisible(["c0", "c1"]);
    await vi.advanceTimersByTimeAsync(1000);
    expect(prepared.slice(8)).toEqual(["c0"]);
    prefetch.dispose();
    prefetch.setVisible(["c5"]);
    await vi.advanceTimersByTimeAsync(1000);
    // Eight from the first view and c0 once more. After disposal c5 adds nothing.
    expect(prepared).toHaveLength(9);
  });
});
