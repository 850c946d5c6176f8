import { describe, expect, it, vi } from "vitest";
import {
  auth,
  clientFor,
  descriptor,
  EXPIRES,
  heldReply,
  INSTANCE,
  NOW,
  OPENIM_PEER,
  ORIGIN,
  OTHER_INSTANCE,
  refusal,
  reply,
  user,
} from "./apiFixtures";

const LOGIN = "POST /v1/auth/login";
const ME = "GET /v1/auth/me";
const DEVICES = "GET /v1/account/sessions";
const IM_TOKEN = "POST /v1/auth/im-token";
const credentials = { username: " @Ann ", password: "password" };

const ticket = {
  serverOrigin: ORIGIN,
  instanceId: INSTANCE,
  userId: user.id,
  accessToken: auth.accessToken,
  expiresAt: EXPIRES,
  platform: "android",
};

describe("login", () => {
  it.each([
    ["0", "ann"],
    ["1", "@Ann"],
  ])("writes the name as the server takes it (nickname login %s)", async (flag, username) => {
    const { client, requests } = clientFor({
      "GET /v1/instance": () => reply(descriptor, 200, { "X-Velmar-Nickname-Login": flag }),
    });
    await client.discover();
    expect(client.supportsNicknameLogin).toBe(flag === "1");
    await client.login(credentials);
    expect(requests[1]?.body).toEqual({ username, password: "password" });
  });

  it("drops the earlier sign-in first, also when it fails itself", async () => {
    const { client, signIn, routes } = clientFor({});
    await signIn();
    routes[LOGIN] = () => refusal(401, "AUTH_INVALID_CREDENTIALS");
    await expect(client.login(credentials)).rejects.toMatchObject({ status: 401 });
    expect(() => client.captureSessionResumeTicket()).toThrowError("登录已过期，请重新登录。");
  });

  it("refuses input before it touches the sign-in", async () => {
    const { client, signIn, requests } = clientFor({});
    await signIn();
    await expect(client.login({ username: "@@ann", password: "password" })).rejects.toThrow();
    await expect(client.login({ username: "ann", password: "short" })).rejects.toThrow();
    expect(requests).toEqual([]);
    expect(client.captureSessionResumeTicket()).toEqual(ticket);
  });

  it("refuses credentials that are over or of another server", async () => {
    const { client, routes } = clientFor({ [LOGIN]: () => reply({ ...auth, expiresAt: NOW }) });
    await expect(client.login(credentials)).rejects.toMatchObject({
      message: "服务器返回的登录凭据已过期。",
    });
    await client.discover();
    routes[LOGIN] = () => reply(auth, 200, { "X-Velmar-Instance-Id": OTHER_INSTANCE });
    await expect(client.login(credentials)).rejects.toMatchObject({
      code: "INVALID_RESPONSE",
      message:
        "服务器身份已变化或未确认，请重新选择并确认服务器。刚才的注册或登录可能已在实际服务器完成。",
    });
  });

  it("does not hold when another instance was confirmed meanwhile", async () => {
    const held = heldReply();
    const { client, routes } = clientFor({ [LOGIN]: held.reply });
    await client.discover();
    const login = client.login(credentials);
    routes["GET /v1/instance"] = () => reply({ ...descriptor, instanceId: OTHER_INSTANCE });
    await client.discover();
    held.give(reply(auth));
    await expect(login).rejects.toMatchObject({
      message: "服务器身份已变化，请重新确认后登录。",
    });
  });
});

describe("register", () => {
  it("keeps the request id of a server that assigns names", async () => {
    const { client, requests } = clientFor({});
    const input = { requestId: INSTANCE, password: "password", displayName: " Ann " };
    await client.register(input);
    expect(requests[0]?.body).toEqual({ ...input, displayName: "Ann" });
  });
});

describe("restoreSession", () => {
  const device = { id: INSTANCE, platform: "android", createdAtMs: 1, expiresAtMs: EXPIRES };
  const routes = () => ({
    [ME]: () => reply({ platform: "android", expiresAt: EXPIRES, user }),
    [IM_TOKEN]: () => reply(auth.im),
  });

  it("signs in again with what was kept", async () => {
    const { client, requests } = clientFor(routes());
    const restored = await client.restoreSession(ticket);
    expect(restored.auth).toEqual(auth);
    expect(restored.instance.instanceId).toBe(INSTANCE);
    expect(requests[1]).toMatchObject({
      path: "/v1/auth/me?session=1&prolong=1",
      headers: { Authorization: "Bearer token-1" },
    });
    expect(client.captureSessionResumeTicket()).toEqual(ticket);
  });

  it("asks for the credentials without waiting for the identity, whose failure comes first", async () => {
    const identity = heldReply();
    const { client, requests } = clientFor({
      [ME]: identity.reply,
      [IM_TOKEN]: () => refusal(503, "UNAVAILABLE"),
    });
    const restored = client.restoreSession(ticket);
    await vi.waitUntil(() => requests.some(({ route }) => route === IM_TOKEN));
    identity.give(refusal(401, "AUTH_EXPIRED"));
    await expect(restored).rejects.toMatchObject({ message: "保存的登录已失效，请重新登录。" });
  });

  it("looks the session up where the server does not name it", async () => {
    const pages = [
      { items: [{ ...device, current: false }], nextCursor: "a b" },
      { items: [{ ...device, id: OTHER_INSTANCE, current: true }] },
    ];
    const { client, requests } = clientFor({
      ...routes(),
      [ME]: () => reply(user),
      [DEVICES]: () => reply(pages.shift()),
    });
    await client.restoreSession(ticket);
    expect(requests.map((request) => request.path)).toContain(
      "/v1/account/sessions?limit=100&cursor=a%20b",
    );
  });

  it.each([
    ["repeats a device", [{ ...device, current: false }], "登录设备分页结果重复。"],
    ["repeats a place", [], "登录设备分页位置重复。"],
    [
      "names two current sessions",
      [
        { ...device, current: true },
        { ...device, id: OTHER_INSTANCE, current: true },
      ],
      "服务器返回了多个当前登录。",
    ],
    [
      "names another expiry",
      [{ ...device, expiresAtMs: EXPIRES - 1, current: true }],
      "当前登录的平台或期限已变化，请重新登录。",
    ],
  ])("refuses a device list that %s", async (_, items, message) => {
    const { client } = clientFor({
      ...routes(),
      [ME]: () => reply(user),
      [DEVICES]: () => reply({ items, nextCursor: "next" }),
    });
    await expect(client.restoreSession(ticket)).rejects.toMatchObject({ message });
    expect(() => client.captureSessionResumeTicket()).toThrow();
  });

  it.each([
    [{ platform: "web" }, "保存的登录状态与当前服务器或平台不符。"],
    [{ serverOrigin: "https://other.example" }, "保存的登录状态与当前服务器或平台不符。"],
    [{ expiresAt: NOW }, "保存的登录已过期，请重新登录。"],
    [{ userId: "someone" }, "保存的登录不属于当前账号。"],
  ])("refuses the ticket with %j", async (change, message) => {
    const { client } = clientFor(routes());
    await expect(client.restoreSession({ ...ticket, ...change })).rejects.toMatchObject({
      code: "AUTH_REQUIRED",
      message,
    });
  });

  it("refuses a token that the server denies, and credentials of somebody else", async () => {
    const { client, routes: answers } = clientFor({
      ...routes(),
      [ME]: () => refusal(401, "AUTH_EXPIRED"),
    });
    await expect(client.restoreSession(ticket)).rejects.toMatchObject({
      code: "AUTH_REQUIRED",
      message: "保存的登录已失效，请重新登录。",
    });
    answers[ME] = routes()[ME];
    answers[IM_TOKEN] = () => reply({ token: "im", userId: OPENIM_PEER });
    await expect(client.restoreSession(ticket)).rejects.toMatchObject({
      message: "服务器返回的账号与通讯身份不符。",
    });
  });

  it.each([ME, DEVICES])("gives way to its caller during %s", async (route) => {
    const cancel = new AbortController();
    const { client } = clientFor({
      ...routes(),
      [ME]: () => reply(user),
      [route]: () => {
        cancel.abort();
        return new Promise(() => undefined);
      },
    });
    await expect(client.restoreSession(ticket, cancel.signal)).rejects.toMatchObject({
      message: "登录恢复已取消。",
    });
  });

  it("gives way to a sign-in", async () => {
    const { client } = clientFor({ ...routes(), [ME]: heldReply().reply });
    const stale = client.restoreSession(ticket);
    await client.login({ username: "ann", password: "password" });
    await expect(stale).rejects.toMatchObject({
      message: "登录状态已变化，已丢弃旧恢复结果。",
    });
    await expect(client.restoreSession(ticket)).rejects.toMatchObject({
      message: "当前已有登录，保存的登录恢复已取消。",
    });
  });
});

describe("refreshImToken", () => {
  it("takes credentials of the same account only", async () => {
    const { client, signIn, routes } = clientFor({ [IM_TOKEN]: () => reply(auth.im) });
    await signIn();
    expect(await client.refreshImToken()).toEqual(auth.im);
    routes[IM_TOKEN] = () => reply({ token: "im", userId: OPENIM_PEER });
    await expect(client.refreshImToken()).rejects.toMatchObject({
      message: "服务器返回了不同账号的通讯凭据。",
    });
  });

  it("ends the sign-in when the server denies it, and not for another failure", async () => {
    const { client, signIn, routes } = clientFor({
      [IM_TOKEN]: () => refusal(503, "IM_UNAVAILABLE"),
    });
    await signIn();
    await expect(client.refreshImToken()).rejects.toMatchObject({ status: 503 });
    expect(client.captureSessionResumeTicket()).toEqual(ticket);
    routes[IM_TOKEN] = () => refusal(401, "AUTH_EXPIRED");
    await expect(client.refreshImToken()).rejects.toMatchObject({ code: "AUTH_REQUIRED" });
    expect(() => client.captureSessionResumeTicket()).toThrow();
  });
});
