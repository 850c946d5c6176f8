import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import Sqlite from "libsql";
import { afterEach, expect, test, vi } from "vitest";
import WebSocket from "ws";
import { directConversationID } from "../core/openim/library/conversationIds";
import { MessageType } from "../core/openim/library/values";
import type { OpenImTransport } from "../core/openim/library/wire";
import {
  createTestService,
  signIn,
  TEST_ORIGIN,
  TEST_PASSWORD,
  type TestService,
} from "../e2e/testService";
import { createOpenImLibrary } from "../platform/openim/createOpenImLibrary";
import { memoryDeviceStore } from "../platform/openim/DeviceRecords";
import { webSocketTransport } from "../platform/openim/webSocketTransport";
import { sessionsOf } from "./home/sessions";

const cleanups: (() => Promise<unknown> | unknown)[] = [];
afterEach(async () => {
  for (const cleanup of cleanups.splice(0).reverse()) await cleanup();
});

function start(options = {}): TestService {
  const service = createTestService(options);
  cleanups.push(() => service.close());
  return service;
}

async function folder(): Promise<string> {
  const path = await mkdtemp(join(tmpdir(), "pelio-"));
  cleanups.push(() => rm(path, { recursive: true, force: true }));
  return path;
}

test("a lost connection brings what was missed, once, between start and end of the sync", async () => {
  const service = start();
  const ann = await service.user("Ann");
  const ben = await service.user("Ben");
  await service.befriend(ann, ben);
  await ann.send({ user: ben.id }, "before");
  ben.events.length = 0;

  service.hub.switches.offline = true;
  service.hub.connections.cut(ben.id);
  await ben.next("OnConnectFailed");
  for (const text of ["one", "two"]) await ann.send({ user: ben.id }, text);
  const reply = ben.send({ user: ann.id }, "three");
  service.hub.switches.offline = false;
  await reply;

  const told = ben.events.slice(ben.names().lastIndexOf("OnConnecting"));
  expect(told.map(({ name }) => name).slice(0, 5)).toEqual([
    "OnConnecting",
    "OnConnectSuccess",
    "OnSyncServerStart",
    "OnRecvOfflineNewMessages",
    "OnConversationChanged",
  ]);
  const missed = ben.events.filter(({ name }) => name === "OnRecvOfflineNewMessages");
  expect(missed).toMatchObject([
    { payload: [{ textElem: { content: "one" } }, { textElem: { content: "two" } }] },
  ]);
  expect(ben.names().filter((name) => name === "OnRecvNewMessages")).toEqual([]);
});

test("a device that was away hears what others and its own account's devices did", async () => {
  const service = start();
  const phone = await service.user("Ann");
  const tablet = await service.device(phone.auth);
  const ben = await service.user("Ben");
  const cleo = await service.user("Cleo");
  for (const friend of [ben, cleo]) await service.befriend(phone, friend);
  const members = { memberUserIDs: [ben.id] };
  const groupInfo = { groupID: "g", groupName: "Garden", groupType: 2, ex: "" };
  await phone.im.createGroup({ ...members, groupInfo });
  const deleted = await phone.send({ user: ben.id }, "Never mind");
  const seen = await phone.send({ user: ben.id }, "Seen?");
  const oops = await ben.send({ user: phone.id }, "Oops");
  const conversationID = `direct_${[phone.id, ben.id].sort().join("_")}`;

  service.hub.switches.offline = true;
  const [connection] = service.hub.connections.of(phone.id);
  connection?.close();
  await phone.next("OnConnectFailed");
  phone.events.length = 0;
  await ben.im.markConversationMessageAsRead(conversationID);
  await ben.im.revokeMessage({ conversationID, clientMsgID: oops.clientMsgID });
  await tablet.im.deleteFriend(cleo.id);
  await tablet.im.setGroupMemberInfo({ groupID: "g", userID: ben.id, roleLevel: 60 });
  await service.rest(tablet, "/msg/delete_msgs", {
    userID: tablet.id,
    conversationID,
    seqs: [deleted.seq],
    deleteSyncOpt: { isSyncSelf: true, isSyncOther: false },
  });
  service.hub.switches.offline = false;
  await phone.next("OnSyncServerFinish");

  const told = Object.fromEntries(phone.events.map(({ name, payload }) => [name, payload]));
  expect(told).toMatchObject({
    OnNewRecvMessageRevoked: { clientMsgID: oops.clientMsgID },
    OnFriendDeleted: { userID: cleo.id },
    OnGroupInfoChanged: { groupID: "g" },
    OnMsgDeleted: { clientMsgID: deleted.clientMsgID },
    OnRecvC2CReadReceipt: [{ userID: ben.id, msgIDList: [seen.clientMsgID] }],
  });
  expect(phone.names()).not.toContain("OnRecvOfflineNewMessages");

  service.hub.connections.cut(phone.id);
  phone.events.length = 0;
  await phone.next("OnSyncServerFinish");
  expect(phone.names()).toEqual([
    "OnConnectFailed",
    "OnConnecting",
    "OnConnectSuccess",
    "OnSyncServerStart",
    "OnSyncServerFinish",
  ]);
});

test("a change whose answer was lost is made once", async () => {
  const service = start();
  const ann = await service.user("Ann");
  const ben = await service.user("Ben");
  await service.befriend(ann, ben);
  service.hub.switches.set({ on: "sendMessage", times: 1, loseAnswer: true });
  service.hub.switches.set({ on: "createGroup", times: 1, loseAnswer: true });
  await ann.send({ user: ben.id }, "once");
  const groupInfo = { groupID: "g1", groupName: "Once", groupType: 2, ex: "" };
  const group = await ann.im.createGroup({ memberUserIDs: [ben.id], groupInfo });
  expect(group.groupID).toBe("g1");
  const source = { sourceID: ben.id, sessionType: 1 } as const;
  const conversationID = await ann.im.getConversationIDBySessionType(source);
  const rows = [...service.hub.store.messages.seen({ conversationID })];
  expect(rows.filter(({ contentType }) => contentType === 101)).toHaveLength(1);
});

test("whoever stops listening need not wait for a lost connection", async () => {
  const service = start();
  const { im } = await service.register("Ann");
  const library = service.library();
  await library.initSDK({ wsAddr: TEST_ORIGIN } as Parameters<typeof library.initSDK>[0]);
  await library.login({ userID: im.userId, token: im.token });
  let onFailed = () => {};
  const failed = new Promise<void>((resolve) => {
    onFailed = resolve;
  });
  library.on("OnConnectFailed", onFailed);
  service.hub.switches.offline = true;
  service.hub.connections.cut(im.userId);
  await failed;
  const change = library.deleteFriend("somebody");
  expect(await Promise.race([change, Promise.resolve("open")])).toBe("open");
  library.off("OnConnectFailed", onFailed);
  await expect(change).rejects.toMatchObject({ code: 10000 });
});

test("a refused message stays on the device and can be sent after a restart", async () => {
  const service = start();
  const auth = await service.register("Ann");
  const ben = await service.user("Ben");
  const store = memoryDeviceStore();
  const first = await service.device(auth, store);
  await first.im.getOneConversation({ sourceID: ben.id, sessionType: 1 });
  await expect(first.send({ user: ben.id }, "Hi")).rejects.toMatchObject({ code: 17003 });
  await first.im.logout();

  const again = await service.device(auth, store);
  const conversationID = `direct_${[again.id, ben.id].sort().join("_")}`;
  const request = { conversationID, startClientMsgID: "", count: 20, viewType: 0 };
  const [failed] = (await again.im.getAdvancedHistoryMessageList(request)).messageList;
  expect(failed).toMatchObject({ status: 3, textElem: { content: "Hi" }, recvID: ben.id });
  if (!failed) return;
  await service.befriend(again, ben);
  await again.im.sendMessage({ recvID: ben.id, groupID: "", message: failed });
  const page = await again.im.getAdvancedHistoryMessageList(request);
  expect(page.messageList.map(({ status }) => status)).toEqual([2, 2]);
});

test("a message whose answer is still to come stands in the history once", async () => {
  const service = start();
  const ann = await service.user("Ann");
  const ben = await service.user("Ben");
  await service.befriend(ann, ben);
  await ann.send({ user: ben.id }, "First");
  service.hub.switches.set({ on: "sendMessage", times: 1, delayMs: 200 });
  const late = ann.send({ user: ben.id }, "Late");
  late.catch(() => undefined);
  for (let index = 0; index < 6; index += 1) await ben.send({ user: ann.id }, `${index}`);
  const conversationID = `direct_${[ann.id, ben.id].sort().join("_")}`;
  const shown: string[] = [];
  for (let startClientMsgID = "", isEnd = false; !isEnd; ) {
    const request = { conversationID, startClientMsgID, count: 4, viewType: 0 };
    const page = await ann.im.getAdvancedHistoryMessageList(request);
    shown.push(...page.messageList.map(({ textElem }) => textElem?.content ?? ""));
    startClientMsgID = page.messageList[0]?.clientMsgID ?? "";
    isEnd = page.isEnd;
  }
  expect(shown.filter((text) => text === "Late")).toHaveLength(1);
  await late;
});

test("many refused messages do not stand in the way of older ones", async () => {
  const service = start();
  const ann = await service.user("Ann");
  const ben = await service.user("Ben");
  await service.befriend(ann, ben);
  for (let index = 0; index < 12; index += 1) await ann.send({ user: ben.id }, `${index}`);
  await ben.im.deleteFriend(ann.id);
  // Messages of the same millisecond may stand on either page.
  await new Promise((resolve) => setTimeout(resolve, 5));
  for (let index = 0; index < 7; index += 1) {
    await expect(ann.send({ user: ben.id }, "Hello?")).rejects.toMatchObject({ code: 17003 });
  }
  const conversationID = `direct_${[ann.id, ben.id].sort().join("_")}`;
  const pages: number[][] = [];
  for (let startClientMsgID = "", isEnd = false; !isEnd; ) {
    const request = { conversationID, startClientMsgID, count: 5, viewType: 0 };
    const page = await ann.im.getAdvancedHistoryMessageList(request);
    pages.push(page.messageList.map(({ status }) => status));
    startClientMsgID = page.messageList[0]?.clientMsgID ?? "";
    isEnd = page.isEnd;
  }
  expect(pages).toEqual([
    [2, 3, 3, 3, 3],
    [2, 2, 2, 2, 2],
    [2, 2, 2, 2, 2],
    [2, 2],
  ]);
});

test("a revoked session is told, and its messaging token ends with it", async () => {
  const service = start();
  const phone = await service.user("Ann");
  const ask = async (path: string, token: string, body?: object) => {
    const headers = { authorization: `Bearer ${token}` };
    const init = { method: body ? "POST" : "GET", headers, body: body && JSON.stringify(body) };
    return (await service.fetch(`${TEST_ORIGIN}/v1/${path}`, init)).json();
  };
  const tablet = await ask("auth/login", "", { username: "Ann", password: TEST_PASSWORD });
  const { items } = await ask("account/sessions", tablet.accessToken);
  const other = items.find(({ current }: { current: boolean }) => !current);
  await ask(`account/sessions/${other.id}/revoke`, tablet.accessToken, {});
  await phone.next("OnKickedOffline");
  await expect(signIn(phone)).rejects.toMatchObject({ code: 1503 });
  expect(await ask("auth/me", phone.auth.accessToken)).toMatchObject({ code: "AUTH_EXPIRED" });
});

test("a phone that was to stay signed in for a year comes back, also while its ten can't be saved", async () => {
  const dataDir = await folder();
  const { hub, fetch, register } = start({ dataDir });
  const { accessToken, im } = await register("Ann");
  const [session] = sessionsOf(hub, im.userId);
  if (!session) throw new Error("Not signed in");
  const year = session.createdAt + 365 * 86_400_000;
  hub.store.put("session", session.id, "", { ...session, expiresAt: year });
  hub.save();
  const data = new Sqlite(join(dataDir, "accounts-and-messages.sqlite"));
  const comeBack = async () => {
    const headers = { authorization: `Bearer ${accessToken}` };
    const answer = await fetch(`${TEST_ORIGIN}/v1/auth/me?session=1&prolong=1`, { headers });
    return (await answer.json()).expiresAt;
  };
  data.exec("CREATE TRIGGER full UPDATE ON position BEGIN SELECT RAISE(ROLLBACK, 'full'); END");
  expect(await comeBack()).toBe(year);
  data.exec("DROP TRIGGER full");
  data.close();
  expect(await comeBack()).toBe(session.expiresAt);
});

test("whoever leaves while another program writes to the data takes nobody along", async () => {
  const dataDir = await folder();
  const { user } = start({ dataDir });
  const [ann, ben] = [await user("Ann"), await user("Ben")];
  const data = new Sqlite(join(dataDir, "accounts-and-messages.sqlite"));
  data.exec("BEGIN IMMEDIATE");
  await ann.im.logout();
  data.exec("ROLLBACK");
  data.close();
  expect(await ben.im.getConversationListSplit({ offset: 0, count: 1 })).toEqual([]);
});

test("a device that signs out hears nothing more", async () => {
  const service = start();
  const ann = await service.user("Ann");
  const headers = { authorization: `Bearer ${ann.auth.accessToken}` };
  await service.fetch(`${TEST_ORIGIN}/v1/auth/logout`, { method: "POST", headers });
  expect(service.hub.connections.isOnline(ann.id)).toBe(false);
});

test("the connection of a silent listener ends with the session", async () => {
  vi.useFakeTimers({ toFake: ["Date", "setTimeout", "clearTimeout"] });
  cleanups.push(() => vi.useRealTimers());
  const service = start({ now: () => Date.now() });
  const ann = await service.user("Ann");
  const left = ann.auth.expiresAt - Date.now();
  await vi.advanceTimersByTimeAsync(left - 60_000);
  expect(service.hub.connections.isOnline(ann.id)).toBe(true);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(service.hub.connections.isOnline(ann.id)).toBe(false);
  await ann.next("OnUserTokenExpired");
});

test("data that has lost who the server is finds it in what most people sent", async () => {
  const dataDir = await folder();
  const before = createTestService({ dataDir });
  await before.register("Ann");
  const { store, instance } = before.hub;
  const forged = crypto.randomUUID();
  const references = [
    ...["ann", "ben"].map((sendID) => ({ sendID, data: { instanceId: instance.instanceId } })),
    ...["eve", "eve", "eve"].map((sendID) => ({ sendID, data: { instanceId: forged } })),
    ...["ann", "ben", "eve"].map((sendID) => ({ sendID, data: { instanceId: "none" } })),
  ];
  for (const [index, { sendID, data }] of references.entries()) {
    store.messages.add("group_g", {
      clientMsgID: `${index}`,
      sendID,
      senderNickname: "",
      seq: index + 1,
      contentType: MessageType.CustomMessage,
      element: { data: JSON.stringify(data) },
      sendTime: 1,
      createTime: 1,
    });
  }
  store.drop("instance", "");
  await before.close();
  const { hub } = start({ dataDir });
  expect(hub.instance.instanceId).toBe(instance.instanceId);
  expect(hub.isNew).toBe(false);
});

test("after kill -9 every answered message is there, once, in order", async () => {
  const dataDir = await folder();
  let { server, origin } = await startProcess(dataDir);
  cleanups.push(() => server.kill("SIGKILL"));
  // The server comes back on another port: its old one may be taken by then.
  const sockets = webSocketTransport(WebSocket);
  const address = () => `${origin.replace("http", "ws")}/im`;
  const transport: OpenImTransport = {
    connect: (_address, handlers) => sockets.connect(address(), handlers),
  };
  const connect = async (displayName: string) => {
    const requestId = crypto.randomUUID();
    const body = JSON.stringify({ requestId, displayName, password: "12345678" });
    const response = await fetch(`${origin}/v1/auth/register`, { method: "POST", body });
    const { im } = (await response.json()) as { im: { userId: string; token: string } };
    const library = createOpenImLibrary({ transport });
    cleanups.push(() => library.logout());
    await library.initSDK({ wsAddr: address() } as Parameters<typeof library.initSDK>[0]);
    await library.login({ userID: im.userId, token: im.token });
    return { library, id: im.userId };
  };
  const ann = await connect("Ann");
  const ben = await connect("Ben");
  await ann.library.addFriend({ toUserID: ben.id, reqMsg: "" });
  await ben.library.acceptFriendApplication({ toUserID: ann.id, handleMsg: "" });

  const sends: Promise<{ seq: number }>[] = [];
  const send = async (count: number) => {
    for (let index = 0; index < count; index += 1) {
      const message = await ann.library.createTextMessage(String(sends.length));
      const sent = ann.library.sendMessage({ recvID: ben.id, groupID: "", message });
      // Whatever ends the test early ends these too; their own failures are told below.
      sent.catch(() => {});
      sends.push(sent);
    }
  };
  await send(400);
  // The others are on their way, or half done.
  await sends[100];
  const exited = once(server, "exit");
  server.kill("SIGKILL");
  await exited;
  await send(100);
  ({ server, origin } = await startProcess(dataDir));
  const answered = await Promise.all(sends);

  const stopped = once(server, "exit");
  server.kill("SIGTERM");
  await stopped;
  const { store } = start({ dataDir }).hub;
  const conversationID = directConversationID(ann.id, ben.id);
  const rows = [...store.messages.seen({ conversationID })];
  const texts = rows.filter(({ contentType }) => contentType === MessageType.TextMessage);
  expect(texts.map(({ element }) => element)).toEqual(
    sends.map((_, index) => ({ content: String(index) })),
  );
  expect(new Set(answered.map(({ seq }) => seq)).size).toBe(sends.length);
}, 180_000);

async function startProcess(dataDir: string): Promise<{ server: ChildProcess; origin: string }> {
  const env = { ...process.env, DATA_DIR: dataDir, PORT: "0", HOST: "127.0.0.1" };
  const server = spawn(process.execPath, ["--import", "tsx", "server/main.ts"], {
    env,
    stdio: ["ignore", "ignore", "inherit", "ipc"],
  });
  const [{ origin }] = (await once(server, "message")) as [{ origin: string }];
  return { server, origin };
}
