import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { createAccountScope } from "../kernel/accountScope";
import {
  clientFor,
  EXPIRES,
  heldReply,
  INSTANCE,
  NOW,
  OTHER_INSTANCE,
  refusal,
  reply,
  scope,
} from "./apiFixtures";
import type { RelayOperation } from "./contract";
import {
  isSessionRevocationCaptureFor,
  isSessionRevocationCaptureForPort,
  isSessionRevocationProofFor,
} from "./sessionRevocation";

const LOGOUT = "POST /v1/auth/logout";
const RELAY = "POST /v1/push-relay/status";
const METRICS = "POST /v1/client-metrics";
const credentials = { username: "ann", password: "password" };
const done = () => reply(null, 204);

describe("session revocation", () => {
  it("is captured once for one sign-in of the asked account", async () => {
    const { client, signIn } = clientFor({});
    await signIn();
    const capture = client.captureSessionRevocation(scope);
    expect(client.captureSessionRevocation({ ...scope })).toBe(capture);
    for (const other of [
      { ...scope, scopeKey: scope.scopeKey.replaceAll(",", ", ") },
      createAccountScope({ ...scope, userId: "somebody" }),
      createAccountScope({ ...scope, instanceId: OTHER_INSTANCE }),
    ]) {
      expect(() => client.captureSessionRevocation(other)).toThrowError(
        "服务器与登录归属未确认，不能捕获退出操作。",
      );
    }
    await client.login(credentials);
    expect(client.captureSessionRevocation(scope)).not.toBe(capture);
  });

  it("signs out here first and asks the server once", async () => {
    const held = heldReply();
    const { client, signIn, requests } = clientFor({ [LOGOUT]: held.reply });
    await signIn();
    const port = client.capturePushDeviceSession();
    const capture = client.captureSessionRevocation(scope);
    const revoking = [capture.revoke(), capture.revoke()];
    expect(() => client.captureSessionResumeTicket()).toThrow();
    held.give(done());
    const [proof, same] = await Promise.all(revoking);
    expect(same).toBe(proof);
    expect(await capture.revoke()).toBe(proof);
    expect(requests.map((request) => request.headers.Authorization)).toEqual(["Bearer token-1"]);

    expect(isSessionRevocationProofFor(proof, port, scope)).toBe(true);
    expect(isSessionRevocationProofFor({ ...proof }, port, scope)).toBe(false);
    expect(isSessionRevocationCaptureForPort(capture, port, scope)).toBe(true);
    expect(isSessionRevocationCaptureFor(capture, client, scope)).toBe(true);
    expect(isSessionRevocationCaptureFor(capture, clientFor({}).client, scope)).toBe(false);
    await client.login(credentials);
    const later = client.capturePushDeviceSession();
    expect(isSessionRevocationCaptureForPort(capture, later, scope)).toBe(false);
    expect(isSessionRevocationProofFor(proof, later, scope)).toBe(false);
  });

  it.each([
    ["a body", () => reply({}), "服务器响应格式不正确。"],
    [
      "no instance",
      () => reply(null, 204, { "X-Velmar-Instance-Id": "" }),
      "服务器未确认原登录的退出结果。",
    ],
    ["a refusal", () => refusal(401, "AUTH_EXPIRED"), "登录已过期，请重新登录。"],
  ])("is not proven by %s, and can be tried again", async (_, answer, message) => {
    const { client, signIn, routes } = clientFor({ [LOGOUT]: answer });
    await signIn();
    const capture = client.captureSessionRevocation(scope);
    const proof = await capture.revoke().catch((failure) => {
      expect(failure).toMatchObject({ message });
      routes[LOGOUT] = done;
      return capture.revoke();
    });
    expect(proof).toEqual({ kind: "business-session-revoked" });
  });

  it("sends no second logout while the first is still on the wire", async () => {
    vi.useFakeTimers();
    let end: (response: Response) => void = () => undefined;
    const deaf = () => new Promise<Response>((resolve) => (end = resolve));
    const { client, signIn, requests, routes } = clientFor({ [LOGOUT]: deaf });
    await signIn();
    const capture = client.captureSessionRevocation(scope);
    const first = capture.revoke().catch((failure) => failure);
    await vi.advanceTimersByTimeAsync(15_000);
    const failure = await first;
    expect(failure).toMatchObject({ code: "REQUEST_TIMEOUT" });
    expect(await capture.revoke().catch((again) => again)).toBe(failure);
    expect(requests).toHaveLength(1);
    routes[LOGOUT] = done;
    end(done());
    await vi.advanceTimersByTimeAsync(0);
    await capture.revoke();
    expect(requests).toHaveLength(2);
    vi.useRealTimers();
  });
});

describe("the relay port", () => {
  it("posts for its own sign-in only", async () => {
    const { client, signIn, requests } = clientFor({ [RELAY]: () => reply({ any: "thing" }) });
    await signIn();
    const port = client.captureNotificationRelaySession();
    const started = vi.fn();
    expect(await port.post("status", { a: 1 }, undefined, started)).toEqual({ any: "thing" });
    expect(started).toHaveBeenCalledOnce();
    await expect(port.post("../admin" as RelayOperation, {})).rejects.toThrow();
    expect(requests).toHaveLength(1);
    client.clearSession();
    await expect(port.post("status", {})).rejects.toMatchObject({
      message: "此通知操作所属登录已结束。",
    });
    expect(port.isExpired()).toBe(true);
    expect(requests).toHaveLength(1);
  });

  it("knows that the server has refused its sign-in", async () => {
    let now = NOW;
    const { client, signIn } = clientFor(
      { [RELAY]: () => refusal(401, "AUTH_EXPIRED") },
      { now: () => now },
    );
    await signIn();
    const port = client.captureNotificationRelaySession();
    await expect(port.post("status", {})).rejects.toMatchObject({ code: "STALE_SESSION" });
    expect(port.isExpired()).toBe(true);
    await client.login(credentials);
    const next = client.captureNotificationRelaySession();
    expect(next.isExpired()).toBe(false);
    now = EXPIRES;
    expect(next.isExpired()).toBe(true);
  });
});

it("binds a push-device port to its sign-in", async () => {
  const { client, signIn, requests } = clientFor({});
  await signIn();
  const port = client.capturePushDeviceSession();
  await client.login(credentials);
  requests.length = 0;
  const identity = {
    installationId: INSTANCE,
    appId: "chat.example",
    provider: "fcm",
    environment: "production",
  } as const;
  await expect(port.getPushDevice(identity)).rejects.toMatchObject({
    message: "此通知设备操作所属登录已结束。",
  });
  expect(requests).toEqual([]);
});

describe("client timings", () => {
  const sample = { kind: "history-page", outcome: "confirmed", durationMs: 5 } as const;
  beforeEach(() => {
    vi.useFakeTimers();
  });
  afterEach(() => {
    vi.useRealTimers();
  });

  it("go to the server in one post at a time", async () => {
    let end: (response: Response) => void = () => undefined;
    const deaf = () => new Promise<Response>((resolve) => (end = resolve));
    const { client, signIn, requests } = clientFor({ [METRICS]: deaf });
    await signIn();
    client.captureClientMetricsReporter(scope.scopeKey)?.record(sample);
    await vi.advanceTimersByTimeAsync(30_000);
    expect(requests.map((request) => request.body)).toEqual([{ samples: [sample] }]);

    // The deadline has passed, but the request still runs: a later sign-in's batch is dropped.
    await vi.advanceTimersByTimeAsync(5000);
    const later = client.captureClientMetricsReporter(scope.scopeKey);
    later?.record(sample);
    await vi.advanceTimersByTimeAsync(30_000);
    expect(requests).toHaveLength(1);
    end(reply({ accepted: true }));
    later?.record(sample);
    await vi.advanceTimersByTimeAsync(30_000);
    expect(requests).toHaveLength(2);
  });

  it("are collected only for the signed-in account, and end with it", async () => {
    const { client, signIn, requests } = clientFor({});
    expect(client.captureClientMetricsReporter(scope.scopeKey)).toBeUndefined();
    await signIn();
    const reporter = client.captureClientMetricsReporter(scope.scopeKey);
    reporter?.record(sample);
    expect(client.captureClientMetricsReporter("[]")).toBeUndefined();
    client.captureClientMetricsReporter(scope.scopeKey)?.record(sample);
    client.clearSession();
    await vi.advanceTimersByTimeAsync(60_000);
    expect(requests).toEqual([]);
  });
});
