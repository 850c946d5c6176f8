import { once } from "node:events";
import { mkdtemp, rm } from "node:fs/promises";
import { createServer, get, type IncomingMessage, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import WebSocket from "ws";
import { createApiClient } from "../core/api/apiClient";
import type { AuthSession } from "../core/kernel/signInRecords";
import { createOpenImLibrary } from "../platform/openim/createOpenImLibrary";
import { webSocketTransport } from "../platform/openim/webSocketTransport";
import { createServerHandler, type ServerHandler } from "./http";

let dataDir: string;
let server: Server;
let chat: ServerHandler;
let port: number;

beforeAll(async () => {
  dataDir = await mkdtemp(join(tmpdir(), "pelio-"));
  server = createServer().listen(0, "127.0.0.1");
  await once(server, "listening");
  port = (server.address() as AddressInfo).port;
  const visitors = { proxies: ["127.0.0.1"] };
  chat = await createServerHandler({ dataDir, origin: `http://localhost:${port}`, visitors });
  server.on("request", async (request, response) => {
    if (!(await chat.handle(request, response))) response.writeHead(404).end();
  });
  server.on("upgrade", (request, socket, head) => {
    if (!chat.upgrade(request, socket, head)) socket.destroy();
  });
});

afterAll(async () => {
  await chat.close();
  server.close();
  server.closeAllConnections();
  await rm(dataDir, { recursive: true });
});

test("a body that nobody reads does not hold up the next request", async () => {
  const body = "x".repeat(3_000_000);
  for (const path of ["/v1/account/avatar", "/v1/auth/login"]) {
    const refused = await fetch(`http://127.0.0.1:${port}${path}`, { method: "POST", body });
    expect([401, 413]).toContain(refused.status);
    const signal = AbortSignal.timeout(3000);
    const next = await fetch(`http://127.0.0.1:${port}/v1/instance`, { signal });
    expect(next.status).toBe(200);
  }
});

test("a client that takes no answers gets no more of them, and all once it does", async () => {
  const body = JSON.stringify({
    requestId: crypto.randomUUID(),
    displayName: "Slow",
    password: "12345678",
  });
  const registered = await fetch(`http://127.0.0.1:${port}/v1/auth/register`, {
    method: "POST",
    body,
  });
  const { im } = (await registered.json()) as AuthSession;
  const conversationID = `direct_${im.userId}_${im.userId}`;
  for (let seq = 1; seq <= 20; seq += 1) {
    const times = { sendTime: seq, createTime: seq };
    const row = { clientMsgID: `${seq}`, sendID: im.userId, senderNickname: "", contentType: 101 };
    const element = { content: "x".repeat(100_000) };
    chat.hub.store.messages.add(conversationID, { ...row, ...times, seq, element });
  }
  const taken = vi.spyOn(chat.hub.switches, "take");
  const client = new WebSocket(`ws://127.0.0.1:${port}/im`);
  await once(client, "open");
  client.send(JSON.stringify({ type: "login", userID: im.userId, token: im.token }));
  await once(client, "message");
  client.pause();
  const argument = { conversationID, startClientMsgID: "", count: 20, viewType: 0 };
  const call = { type: "call", name: "getAdvancedHistoryMessageList", argument, operationID: "" };
  for (let id = 1; id <= 40; id += 1) client.send(JSON.stringify({ ...call, id: `${id}` }));
  await new Promise((resolve) => setTimeout(resolve, 1000));
  expect(taken.mock.calls.length).toBeLessThan(20);
  let answers = 0;
  const answered = new Promise<void>((resolve) => {
    client.on("message", (data) => {
      answers += String(data).startsWith('{"type":"result"') ? 1 : 0;
      if (answers === 40) resolve();
    });
  });
  client.resume();
  await answered;
  client.close();
});

test("behind a proxy with a certificate it names itself as the proxy is called", async () => {
  const headers = { host: "chat.example", "x-forwarded-proto": "https" };
  const answer = await new Promise<IncomingMessage>((resolve, reject) =>
    get({ host: "127.0.0.1", port, path: "/v1/instance", headers }, resolve).on("error", reject),
  );
  expect(JSON.parse(await text(answer))).toMatchObject({
    im: { apiUrl: "https://chat.example/im", wsUrl: "wss://chat.example/im" },
  });
});

test("people sign in under either address of the machine and chat over a socket", async () => {
  const signIn = async (host: string, displayName: string) => {
    const api = createApiClient({
      serverOrigin: `http://${host}:${port}`,
      allowInsecureHttp: true,
    });
    const { im } = await api.discover();
    expect(im.apiUrl).toBe(`http://${host}:${port}/im`);
    const requestId = crypto.randomUUID();
    const auth = await api.register({ requestId, displayName, password: "12345678" });
    const library = createOpenImLibrary({ transport: webSocketTransport(WebSocket) });
    const synced = new Promise<void>((resolve) =>
      library.on("OnSyncServerFinish", () => resolve()),
    );
    await library.initSDK({
      apiAddr: im.apiUrl,
      wsAddr: im.wsUrl,
      dataDir: "",
      logFilePath: "",
      logLevel: 2,
      isLogStandardOutput: false,
    });
    await library.login({ userID: auth.im.userId, token: auth.im.token });
    await synced;
    return { api, auth, library, id: auth.im.userId };
  };
  const ann = await signIn("localhost", "Ann");
  const ben = await signIn("127.0.0.1", "Ben");
  const found = await ben.api.findUser(ann.auth.user.username);
  expect(found.openImUserId).toBe(ann.id);

  await ben.library.addFriend({ toUserID: ann.id, reqMsg: "It's Ben" });
  const greeted = new Promise((resolve) => ben.library.on("OnRecvNewMessages", resolve));
  await ann.library.acceptFriendApplication({ toUserID: ben.id, handleMsg: "" });
  await greeted;
  const received = new Promise((resolve) =>
    ben.library.on("OnRecvNewMessages", ([message]) => resolve(message?.textElem?.content)),
  );
  const message = await ann.library.createTextMessage("你好");
  await ann.library.sendMessage({ recvID: ben.id, groupID: "", message });
  expect(await received).toBe("你好");
  await Promise.all([ann.library.logout(), ben.library.logout()]);
});
