import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { createReplyReference, type TextMessage } from "../../core/messages/chatMessage";
import type { OpenImMessage } from "../../core/openim/library/records";
import { MessageType, SessionType } from "../../core/openim/library/values";
import { ClientFixture, OWN, PEER, rawConversation, rawText } from "./clientFixtures";
import { textOf } from "./peopleFixtures";

beforeEach(() => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const settle = () => new Promise((resolve) => setTimeout(resolve, 0));
const never = () => new Promise(() => {});

describe("login and logout", () => {
  it.each(["..", "a/b", "a\u0000b", "x".repeat(257)])("refuses the account id %j", async (id) => {
    const fixture = new ClientFixture();
    const request = fixture.request({ im: { userId: id, token: "t" } });
    await expect(fixture.client.login(request)).rejects.toThrow(
      "服务器返回的通讯账号标识不适合本机存储。",
    );
    await fixture.client.login(fixture.request());
  });

  it("takes a second account only after a complete logout", async () => {
    const fixture = new ClientFixture();
    await fixture.ready();
    await expect(fixture.client.login(fixture.request())).rejects.toThrow("旧通讯会话尚未完整退出");
    await Promise.all([fixture.client.logout(), fixture.client.logout()]);
    expect(fixture.calls.filter((call) => call === "unInitSDK")).toHaveLength(1);
    fixture.fire("OnConnecting");
    expect(fixture.events).toEqual([]);
    await fixture.client.login(fixture.request());
  });

  it("never opens the directory of another account", async () => {
    const fixture = new ClientFixture();
    await fixture.ready();
    await fixture.client.logout();
    const [path = ""] = fixture.files.keys();
    fixture.files.set(path, "[]");
    await expect(fixture.client.login(fixture.request())).rejects.toThrow("账号缓存标识不一致");
    expect(fixture.files.get(path)).toBe("[]");
  });

  it("closes after a call that never ends, until a logout succeeds", async () => {
    vi.useFakeTimers();
    const fixture = new ClientFixture({ getConversationListSplit: never });
    await fixture.ready();
    const listing = fixture.client.listConversations({ limit: 10 });
    const failed = expect(listing).rejects.toThrow("通讯操作超时");
    await vi.advanceTimersByTimeAsync(12_000);
    await failed;
    expect(fixture.events).toMatchObject([{ type: "error" }]);
    expect(fixture.events[0]).not.toHaveProperty("recoverable");
    await expect(fixture.client.listConversations({ limit: 10 })).rejects.toThrow("通讯会话不可用");
    const leaving = expect(fixture.client.logout()).rejects.toThrow("通讯会话未能完整退出");
    await vi.advanceTimersByTimeAsync(12_000);
    await leaving;
  });
});

describe("the connection", () => {
  it("is looked at when the app comes back to the front, at once while it seems to be there", async () => {
    vi.useFakeTimers();
    const fixture = new ClientFixture();
    await fixture.ready();
    const looks = () => fixture.calls.filter((call) => call === "networkStatusChanged").length;
    fixture.show(false);
    expect(looks()).toBe(0);
    fixture.show(true);
    expect(looks()).toBe(1);
    fixture.show(false);
    fixture.fire("OnConnectFailed");
    fixture.show(true);
    await vi.advanceTimersByTimeAsync(6000);
    expect(looks()).toBe(2);
  });

  it("is looked at at once when the device tells of its network", async () => {
    const fixture = new ClientFixture();
    await fixture.ready();
    fixture.changeNetwork();
    expect(fixture.calls.at(-1)).toBe("networkStatusChanged");
    await fixture.client.logout();
    fixture.calls.length = 0;
    fixture.changeNetwork();
    expect(fixture.calls).toEqual([]);
  });

  it("is looked at with every alarm, and rests while nobody sees the app", async () => {
    const fixture = new ClientFixture({
      setAppBackgroundStatus: async (isAway: boolean) => void fixture.calls.push(`away ${isAway}`),
    });
    await fixture.ready();
    fixture.calls.length = 0;
    fixture.ringAlarm();
    fixture.show(false);
    fixture.ringAlarm();
    fixture.show(true);
    const look = (isAway: boolean) => [
      "setAppBackgroundStatus",
      `away ${isAway}`,
      "networkStatusChanged",
    ];
    expect(fixture.calls).toEqual([look(false), look(true), look(false)].flat());
  });

  it("that the service refuses ends as a failure, which people can try again after", async () => {
    const fixture = new ClientFixture();
    await fixture.ready();
    fixture.fire("OnConnectRefused");
    const error = { code: "IM_FAILURE" };
    expect(fixture.events).toMatchObject([{ type: "error", error }]);
    expect(fixture.events[0]).not.toHaveProperty("recoverable");
  });

  it("publishes what was decoded before it breaks", async () => {
    const fixture = new ClientFixture();
    await fixture.ready();
    fixture.fire("OnConversationChanged", [rawConversation()]);
    await settle();
    fixture.events.length = 0;
    fixture.fire("OnRecvNewMessages", [rawText("last")]);
    fixture.fire("OnConnectFailed");
    expect(fixture.types()).toEqual(["messages", "disconnected"]);
  });
});

describe("messages from others", () => {
  it("publishes a burst in events of 64, and tells of each message once", async () => {
    const fixture = new ClientFixture({ getMultipleConversation: async () => [rawConversation()] });
    await fixture.ready();
    const live: string[] = [];
    fixture.client.subscribeLiveMessages((receipt) => live.push(receipt.clientMsgId));
    fixture.fire("OnConversationChanged", [rawConversation()]);
    await settle();
    fixture.events.length = 0;

    const burst = Array.from({ length: 70 }, (_, index) => rawText(`text ${index}`));
    fixture.fire("OnRecvNewMessages", burst);
    fixture.fire("OnRecvNewMessages", burst);
    await settle();
    const sizes = fixture.events.map((event) =>
      event.type === "messages" ? event.messages.length : 0,
    );
    expect(sizes.slice(0, 2)).toEqual([64, 6]);
    expect(live).toEqual(burst.map((message) => message.clientMsgID));
  });

  const malformed = {
    "an empty text": rawText(""),
    "a text that is too long": rawText("x".repeat(20_001)),
    "a quote of nothing": rawText("", { contentType: MessageType.QuoteMessage }),
    "a quote of another chat": rawText("", {
      contentType: MessageType.QuoteMessage,
      quoteElem: { text: "x", quoteMessage: rawText("y", { sendID: "someone", recvID: OWN }) },
    }),
  };
  it.each(Object.entries(malformed))("loses nothing but %s", async (_, broken) => {
    const fixture = new ClientFixture();
    await fixture.ready();
    fixture.fire("OnRecvNewMessages", [rawText("before"), broken, rawText("after")]);
    await settle();
    expect(fixture.texts()).toEqual(["before", "after"]);
    expect(fixture.events.at(-1)).toMatchObject({ type: "error", recoverable: true });

    fixture.fire("OnConversationChanged", [rawConversation({ latestMsg: JSON.stringify(broken) })]);
    await settle();
    const rows = fixture.events.flatMap((event) =>
      event.type === "conversations" ? event.conversations : [],
    );
    expect(rows).toHaveLength(1);
    expect(rows[0]).not.toHaveProperty("latestMessage");
    expect(rows[0]).not.toHaveProperty("historyCleared");

    fixture.fire("OnRecvNewMessage", rawText("later"));
    await settle();
    expect(fixture.types()).toContain("message-authority-recovered");
  });

  it.each([
    ["OnRecvC2CReadReceipt", [{ userID: 7 }]],
    ["OnRecvC2CReadReceipt", "nothing"],
    ["OnConversationChanged", [rawConversation({ conversationID: "x".repeat(513) })]],
    ["OnConversationChanged", [null]],
    ["OnJoinedGroupAdded", undefined],
    ["OnRecvNewMessages", "nothing"],
  ] as const)("goes on after a malformed %s (%j)", async (name, payload) => {
    const fixture = new ClientFixture();
    await fixture.ready();
    fixture.fire(name, payload);
    fixture.fire("OnConversationChanged", [payload, rawConversation()].flat());
    await settle();
    expect(fixture.events).toContainEqual(
      expect.objectContaining({ conversations: [expect.objectContaining({ title: "Peer" })] }),
    );
    const errors = fixture.events.filter(({ type }) => type === "error");
    for (const error of errors) expect(error).toMatchObject({ recoverable: true });
  });

  it("shows a reply although the quoted message can't be looked up", async () => {
    const fixture = new ClientFixture({ findMessageList: () => Promise.reject(new Error("x")) });
    await fixture.ready();
    const quoteMessage = rawText("original");
    const reply = rawText("", {
      contentType: MessageType.QuoteMessage,
      quoteElem: { text: "reply", quoteMessage },
    });
    fixture.fire("OnRecvNewMessage", reply);
    fixture.fire("OnConversationChanged", [rawConversation({ latestMsg: JSON.stringify(reply) })]);
    await settle();
    expect(fixture.texts()).toEqual(["reply"]);
    expect(fixture.events.at(-1)).toMatchObject({
      type: "conversations",
      conversations: [{ latestMessage: { replyTo: { state: "unavailable" } } }],
    });
  });

  it("asks at once for all that a delivery quotes", async () => {
    const findMessageList = vi.fn(async () => ({ totalCount: 0, findResultItems: null }));
    const fixture = new ClientFixture({ findMessageList });
    await fixture.ready();
    fixture.fire("OnConversationChanged", [rawConversation()]);
    await settle();
    const reply = (text: string) => {
      const quoteElem = { text, quoteMessage: rawText(`before ${text}`) };
      return rawText("", { contentType: MessageType.QuoteMessage, quoteElem });
    };
    fixture.fire("OnRecvOfflineNewMessages", [reply("one"), rawText("two"), reply("three")]);
    await settle();
    expect(fixture.texts()).toEqual(["one", "two", "three"]);
    expect(findMessageList).toHaveBeenCalledTimes(1);
  });

  it("tells of a reply as an older message when its group's history was dropped before its quote was found", async () => {
    let answer = (_result: unknown) => {};
    const findMessageList = () =>
      new Promise((resolve) => {
        answer = resolve;
      });
    const fixture = new ClientFixture({ findMessageList });
    await fixture.ready();
    const place = { groupID: "g", recvID: "", sessionType: SessionType.Group };
    const row = { groupID: "g", userID: "", conversationType: SessionType.Group };
    fixture.fire("OnConversationChanged", [rawConversation({ ...row, conversationID: "group_g" })]);
    await settle();
    fixture.events.length = 0;
    const quoteMessage = rawText("original", place);
    const quoteElem = { text: "reply", quoteMessage };
    const reply = { ...place, contentType: MessageType.QuoteMessage, quoteElem };
    fixture.fire("OnRecvNewMessages", [rawText("", reply), rawText("next", place)]);
    await settle();
    fixture.client.forgetGroupHistory("g");
    fixture.fire("OnRecvNewMessage", rawText("new", place));
    answer({ totalCount: 0, findResultItems: null });
    await settle();
    const told = fixture.events.flatMap((event) =>
      event.type === "messages"
        ? event.messages.map((message) => [textOf(message), event.areUpdates ?? false])
        : [],
    );
    expect(told).toEqual([
      ["new", false],
      ["reply", true],
      ["next", true],
    ]);
  });

  it("reads a history page past a broken row", async () => {
    const rows = [rawText(""), rawText("shown")];
    const fixture = new ClientFixture({
      getAdvancedHistoryMessageList: async () => ({ errCode: 0, messageList: rows, isEnd: false }),
    });
    await fixture.ready();
    const page = await fixture.client.loadHistory({ conversationId: `si_${PEER}`, limit: 20 });
    expect(page.items).toMatchObject([{ text: "shown" }]);
    expect(page.nextCursor).toBe(rows[0]?.clientMsgID);
  });

  it("lists chats while the service can't be asked for their boundaries", async () => {
    const fixture = new ClientFixture({
      getConversationListSplit: async () => [rawConversation({ unreadCount: 2 })],
    });
    await fixture.ready();
    delete fixture.answers["/conversation/get_conversations"];
    const page = await fixture.client.listConversations({ limit: 10 });
    expect(page.items).toMatchObject([{ id: `si_${PEER}`, unreadCount: 2 }]);
    expect(fixture.events).toMatchObject([{ type: "error", recoverable: true }]);
  });

  it("leaves the chats of a list that nobody takes any more to the next reading", async () => {
    const answers: (() => void)[] = [];
    const fixture = new ClientFixture({
      getConversationListSplit: () =>
        new Promise((resolve) => answers.push(() => resolve([rawConversation()]))),
    });
    await fixture.ready();
    const overtaken = fixture.client.listConversations({ limit: 10 }, () => {
      throw new Error("The connection has changed");
    });
    const next = fixture.client.listConversations({ limit: 10 });
    for (const answer of answers) answer();
    await expect(overtaken).rejects.toThrow("The connection has changed");
    expect((await next).items).toMatchObject([{ id: `si_${PEER}` }]);
  });

  it("shows a chat that changed just before a list that nobody takes any more", async () => {
    const fixture = new ClientFixture({
      getConversationListSplit: async () => [rawConversation()],
    });
    await fixture.ready();
    fixture.fire("OnConversationChanged", [rawConversation({ unreadCount: 1 })]);
    const isShown = () => fixture.types().includes("conversations");
    const overtaken = fixture.client.listConversations({ limit: 10 }, () => {
      if (isShown()) throw new Error("Something was cleared");
    });
    await expect(overtaken).rejects.toThrow("Something was cleared");
    expect(isShown()).toBe(true);
  });

  it("tells of a message that came while the connection was away as recovered", async () => {
    const fixture = new ClientFixture();
    await fixture.ready();
    const heard: string[] = [];
    fixture.client.subscribeLiveMessages(() => heard.push("live"));
    fixture.client.subscribeRecoveredMessages(() => heard.push("recovered"));
    fixture.fire("OnConnectFailed");
    fixture.fire("OnConnecting");
    fixture.fire("OnConnectSuccess");
    fixture.fire("OnSyncServerStart");
    const missed = rawText("missed");
    fixture.fire("OnRecvOfflineNewMessages", [missed, rawText("read", { isRead: true })]);
    await settle();
    fixture.fire("OnSyncServerFinish");
    fixture.fire("OnRecvNewMessage", missed);
    await settle();
    expect(heard).toEqual(["recovered"]);
  });
});

it("searches chats by the name that the list shows, page by page", async () => {
  const names = ["Ann", "Bob", "Anna", "Joanna", "Zoe"];
  const rows = names.map((showName, index) =>
    rawConversation({ showName, conversationID: `c${index}`, userID: `u${index}` }),
  );
  const fixture = new ClientFixture({
    native: { searchConversation: async () => rows },
    getMultipleConversation: async (ids: string[]) =>
      rows.filter((row) => ids.includes(row.conversationID)),
  });
  await fixture.ready();
  const find = async (cursor?: string) =>
    fixture.client.listConversations({ limit: 2, query: " ann ", ...(cursor && { cursor }) });
  const first = await find();
  expect(first.items.map((row) => row.title)).toEqual(["Ann", "Anna"]);
  expect(first.nextCursor).toBe("3");
  const second = await find(first.nextCursor);
  expect(second.items.map((row) => row.title)).toEqual(["Joanna"]);
  expect(second).not.toHaveProperty("nextCursor");
});

describe("sending", () => {
  const created = () => rawText("hello", { sendID: OWN, recvID: "", serverMsgID: "", seq: 0 });
  const confirmed = (raw: object) => ({ ...raw, status: 2, serverMsgID: "s", recvID: PEER });

  it("holds a message back whose outcome is unknown", async () => {
    const sendMessage = vi.fn(async () => {
      throw Object.assign(new Error("timeout"), { code: "10001" });
    });
    const fixture = new ClientFixture({ createTextMessage: async () => created(), sendMessage });
    await fixture.ready();
    const input = {
      conversationId: `si_${PEER}`,
      recipient: { kind: "user" as const, id: PEER },
      text: "hello",
    };
    const message = await fixture.client.createTextMessage(input);
    expect(message).toMatchObject({ status: "pending", text: "hello" });
    for (let attempt = 0; attempt < 2; attempt += 1) {
      await expect(fixture.client.sendText(message)).rejects.toThrow("消息发送结果尚未确认");
    }
    expect(sendMessage).toHaveBeenCalledTimes(1);
  });

  it("finds a message that arrived after all, and does not send it again", async () => {
    const sendMessage = vi.fn(async () => {
      throw Object.assign(new Error("timeout"), { code: 10001 });
    });
    const raw = created();
    const fixture = new ClientFixture({ createTextMessage: async () => raw, sendMessage });
    await fixture.ready({ capabilities: { messageMutationProtocol: 1 } });
    const conversationId = `si_${PEER}`;
    const recipient = { kind: "user" as const, id: PEER };
    const message = await fixture.client.createTextMessage({
      conversationId,
      recipient,
      text: "hello",
    });
    await expect(fixture.client.sendText(message)).rejects.toThrow("消息发送结果尚未确认");

    const content = Buffer.from(JSON.stringify({ content: "hello" })).toString("base64");
    const row = { ...raw, serverMsgID: "s", recvID: PEER, seq: 7, content, textElem: undefined };
    fixture.answers["/msg/get_conversations_has_read_and_max_seq"] = {
      errCode: 0,
      data: { seqs: { [conversationId]: { maxSeq: 7 } } },
    };
    fixture.answers["/msg/pull_msg_by_seq"] = {
      errCode: 0,
      data: { msgs: { [conversationId]: { Msgs: [row] } } },
    };
    expect(await fixture.client.sendText(message)).toMatchObject({
      status: "server-confirmed",
      sequence: 7,
    });
    expect(sendMessage).toHaveBeenCalledTimes(1);
  });

  it("tells of a sent reply although its quote can't be looked up any more", async () => {
    const original = rawText("original");
    let isLookupBroken = false;
    const fixture = new ClientFixture({
      findMessageList: async () => {
        if (isLookupBroken) throw new Error("x");
        const messages = { messageCount: 1, messageList: [original] };
        return { totalCount: 1, findResultItems: [{ conversationID: `si_${PEER}`, ...messages }] };
      },
      createQuoteMessage: async ({ text, message }: { text: string; message: OpenImMessage }) => ({
        ...created(),
        contentType: MessageType.QuoteMessage,
        textElem: undefined,
        quoteElem: { text, quoteMessage: message },
      }),
      sendMessage: async ({ message }: { message: object }) => {
        isLookupBroken = true;
        return confirmed(message);
      },
    });
    await fixture.ready();
    fixture.fire("OnRecvNewMessage", original);
    await settle();
    const [quoted] = fixture.events.flatMap((event) =>
      event.type === "messages" ? event.messages : [],
    );
    const message = await fixture.client.createTextMessage({
      conversationId: `si_${PEER}`,
      recipient: { kind: "user", id: PEER },
      text: "hello",
      replyTo: createReplyReference(quoted as TextMessage),
    });
    expect(await fixture.client.sendText(message)).toMatchObject({
      status: "server-confirmed",
      replyTo: { state: "available", text: "original" },
    });
  });

  it("makes a reply without asking for what it quotes, unless nobody saw that yet", async () => {
    const original = rawText("original");
    const createQuoteMessage = async ({ text, message }: { text: string; message: object }) => ({
      ...created(),
      contentType: MessageType.QuoteMessage,
      textElem: undefined,
      quoteElem: { text, quoteMessage: message },
    });
    const conversationId = `si_${PEER}`;
    const reply = (client: ClientFixture["client"], quoted: TextMessage) =>
      client.createTextMessage({
        conversationId,
        recipient: { kind: "user", id: PEER },
        text: "reply",
        replyTo: createReplyReference(quoted),
      });
    const silent = new ClientFixture({ createQuoteMessage, findMessageList: never });
    await silent.ready();
    silent.fire("OnRecvNewMessage", original);
    await settle();
    const [quoted] = silent.events.flatMap((event) =>
      event.type === "messages" ? event.messages : [],
    ) as TextMessage[];
    if (!quoted) throw new Error("Nothing received");
    const expected = { text: "reply", replyTo: { state: "available", text: "original" } };
    expect(await reply(silent.client, quoted)).toMatchObject(expected);

    // As after a look at the history around a pin.
    const found = { messageCount: 1, messageList: [original] };
    const findMessageList = async () => ({
      totalCount: 1,
      findResultItems: [{ conversationID: conversationId, ...found }],
    });
    const other = new ClientFixture({ createQuoteMessage, findMessageList });
    await other.ready();
    expect(await reply(other.client, quoted)).toMatchObject(expected);
  });

  it("resolves with the message that the service confirmed", async () => {
    const fixture = new ClientFixture({
      createTextMessage: async () => created(),
      sendMessage: async ({ message }: { message: object }) => confirmed(message),
    });
    await fixture.ready();
    const recipient = { kind: "user" as const, id: PEER };
    const input = { conversationId: `si_${PEER}`, recipient, text: "hello" };
    const message = await fixture.client.createTextMessage(input);
    const sent = await fixture.client.sendText(message);
    expect(sent).toMatchObject({ status: "server-confirmed", serverMsgId: "s", text: "hello" });
    await expect(fixture.client.sendText(message)).rejects.toThrow("待发送消息不属于当前账号");
  });
});
