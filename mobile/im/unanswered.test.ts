import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { MessageType } from "../../core/openim/library/values";
import { ClientFixture, PEER, rawConversation, rawText } from "./clientFixtures";

const BOUNDARIES = "/conversation/get_conversations";
const conversationId = `si_${PEER}`;

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, "warn").mockImplementation(() => {});
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const settle = () => vi.advanceTimersByTimeAsync(0);

/** The service's word on how far the chat was cleared. */
const clearedThrough = (sequence: number) => ({
  errCode: 0,
  data: {
    conversations: [
      {
        ...{ ownerUserID: "a".repeat(64), conversationID: conversationId, conversationType: 1 },
        ...{ userID: PEER, groupID: "", minSeq: sequence + 1 },
      },
    ],
  },
});

/** A chat that another device has cleared, while this one can't ask how far. */
async function clearedUnanswered() {
  const fixture = new ClientFixture();
  await fixture.ready();
  const change = async (latestMsg: string) => {
    fixture.fire("OnConversationChanged", [rawConversation({ latestMsg })]);
    await settle();
  };
  await change(JSON.stringify(rawText("old", { seq: 5 })));
  const answer = vi.fn((): object | undefined => undefined);
  Object.defineProperty(fixture.answers, BOUNDARIES, { get: answer });
  await change("");
  answer.mockClear();
  const write = () => change(JSON.stringify(rawText("new", { seq: 6 })));
  const clearings = () => fixture.events.filter(({ type }) => type === "conversations-deleted");
  return { answer, write, clearings };
}

const CLEARED = { clearedThrough: [{ conversationId, throughSequence: 5 }] };

it("asks with the next event how far a chat was cleared when the first question got no answer", async () => {
  const { answer, write, clearings } = await clearedUnanswered();
  answer.mockReturnValue(clearedThrough(5));
  await write();
  expect(clearings()).toMatchObject([CLEARED]);
});

it("asks until there is an answer, and not with each event", async () => {
  const { answer, write, clearings } = await clearedUnanswered();
  for (let second = 0; second < 20; second += 1) {
    for (let event = 0; event < 10; event += 1) await write();
    await vi.advanceTimersByTimeAsync(1000);
  }
  expect(answer.mock.calls.length).toBeLessThanOrEqual(5);
  answer.mockReturnValue(clearedThrough(5));
  await vi.advanceTimersByTimeAsync(5000);
  expect(clearings()).toMatchObject([CLEARED]);
  answer.mockClear();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(answer).not.toHaveBeenCalled();
});

it("shows a quote once the quoted message can be asked for", async () => {
  const original = rawText("original");
  const findMessageList = vi.fn(async (): Promise<unknown> => {
    const messages = { messageCount: 1, messageList: [original] };
    return { totalCount: 1, findResultItems: [{ conversationID: conversationId, ...messages }] };
  });
  findMessageList.mockRejectedValueOnce(new Error("silent"));
  findMessageList.mockRejectedValueOnce(new Error("silent"));
  const fixture = new ClientFixture({ findMessageList });
  await fixture.ready();
  fixture.fire(
    "OnRecvNewMessage",
    rawText("", {
      contentType: MessageType.QuoteMessage,
      quoteElem: { text: "reply", quoteMessage: original },
    }),
  );
  await settle();
  const replyIn = (state: string) => [{ text: "reply", replyTo: { state } }];
  expect(fixture.events).toMatchObject([{ messages: replyIn("unavailable") }]);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(fixture.events.slice(1)).toMatchObject([
    { areUpdates: true, messages: replyIn("available") },
  ]);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(findMessageList).toHaveBeenCalledTimes(3);
});

it("keeps a quote that was found while an older look at its message was on its way", async () => {
  const original = rawText("original");
  const content = { text: "reply", quoteMessage: original };
  const reply = rawText("", { contentType: MessageType.QuoteMessage, quoteElem: content });
  let find = (_found: unknown) => {};
  const findMessageList = vi.fn(() => new Promise((resolve) => (find = resolve)));
  findMessageList.mockRejectedValueOnce(new Error("silent"));
  const fixture = new ClientFixture({ findMessageList });
  await fixture.ready({ capabilities: { messageMutationProtocol: 1 } });
  fixture.fire("OnRecvNewMessage", reply);
  await vi.advanceTimersByTimeAsync(5000);

  const velmarMessageMeta = { schemaVersion: 1, editRevision: 1, text: "A reply" };
  const row = { ...reply, attachedInfo: JSON.stringify({ velmarMessageMeta }) };
  fixture.answers["/msg/pull_msg_by_seq"] = {
    errCode: 0,
    data: { msgs: { [conversationId]: { Msgs: [row] } } },
  };
  fixture.fire("OnRecvCustomBusinessMessage", []);
  const messages = { messageCount: 1, messageList: [original] };
  find({ totalCount: 1, findResultItems: [{ conversationID: conversationId, ...messages }] });
  await vi.waitFor(() => expect(fixture.texts()).toContain("A reply"));
  const shown = fixture.events.flatMap((event) =>
    event.type === "messages" ? event.messages : [],
  );
  expect(shown.at(-1)).toMatchObject({ text: "A reply", replyTo: { state: "available" } });
});
