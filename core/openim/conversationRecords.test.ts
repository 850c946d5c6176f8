/*
 * Pins down how raw conversation rows, clear boundaries and deletion notices are read. Each group
 * starts from a valid record and changes one field at a time, so a failure points to a single
 * rule. Refusals are matched by their message text, which ties these tests to the wording of the
 * errors.
 */
import { describe, expect, it } from "vitest";
import {
  type ConversationTarget,
  parseOpenImClearBoundaries,
  parseOpenImDeletion,
  readConversationRow,
} from "./conversationRecords";

const peer = { kind: "user", id: "peer" } as const;

describe("a row", () => {
  const raw = { showName: "Peer", unreadCount: 2, recvMsgOpt: 1 };

  it("is named after its peer when it has no name of its own", () => {
    expect(readConversationRow({ ...raw, showName: "" }, peer).title).toBe("peer");
    expect(() => readConversationRow({ unreadCount: 2 }, peer)).toThrow("通讯数据缺少 showName。");
  });

  it("is muted only when it says so", () => {
    expect(readConversationRow(raw, peer).notificationsMuted).toBe(false);
    expect(readConversationRow({ ...raw, recvMsgOpt: 2 }, peer).notificationsMuted).toBe(true);
    // An undefined option must leave the key out altogether, which differs from reporting false.
    const silent = { ...raw, recvMsgOpt: undefined };
    expect(readConversationRow(silent, peer)).not.toHaveProperty("notificationsMuted");
  });
});

describe("clear boundaries", () => {
  const targets: ConversationTarget[] = [{ conversationId: "chat", recipient: peer }];
  const row = (change = {}) => ({
    ownerUserID: "me",
    conversationID: "chat",
    conversationType: 1,
    userID: "peer",
    ...change,
  });
  // Wraps the rows in a successful answer; `confirm` is off unless a test asks for it.
  const read = (conversations: unknown[] | null, confirm = false) =>
    parseOpenImClearBoundaries({ errCode: 0, data: { conversations } }, "me", targets, confirm);

  // The boundary lies one below `minSeq`, so the text "13" gives 12, while 1, a missing value and
  // a null list all give 0.
  it.each([
    [[row({ minSeq: "13" })], 12],
    [[row({ minSeq: 1 })], 0],
    [[row()], 0],
    [null, 0],
  ])("are read from %j as %d", (rows, throughSequence) => {
    expect(read(rows)).toEqual([{ conversationId: "chat", throughSequence }]);
  });

  it("are confirmed only when the service has raised them", () => {
    expect(() => read([row({ minSeq: 0 })], true)).toThrow("清空边界尚未确认");
    // With no rows the count check fails first, hence a different message than for a `minSeq` of
    // 0.
    expect(() => read([], true)).toThrow("清空边界查询结果不完整。");
    expect(read([row({ minSeq: 2 })], true)).toMatchObject([{ throughSequence: 1 }]);
  });

  // Wrong owner, wrong peer, a conversation nobody asked for, and the same conversation twice.
  it.each([
    [[row({ ownerUserID: "you" })]],
    [[row({ userID: "other" })]],
    [[row({ conversationID: "other" })]],
    [[row(), row()]],
  ])("of others are refused (%#)", (rows) => {
    expect(() => read(rows)).toThrow("清空边界不属于当前账号或会话。");
  });
});

it("finds the chat of a deleted message", () => {
  // A `seq` of 0 means no sequence, so the expected result has none.
  const notice = { clientMsgID: "m", sendID: "me", recvID: "peer", sessionType: 1, seq: 0 };
  expect(parseOpenImDeletion(notice, "me")).toEqual({ clientMsgId: "m", recipient: peer });
  // The empty `groupID` makes the group id come from `recvID`.
  const inGroup = { ...notice, sessionType: 3, groupID: "", recvID: "g" };
  expect(parseOpenImDeletion(inGroup, "me").recipient).toEqual({ kind: "group", id: "g" });
  expect(() => parseOpenImDeletion({ ...notice, sendID: "x" }, "me")).toThrow("不属于当前账号");
});
