/*
 * Drives a session through the fake service that `createReadySession` returns and compares the
 * published snapshot. The tests push messages, revocations and deletions in awkward orders: ahead
 * of a group's history window, twice, across a reconnect, or while a plan is pending. Group tests
 * pass their own `readGroupHistoryWindow`, which decides when a window arrives or fails. Where
 * nothing has to be waited for, the snapshot is compared right after the call, so those tests also
 * prove that messages are applied synchronously. Elsewhere `vi.waitFor` or fake timers let the
 * pending reads and retries settle first.
 */
import { afterEach, describe, expect, it, vi } from "vitest";
import { CoreError } from "../kernel/CoreError";
import type { ChatMessage } from "../messages/chatMessage";
import type { HistoryPlacement, HistoryWorker } from "../messages/history/HistoryWorker";
import type { GroupHistoryWindow } from "../social/groupHistoryRecords";
import { createReadySession, SCOPE_KEY, text } from "./testing/account";

const group = { kind: "group", id: "g1" } as const;
/**
 * The given fields are spread last, so a test can override the chat, the recipient or the id. Two
 * calls without a different `clientMsgId` describe the same message.
 */
const groupText = (fields: Partial<ReturnType<typeof text>> = {}) =>
  text({ conversationId: "chat-g1", recipient: group, clientMsgId: "g", ...fields });
/**
 * A window that hides nothing. `maxSequence: 0` sets no upper limit: a message with sequence 2 is
 * shown under this window.
 */
const everything: GroupHistoryWindow = {
  groupId: "g1",
  minSequence: 0,
  maxSequence: 0,
  sinceMs: 0,
};

/**
 * Gives "id:kind" in snapshot order, for example "a:text", so one comparison covers order,
 * duplicates and whether a message has turned revoked.
 */
const shown = (messages: readonly ChatMessage[]) =>
  messages.map((message) => `${message.clientMsgId}:${message.kind}`);

afterEach(() => {
  // Runs after a failed test too, so a fake clock cannot leak into the next one when an assertion
  // throws halfway.
  vi.useRealTimers();
});

describe("incoming messages", () => {
  // The later message comes first and is then repeated together with an earlier one. Sorting by
  // arrival would give b, a; keeping repeats would give b twice.
  it("come into history order, once each", async () => {
    const { im, session } = await createReadySession();
    im.receive(text({ clientMsgId: "b", sentAtMs: 2000, sequence: 2 }));
    im.receive(
      text({ clientMsgId: "a", sentAtMs: 1000 }),
      text({ clientMsgId: "b", sentAtMs: 2000, sequence: 2 }),
    );
    expect(shown(session.snapshot.messages)).toEqual(["a:text", "b:text"]);
  });

  it("of another account end the session, and none of them is applied", async () => {
    const { im, session } = await createReadySession();
    // The first message is fine and the second is foreign. `checkMessages` goes through the whole
    // batch before anything is merged, so the foreign one stops both.
    im.receive(text(), text({ clientMsgId: "other", scopeKey: "other" }));
    expect(session.snapshot).toMatchObject({ phase: "failed", error: { code: "STALE_SESSION" } });
  });

  it("of direct chats do not wait for a group's history window", async () => {
    let answer = (_window: GroupHistoryWindow) => {};
    let reads = 0;
    // The first read fails and the second stays open until the test calls `answer`.
    const readGroupHistoryWindow = () => {
      reads += 1;
      if (reads === 1) return Promise.reject(new Error("offline"));
      return new Promise<GroupHistoryWindow>((resolve) => {
        answer = resolve;
      });
    };
    const { im, session } = await createReadySession({ readGroupHistoryWindow });
    im.receive(text({ clientMsgId: "direct" }), groupText({ clientMsgId: "first" }));
    // No waiting here: `receiveReadable` places the direct message before its first await, while
    // "first" is held back for g1.
    expect(shown(session.snapshot.messages)).toEqual(["direct:text"]);
    await vi.waitFor(() => expect(session.snapshot.backgroundReadError).toBeDefined());
    // A new message of the same group asks for the window again, without waiting for the retry
    // timer.
    im.receive(groupText({ clientMsgId: "second", sentAtMs: 3000, sequence: 2 }));
    // `answer` must be the second read's resolver by now; with the initial empty function the wait
    // below would time out. The window releases "first" and "second" together, which with "direct"
    // makes three.
    answer(everything);
    await vi.waitFor(() => expect(session.snapshot.messages).toHaveLength(3));
    expect(session.snapshot).toMatchObject({ phase: "ready", backgroundReadError: undefined });
  });

  it("of one group do not wait for the window of another", async () => {
    // The window of "slow" never settles. If both groups were prepared in one call, "soon" would
    // be stuck behind it.
    const readGroupHistoryWindow = (groupId: string) =>
      groupId === "g1" ? Promise.resolve(everything) : new Promise<GroupHistoryWindow>(() => {});
    const { im, session } = await createReadySession({ readGroupHistoryWindow });
    const slow = { kind: "group", id: "slow" } as const;
    im.receive(
      groupText({ clientMsgId: "late", conversationId: "chat-slow", recipient: slow }),
      groupText({ clientMsgId: "soon" }),
    );
    await vi.waitFor(() => expect(shown(session.snapshot.messages)).toEqual(["soon:text"]));
  });

  it("show by themselves when their group's window could not be read for a while", async () => {
    vi.useFakeTimers();
    let reads = 0;
    const readGroupHistoryWindow = async () => {
      reads += 1;
      // Reads one to three fail and the fourth succeeds, so the test passes through three growing
      // delays.
      if (reads <= 3) throw new Error("busy");
      return everything;
    };
    const { im, session } = await createReadySession({ readGroupHistoryWindow });
    // Two messages of one group cause one read, since `receiveReadable` collects group ids in a
    // set.
    im.receive(
      groupText({ clientMsgId: "one" }),
      groupText({ clientMsgId: "two", sentAtMs: 3000 }),
    );
    // The delay starts at 1000 ms and doubles: reads happen at 0, 1000 and 3000 ms. After 3000 ms
    // there have been three, all failed, and nothing is shown.
    await vi.advanceTimersByTimeAsync(3000);
    expect([reads, session.snapshot.messages]).toEqual([3, []]);
    // The third delay is 4000 ms, so the fourth read comes at 7000 ms and releases both messages.
    await vi.advanceTimersByTimeAsync(4000);
    expect(shown(session.snapshot.messages)).toEqual(["one:text", "two:text"]);
    expect(session.snapshot.backgroundReadError).toBeUndefined();
    // Ten more minutes bring no further read: a timer is set only after a failure and while
    // messages are still held.
    await vi.advanceTimersByTimeAsync(600_000);
    expect(reads).toBe(4);
  });

  it("show in the row of their chat though a request for their group's window was lost", async () => {
    let reads = 0;
    const readGroupHistoryWindow = async () => {
      reads += 1;
      if (reads === 1) throw new CoreError("NETWORK_ERROR", "offline");
      return everything;
    };
    const { im, session } = await createReadySession({ readGroupHistoryWindow });
    // The message arrives only as the row's `latestMessage`, not through `receive`. The row has to
    // show it once a later read grants the window, though the first one failed.
    const row = im.addChat({ id: "chat-g1", recipient: group, latestMessage: groupText() });
    im.emit({ type: "conversations", conversations: [row] });
    await vi.waitFor(() =>
      expect(session.snapshot.conversations.at(-1)).toMatchObject({
        latestMessage: { clientMsgId: "g" },
      }),
    );
  });

  it("leave no error behind once the window that could not be read is read again", async () => {
    // Each read is kept open with its own `answer` and `fail`, so the test can settle them out of
    // order.
    const reads: { answer(): void; fail(): void }[] = [];
    const readGroupHistoryWindow = () =>
      new Promise<GroupHistoryWindow>((resolve, reject) => {
        const fail = () => reject(new Error("offline"));
        reads.push({ answer: () => resolve(everything), fail });
      });
    const { im, session } = await createReadySession({ readGroupHistoryWindow });
    const latestMessage = groupText();
    // Reporting the chat row again makes the session ask for the group's window again after a
    // failure.
    const report = () => {
      const row = im.addChat({ id: "chat-g1", recipient: group, latestMessage });
      im.emit({ type: "conversations", conversations: [row] });
    };
    report();
    reads[0]?.fail();
    await vi.waitFor(() => expect(session.snapshot.backgroundReadError).toBeDefined());
    report();
    // Now a message is held for the group while read 1 is still open.
    im.receive(latestMessage);
    // The reconnect outdates read 1. Read 2 takes its place, and its answer alone must release the
    // message and clear the error.
    im.emit({ type: "disconnected" });
    im.emitReady();
    reads[2]?.answer();
    await vi.waitFor(() => expect(session.snapshot.messages).toHaveLength(1));
    expect(session.snapshot.backgroundReadError).toBeUndefined();
    // The reading that the lost connection interrupted.
    reads[1]?.answer();
    // A timer callback runs after the pending promise callbacks, so the late answer has had its
    // chance to do harm before the last check.
    await new Promise((resolve) => setTimeout(resolve));
    expect(session.snapshot.backgroundReadError).toBeUndefined();
  });

  it("of groups stay through a lost connection, and go when the window read then no longer grants them", async () => {
    const windows = new Map([
      ["g1", everything],
      ["g2", everything],
    ]);
    const reads: string[] = [];
    const readGroupHistoryWindow = async (groupId: string) => {
      reads.push(groupId);
      // A group taken out of the map becomes one whose window cannot be read.
      return windows.get(groupId) ?? Promise.reject(new Error("offline"));
    };
    const { im, session } = await createReadySession({ readGroupHistoryWindow });
    const other = { kind: "group", id: "g2" } as const;
    const latestMessage = groupText({
      clientMsgId: "2",
      conversationId: "chat-g2",
      recipient: other,
    });
    const rows = [
      im.addChat({ id: "chat-g1", recipient: group, latestMessage: groupText() }),
      im.addChat({ id: "chat-g2", recipient: other, latestMessage }),
    ];
    im.emit({ type: "conversations", conversations: rows });
    im.receive(groupText(), latestMessage);
    await vi.waitFor(() => expect(session.snapshot.messages).toHaveLength(2));
    // The viewed chat is read first after a reconnect, which is why g2 is expected before g1
    // below.
    session.viewConversation("chat-g2");

    const before = session.snapshot;
    // Forgets the reads made so far, so that only those after the reconnect are compared.
    reads.length = 0;
    im.emit({ type: "disconnected" });
    im.emitReady();
    await vi.waitFor(() => expect(reads).toEqual(["g2", "g1"]));
    // `toBe` compares identity: when the new windows grant the same messages, the very same lists
    // must stay in the snapshot.
    expect(session.snapshot.messages).toBe(before.messages);
    expect(session.snapshot.conversations).toBe(before.conversations);
    expect(session.snapshot.messageDeletionRevision).toBe(before.messageDeletionRevision);

    // g1 can no longer be read, while g2 now starts at sequence 2. Message "2" of g2 is withdrawn,
    // also from its chat row; "g" stays, because a failed read takes nothing away.
    windows.delete("g1");
    windows.set("g2", { ...everything, minSequence: 2 });
    im.emit({ type: "disconnected" });
    im.emitReady();
    await vi.waitFor(() => expect(shown(session.snapshot.messages)).toEqual(["g:text"]));
    expect(session.snapshot.conversations[2]?.latestMessage).toBeUndefined();
    // One that can't be read says so and is read again later.
    await vi.waitFor(() => expect(session.snapshot.backgroundReadError).toBeDefined());
    windows.set("g1", everything);
    im.emit({ type: "disconnected" });
    im.emitReady();
    await vi.waitFor(() => expect(session.snapshot.backgroundReadError).toBeUndefined());
  });

  it("show an own group message before and after its sequence is known", async () => {
    // With the window starting at 5, sequence 4 is hidden and 6 is shown. Sequence 0 means that no
    // number is known yet, so it is not compared with 5.
    const window = { ...everything, minSequence: 5 };
    const { im, session } = await createReadySession(
      { readGroupHistoryWindow: async () => window },
      (service) => {
        service.addChat({ id: "chat-g1", recipient: group });
      },
    );
    im.receive(
      groupText({ clientMsgId: "old", sequence: 4 }),
      groupText({ clientMsgId: "unnumbered", sequence: 0, sentAtMs: 5000 }),
      groupText({ clientMsgId: "new", sequence: 6, sentAtMs: 6000 }),
    );
    expect(shown(session.snapshot.messages)).toEqual(["unnumbered:text", "new:text"]);
  });

  it("are placed by the planner in the order of their arrival, whenever it answers", async () => {
    const plans: { answer: (plan: HistoryPlacement | undefined) => void }[] = [];
    const worker: HistoryWorker = {
      // Plans stay open until the test answers them, which shows whether the queue depends on a
      // quick worker.
      plan: () => new Promise((answer) => plans.push({ answer })),
      reset() {},
    };
    const { im, session } = await createReadySession({ historyWorker: worker });
    const at = (second: number) =>
      text({ clientMsgId: `m${second}`, sentAtMs: second * 1000, sequence: second });
    im.receive(at(1));
    im.receive(at(2));
    expect(session.snapshot.messages).toEqual([]);
    // A send does not go through the queue: what came before it is applied first.
    const input = { conversationId: "chat-peer", recipient: text().recipient, text: "own" };
    // `sendText` merges the own message synchronously. That flushes the queue, so m1 and m2 are
    // applied without their plan and stand before it.
    await session.sendText(input);
    expect(shown(session.snapshot.messages)).toEqual(["m1:text", "m2:text", "own-1:text"]);
    const remembered: unknown[] = [];
    const planOf = (index: number) => ({
      index,
      reverse: false,
      remember: (list: unknown) => remembered.push(list),
    });
    // The answer comes after its batch was already applied, and must neither place the messages
    // again nor call `remember`.
    for (const { answer } of plans) answer(planOf(0));
    im.receive(at(3));
    // Two plans in all: one for m1 and one for m3. m2 was still queued behind m1 when the send
    // flushed both, so no plan was asked for it.
    await vi.waitFor(() => expect(plans).toHaveLength(2));
    plans[1]?.answer(planOf(2));
    await vi.waitFor(() => expect(session.snapshot.messages).toHaveLength(4));
    // `remember` was called once, by the plan that was used, and with the list that was published.
    expect(remembered).toEqual([session.snapshot.messages]);
  });

  it("are merged without a plan that takes too long", async () => {
    vi.useFakeTimers();
    const worker = { plan: () => new Promise<undefined>(() => {}), reset() {} };
    const { im, session } = await createReadySession({ historyWorker: worker });
    im.receive(text());
    // The worker never answers. After `PLAN_TIMEOUT_MS`, 1000 ms, the batch is merged without it.
    await vi.advanceTimersByTimeAsync(1000);
    expect(session.snapshot.messages).toHaveLength(1);
    vi.useRealTimers();
  });
});

describe("revocations", () => {
  // Carries no `conversationId`, so the chat has to be found from the other fields unless a test
  // adds it.
  const notice = {
    scopeKey: SCOPE_KEY,
    clientMsgId: "m1",
    senderId: "peer",
    sequence: 1,
    recipientKind: "user",
    revokerId: "peer",
    revokedAtMs: 9000,
  } as const;

  it("turn the message, its quotes and the chat's row revoked, also when they come first", async () => {
    const { im, session } = await createReadySession();
    const quote = text({
      clientMsgId: "reply",
      sequence: 2,
      sentAtMs: 2000,
      replyTo: {
        scopeKey: SCOPE_KEY,
        conversationId: "chat-peer",
        clientMsgId: "m1",
        senderId: "peer",
        state: "available",
        text: "hello",
      },
    });
    im.receive(quote);
    // m1 itself is not loaded yet; only the quote refers to it. The revocation must be remembered
    // for the row and the message that follow.
    im.emit({
      type: "messages-revoked",
      revocations: [{ ...notice, conversationId: "chat-peer" }],
    });
    const row = im.addChat({ id: "chat-peer", latestMessage: text() });
    im.emit({ type: "conversations", conversations: [row] });
    im.receive(text());
    expect(shown(session.snapshot.messages)).toEqual(["m1:revoked", "reply:text"]);
    expect(session.snapshot.messages[1]).toMatchObject({ replyTo: { state: "revoked" } });
    expect(session.snapshot.conversations[0]?.latestMessage?.kind).toBe("revoked");
  });

  it("that fit two chats wait for the revoked message", async () => {
    const { im, session } = await createReadySession();
    // Both chats hold a message "m1", so the notice cannot be assigned: nothing is revoked and the
    // session reports INVALID_MESSAGE.
    im.receive(text(), text({ conversationId: "chat-copy" }));
    im.emit({ type: "messages-revoked", revocations: [notice] });
    expect(shown(session.snapshot.messages)).toEqual(["m1:text", "m1:text"]);
    expect(session.snapshot.error?.code).toBe("INVALID_MESSAGE");
    const { text: _text, ...common } = text({ conversationId: "chat-copy" });
    // The revoked message names its chat. `rememberRevoked` matches it with the waiting notice and
    // completes that notice with "chat-copy", so the one in "chat-peer" stays as it is.
    im.receive({ ...common, kind: "revoked", label: "消息已撤回" });
    expect(
      session.snapshot.messages.map(({ conversationId, kind }) => [conversationId, kind]),
    ).toEqual(
      expect.arrayContaining([
        ["chat-peer", "text"],
        ["chat-copy", "revoked"],
      ]),
    );
  });
});

describe("deletions", () => {
  it("hide a message for good, and a repeated notice changes nothing", async () => {
    const { im, session } = await createReadySession();
    im.receive(text());
    const messages = [{ conversationId: "chat-peer", clientMsgId: "m1" }];
    im.emit({ type: "messages-deleted", messages });
    // The service delivers the deleted message again; it has to stay hidden.
    im.receive(text());
    expect(session.snapshot).toMatchObject({ messages: [], messageDeletionRevision: 1 });
    const before = session.snapshot;
    im.emit({ type: "messages-deleted", messages });
    // The same snapshot object means that the repeated notice published nothing and did not raise
    // the revision.
    expect(session.snapshot).toBe(before);
  });

  it("that are long known refuse no read", async () => {
    const { im, session } = await createReadySession();
    // The read is still open while the notices below arrive. None of them removes anything that is
    // loaded, so it must still succeed.
    const page = session.listConversations({ limit: 10 });
    const messages = [{ conversationId: "chat-peer", clientMsgId: "long gone" }];
    im.emit({ type: "messages-deleted", messages });
    // The row already says that it is cleared through 4, so the following deletion through 4
    // brings nothing new.
    const conversations = [im.addChat({ id: "chat-peer", clearedThroughSequence: 4 })];
    im.emit({ type: "conversations", conversations });
    const clearedThrough = [{ conversationId: "chat-peer", throughSequence: 4 }];
    im.emit({ type: "conversations-deleted", conversationIds: ["chat-peer"], clearedThrough });
    expect((await page).items).toHaveLength(1);

    // Sequence 5 lies above the cleared 4, so this message is loaded. Deleting it is a real
    // change, and the open read is refused.
    im.receive(text({ sequence: 5 }));
    const refused = session.listConversations({ limit: 10 });
    im.emit({
      type: "messages-deleted",
      messages: [{ conversationId: "chat-peer", clientMsgId: "m1" }],
    });
    await expect(refused).rejects.toMatchObject({ code: "IM_NOT_READY" });
  });

  it("of a cleared chat keep what came later, what is still being sent and what has no number yet", async () => {
    const { im, session } = await createReadySession({}, (service) => {
      service.addChat({
        id: "chat-peer",
        unreadCount: 2,
        latestMessage: text({ clientMsgId: "3", sequence: 3, sentAtMs: 3000 }),
      });
    });
    im.receive(
      text({ clientMsgId: "1", sequence: 1 }),
      text({ clientMsgId: "2", sequence: 0, sentAtMs: 2000 }),
      text({ clientMsgId: "3", sequence: 3, sentAtMs: 3000 }),
      text({
        clientMsgId: "4",
        sequence: undefined,
        sentAtMs: 4000,
        status: "failed",
        senderId: "me",
      }),
    );
    const clear = (throughSequence: number) =>
      im.emit({
        type: "conversations-deleted",
        conversationIds: ["chat-peer"],
        clearedThrough: [{ conversationId: "chat-peer", throughSequence }],
      });
    // Clearing through 2 removes only "1". Message "2" has sequence 0 and "4" has none, so neither
    // can be judged by number; "3" lies above the limit. The row's latest message is "3", so its
    // unread count stays.
    clear(2);
    expect(shown(session.snapshot.messages)).toEqual(["2:text", "3:text", "4:text"]);
    expect(session.snapshot.conversations[0]).toMatchObject({
      unreadCount: 2,
      historyCleared: false,
      latestMessage: { clientMsgId: "3" },
    });
    // Now the limit reaches the row's latest message: the unread count drops to 0 and the preview
    // goes.
    clear(3);
    expect(session.snapshot.conversations[0]).toMatchObject({
      unreadCount: 0,
      historyCleared: true,
    });
    expect(session.snapshot.conversations[0]?.latestMessage).toBeUndefined();
  });
});
