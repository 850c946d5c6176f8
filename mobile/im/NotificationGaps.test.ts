import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { OpenImMessage } from "../../core/openim/library/records";
import { ClientFixture, rawConversation, rawText } from "./clientFixtures";

const known = rawText("known", { seq: 10 });
const missed = [11, 12, 13].map((seq) => rawText(`missed ${seq}`, { seq }));
const readElsewhere = rawText("read", { seq: 14, isRead: true });
const newest = rawText("newest", { seq: 15 });

let fixture: ClientFixture;
let recovered: string[];
const history = vi.fn(async () => ({
  errCode: 0,
  messageList: [known, ...missed, readElsewhere, newest] as OpenImMessage[],
  isEnd: true,
}));

function row(head: OpenImMessage, unreadCount: number, recvMsgOpt = 0) {
  return rawConversation({ latestMsg: JSON.stringify(head), unreadCount, recvMsgOpt });
}

beforeEach(async () => {
  vi.useFakeTimers();
  history.mockClear();
  fixture = new ClientFixture({ getAdvancedHistoryMessageList: history });
  recovered = [];
  fixture.client.subscribeRecoveredMessages((receipt) => recovered.push(receipt.clientMsgId));
  await fixture.ready();
  fixture.fire("OnConversationChanged", [row(known, 1)]);
  await vi.advanceTimersByTimeAsync(1);
  fixture.fire("OnConnectFailed");
});
afterEach(() => void vi.useRealTimers());

it("tells of unread messages that nobody delivered, once", async () => {
  fixture.connect();
  fixture.fire("OnConversationChanged", [row(newest, 5)]);
  await vi.advanceTimersByTimeAsync(1);
  const unread = [...missed, newest].map((message) => message.clientMsgID);
  expect(recovered).toEqual(unread);
  fixture.fire("OnRecvOfflineNewMessages", missed);
  await vi.advanceTimersByTimeAsync(1);
  expect(recovered).toEqual(unread);
});

it("tells of them although one beside them can't be read", async () => {
  const broken = rawText("broken", { seq: 12, recvID: "someone else" });
  const messageList = [known, broken, newest];
  history.mockResolvedValueOnce({ errCode: 0, messageList, isEnd: true });
  fixture.connect();
  fixture.fire("OnConversationChanged", [row(newest, 5)]);
  await vi.advanceTimersByTimeAsync(1);
  expect(recovered).toEqual([newest.clientMsgID]);
});

it("looks again after a reading that the next interruption cut off", async () => {
  let finish = () => {};
  const cutOff = new Promise<void>((resolve) => {
    finish = resolve;
  });
  history.mockImplementationOnce(async () => {
    await cutOff;
    return { errCode: 0, messageList: [], isEnd: true };
  });
  fixture.connect();
  fixture.fire("OnConversationChanged", [row(missed[0] as OpenImMessage, 2)]);
  await vi.advanceTimersByTimeAsync(1);
  fixture.fire("OnConnectFailed");
  fixture.connect();
  fixture.fire("OnConversationChanged", [row(newest, 5)]);
  await vi.advanceTimersByTimeAsync(1);
  expect(recovered).toEqual([]);
  finish();
  await vi.advanceTimersByTimeAsync(1);
  expect(recovered).toContain(newest.clientMsgID);
});

it.each([
  ["read", 0, 0],
  ["muted", 5, 2],
])("reads nothing for a chat that is %s", async (_, unreadCount, recvMsgOpt) => {
  fixture.connect();
  fixture.fire("OnConversationChanged", [row(newest, unreadCount, recvMsgOpt)]);
  await vi.advanceTimersByTimeAsync(1);
  expect(history).not.toHaveBeenCalled();
});

it("reads nothing where the service has delivered all, however many they were", async () => {
  const all = Array.from({ length: 3000 }, (_, index) => rawText("missed", { seq: 11 + index }));
  fixture.fire("OnRecvOfflineNewMessages", all);
  await vi.advanceTimersByTimeAsync(1);
  fixture.connect();
  fixture.fire("OnConversationChanged", [row(all.at(-1) as OpenImMessage, all.length)]);
  await vi.advanceTimersByTimeAsync(1);
  expect(recovered).toEqual(all.map(({ clientMsgID }) => clientMsgID));
  expect(history).not.toHaveBeenCalled();
});

it("tries three times, and not after two minutes", async () => {
  history.mockRejectedValue(new Error("offline"));
  fixture.connect();
  fixture.fire("OnConversationChanged", [row(newest, 5)]);
  const attempts: number[] = [];
  for (const seconds of [1, 3, 2, 17, 3, 100]) {
    await vi.advanceTimersByTimeAsync(seconds * 1000);
    attempts.push(history.mock.calls.length);
  }
  expect(attempts).toEqual([1, 1, 2, 2, 3, 3]);
  history.mockReset();
});
