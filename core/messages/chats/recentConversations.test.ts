import { describe, expect, it } from "vitest";
import { text } from "../messageFixtures";
import type { ConversationSummary } from "./ConversationSummary";
import {
  conversationReadOperation,
  markAllConversationsRead,
  markConversationBatchRead,
} from "./conversationBatchRead";
import { type ConversationPage, recentConversations } from "./recentConversations";

function chat(id: string, fields: Partial<ConversationSummary> = {}): ConversationSummary {
  return { id, title: id, unreadCount: 0, recipient: { kind: "user", id }, ...fields };
}

describe("recentConversations", () => {
  const withLatest = (count: number, from: number, isPinned: boolean) =>
    Array.from({ length: count }, (_, index) =>
      chat(`${from + index}`, { isPinned, latestMessage: text({ sentAtMs: from + index }) }),
    );

  it("stops at ten unpinned chats and gives the latest of all", async () => {
    const cursors: unknown[] = [];
    const items = [...withLatest(3, 10, true), ...withLatest(12, 100, false)];
    const recent = await recentConversations(async ({ cursor }) => {
      cursors.push(cursor);
      return { items, nextCursor: "more" };
    });
    expect(recent.map(({ id }) => id)).toEqual(
      [111, 110, 109, 108, 107, 106, 105, 104, 103, 102].map(String),
    );
    expect(cursors).toEqual([undefined]);
  });

  it("leaves out cleared and empty chats, and refuses a page that leads back", async () => {
    const cleared = chat("a", { historyCleared: true, latestMessage: text({}) });
    const list = async (): Promise<ConversationPage> => ({ items: [cleared, chat("b")] });
    expect(await recentConversations(list)).toEqual([]);
    const loop = recentConversations(async () => ({ items: [], nextCursor: "same" }));
    await expect(loop).rejects.toThrow("会话分页无法继续。");
    await expect(recentConversations(list, AbortSignal.abort())).rejects.toThrow("操作已取消。");
  });
});

describe("reading many chats", () => {
  function session(counts: Record<string, number>, onRead: (id: string) => void = () => {}) {
    const unread = new Map(Object.entries(counts));
    const read: string[] = [];
    const conversations = () =>
      Array.from(unread, ([id, count]) => chat(id, { unreadCount: count }));
    const bound = {
      get snapshot() {
        return { conversations: conversations() };
      },
      async markConversationRead(id: string) {
        if (id === "broken") throw new Error("refused");
        read.push(id);
        unread.set(id, 0);
        onRead(id);
      },
    };
    return { unread, read, bound, conversations };
  }

  it("tells what is read, what is unread again and what failed", async () => {
    const { bound, read, unread } = session({ a: 1, broken: 2, quiet: 0, busy: 1 }, (id) => {
      if (id === "busy") unread.set(id, 3);
    });
    const operation = conversationReadOperation(bound, () => true);
    const ids = ["a", "a", "broken", "quiet", "busy", "unknown"];
    expect(await markConversationBatchRead(ids, operation)).toMatchObject({
      completed: ["a", "quiet"],
      pending: ["busy"],
      failed: [{ id: "broken" }],
      cancelled: false,
    });
    expect(read).toEqual(["a", "busy"]);
  });

  it("stops when nobody wants it any more", async () => {
    let wanted = true;
    const { bound, read } = session({ a: 1, b: 1 }, () => {
      wanted = false;
    });
    const operation = conversationReadOperation(bound, () => wanted);
    const result = await markConversationBatchRead(["a", "b"], operation);
    expect(result).toMatchObject({ completed: [], pending: [], cancelled: true });
    expect(read).toEqual(["a"]);
  });

  it("reads every chat, also a busy one that its page lacks, and reports those that became unread meanwhile", async () => {
    const { bound, unread, conversations } = session({ a: 1, busy: 1, late: 0 }, () => {
      unread.set("late", 1);
    });
    const operation = conversationReadOperation(bound, () => true);
    const list = async () => ({ items: conversations().filter(({ id }) => id !== "busy") });
    expect(await markAllConversationsRead({ ...operation, list })).toMatchObject({
      completed: ["a", "busy"],
      pending: ["late"],
    });
    const loop = async () => ({ items: conversations(), nextCursor: "same" });
    await expect(markAllConversationsRead({ ...operation, list: loop })).rejects.toThrow(
      "Conversation pagination did not advance.",
    );
  });
});
