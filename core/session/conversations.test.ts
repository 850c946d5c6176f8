import { describe, expect, it, vi } from "vitest";
import { createReplyReference } from "../messages/chatMessage";
import type { ConversationSummary } from "../messages/chats/ConversationSummary";
import {
  conversationChange,
  conversationPageAppended,
} from "../messages/chats/conversationChanges";
import {
  findSnapshotConversation,
  snapshotUnreadCount,
} from "../messages/chats/snapshotConversations";
import { VisibleConversationReadQueue } from "./chat/VisibleConversationReadQueue";
import { createReadySession, text } from "./testing/account";

const plainTotal = (rows: readonly ConversationSummary[]) =>
  rows.reduce((sum, row) => sum + row.unreadCount, 0);

describe("the list of chats", () => {
  it("stays true to its rows, index, total and changes through any reports", async () => {
    const { im, session } = await createReadySession();
    let seed = 7;
    const random = (below: number) => {
      seed = (seed * 48_271) % 2_147_483_647;
      return seed % below;
    };
    for (let step = 0; step < 150; step += 1) {
      const before = session.snapshot.conversations;
      const expected = new Map(before.map((row) => [row.id, row]));
      const rows = Array.from({ length: 1 + random(3) }, () =>
        im.addChat({ id: `chat-${random(60)}`, unreadCount: random(4) }),
      );
      for (const row of rows) expected.set(row.id, row);
      im.emit({ type: "conversations", conversations: rows });
      const after = session.snapshot.conversations;
      expect(after).toEqual([...expected.values()]);
      expect(snapshotUnreadCount(after)).toBe(plainTotal(after));
      const id = rows[0]?.id ?? "";
      expect(findSnapshotConversation(after, id)?.id).toBe(id);
      expect(findSnapshotConversation(before, id)).toBe(before.find((row) => row.id === id));
      const change = conversationChange(before, after);
      if (change) {
        expect(after[change.position]).toBe(change.current);
        expect(before[change.position]).toBe(change.previous);
        expect(after.length - before.length).toBe(change.previous ? 0 : 1);
      }
      if (conversationPageAppended(before, after)) {
        expect(after.slice(0, before.length)).toEqual(before);
      }
    }
  });

  it("does not change for a report that says nothing new", async () => {
    const { im, session } = await createReadySession();
    const before = session.snapshot;
    im.emit({ type: "conversations", conversations: [...im.chats.values()] });
    expect(session.snapshot).toBe(before);
  });

  it.each(["report", "page"])(
    "keeps what was reported while an older %s waited for a group's history window",
    async (waiting) => {
      const group = { kind: "group", id: "g1" } as const;
      let answer = () => {};
      const window = { groupId: "g1", minSequence: 0, maxSequence: 0, sinceMs: 0 };
      const readGroupHistoryWindow = () =>
        new Promise<typeof window>((resolve) => {
          answer = () => resolve(window);
        });
      const { im, session } = await createReadySession({ readGroupHistoryWindow });
      const latestMessage = text({ conversationId: "chat-g1", recipient: group });
      im.addChat({ id: "chat-g1", recipient: group, latestMessage });
      const older = [...im.chats.values(), im.addChat({ id: "chat-peer", unreadCount: 3 })];
      if (waiting === "report") im.emit({ type: "conversations", conversations: older });
      const page = waiting === "page" ? session.listConversations({ limit: 10 }) : undefined;
      await new Promise((resolve) => setTimeout(resolve));
      const read = im.addChat({ id: "chat-peer", unreadCount: 0 });
      im.emit({ type: "conversations", conversations: [read] });
      answer();
      const latestOf = (id: string) => findSnapshotConversation(session.snapshot.conversations, id);
      await vi.waitFor(() => expect(latestOf("chat-g1")?.latestMessage).toBeDefined());
      expect(latestOf("chat-peer")?.unreadCount).toBe(0);
      expect((await page)?.items ?? session.snapshot.conversations).toMatchObject([
        { id: "chat-peer", unreadCount: 0 },
        { id: "chat-g1" },
      ]);
    },
  );

  it("drops the chat of a group that the account left, until it joins again", async () => {
    const recipient = { kind: "group", id: "g1" } as const;
    const { im, session } = await createReadySession({}, (service) => {
      service.addChat({ id: "chat-g1", recipient });
      service.addChat({ id: "chat-peer" });
    });
    const row = im.addChat({ id: "chat-g1", recipient, hasLeftGroup: true });
    im.emit({ type: "conversations", conversations: [row] });
    expect(session.snapshot.conversations.map(({ id }) => id)).toEqual(["chat-peer"]);
    await expect(session.openConversation(recipient)).rejects.toMatchObject({
      message: "你已不在此群。",
    });
    im.emit({ type: "groups-changed", joinedGroupId: "g1" });
    im.addChat({ id: "chat-g1", recipient, hasLeftGroup: false });
    await session.openConversation(recipient);
    expect(session.snapshot.conversations.map(({ id }) => id)).toEqual(["chat-peer", "chat-g1"]);
  });

  it("hides what a newly reported clear boundary covers", async () => {
    const { im, session } = await createReadySession();
    im.receive(text(), text({ clientMsgId: "m2", sequence: 2, sentAtMs: 2000 }));
    const row = im.addChat({ id: "chat-peer", clearedThroughSequence: 1 });
    im.emit({ type: "conversations", conversations: [row] });
    expect(session.snapshot.messages.map(({ clientMsgId }) => clientMsgId)).toEqual(["m2"]);
    expect(session.snapshot.messageDeletionRevision).toBe(1);
  });

  it("keeps a newer edit of its latest message than a late report has", async () => {
    const { im, session } = await createReadySession();
    im.receive(text({ text: "new", editRevision: 1 }));
    const row = im.addChat({ id: "chat-peer", latestMessage: text({ text: "old" }) });
    im.emit({ type: "conversations", conversations: [row] });
    expect(session.snapshot.conversations[0]?.latestMessage).toMatchObject({ text: "new" });
  });
});

const refused = (clientMsgId: string) =>
  text({ clientMsgId, senderId: "me", status: "failed", sequence: 0 });

/** Notes what the device is told to forget of what was never sent. */
async function createUnsent() {
  const { im, session } = await createReadySession();
  const discarded: unknown[] = [];
  im.discardMessages = async (...what) => void discarded.push(what);
  return { im, session, discarded };
}

describe("one chat", () => {
  it("takes one change after another, and believes only a confirmed one", async () => {
    const { im, session } = await createReadySession();
    const order: string[] = [];
    const { deleteMessage } = im;
    im.deleteMessage = async () => {
      order.push("begins");
      await new Promise((resolve) => setTimeout(resolve));
      order.push("ends");
      return deleteMessage();
    };
    const messages = ["a", "b", "c"].map((clientMsgId) => text({ clientMsgId }));
    im.receive(...messages);
    await Promise.all(messages.map((message) => session.deleteMessage(message)));
    expect(order).toEqual(["begins", "ends", "begins", "ends", "begins", "ends"]);
    expect(session.snapshot.messages).toEqual([]);
    im.setConversationOptions = async () => im.addChat({ id: "chat-peer" });
    await expect(
      session.setConversationOptions({ conversationId: "chat-peer", isPinned: true }),
    ).rejects.toMatchObject({ message: "聊天设置尚未确认，请重新加载核对。" });
    // The answer was lost: it may have been done.
    im.deleteConversation = () => Promise.reject(new Error("lost"));
    await expect(session.deleteConversation("chat-peer")).rejects.toMatchObject({
      code: "IM_FAILURE",
      message: "暂时无法确认通讯操作结果，请先核对后再重试。",
    });
  });

  it("shows a text again that was deleted as failed, and has reached the others", async () => {
    const { im, session } = await createUnsent();
    im.receive(refused("a"));
    await session.deleteMessage(refused("a"));
    expect(session.snapshot.messages).toEqual([]);
    im.receive(text({ clientMsgId: "a", senderId: "me" }));
    expect(session.snapshot.messages).toMatchObject([{ status: "server-confirmed" }]);
  });

  it("loses a refused text for good, by itself or with the whole chat", async () => {
    const { im, session, discarded } = await createUnsent();
    // The clearing takes the quote of the last one away.
    const answer = { ...refused("c"), replyTo: createReplyReference(text()) };
    im.receive(text(), refused("a"), refused("b"), answer);
    await session.deleteMessage(refused("a"));
    expect(session.snapshot.messages).toHaveLength(3);
    await session.deleteConversation("chat-peer");
    expect(session.snapshot.messages).toEqual([]);
    expect(discarded).toEqual([
      ["chat-peer", ["a"]],
      ["chat-peer", undefined],
    ]);
  });

  it("keeps refused texts while the clearing fails, and those that are refused during it", async () => {
    const { im, session, discarded } = await createUnsent();
    im.receive(refused("old"));
    const shown = () => session.snapshot.messages.map(({ clientMsgId }) => clientMsgId);
    const clear = im.deleteConversation.bind(im);
    im.deleteConversation = () => Promise.reject(new Error("refused"));
    await expect(session.deleteConversation("chat-peer")).rejects.toThrow();
    expect([shown(), discarded]).toEqual([["old"], []]);
    im.deleteConversation = (id) => {
      im.receive(refused("new"));
      return clear(id);
    };
    await session.deleteConversation("chat-peer");
    expect([shown(), discarded]).toEqual([["new"], [["chat-peer", ["old"]]]]);
  });

  it("loses refused texts that are not loaded, also when somebody writes meanwhile", async () => {
    const { im, session, discarded } = await createUnsent();
    const clear = im.deleteConversation.bind(im);
    im.deleteConversation = async (id) => {
      const boundary = await clear(id);
      im.receive(text({ sequence: boundary.throughSequence + 1 }));
      return boundary;
    };
    await session.deleteConversation("chat-peer");
    expect(session.snapshot.messages).toHaveLength(1);
    expect(discarded).toEqual([["chat-peer", undefined]]);
  });

  it("is cleared once, however often the clearing is reported", async () => {
    const { im, session } = await createReadySession();
    im.receive(text());
    const clear = im.deleteConversation.bind(im);
    im.deleteConversation = async (id) => {
      const boundary = await clear(id);
      im.emit({ type: "conversations-deleted", conversationIds: [id], clearedThrough: [boundary] });
      return boundary;
    };
    await session.deleteConversation("chat-peer");
    expect(session.snapshot.messages).toEqual([]);
    expect(session.snapshot.conversations[0]).toMatchObject({ historyCleared: true });
  });

  it("is marked read by one call for everyone who asks", async () => {
    const { im, session } = await createReadySession({}, (service) => {
      service.addChat({ id: "chat-peer", unreadCount: 3 });
    });
    const mark = vi.spyOn(im, "markConversationRead");
    await Promise.all([
      session.markConversationRead("chat-peer"),
      session.markConversationRead("chat-peer"),
    ]);
    expect(mark).toHaveBeenCalledTimes(1);
    expect(session.snapshot.conversations[0]?.unreadCount).toBe(0);
  });

  it.each(["openConversation", "loadConversationById"] as const)(
    "is there at the first try though a message is deleted meanwhile (%s)",
    async (operation) => {
      const { im, session } = await createReadySession();
      im.receive(text());
      const { id, recipient } = im.addChat({
        id: "chat-new",
        recipient: { kind: "user", id: "new" },
      });
      const answer = im[operation].bind(im) as (what: unknown) => Promise<never>;
      vi.spyOn(im, operation).mockImplementationOnce(async (what: unknown) => {
        const { conversationId, clientMsgId } = text();
        im.emit({ type: "messages-deleted", messages: [{ conversationId, clientMsgId }] });
        return answer(what);
      });
      const reading =
        operation === "openConversation"
          ? session.openConversation(recipient)
          : session.loadConversationById(id);
      await expect(reading).resolves.toMatchObject({ id });
    },
  );

  it("is opened two at a time, and not for a caller who lost interest", async () => {
    const { im, session } = await createReadySession();
    const open = im.openConversation.bind(im);
    let running = 0;
    let most = 0;
    im.openConversation = async (recipient) => {
      running += 1;
      most = Math.max(most, running);
      await new Promise((resolve) => setTimeout(resolve, 1));
      running -= 1;
      return open(recipient);
    };
    const opens = Array.from({ length: 6 }, (_, index) =>
      session.openConversation({ kind: "user", id: `u${index}` }, { isCurrent: () => index !== 4 }),
    );
    const results = await Promise.allSettled(opens);
    expect(results.map(({ status }) => status === "fulfilled")).toEqual([
      true,
      true,
      true,
      true,
      false,
      true,
    ]);
    expect(most).toBe(2);
  });
});

describe("marking the chat on screen", () => {
  it("runs once for each thing to read, at once for what comes meanwhile, and not after a failure", async () => {
    const marks: string[] = [];
    const errors: unknown[] = [];
    let settle: { resolve: () => void; reject: (failure: Error) => void } | undefined;
    let revision = "1";
    const mark = () => {
      marks.push(revision);
      return new Promise<void>((resolve, reject) => {
        settle = { resolve, reject };
      });
    };
    const queue = new VisibleConversationReadQueue(
      () => ({ scope: "chat", revision, mark }),
      () => {},
      (failure) => errors.push(failure),
    );
    queue.request();
    queue.request();
    revision = "2";
    queue.request();
    expect(marks).toEqual(["1", "2"]);
    settle?.reject(new Error("offline"));
    await vi.waitFor(() => expect(errors).toHaveLength(1));
    revision = "3";
    queue.request();
    expect(marks).toHaveLength(2);
    queue.request(true);
    queue.resetScope();
    settle?.reject(new Error("late"));
    await Promise.resolve();
    expect([marks.length, errors.length]).toEqual([3, 1]);
  });
});
