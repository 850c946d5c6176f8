import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { productErrorMessage } from "../../core/i18n/failureTexts";
import { createTestService, TEST_PASSWORD, type TestService } from "../../e2e/testService";
import { publishPolicy } from "../../server/home/safety";
import { revokeSession } from "../../server/home/sessions";
import { createNativeSessionResume } from "./account/nativeSessionResume";
import { type RunningRoot, startRoot, TestDevice } from "./rootFixtures";

let service: TestService;
let device: TestDevice;
let running: RunningRoot[] = [];

beforeEach(() => {
  service = createTestService();
  device = new TestDevice();
});

afterEach(async () => {
  for (const app of running) app.close();
  running = [];
  await service.close();
});

async function start(...change: [Parameters<typeof startRoot>[2]?]): Promise<RunningRoot> {
  const app = startRoot(service, device, ...change);
  running.push(app);
  await app.until((state) => !state.busy && !state.recentServers.loading);
  return app;
}

/** The program ends and begins again on the same device. */
async function restart(app: RunningRoot): Promise<RunningRoot> {
  app.close();
  running = running.filter((other) => other !== app);
  return start();
}

async function register(app: RunningRoot, name = "Ann"): Promise<void> {
  await app.root.discover();
  app.root.switchMode();
  app.root.editUsername(`${name}_1`);
  app.root.editDisplayName(name);
  app.root.editPassword(TEST_PASSWORD);
  await app.root.authenticate();
}

async function signIn(app: RunningRoot, name = "Ann", password = TEST_PASSWORD): Promise<void> {
  app.root.editUsername(name);
  app.root.editPassword(password);
  await app.root.authenticate();
}

const failureText = (app: RunningRoot) => productErrorMessage(app.state.failure?.cause, "en");
const isReady = (app: RunningRoot) => app.until((state) => state.snapshot?.phase === "ready");

describe("signing in", () => {
  it("registers, signs out and signs in; fills in what was remembered after a restart", async () => {
    const app = await start();
    await register(app);
    await isReady(app);
    await app.root.logout();
    expect(app.state).toMatchObject({ busy: false, notice: "", user: undefined });
    expect(app.state.selected).toBeUndefined();

    await app.root.discover();
    await app.root.setRememberPassword(true);
    await signIn(app);
    const { user } = await isReady(app);
    await app.root.logout();

    const next = await restart(app);
    expect(next.state.recentServers.servers).toMatchObject([
      { rememberedUsername: user?.username },
    ]);
    await next.root.discover();
    const { form } = await next.until((state) => state.form.password !== "");
    expect(form).toMatchObject({ password: TEST_PASSWORD, rememberPassword: true });
    await next.root.authenticate();
    await isReady(next);

    // Another name is another account: its password is not this one.
    await next.root.logout();
    await next.root.discover();
    await next.until((state) => state.form.password !== "");
    next.root.editUsername(`${form.username}x`);
    expect(next.state.form).toMatchObject({ password: "", rememberPassword: false });

    await next.root.setRememberAccount(false);
    expect(next.state.recentServers.servers[0]?.rememberedUsername).toBeUndefined();
    expect(device.keptKeys.filter((key) => key.startsWith("velmar.password"))).toEqual([]);
  });

  it("says what is wrong and keeps what was typed", async () => {
    const app = await start();
    await register(app);
    await app.root.logout();
    await app.root.discover();

    await signIn(app, "Ann", "wrong horse");
    expect(failureText(app)).toContain("The username or password is incorrect.");
    expect(app.state.form).toMatchObject({ username: "Ann", password: "wrong horse" });

    app.root.switchMode();
    app.root.editUsername("ann_2 ");
    app.root.editDisplayName("Ann");
    app.root.editPassword(TEST_PASSWORD);
    await app.root.authenticate();
    expect(failureText(app)).toContain("already in use");
    expect(app.state.form).toMatchObject({ displayName: "Ann", password: TEST_PASSWORD });
  });

  it.each([
    ["a chosen username", {}],
    ["a username of the server's", { generatedUsernameProtocol: 1 as const }],
  ])("repeats a registration whose answer was lost, with %s", async (_, capabilities) => {
    service.hub.switches.capabilities = capabilities;
    const app = await start();
    service.hub.switches.set({ on: "POST /v1/auth/register", times: 1, loseAnswer: true });
    await register(app);
    const { requestId } = app.state.failure?.registrationHint ?? {};
    expect(requestId).toBe(app.state.formId);
    await app.root.authenticate();
    await isReady(app);
    expect([...service.hub.tables.account.entries()]).toHaveLength(1);
    app.root.editDisplayName("Ann B");
    expect(app.state.formId).toBeUndefined();
  });

  it("goes back to signing in when registration was closed meanwhile", async () => {
    const app = await start();
    service.hub.switches.set({
      on: "POST /v1/auth/register",
      times: 1,
      status: 403,
      code: "REGISTRATION_CLOSED",
    });
    await register(app);
    expect(app.state).toMatchObject({ busy: false, notice: "已有账号仍可登录。" });
    expect(app.state.selected?.instance.registration).toBe("closed");
    expect(app.state.form.registering).toBe(false);
  });

  it("asks for the server's rules before a registration, anew for every change of the form", async () => {
    publishPolicy(service.hub, policy);
    const app = await start();
    await register(app);
    const revision = app.state.policyReview?.policy.revision ?? 0;
    expect(revision).toBe(1);
    app.root.closePolicyReview();
    app.root.editPassword(`${TEST_PASSWORD}!`);
    await app.root.authenticate();
    app.root.acceptPolicy(revision);
    await isReady(app);
    expect(app.state.selected?.api).toBeDefined();
    await expect(app.state.selected?.api.safety.consent()).resolves.toEqual({
      requiredRevision: 1,
      acceptedRevision: 1,
    });
  });
});

describe("choosing a server", () => {
  it("asks before it enters a known address that has become another server", async () => {
    const app = await start();
    await register(app);
    await app.root.logout();
    service.hub.switches.instanceId = "00000000-0000-4000-8000-000000000001";
    await app.root.discover();
    expect(app.state.selected).toBeUndefined();
    app.root.cancelPendingServer();
    expect(app.state.pendingChange).toBeUndefined();

    await app.root.discover();
    await app.root.confirmPendingServer();
    expect(app.state.selected?.instance.instanceId).toBe(service.hub.switches.instanceId);
    expect(app.state.form).toMatchObject({ username: "", rememberAccount: false });
  });

  it("keeps the address when nothing answers there, and fills in a recent one", async () => {
    const app = await start();
    await app.root.discover();
    app.root.backOnSignIn();
    app.root.setAddress("http://localhost:1");
    service.hub.switches.set({ on: "GET /v1/instance", times: 1, status: 500 });
    await app.root.discover();
    expect(app.state.failure).toBeDefined();
    expect(app.state.address).toBe("http://localhost:1");

    app.root.setAllowLocalHttp(false);
    const [server] = app.state.recentServers.servers;
    if (server) app.root.chooseRecentServer(server);
    expect(app.state).toMatchObject({ address: server?.serverOrigin, allowLocalHttp: true });
  });
});

describe("a saved sign-in", () => {
  async function startKept(): Promise<RunningRoot> {
    const app = await start();
    await register(app);
    await isReady(app);
    await app.root.updateKeepSignedIn(true);
    return app;
  }

  it("is restored at launch, and gone after signing out", async () => {
    const app = await restart(await startKept());
    await isReady(app);
    expect(app.state).toMatchObject({ keepSignedIn: true, user: { displayName: "Ann" } });
    await app.root.logout();
    const next = await restart(app);
    expect(next.state.user).toBeUndefined();
    expect(device.keptKeys).toEqual([]);
  });

  it("waits when the server can't be asked, and is restored on demand", async () => {
    const app = await startKept();
    service.hub.switches.set({ on: "GET /v1/auth/me", times: 1, status: 503 });
    const next = await restart(app);
    expect(next.state).toMatchObject({ resumeOutcome: "retained", user: undefined });
    await next.root.retrySavedLogin();
    await isReady(next);
  });

  it("waits for whoever looks at servers or has no right password, until somebody signs in", async () => {
    const app = await startKept();
    service.hub.switches.set({ on: "GET /v1/auth/me", times: 2, status: 503 });
    let next = await restart(app);
    const [server] = next.state.recentServers.servers;
    if (server) next.root.chooseRecentServer(server);
    service.hub.switches.set({ on: "GET /v1/instance", times: 1, status: 503 });
    await next.root.discover();
    await next.root.discover();
    await signIn(next, "Ann", "wrong horse");
    next.root.backOnSignIn();
    expect(next.state.resumeOutcome).toBe("retained");

    next = await restart(next);
    await next.root.discover();
    await next.root.retrySavedLogin();
    await isReady(next);
    const scopeKey = next.state.snapshot?.scope?.scopeKey;
    next.close();
    service.hub.switches.set({ on: "GET /v1/auth/me", times: 1, status: 503 });
    const clearNotifications = vi.fn(async () => undefined);
    next = await start({ clearNotifications });
    await register(next, "Bob");
    expect(device.secrets.has("ticket")).toBe(false);
    expect(clearNotifications.mock.calls).toEqual([[scopeKey]]);
  });

  it("lets nobody else in while it can't be removed: the next start would open it", async () => {
    const app = await startKept();
    service.hub.switches.set({ on: "GET /v1/auth/me", times: 1, status: 503 });
    let next = await restart(app);
    device.locked = true;
    await register(next, "Bob");
    expect(next.state.failure?.cause).toMatchObject({ code: "CLEANUP_FAILED" });
    expect(next.state.user).toBeUndefined();
    await expect.poll(() => [...service.hub.tables.session.entries()].length).toBe(1);
    next = await restart(next);
    await isReady(next);
    expect(next.state.user?.displayName).toBe("Ann");

    service.hub.switches.set({ on: "GET /v1/auth/me", times: 1, status: 503 });
    next = await restart(next);
    await next.root.discover();
    await signIn(next, "Bob");
    expect(next.state.user).toBeUndefined();
    device.locked = false;
    await next.root.authenticate();
    await isReady(next);
    next = await restart(next);
    expect(next.state.user).toBeUndefined();
  });

  it("does not hold up the picker when the device's storage never answers", async () => {
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
    try {
      const never = () => new Promise<never>(() => undefined);
      const storage = { get: never, set: never, remove: never };
      const app = startRoot(service, device, { sessionResume: createNativeSessionResume(storage) });
      running.push(app);
      await vi.advanceTimersByTimeAsync(5000);
      expect(app.state).toMatchObject({ busy: false, resumeOutcome: "retained" });
      expect(app.state.restoring).toBeUndefined();
      await app.root.discover();
      expect(app.state.selected).toBeDefined();
    } finally {
      vi.useRealTimers();
    }
  });

  it("lasts for ten years also where it was to last for one", async () => {
    const app = await startKept();
    const kept = () => JSON.parse(device.secrets.get("ticket") ?? "");
    const { expiresAt } = kept();
    const earlier = expiresAt - 9 * 365 * 86_400_000;
    for (const [id, , session] of service.hub.tables.session.entries()) {
      service.hub.store.put("session", id, "", { ...session, expiresAt: earlier });
    }
    device.secrets.set("ticket", JSON.stringify({ ...kept(), expiresAt: earlier }));
    const next = await restart(app);
    await isReady(next);
    await expect.poll(() => kept().expiresAt).toBe(expiresAt);
    expect((await restart(next)).state.user).toBeDefined();
  });

  it("leads to the form of its server when the server has ended it", async () => {
    const app = await startKept();
    app.close();
    for (const [id] of service.hub.tables.session.entries()) service.hub.store.drop("session", id);
    const next = await restart(app);
    expect(next.state).toMatchObject({ resumeOutcome: "cleared", user: undefined });
    expect(next.state.selected?.instance.name).toBe("Pelio Chat");
    expect(next.state.expiredSelection).toBe(next.state.selected);
    await signIn(next);
    await isReady(next);
    await next.root.logout();
    expect(next.state.resumeOutcome).toBeUndefined();
    expect(device.secrets.has("ticket")).toBe(false);
  });

  it.each([
    [
      "the messaging service refuses it on a bad line",
      () => {
        service.hub.switches.set({ on: /account\/profile/, times: 1, status: 503 });
        for (const [, , session] of service.hub.tables.session.entries()) {
          revokeSession(service.hub, session);
        }
      },
    ],
    [
      "a search hears of it before the root",
      (app: RunningRoot) => {
        service.hub.switches.set({ on: /account\/profile/, times: 1, delayMs: 300 });
        service.hub.switches.set({ on: /by-username/, times: 1, delayMs: 100 });
        app.state.selected?.api.findUser("nobody").catch(() => undefined);
        for (const [, , session] of service.hub.tables.session.entries()) {
          revokeSession(service.hub, session);
        }
      },
    ],
    [
      "the app comes back to the front",
      (app: RunningRoot) => {
        app.state.selected?.api.clearSession();
        device.comesBack();
      },
    ],
  ])("goes back to the form when the sign-in has ended unseen and %s", async (_, end) => {
    const app = await startKept();
    const username = app.state.user?.username;
    end(app);
    const { form, expiredSelection } = await app.until((state) => !state.user && !state.busy);
    expect(form.username).toBe(username);
    expect(expiredSelection).toBe(app.state.selected);
    await signIn(app);
    await isReady(app);
  });

  it("goes back to the form when the server ends the session in use", async () => {
    const app = await startKept();
    const username = app.state.user?.username;
    for (const [id] of service.hub.tables.session.entries()) service.hub.store.drop("session", id);
    await app.state.selected?.api.getAccountPreferences().catch(() => undefined);
    const { form, expiredSelection, selected } = await app.until(
      (state) => !state.user && !state.busy,
    );
    expect(form).toMatchObject({ username, password: "" });
    expect(expiredSelection).toBe(selected);
    expect(device.secrets.has("ticket")).toBe(false);
    await signIn(app);
    await isReady(app);
    expect(app.state.expiredSelection).toBeUndefined();
  });
});

describe("signing out", () => {
  it("is not undone by an answer about the account that comes late", async () => {
    const app = await start();
    await register(app);
    const { user } = await isReady(app);
    if (!user) throw new Error("Not signed in");
    const signedOut = app.root.logout();
    await app.until((state) => state.signingOut);
    app.root.updateUser(user);
    await signedOut;
    expect(app.state.user).toBeUndefined();
  });

  it("removes the pictures of the chats, the notifications and what was never sent", async () => {
    const removers = {
      clearChatPreviewFiles: vi.fn(async () => undefined),
      clearNotifications: vi.fn(async () => undefined),
      forgetUnsent: vi.fn(async () => undefined),
    };
    const app = await start(removers);
    await register(app);
    const { user, snapshot } = await isReady(app);
    await app.root.logout();
    const scopeKey = snapshot?.scope?.scopeKey;
    expect(removers.clearChatPreviewFiles).toHaveBeenCalledWith(scopeKey);
    expect(removers.clearNotifications).toHaveBeenCalledWith(scopeKey);
    expect(removers.forgetUnsent).toHaveBeenCalledWith(user?.openImUserId);
  });

  it("stays signed in while the saved sign-in can't be removed", async () => {
    const app = await start();
    await register(app);
    await isReady(app);
    await app.root.updateKeepSignedIn(true);
    device.locked = true;
    await app.root.logout();
    expect(app.state).toMatchObject({
      busy: false,
      failure: { cause: { code: "CLEANUP_FAILED" } },
    });
    expect(app.state.user).toBeDefined();
    device.locked = false;
    await app.root.logout();
    expect(app.state.selected).toBeUndefined();
  });

  it("says so when the server could not be told", async () => {
    const app = await start();
    await register(app);
    await isReady(app);
    service.hub.switches.set({ on: "POST /v1/auth/logout", status: 503 });
    await app.root.logout();
    expect(app.state.notice).toBe("本机已退出；服务器会话撤销未确认，原凭据将在过期后失效。");
  });

  it("keeps the server selected until the messaging client is released", async () => {
    const app = await start();
    await register(app);
    await isReady(app);
    const session = app.state.selected?.session;
    if (!session) throw new Error("Not signed in");
    const { logout } = session;
    session.logout = () => Promise.reject(new Error("Stuck"));
    await app.root.logout();
    expect(app.state.selected?.session).toBe(session);
    expect(app.state.error).toContain("会话未完整退出");
    session.logout = logout;
    await app.root.logout();
    expect(app.state.selected).toBeUndefined();
  });
});

const policy = {
  operator: "Ann's house",
  contactEmail: "ann@example.org",
  privacyUrl: "https://example.org/privacy",
  deletionUrl: "https://example.org/deletion",
  terms: "Be kind.",
  privacy: "Nobody looks.",
  retention: "Forever.",
  deletionInstructions: "Ask Ann.",
  dataDisclosure: "None.",
};
