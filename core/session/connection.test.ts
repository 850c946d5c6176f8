import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { ImClientEvent } from "./state/ImClient";
import { createReadySession, createSession, signedIn } from "./testing/account";

const READY = ["connected", "sync-started", "sync-completed"] as const;

describe("connection", () => {
  beforeEach(() => void vi.useFakeTimers({ now: 1_800_000_000_000 }));
  afterEach(() => void vi.useRealTimers());

  it("goes from login to ready with the messaging client's events, and out again", async () => {
    const { im, session, phases } = createSession({ monotonicNow: () => Date.now() });
    await session.connect(signedIn());
    im.emitReady();
    expect(phases).toEqual(["signed-out", "logging-in", "connecting", "syncing", "ready"]);
    expect(session.snapshot).toMatchObject({
      generation: 1,
      recoveryRevision: 0,
      sdkInitialSyncTiming: { status: "completed", durationMs: 0 },
    });
    await session.logout();
    expect(phases.slice(-2)).toEqual(["logging-out", "signed-out"]);
    expect(session.snapshot.scope).toBeUndefined();
    expect(im.request).toBeUndefined();
    expect(im.subscribed).toBe(false);
  });

  it("is ready at once when everything happened before the login resolved", async () => {
    const { im, session, phases } = createSession();
    im.login = async () => im.emitReady();
    await session.connect(signedIn());
    expect(phases).toEqual(["signed-out", "logging-in", "ready"]);
  });

  it("refuses an expired sign-in without touching the running session", async () => {
    const { session } = await createReadySession();
    const before = session.snapshot;
    const input = signedIn();
    Object.assign(input.auth as object, { expiresAt: Date.now() });
    await expect(session.connect(input)).rejects.toMatchObject({ code: "AUTH_REQUIRED" });
    expect(session.snapshot).toBe(before);
  });

  it.each<{ name: string; events: ImClientEvent["type"][]; phase: string; message?: string }>([
    { name: "a lost connection", events: ["disconnected"], phase: "reconnecting" },
    { name: "a new synchronisation", events: ["sync-started"], phase: "syncing" },
    {
      name: "a failed synchronisation",
      events: ["sync-failed"],
      phase: "syncing",
      message: "消息同步尚未完成，正在等待恢复。",
    },
    { name: "a full recovery", events: ["disconnected", "connecting", ...READY], phase: "ready" },
    {
      name: "a recovery after a failed synchronisation",
      events: ["sync-failed", "sync-started", "sync-completed"],
      phase: "ready",
    },
    {
      name: "expired credentials",
      events: ["auth-expired"],
      phase: "auth-expired",
      message: "通讯凭据已失效，请重新登录。",
    },
  ])("after $name the session is $phase", async ({ events, phase, message }) => {
    const { im, session } = await createReadySession();
    for (const type of events) im.emit({ type } as ImClientEvent);
    expect(session.snapshot.phase).toBe(phase);
    expect(session.snapshot.error?.message).toBe(message);
    expect(session.snapshot.recoveryRevision).toBe(phase === "ready" ? 1 : 0);
  });

  it("fails when the first synchronisation fails or takes too long", async () => {
    const { im, session } = createSession();
    await session.connect(signedIn());
    im.emit({ type: "sync-failed" });
    expect(session.snapshot).toMatchObject({ phase: "failed", generation: 2 });
    await session.connect(signedIn());
    await vi.advanceTimersByTimeAsync(15_000);
    expect(session.snapshot.phase).toBe("failed");
    expect(session.snapshot.error?.message).toBe("通讯连接或同步超时，请重新连接。");
  });

  it("warns once while a connection stays away, and takes the warning back", async () => {
    const { im, session } = await createReadySession();
    im.emit({ type: "disconnected" });
    await vi.advanceTimersByTimeAsync(60_000);
    expect(session.snapshot).toMatchObject({
      phase: "reconnecting",
      error: { code: "REQUEST_TIMEOUT" },
    });
    im.emitReady();
    expect(session.snapshot).toMatchObject({ phase: "ready", error: undefined });
  });

  it("lets a newer connect take over, and cleans the older session first", async () => {
    const { im, session } = createSession();
    const steps: string[] = [];
    const login = im.login.bind(im);
    im.logout = async () => void steps.push("logout");
    im.login = async (request) => {
      steps.push("login");
      if (steps.length > 1) await login(request);
      else await new Promise(() => {});
    };
    const first = session.connect(signedIn());
    const refused = expect(first).rejects.toMatchObject({ code: "REQUEST_CANCELLED" });
    await vi.advanceTimersByTimeAsync(0);
    const second = session.connect(signedIn());
    await refused;
    await second;
    expect(steps).toEqual(["login", "logout", "login"]);
    expect(session.snapshot).toMatchObject({ phase: "connecting", error: undefined });
  });

  it("survives a listener that logs out in the middle of a phase change", async () => {
    const { im, session, phases } = createSession();
    await session.connect(signedIn());
    let done: Promise<void> | undefined;
    session.subscribe(({ phase }) => {
      if (phase === "syncing") done ??= session.logout();
    });
    im.emitReady();
    await done;
    expect(phases.at(-1)).toBe("signed-out");
    await vi.advanceTimersByTimeAsync(60_000);
    expect(session.snapshot).toMatchObject({ phase: "signed-out", error: undefined });
  });

  it("keeps a session that cannot be cleaned until a later attempt succeeds", async () => {
    const { im, session } = await createReadySession();
    const logout = im.logout.bind(im);
    im.logout = () => new Promise(() => {});
    const failed = expect(session.logout()).rejects.toMatchObject({ code: "CLEANUP_FAILED" });
    await vi.advanceTimersByTimeAsync(15_000);
    await failed;
    expect(session.snapshot.phase).toBe("cleanup-failed");
    im.logout = logout;
    await session.connect(signedIn());
    expect(session.snapshot.phase).toBe("connecting");
  });

  it("asks for one recovery per interruption", async () => {
    const { im, session } = await createReadySession();
    let asked = 0;
    im.recoverConnection = async () => {
      asked += 1;
    };
    im.emit({ type: "disconnected" });
    const first = session.recoverConnection();
    expect(session.recoverConnection()).toBe(first);
    await first;
    expect(asked).toBe(1);
  });

  it("shows a background failure until the background work recovers", async () => {
    const { im, session } = await createReadySession();
    im.emit({ type: "error", error: new Error("poll"), recoverable: true });
    expect(session.snapshot).toMatchObject({
      phase: "ready",
      backgroundReadError: { code: "IM_FAILURE" },
    });
    im.emit({ type: "message-authority-recovered" });
    expect(session.snapshot.backgroundReadError).toBeUndefined();
    im.emit({ type: "error", error: new Error("fatal") });
    expect(session.snapshot.phase).toBe("failed");
    expect(im.subscribed).toBe(false);
  });

  it("refuses operations outside ready, and reads that a reconnect cut through", async () => {
    const { im, session } = await createReadySession();
    let answer = () => {};
    const page = im.loadHistory.bind(im);
    im.loadHistory = async (request) => {
      await new Promise<void>((resolve) => {
        answer = resolve;
      });
      return page(request);
    };
    const read = session.loadHistory({ conversationId: "chat-peer", limit: 10 });
    im.emit({ type: "disconnected" });
    await expect(session.listConversations({ limit: 10 })).rejects.toMatchObject({
      message: "连接和同步完成后才能执行此操作。",
    });
    im.emitReady();
    answer();
    await expect(read).rejects.toMatchObject({
      message: "连接状态已变化，请在恢复完成后重新加载。",
    });
  });
});
