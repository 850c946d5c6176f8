import { afterEach, beforeEach, expect, test } from "vitest";
import { createTestService, type TestService, type TestUser } from "../e2e/testService";

let service: TestService;
let ann: TestUser;
let ben: TestUser;

beforeEach(async () => {
  service = createTestService();
  [ann, ben] = await Promise.all([service.user("Ann"), service.user("Ben")]);
});
afterEach(() => service.close());

test("strangers become friends, write to each other and see what was read", async () => {
  await expect(ann.send({ user: ben.id }, "Hi")).rejects.toMatchObject({ code: 17003 });
  await service.befriend(ann, ben);
  ben.events.length = 0;
  const sent = await ann.send({ user: ben.id }, "Hi Ben");
  expect(sent).toMatchObject({ status: 2, seq: 2, textElem: { content: "Hi Ben" } });

  await ben.next("OnConversationChanged");
  expect(ben.events).toMatchObject([
    { name: "OnRecvNewMessages", payload: [{ clientMsgID: sent.clientMsgID, sendID: ann.id }] },
    { name: "OnConversationChanged", payload: [{ userID: ann.id, unreadCount: 1 }] },
  ]);

  const [chat] = await ben.im.getConversationListSplit({ offset: 0, count: 20 });
  await ben.im.markConversationMessageAsRead(chat?.conversationID ?? "");
  const [read] = await ben.im.getMultipleConversation([chat?.conversationID ?? ""]);
  expect(read?.unreadCount).toBe(0);
  const receipt = await ann.next("OnRecvC2CReadReceipt");
  expect(receipt.payload).toMatchObject([{ userID: ben.id, msgIDList: [sent.clientMsgID] }]);
});
