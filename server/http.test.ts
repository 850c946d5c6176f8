import { once } from "node:events";
import { mkdtemp, rm } from "node:fs/promises";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import WebSocket from "ws";
import { createApiClient } from "../core/index";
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
  chat = await createServerHandler({ dataDir, origin: `http://localhost:${port}` });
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
}, 20_000);
