import { beforeEach, describe, expect, it } from "vitest";
import { createAccountScope } from "../kernel/accountScope";
import { type MessageReading, readMessage, receptionKey } from "./messageRecords";
import { OpenImMessageState } from "./OpenImMessageState";
import { quoteLookup, quoteLookupResult } from "./quotes";

const scope = createAccountScope({
  serverOrigin: "https://chat.example",
  instanceId: "00000000-0000-4000-8000-000000000001",
  userId: "account",
});

const direct = {
  clientMsgID: "m",
  serverMsgID: "s",
  sendID: "peer",
  recvID: "me",
  groupID: "",
  sessionType: 1,
  senderNickname: " Peer ",
  sendTime: 5,
  createTime: 4,
  seq: 3,
  status: 2,
  isRead: true,
  contentType: 101,
  textElem: { content: "hello" },
};
const group = { ...direct, sessionType: 3, groupID: "g" };
const quoted = { ...direct, clientMsgID: "q", serverMsgID: "sq", seq: 1 };
const quote = (quoteMessage: unknown, change = {}) => ({
  ...direct,
  contentType: 114,
  quoteElem: { text: "reply", quoteMessage },
  ...change,
});

let reading: MessageReading;
beforeEach(() => {
  reading = {
    scope,
    ownUserId: "me",
    conversationId: "chat",
    memory: new OpenImMessageState(),
    includeReply: true,
    rememberRevoked: true,
  };
});

const long = "n".repeat(257);
const atText = { text: "hi", atUserList: ["you"] };
it.each([
  ["a text", direct, { kind: "text", text: "hello", senderName: "Peer", sentAtMs: 5 }],
  ["a name that is too long", { ...direct, senderNickname: long }, { senderName: long.slice(1) }],
  ["the time of making", { ...direct, sendTime: 0 }, { sentAtMs: 4 }],
  ["a group notice", { ...group, contentType: 1511 }, { event: "group-dismissed" }],
  ["a group notice in a direct chat", { ...direct, contentType: 1511 }, { kind: "unsupported" }],
  ["a mention", { ...group, contentType: 106, atTextElem: atText }, { kind: "text", text: "hi" }],
  [
    "a mention in a direct chat",
    { ...direct, contentType: 106, atTextElem: atText },
    { kind: "unsupported" },
  ],
  [
    "a foreign custom message",
    { ...direct, contentType: 110, customElem: { data: "{}", extension: "x", description: "" } },
    { kind: "unsupported" },
  ],
  ["a quote", quote(quoted), { text: "reply", replyTo: { state: "unavailable" } }],
])("reads %s", (_, raw, message) => expect(readMessage(raw, reading)).toMatchObject(message));

it("shows only own messages of a direct chat as read", () => {
  const own = { ...direct, sendID: "me", recvID: "peer" };
  expect(readMessage(own, reading)).toMatchObject({ isRead: true });
  expect(readMessage(direct, reading)).not.toHaveProperty("isRead");
  expect(readMessage({ ...group, sendID: "me" }, reading)).not.toHaveProperty("isRead");
});

it.each([
  ["消息状态无效。", { ...direct, status: 0, clientMsgID: "" }],
  ["消息不属于当前账号。", { ...direct, recvID: "someone" }],
  ["暂不支持此会话类型。", { ...direct, sessionType: 4 }],
  ["通讯数据的 seq 无效。", { ...direct, seq: -1 }],
  ["引用不属于当前消息会话。", quote({ ...quoted, sendID: "else" })],
  ["引用不属于当前消息会话。", quote({ ...quoted, clientMsgID: "m" })],
])("refuses with %s", (failure, raw) => expect(() => readMessage(raw, reading)).toThrow(failure));

it("refuses a record of another chat than the one it is read for", () => {
  reading.recipient = { kind: "user", id: "other" };
  expect(() => readMessage(direct, reading)).toThrow("消息不属于请求的原始会话。");
});

it("names a record by the other side of its chat", () => {
  expect(receptionKey(direct, "me")).toBe('["user","peer","m"]');
  expect(receptionKey({ ...direct, recvID: "" }, "me")).toBeUndefined();
});

describe("finding quoted messages", () => {
  const lookup = quoteLookup("chat", [quote(quoted), quote(quoted), direct]);
  const found = (messageList: unknown[], totalCount = messageList.length) => ({
    totalCount,
    findResultItems: [{ conversationID: "chat", messageCount: messageList.length, messageList }],
  });

  it("asks for each once and takes what was found", () => {
    expect(lookup.clientMsgIds).toEqual(["q"]);
    expect(quoteLookupResult(found([quoted]), [lookup])).toHaveLength(1);
    expect(quoteLookupResult({ totalCount: 0, findResultItems: null }, [lookup])).toEqual([]);
  });

  it.each([
    ["引用查询结果无效。", { totalCount: 1, findResultItems: null }],
    ["引用查询返回了其他原消息。", found([direct])],
    ["引用查询返回了其他原消息。", found([quoted, quoted])],
    ["引用查询总数不一致。", found([quoted], 2)],
  ])("refuses with %s", (failure, result) => {
    expect(() => quoteLookupResult(result, [lookup])).toThrow(failure);
  });
});
