import { afterEach, describe, expect, it, vi } from "vitest";
import {
  clientFor,
  heldReply,
  INSTANCE,
  NOW,
  OTHER_INSTANCE,
  refusal,
  reply,
  user,
} from "./apiFixtures";

const SESSION = "55555555-5555-5555-5555-555555555555";

afterEach(() => {
  vi.useRealTimers();
});

describe("account operations", () => {
  it("refuse the account of somebody else", async () => {
    const other = { ...user, id: "somebody" };
    const { client, signIn } = clientFor({
      "GET /v1/account/profile": () => reply({ user: other }),
      "POST /v1/account/avatar/remove": () => reply(other),
      "GET /v1/auth/me": () => reply({ ...user, openImUserId: "b" }),
    });
    await signIn();
    const message = "服务器返回了不同账号。";
    await expect(client.getAccountProfile()).rejects.toMatchObject({ message });
    await expect(client.removeAvatar()).rejects.toMatchObject({ message });
    await expect(client.me()).rejects.toMatchObject({ message });
  });

  it("give a large photo the time that a slow line takes", async () => {
    vi.useFakeTimers();
    const { client, signIn } = clientFor({ "POST /v1/account/avatar": heldReply().reply });
    await signIn();
    const ended = vi.fn();
    client.updateAvatar({ contentBase64: "A".repeat(4_000_000) }).catch(ended);
    await vi.advanceTimersByTimeAsync(120_000);
    expect(ended).not.toHaveBeenCalled();
  });

  it("tell a server that can't change one preference", async () => {
    const route = "POST /v1/account/preferences/change";
    const { client, signIn, routes } = clientFor({ [route]: () => refusal(404, "NOT_FOUND") });
    await signIn();
    const change = { section: "language", value: "ja" } as const;
    await expect(client.changeAccountPreference(change)).rejects.toMatchObject({
      code: "INCOMPATIBLE_INSTANCE",
      status: 404,
      serverCode: "NOT_FOUND",
    });
    routes[route] = () => refusal(404, "USER_NOT_FOUND");
    await expect(client.changeAccountPreference(change)).rejects.toMatchObject({
      code: "HTTP_ERROR",
    });
  });

  it("check the pages of devices", async () => {
    const device = { platform: "web", createdAtMs: 1, expiresAtMs: 2, current: false };
    const items = [
      { ...device, id: INSTANCE },
      { ...device, id: OTHER_INSTANCE },
    ];
    const { client, signIn, requests, routes } = clientFor({
      "GET /v1/account/sessions": () => reply({ items }),
    });
    await signIn();
    await client.listDevices({ limit: 2, cursor: "a/b" });
    expect(requests[0]?.path).toBe("/v1/account/sessions?limit=2&cursor=a%2Fb");
    const message = "服务器返回的设备分页不正确。";
    await expect(client.listDevices({ limit: 1 })).rejects.toMatchObject({ message });
    routes["GET /v1/account/sessions"] = () => reply({ items: [items[0], items[0]] });
    await expect(client.listDevices({ limit: 9 })).rejects.toMatchObject({ message });
    await expect(client.listDevices({ limit: 9, cursor: "c".repeat(101) })).rejects.toThrow();
    expect(requests).toHaveLength(3);
  });
});

describe("push devices", () => {
  const identity = {
    installationId: "aaaaaaaa-0000-0000-0000-000000000001",
    appId: "chat.example",
    provider: "fcm",
    environment: "production",
  } as const;
  const registration = {
    ...identity,
    requestId: INSTANCE,
    expectedSessionId: SESSION,
    expectedRevision: 4,
    token: "push-token",
  };
  const binding = {
    ...identity,
    instanceId: INSTANCE,
    userId: user.id,
    sessionId: SESSION,
    platform: "android",
    revision: 6,
    state: "registered",
    verification: "unverified",
    delivery: "unavailable",
    expiresAtMs: NOW + 1,
  };
  const receipt = { callerSessionId: SESSION, binding, appliedRevision: 5, replayed: false };
  const register = "POST /v1/push-devices/register";

  it.each([
    ["fits", {}, undefined],
    [
      "repeats an old outcome",
      { replayed: true, binding: { ...binding, state: "revoked" } },
      undefined,
    ],
    [
      "undoes the change",
      { binding: { ...binding, state: "revoked" } },
      "通知设备登记回执与操作不符。",
    ],
    ["is of an older change", { appliedRevision: 4 }, "通知设备登记回执与操作不符。"],
    [
      "is of another sign-in",
      { callerSessionId: INSTANCE, binding: { ...binding, sessionId: INSTANCE } },
      "通知设备登记回执属于其他登录。",
    ],
    [
      "is of another platform",
      { binding: { ...binding, platform: "ios" } },
      "通知设备登记不属于当前登录与安装。",
    ],
  ])("take a receipt that %s accordingly", async (_, change, message) => {
    const { client, signIn } = clientFor({ [register]: () => reply({ ...receipt, ...change }) });
    await signIn();
    const outcome = client.registerPushDevice(registration);
    if (message) await expect(outcome).rejects.toMatchObject({ message });
    else expect((await outcome).appliedRevision).toBe(5);
  });

  it("keep their place until the request has physically ended", async () => {
    vi.useFakeTimers();
    let end: (response: Response) => void = () => undefined;
    const deaf = () => new Promise<Response>((resolve) => (end = resolve));
    const { client, signIn, requests, routes } = clientFor({ [register]: deaf });
    await signIn();
    const first = client.registerPushDevice(registration).catch((failure) => failure);
    await vi.advanceTimersByTimeAsync(15_000);
    expect(await first).toMatchObject({ code: "REQUEST_TIMEOUT" });
    const again = {
      ...registration,
      installationId: registration.installationId.toUpperCase(),
    };
    await expect(client.registerPushDevice(again)).rejects.toMatchObject({
      message: "上次通知设备操作尚未结束，请稍后核对。",
    });
    expect(requests).toHaveLength(1);
    end(reply(receipt));
    await vi.advanceTimersByTimeAsync(0);
    routes[register] = () => reply(receipt);
    await client.registerPushDevice(registration);
    expect(requests).toHaveLength(2);
  });

  it("can be changed as soon as they have been read", async () => {
    const { client, signIn } = clientFor({
      "POST /v1/push-devices/resolve": () => reply({ callerSessionId: SESSION }),
      [register]: () => refusal(409, "PUSH_DEVICE_CONFLICT"),
    });
    await signIn();
    await client.getPushDevice(identity);
    const conflict = { serverCode: "PUSH_DEVICE_CONFLICT" };
    await expect(client.registerPushDevice(registration)).rejects.toMatchObject(conflict);
    await expect(client.registerPushDevice(registration)).rejects.toMatchObject(conflict);
  });

  it("are at most eight at once", async () => {
    const { client, signIn, requests } = clientFor({
      "POST /v1/push-devices/resolve": () => new Promise<Response>(() => undefined),
    });
    await signIn();
    const outcomes = Array.from({ length: 9 }, (_, index) =>
      client.getPushDevice({
        ...identity,
        installationId: `aaaaaaaa-0000-0000-0000-00000000000${index}`,
      }),
    );
    await expect(outcomes[8]).rejects.toMatchObject({ code: "REQUEST_TIMEOUT" });
    expect(requests).toHaveLength(8);
  });
});

describe("safety operations", () => {
  const rules = { revision: 1, publishedAt: 1, policy: null };
  const status = {
    id: INSTANCE,
    status: "requested",
    revision: 0,
    createdAt: 1,
    updatedAt: 1,
    response: "",
  };

  it("read the rules of the confirmed server, signed in or not", async () => {
    const foreign = { "X-Velmar-Instance-Id": OTHER_INSTANCE };
    const { client, requests } = clientFor({
      "GET /v1/safety/policy": () => reply(rules, 200, foreign),
    });
    expect(await client.safety.policy()).toEqual(rules);
    await client.discover();
    await expect(client.safety.policy()).rejects.toMatchObject({
      message: "服务器身份已变化或未确认，请重新选择并确认服务器。",
    });
    expect(requests[0]?.headers).not.toHaveProperty("Authorization");
  });

  it("follow only the deletion that was asked for", async () => {
    const { client, requests } = clientFor({
      "POST /v1/safety/deletion-status": () => reply(status),
    });
    const secret = "s".repeat(32);
    expect(await client.safety.deletionStatus({ id: INSTANCE, secret })).toEqual(status);
    await expect(
      client.safety.deletionStatus({ id: OTHER_INSTANCE, secret }),
    ).rejects.toMatchObject({ message: "服务器响应格式不正确。" });
    expect(requests[0]?.body).toEqual({ id: INSTANCE, secret });
  });

  it("drop what arrives for an account that has left", async () => {
    const { client, signIn, routes } = clientFor({});
    await signIn();
    routes["GET /v1/safety/consent"] = () => {
      client.clearSession();
      return reply({ requiredRevision: 1, acceptedRevision: 1 });
    };
    await expect(client.safety.consent()).rejects.toMatchObject({
      message: "账号已变化，请重新操作。",
    });
  });
});
