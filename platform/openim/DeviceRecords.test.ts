import { afterEach, beforeEach, expect, test } from "vitest";
import { directConversationID } from "../../core/openim/library/conversationIds";
import { createTestService, type TestService, type TestUser } from "../../e2e/testService";
import { deviceFolder, memoryDeviceStore, type OpenImDeviceStore } from "./DeviceRecords";

let service: TestService;
let store: OpenImDeviceStore;
let ann: TestUser;
let ben: TestUser;

beforeEach(async () => {
  service = createTestService();
  store = memoryDeviceStore();
  ann = await service.device(await service.register("Ann"), store);
  ben = await service.user("Ben");
});
afterEach(() => service.close());

/** What a device that starts now shows of the chat between the two. */
async function shown(auth = ann.auth): Promise<(string | undefined)[]> {
  const device = await service.device(auth, store);
  const conversationID = directConversationID(ann.id, ben.id);
  const request = { conversationID, startClientMsgID: "", count: 20, viewType: 0 };
  const { messageList } = await device.im.getAdvancedHistoryMessageList(request);
  await device.im.logout();
  return messageList.map(({ textElem }) => textElem?.content);
}

/** After everything that takes no answer of the service. */
const soon = () => new Promise((resolve) => setTimeout(resolve));
const refused = (from: TestUser, text: string) =>
  expect(from.send({ user: ben.id }, text)).rejects.toMatchObject({ code: 17003 });

test("a text is kept before the service has heard of it", async () => {
  service.hub.switches.set({ on: "sendMessage", delayMs: 60_000 });
  void ann.send({ user: ben.id }, "On a silent line").catch(() => undefined);
  // The page may be closed right now.
  await soon();
  const kept = [...(await store.readAll(deviceFolder(ann.id))).values()];
  expect(kept.join()).toContain("On a silent line");
});

test("a text that waits for permission is kept, and goes out only with it", async () => {
  await service.befriend(ann, ben);
  const conversationID = directConversationID(ann.id, ben.id);
  const send = async (text: string, permission: Promise<unknown>) => {
    const message = await ann.im.createTextMessage(text);
    return ann.im.sendMessage({ recvID: ben.id, groupID: "", message, permission });
  };
  let allow = () => {};
  const later = new Promise<void>((resolve) => {
    allow = resolve;
  });
  const discarded = expect(send("Taken back", later)).rejects.toMatchObject({ code: 10000 });
  await soon();
  const kept = [...(await store.readAll(deviceFolder(ann.id))).values()];
  expect(kept.join()).toContain("Taken back");
  await ann.im.discardMessages({ conversationID });
  allow();
  await discarded;
  await expect(send("Forbidden", Promise.reject(new Error("Muted")))).rejects.toThrow("Muted");
  await send("Allowed", Promise.resolve());
  expect(await shown()).toEqual([undefined, "Forbidden", "Allowed"]);
});

test("two windows of one account keep their refused texts side by side", async () => {
  const other = await service.device(ann.auth, store);
  await refused(ann, "From the first");
  await refused(other, "From the second");
  await refused(ann, "From the first again");
  expect(await shown()).toEqual(["From the first", "From the second", "From the first again"]);
});

test("a discarded text is gone from the device and never goes out", async () => {
  await refused(ann, "Refused");
  await refused(ann, "Refused too");
  const conversationID = directConversationID(ann.id, ben.id);
  const failed = await ann.im.getAdvancedHistoryMessageList({
    conversationID,
    startClientMsgID: "",
    count: 20,
    viewType: 0,
  });
  const clientMsgIDList = failed.messageList.slice(0, 1).map(({ clientMsgID }) => clientMsgID);
  await ann.im.discardMessages({ conversationID, clientMsgIDList });
  expect(await shown()).toEqual(["Refused too"]);

  await service.befriend(ann, ben);
  service.hub.switches.offline = true;
  service.hub.connections.cut(ann.id);
  const sending = expect(ann.send({ user: ben.id }, "Taken back")).rejects.toThrow();
  await soon();
  await ann.im.discardMessages({ conversationID });
  await sending;
  service.hub.switches.offline = false;
  await ann.im.networkStatusChanged();
  expect(await shown()).not.toContain("Taken back");
  expect(await shown()).not.toContain("Refused too");
});

test.each([
  // Earlier versions kept it.
  ["position", "[7, 1]"],
  ["broken", "{"],
  ["broken", '{"clientMsgID":"broken"}'],
])("a damaged record (%s: %s) keeps nobody from signing in", async (name, text) => {
  await refused(ann, "Refused");
  await ann.im.logout();
  await store.write(deviceFolder(ann.id), name, text);
  expect(await shown()).toEqual(["Refused"]);
});
