import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import {
  clientFor,
  descriptor,
  EXPIRES,
  heldReply,
  INSTANCE,
  NOW,
  OTHER_INSTANCE,
  refusal,
  reply,
  scope,
  user,
} from "./apiFixtures";

const STRANGER = { "X-Velmar-Instance-Id": OTHER_INSTANCE };
const PROFILE = "GET /v1/account/profile";
const BLOCKED = "GET /v1/contacts/blocked";

describe("requests", () => {
  it("say who asks, and nothing of the device or the program", async () => {
    const fetch = vi.fn(async () => reply({ user }));
    const { client, signIn, requests } = clientFor({ [PROFILE]: () => reply({ user }) });
    await signIn();
    await client.getAccountProfile();
    expect(requests[0]?.headers).toEqual({
      Accept: "application/json",
      "X-Velmar-Platform": "android",
      Authorization: "Bearer token-1",
    });
    const plain = clientFor({}, { fetch, platform: undefined }).client;
    await plain.safety.policy().catch(() => undefined);
    expect(fetch).toHaveBeenCalledWith(
      "https://chat.example/v1/safety/policy",
      expect.objectContaining({ redirect: "error", credentials: "omit", method: "GET" }),
    );
  });

  it("need sensible deadlines", () => {
    for (const timeoutMs of [0, -1, Number.NaN, Number.POSITIVE_INFINITY]) {
      expect(() => clientFor({}, { timeoutMs })).toThrowError("timeoutMs must be positive");
    }
    expect(() => clientFor({}, { chatOrganizationTimeoutMs: 0 })).toThrowError(
      "chatOrganizationTimeoutMs must be positive",
    );
  });
});

describe("reading an answer", () => {
  it.each([
    ["an empty answer", () => reply(null, 204), "INVALID_RESPONSE", "服务器返回了空响应。"],
    ["a foreign record", () => reply({ a: 1 }), "INVALID_RESPONSE", "服务器响应格式不正确。"],
    ["a 500 page", () => reply("<p>", 500), "INVALID_RESPONSE", "服务器返回了无法读取的响应。"],
    [
      "a redirect",
      () => reply("", 302),
      "REDIRECT_REJECTED",
      "服务器发生重定向，请确认服务器地址。",
    ],
    [
      "an unreadable 413",
      () => reply("<p>", 413),
      "HTTP_ERROR",
      "文件超过此服务器的单次上传大小限制，请选择较小的文件。",
    ],
    [
      "a known code",
      () => refusal(409, "AUTH_BUSY"),
      "HTTP_ERROR",
      "服务器正在处理其他登录请求，请稍后重试。",
    ],
    [
      "an unknown code",
      () => refusal(409, "ODD"),
      "HTTP_ERROR",
      "服务器请求失败，请根据提示重试。",
    ],
    [
      "a code that is a name of every object",
      () => refusal(409, "constructor"),
      "HTTP_ERROR",
      "服务器请求失败，请根据提示重试。",
    ],
    [
      "a 413 of another server",
      () => reply({ code: "PAYLOAD_TOO_LARGE", message: "" }, 413, STRANGER),
      "INVALID_RESPONSE",
      "服务器身份已变化或未确认，请重新选择并确认服务器。",
    ],
  ])("judges %s", async (_, answer, code, message) => {
    const { client, signIn } = clientFor({ [BLOCKED]: answer });
    await signIn();
    await expect(client.listBlockedUsers({ limit: 20 })).rejects.toMatchObject({ code, message });
  });

  it("keeps the server's code and request id, but only of a readable error body", async () => {
    const { client, signIn, routes } = clientFor({ [BLOCKED]: () => refusal(409, "ODD", "r-1") });
    await signIn();
    await expect(client.listBlockedUsers({ limit: 20 })).rejects.toMatchObject({
      status: 409,
      serverCode: "ODD",
      requestId: "r-1",
    });
    routes[BLOCKED] = () => reply({ code: "ODD", message: "x".repeat(600) }, 409);
    await expect(client.listBlockedUsers({ limit: 20 })).rejects.toMatchObject({
      status: 409,
      serverCode: undefined,
    });
  });

  it("does not act on an answer that nobody waits for", async () => {
    const cancel = new AbortController();
    const { client, signIn } = clientFor({
      [BLOCKED]: () => {
        cancel.abort();
        return refusal(401, "AUTH_EXPIRED");
      },
    });
    await signIn();
    await expect(client.listBlockedUsers({ limit: 1 }, cancel.signal)).rejects.toMatchObject({
      code: "REQUEST_CANCELLED",
    });
    expect(client.captureSessionResumeTicket().userId).toBe(user.id);
  });

  it("leaves open whether an unreadable registration has made the account", async () => {
    const { client } = clientFor({ "POST /v1/auth/register": () => reply("<p>", 200) });
    const input = { username: "ann", password: "password", displayName: "Ann" };
    await expect(client.register(input)).rejects.toMatchObject({ code: "INVALID_RESPONSE" });
    await client.discover();
    await expect(client.register(input)).rejects.toMatchObject({
      code: "REGISTRATION_UNCONFIRMED",
      status: 200,
    });
  });
});

describe("the end of a sign-in", () => {
  const signedIn = async (routes: Parameters<typeof clientFor>[0], hasCapture = true) => {
    const expired = vi.fn();
    const server = clientFor(routes, { onAccountSessionExpired: expired });
    await server.signIn();
    const capture = hasCapture ? server.client.captureSessionRevocation(scope) : undefined;
    const isSignedIn = () => {
      try {
        return Boolean(server.client.captureSessionResumeTicket());
      } catch {
        return false;
      }
    };
    return { ...server, expired, capture, isSignedIn };
  };

  it.each([
    ["a refused token", 401, "AUTH_EXPIRED"],
    ["a disabled account", 403, "ACCOUNT_DISABLED"],
  ])("is told when an account request meets %s", async (_, status, code) => {
    const { client, expired, capture, isSignedIn } = await signedIn({
      [PROFILE]: () => refusal(status, code),
    });
    await expect(client.getAccountProfile()).rejects.toMatchObject({ code: "HTTP_ERROR", status });
    expect(expired.mock.calls).toEqual([[capture]]);
    expect(isSignedIn()).toBe(false);
  });

  it("is silent for other requests, and without a capture", async () => {
    const other = await signedIn({ [BLOCKED]: () => refusal(401, "AUTH_EXPIRED") });
    await expect(other.client.listBlockedUsers({ limit: 1 })).rejects.toMatchObject({
      serverCode: "AUTH_EXPIRED",
    });
    expect(other.isSignedIn()).toBe(false);
    expect(other.expired).not.toHaveBeenCalled();

    const uncaptured = await signedIn({ [PROFILE]: () => refusal(401, "AUTH_EXPIRED") }, false);
    await uncaptured.client.getAccountProfile().catch(() => undefined);
    expect(uncaptured.isSignedIn()).toBe(false);
    expect(uncaptured.expired).not.toHaveBeenCalled();
  });

  it("does not follow from another refusal or another server", async () => {
    const { client, routes, isSignedIn } = await signedIn({
      [PROFILE]: () => refusal(403, "SAFETY_CONSENT_REQUIRED"),
    });
    await expect(client.getAccountProfile()).rejects.toMatchObject({ status: 403 });
    routes[PROFILE] = () => reply({ code: "AUTH_EXPIRED", message: "" }, 401, STRANGER);
    await expect(client.getAccountProfile()).rejects.toMatchObject({ code: "INVALID_RESPONSE" });
    expect(isSignedIn()).toBe(true);
  });

  it("does not follow from a wrong password typed to delete the account", async () => {
    const { client, routes, isSignedIn, expired } = await signedIn({
      "POST /v1/safety/deletion": () => refusal(401, "AUTH_INVALID_CREDENTIALS"),
    });
    const deletion = {
      id: INSTANCE,
      secret: "s".repeat(32),
      password: "wrong",
      confirm: "DELETE" as const,
    };
    await expect(client.safety.requestDeletion(deletion)).rejects.toMatchObject({
      message: "账号或密码不正确，请重新输入。",
    });
    expect(isSignedIn()).toBe(true);
    routes["POST /v1/safety/deletion"] = () => refusal(401, "AUTH_EXPIRED");
    await client.safety.requestDeletion(deletion).catch(() => undefined);
    expect(isSignedIn()).toBe(false);
    expect(expired).toHaveBeenCalledOnce();
  });

  it("comes with the clock too", async () => {
    let now = NOW;
    const expired = vi.fn();
    const { client, signIn, requests } = clientFor(
      {},
      { now: () => now, onAccountSessionExpired: expired },
    );
    await signIn();
    client.captureSessionRevocation(scope);
    now = EXPIRES;
    await expect(client.listBlockedUsers({ limit: 1 })).rejects.toMatchObject({
      code: "AUTH_REQUIRED",
      message: "登录已过期，请重新登录。",
    });
    expect(requests).toEqual([]);
    expect(expired).toHaveBeenCalledOnce();
  });

  it("drops an answer of the earlier sign-in, also for the same user", async () => {
    const held = heldReply();
    const { client } = await signedIn({ [BLOCKED]: held.reply });
    const waiting = client.listBlockedUsers({ limit: 1 });
    await client.login({ username: "ann", password: "password" });
    held.give(reply({ items: [] }));
    await expect(waiting).rejects.toMatchObject({ code: "STALE_SESSION" });
  });

  it("stops the folder requests, but lets the one that saw the refusal say so", async () => {
    const waiting = heldReply();
    const { client, expired } = await signedIn({
      "GET /v1/chat-organization": waiting.reply,
      "POST /v1/chat-organization/icon": () => refusal(401, "AUTH_EXPIRED"),
    });
    const reading = client.getChatOrganization();
    const refused = client.prepareFolderIcon({ contentBase64: "aaaa" });
    await expect(refused).rejects.toMatchObject({ code: "HTTP_ERROR", serverCode: "AUTH_EXPIRED" });
    await expect(reading).rejects.toMatchObject({
      code: "STALE_SESSION",
      message: "会话已切换，已丢弃个人分组和备注结果。",
    });
    expect(expired).not.toHaveBeenCalled();
  });
});

describe("discovery", () => {
  it.each([
    ["1", "1", { maxChatFolders: 1, allowPermanentMemberMute: true }],
    ["100", "0", { maxChatFolders: 100, allowPermanentMemberMute: false }],
    ["101", "true", {}],
    ["05", "", {}],
    ["0", "", {}],
    ["+5", "", {}],
  ])("lays the headers %j and %j over the capabilities", async (folders, mute, announced) => {
    const { client } = clientFor({
      "GET /v1/instance": () =>
        reply(descriptor, 200, {
          "X-Velmar-Max-Chat-Folders": folders,
          "X-Velmar-Allow-Permanent-Member-Mute": mute,
        }),
    });
    expect((await client.discover()).capabilities).toEqual({
      clientMetricsProtocol: 1,
      ...announced,
    });
  });

  it("tells a bad certificate from an unreachable server, for the first contact only", async () => {
    const failure = Object.assign(new TypeError("failed"), {
      code: "ERR_FETCH_SERVER_CERTIFICATE",
    });
    const { client } = clientFor({}, { fetch: () => Promise.reject(failure) });
    await expect(client.discover()).rejects.toMatchObject({ code: "SERVER_CERTIFICATE_INVALID" });
    await expect(client.login({ username: "ann", password: "password" })).rejects.toMatchObject({
      code: "NETWORK_ERROR",
      message: "无法连接服务器，请检查地址和网络。",
    });
  });
});

describe("deadlines", () => {
  beforeEach(() => {
    vi.useFakeTimers();
  });
  afterEach(() => {
    vi.useRealTimers();
  });

  it("give folders more time than other requests", async () => {
    const { client, signIn } = clientFor({
      "GET /v1/chat-organization": heldReply().reply,
      [BLOCKED]: heldReply().reply,
    });
    await signIn();
    const settled = vi.fn();
    const folders = client.getChatOrganization().catch(settled);
    const blocked = client.listBlockedUsers({ limit: 1 }).catch((failure) => failure);
    await vi.advanceTimersByTimeAsync(15_000);
    expect(await blocked).toMatchObject({ code: "REQUEST_TIMEOUT" });
    expect(settled).not.toHaveBeenCalled();
    await vi.advanceTimersByTimeAsync(45_000);
    await folders;
    expect(settled).toHaveBeenCalledWith(expect.objectContaining({ code: "REQUEST_TIMEOUT" }));
  });
});

it("gives members that work alone", async () => {
  const { client, signIn } = clientFor({
    "POST /v1/groups/g1/history-window": () => refusal(403, "GROUP_FORBIDDEN"),
  });
  await signIn();
  const { getGroupHistoryWindow } = client;
  expect(await getGroupHistoryWindow("g1")).toEqual({
    groupId: "g1",
    minSequence: 2,
    maxSequence: 1,
    sinceMs: 0,
  });
});
