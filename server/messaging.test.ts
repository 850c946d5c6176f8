import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { createTestService, type TestService, type TestUser } from "../e2e/testService";
import { Allowance } from "./Allowance";
import { missedEvents } from "./im/missed";

let service: TestService;
let ann: TestUser;
let ben: TestUser;
let chat: string;

beforeEach(async () => {
  service = createTestService();
  [ann, ben] = await Promise.all([service.user("Ann"), service.user("Ben")]);
  chat = await ann.im.getConversationIDBySessionType({ sourceID: ben.id, sessionType: 1 });
});
afterEach(() => service.close());

test("strangers become friends, write to each other and see what was read", async () => {
  await expect(ann.send({ user: ben.id }, "Hi")).rejects.toMatchObject({ code: 17003 });
  await ann.im.addFriend({ toUserID: ben.id, reqMsg: "It's Ann" });
  expect((await ben.next("OnFriendApplicationAdded")).payload).toMatchObject({
    fromUserID: ann.id,
    reqMsg: "It's Ann",
    handleResult: 0,
  });
  await ben.im.acceptFriendApplication({ toUserID: ann.id, handleMsg: "" });
  expect((await ann.next("OnFriendAdded")).payload).toMatchObject({ userID: ben.id });

  ben.events.length = 0;
  const sent = await ann.send({ user: ben.id }, "Hi Ben");
  expect(sent).toMatchObject({ status: 2, seq: 2, textElem: { content: "Hi Ben" } });
  await ben.next("OnConversationChanged");
  expect(ben.events).toMatchObject([
    { name: "OnRecvNewMessages", payload: [{ clientMsgID: sent.clientMsgID, sendID: ann.id }] },
    { name: "OnConversationChanged", payload: [{ userID: ann.id, unreadCount: 1 }] },
  ]);

  await ben.im.markConversationMessageAsRead(chat);
  const [row] = await ben.im.getMultipleConversation([chat]);
  expect(row?.unreadCount).toBe(0);
  const receipt = await ann.next("OnRecvC2CReadReceipt");
  expect(receipt.payload).toMatchObject([{ userID: ben.id, msgIDList: [sent.clientMsgID] }]);
});

describe("between friends", () => {
  beforeEach(() => service.befriend(ann, ben));

  test("an answer quotes what was really said", async () => {
    const said = await ann.send({ user: ben.id }, "The meeting is at nine");
    const forged = { ...said, textElem: { content: "The meeting is at ten" } };
    const message = await ben.im.createQuoteMessage({ text: "Sure?", message: forged });
    const sent = await ben.im.sendMessage({ recvID: ann.id, groupID: "", message });
    expect(sent.quoteElem).toMatchObject({
      text: "Sure?",
      quoteMessage: { clientMsgID: said.clientMsgID, textElem: said.textElem },
    });
  });

  test("what all members of a group get is not longer than apps read", async () => {
    const said = await ann.send({ user: ben.id }, "x".repeat(20_000));
    const message = await ben.im.createQuoteMessage({ text: "Sure?", message: said });
    const sent = await ben.im.sendMessage({ recvID: ann.id, groupID: "", message });
    expect(sent.quoteElem?.quoteMessage.textElem?.content).toBe("x".repeat(512));
    const element = { data: "x".repeat(10_000), extension: "", description: "" };
    const custom = await ben.im.createCustomMessage(element);
    await expect(
      ben.im.sendMessage({ recvID: ann.id, groupID: "", message: custom }),
    ).rejects.toMatchObject({ code: 1001 });
  });

  test("an edit needs the revision it starts from, and shows in the meta at once", async () => {
    const sent = await ann.send({ user: ben.id }, "Helo");
    const edit = (operationId: string, expectedRevision: number, text: string) =>
      sendEdit(ann, ben.id, {
        schemaVersion: 1,
        operationId,
        conversationId: chat,
        clientMsgId: sent.clientMsgID,
        serverMsgId: sent.serverMsgID,
        sequence: sent.seq,
        expectedRevision,
        text,
      });
    await edit("one", 0, "Hello");
    await ben.next("OnRecvCustomBusinessMessage");
    expect(await metaOf(ben, sent.seq)).toMatchObject({
      editRevision: 1,
      lastOperationId: "one",
      text: "Hello",
    });
    await edit("one", 0, "Hello");
    await expect(edit("two", 0, "Bye")).rejects.toMatchObject({ code: 1001 });
    expect(await metaOf(ann, sent.seq)).toMatchObject({ editRevision: 1, text: "Hello" });
    const pages = await ben.im.getAdvancedHistoryMessageList(historyRequest());
    expect(pages.messageList.map(({ contentType }) => contentType)).toEqual([1201, 101]);
  });

  test("a revoked message keeps its place and its names", async () => {
    const sent = await ann.send({ user: ben.id }, "Oops");
    await expect(
      ben.im.revokeMessage({ conversationID: chat, clientMsgID: sent.clientMsgID }),
    ).rejects.toMatchObject({ code: 1002 });
    await ann.im.revokeMessage({ conversationID: chat, clientMsgID: sent.clientMsgID });
    expect((await ben.next("OnNewRecvMessageRevoked")).payload).toMatchObject({
      clientMsgID: sent.clientMsgID,
      sourceMessageSendTime: sent.sendTime,
      seq: sent.seq,
      revokerID: ann.id,
    });
    const { findResultItems } = await ben.im.findMessageList([
      { conversationID: chat, clientMsgIDList: [sent.clientMsgID] },
    ]);
    expect(findResultItems?.[0]?.messageList).toMatchObject([
      { contentType: 2101, seq: sent.seq, serverMsgID: sent.serverMsgID },
    ]);
    const [row] = await ben.im.getMultipleConversation([chat]);
    expect(row?.unreadCount).toBe(0);
  });

  test("an unread message that is revoked counts no more, also when others follow it", async () => {
    const oops = await ann.send({ user: ben.id }, "Oops");
    await ann.send({ user: ben.id }, "Hello");
    await ann.im.revokeMessage({ conversationID: chat, clientMsgID: oops.clientMsgID });
    const rows = ben.events.filter(({ name }) => name === "OnConversationChanged");
    expect(rows.at(-1)).toMatchObject({ payload: [{ conversationID: chat, unreadCount: 1 }] });
  });

  test("history comes in pages, without what was deleted or cleared", async () => {
    for (const text of ["1", "2", "3", "4", "5"]) await ann.send({ user: ben.id }, text);
    const texts = async (startClientMsgID: string) => {
      const page = await ben.im.getAdvancedHistoryMessageList(historyRequest(startClientMsgID, 2));
      const start = page.messageList[0]?.clientMsgID ?? "";
      return { said: page.messageList.map((row) => row.textElem?.content), start, end: page.isEnd };
    };
    const newest = await texts("");
    const older = await texts(newest.start);
    expect([newest.said, older.said]).toEqual([
      ["4", "5"],
      ["2", "3"],
    ]);
    expect(await texts(older.start)).toMatchObject({ said: [undefined, "1"], end: true });

    const deleteSyncOpt = { isSyncSelf: true, isSyncOther: false };
    await service.rest(ben, "/msg/delete_msgs", {
      userID: ben.id,
      conversationID: chat,
      seqs: [6],
      deleteSyncOpt,
    });
    await ben.next("OnMsgDeleted");
    expect((await texts("")).said).toEqual(["3", "4"]);

    const conversationIDs = [chat];
    await service.rest(ben, "/msg/clear_conversation_msg", {
      userID: ben.id,
      conversationIDs,
      deleteSyncOpt,
    });
    expect((await texts("")).said).toEqual([]);
    const cleared = await ben.im.getMultipleConversation(conversationIDs);
    expect(cleared).toMatchObject([{ latestMsg: "", unreadCount: 0 }]);
    const boundaries = await service.rest(ben, "/conversation/get_conversations", {
      ownerUserID: ben.id,
      conversationIDs,
    });
    expect(boundaries.data).toMatchObject({ conversations: [{ minSeq: 7, userID: ann.id }] });
    expect((await ann.im.getMultipleConversation(conversationIDs))[0]?.latestMsg).not.toBe("");
  });

  test("an answer has an end, however much is asked for", async () => {
    // Each letter takes six.
    const text = "\u0001".repeat(15_000);
    for (let index = 0; index < 60; index += 1) await ann.send({ user: ben.id }, text);
    const pull = async (ranges: [begin: number, end: number][]) => {
      const seqRanges = ranges.map(([begin, end]) => ({
        conversationID: chat,
        begin,
        end,
        num: 1,
      }));
      const { data } = await service.rest(ben, "/msg/pull_msg_by_seq", {
        userID: ben.id,
        seqRanges,
      });
      const answer = data as unknown as { msgs: Record<string, PulledChat> };
      const { Msgs = [], isEnd, endSeq } = answer.msgs[chat] ?? {};
      return { sequences: Msgs.map(({ seq }) => seq), isEnd, endSeq };
    };
    const reading = vi.spyOn(service.hub.store.messages, "seen");
    const overlapping = Array.from({ length: 999 }, (_, index): [number, number] => [
      9 - (index % 3),
      9 + (index % 4),
    ]);
    expect((await pull([...overlapping, [5, 5]])).sequences).toEqual([5, 7, 8, 9, 10, 11, 12]);
    expect(reading).toHaveBeenCalledTimes(2);
    const sequences: number[] = [];
    for (let begin = 1, isEnd = false; !isEnd; ) {
      const page = await pull([[begin, 61]]);
      expect(page.sequences.length).toBeLessThan(50);
      sequences.push(...page.sequences);
      isEnd = page.isEnd ?? true;
      begin = (page.endSeq ?? 0) + 1;
    }
    expect(sequences).toEqual(Array.from({ length: 61 }, (_, index) => index + 1));

    // A device that takes them slowly has no more than this lying here for it.
    const events = [...missedEvents(service.hub, ben.id, 0)].flat();
    const parts = events.flatMap((event) =>
      event.name === "OnRecvOfflineNewMessages" ? [event.payload] : [],
    );
    expect(Math.max(...parts.map((part) => JSON.stringify(part).length))).toBeLessThan(500_000);
    expect(parts.flat()).toHaveLength(61);

    let count = 0;
    for (let start = "", isEnd = false; !isEnd; ) {
      const page = await ben.im.getAdvancedHistoryMessageList(historyRequest(start, 1000));
      expect(page.messageList.length).toBeLessThan(50);
      count += page.messageList.length;
      start = page.messageList[0]?.clientMsgID ?? "";
      isEnd = page.isEnd;
    }
    expect(count).toBe(61);

    for (let index = 0; index < 50; index += 1) {
      const groupInfo = { groupID: `g${index}`, groupName: "g", groupType: 2, ex: "" };
      await ann.im.createGroup({ memberUserIDs: [ben.id], groupInfo });
      await ann.send({ group: groupInfo.groupID }, index === 0 ? "Hi" : text);
    }
    const rows = await ben.im.getConversationListSplit({ offset: 0, count: 100 });
    const latest = rows.map(({ latestMsg }) => latestMsg);
    expect(latest).toContain(undefined);
    // Apps hide such a chat.
    expect(latest).not.toContain("");
    const short = rows.find(({ groupID }) => groupID === "g0");
    expect(short?.latestMsg).toContain("Hi");
  });

  test("no id passes for that of another's message", async () => {
    const { clientMsgID } = await ann.send({ user: ben.id }, "From Ann");
    for (const end of ["", "\0", "\0more", "\ud800"]) {
      const message = { ...(await ben.im.createTextMessage("")), clientMsgID: clientMsgID + end };
      const forged = { ...message, textElem: { content: "Not from Ann" } };
      await expect(
        ben.im.sendMessage({ recvID: ann.id, groupID: "", message: forged }),
      ).rejects.toMatchObject({ code: 1001 });
    }
  });

  test("a blocked friend can't write", async () => {
    await ben.im.addBlack({ toUserID: ann.id, ex: "" });
    await expect(ann.send({ user: ben.id }, "Hi")).rejects.toMatchObject({ code: 1002 });
    await ben.im.removeBlack(ann.id);
    await ann.send({ user: ben.id }, "Hi");
  });
});

test.each([
  ["a chat of others", (eve: TestUser) => eve.im.getAdvancedHistoryMessageList(historyRequest())],
  ["an unknown id", (eve: TestUser) => eve.im.markConversationMessageAsRead("nonsense")],
  ["a record of the wrong form", (eve: TestUser) => eve.im.getConversationListSplit({} as never)],
])("%s is refused", async (_what, ask) => {
  const eve = await service.user("Eve");
  await expect(ask(eve)).rejects.toMatchObject({ code: expect.any(Number) });
});

interface PulledChat {
  Msgs: { seq: number }[];
  isEnd: boolean;
  endSeq: number;
}

function historyRequest(startClientMsgID = "", count = 20) {
  return { conversationID: chat, startClientMsgID, count, viewType: 0 };
}

async function sendEdit(user: TestUser, recvID: string, command: object): Promise<unknown> {
  const extension = "velmar.message-edit.v1";
  const data = JSON.stringify(command);
  const message = await user.im.createCustomMessage({ data, extension, description: "" });
  return user.im.sendMessageNotOss({ recvID, groupID: "", message, isOnlineOnly: true });
}

async function metaOf(user: TestUser, seq: number): Promise<unknown> {
  const seqRanges = [{ conversationID: chat, begin: seq, end: seq, num: 1 }];
  const body = { userID: user.id, seqRanges, order: 0 };
  const { data } = await service.rest(user, "/msg/pull_msg_by_seq", body);
  const { msgs } = data as unknown as {
    msgs: Record<string, { Msgs: { attachedInfo: string }[] }>;
  };
  return JSON.parse(msgs[chat]?.Msgs[0]?.attachedInfo ?? "{}").velmarMessageMeta;
}

test("an account can have only so much kept in a day", async () => {
  await service.befriend(ann, ben);
  const { allowance } = service.hub;
  for (const bytes of [1_000_000, 0]) while (allowance.take(ann.id, "texts", bytes));
  await expect(ann.send({ user: ben.id }, "More")).rejects.toMatchObject({ code: 17005 });
  await ben.send({ user: ann.id }, "I can still write");
  const makeGroup = (groupID: string) =>
    ben.im.createGroup({
      memberUserIDs: [],
      groupInfo: { groupID, groupName: "Large", groupType: 2, ex: "x".repeat(190_000) },
    });
  // Groups stay in memory for good.
  for (let made = 0; made < 11; made += 1) await makeGroup(`g${made}`);
  await expect(makeGroup("more")).rejects.toMatchObject({ code: 17005 });
  // So do its members, and whatever begins between two people.
  while (allowance.take(ben.id, "records", 0));
  const cleo = await service.user("Cleo");
  const groupInfo = { groupID: "cleos", groupName: "Garden", groupType: 2, ex: "" };
  await cleo.im.createGroup({ memberUserIDs: [], groupInfo });
  const { im } = ben;
  for (const begin of [
    () => im.inviteUserToGroup({ groupID: "g0", userIDList: [ann.id], reason: "" }),
    () => im.joinGroup({ groupID: "cleos", reqMsg: "", joinSource: 3, ex: "" }),
    () => im.getOneConversation({ sourceID: cleo.id, sessionType: 1 }),
    () => im.addFriend({ toUserID: cleo.id, reqMsg: "" }),
  ]) {
    await expect(begin()).rejects.toMatchObject({ code: 17005 });
  }
  await im.getOneConversation({ sourceID: ann.id, sessionType: 1 });

  let now = Date.now();
  const later = new Allowance(() => now);
  while (later.take(ann.id, "texts", 1_000_000));
  for (const days of [1, -30]) {
    now += days * 86_400_000;
    expect(later.take(ann.id, "texts", 100_000_000)).toBe(true);
    expect(later.take(ann.id, "texts", 100_000_000)).toBe(false);
  }
});
