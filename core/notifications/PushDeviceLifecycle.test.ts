/*
 * Drives PushDeviceLifecycle against an in-memory server under fake time. The server holds one
 * binding, refuses changes that expect another revision, and takes one entry from a fault queue at
 * each call, so a test scripts trouble in the order of the calls: for a first token that is a
 * read, then a registration. Tests move the clock to let retries, deadlines and leases run, then
 * compare the published phases with what the server has recorded.
 */
import { randomUUID } from "node:crypto";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { PushDeviceSessionPort } from "../api/contract";
import type { PushDeviceBinding, PushDeviceRevocation } from "../api/pushRecords";
import { createAccountScope } from "../kernel/accountScope";
import { CoreError } from "../kernel/CoreError";
import { PushDeviceLifecycle, type PushDeviceLifecycleOptions } from "./PushDeviceLifecycle";

const INSTANCE = randomUUID();
const USER = randomUUID();
const SESSION = randomUUID();
const DAY_MS = 86_400_000;
const identity = {
  installationId: randomUUID(),
  appId: "chat.pelio.app",
  provider: "fcm",
  environment: "production",
} as const;
const scope = createAccountScope({
  serverOrigin: "https://chat.example",
  instanceId: INSTANCE,
  userId: USER,
});

beforeEach(() => {
  // Date.now follows the fake clock too, so the server's lease ends and the client's timers move
  // together.
  vi.useFakeTimers({ now: 1_000_000 });
});
afterEach(() => {
  vi.useRealTimers();
});

/** The home server's side, with faults for the calls to come. */
class HomeServer implements PushDeviceSessionPort {
  binding: PushDeviceBinding | undefined;
  sessionId = SESSION;
  leaseMs = DAY_MS;
  readonly calls: string[] = [];
  /**
   * Holds applied registrations only; a call that failed or conflicted shows up in calls alone.
   */
  readonly tokens: string[] = [];
  /**
   * An empty function lets its call pass, and a promise that never settles makes it hang. With the
   * queue empty, calls go through.
   */
  readonly faults: (() => void | Promise<void>)[] = [];

  async getPushDevice() {
    await this.#call("read");
    return this.#answer();
  }

  async registerPushDevice(request: PushDeviceRevocation & { token: string }) {
    await this.#call(`register ${request.token}`);
    const result = this.#change(request, "registered");
    this.tokens.push(request.token);
    return result;
  }

  async revokePushDevice(request: PushDeviceRevocation) {
    await this.#call("revoke");
    return this.#change(request, "revoked");
  }

  /** Somebody else changes the registration. */
  touch(): void {
    // Only the revision moves, say from 1 to 2, so a client that still expects 1 gets a conflict
    // at its next change.
    if (this.binding) this.binding = { ...this.binding, revision: this.binding.revision + 1 };
  }

  async #call(name: string) {
    this.calls.push(name);
    // The name is noted before the fault runs, so failed calls count too. The fault ends before
    // the server looks at its binding, and may therefore change that binding first.
    await this.faults.shift()?.();
  }

  #change(request: PushDeviceRevocation, state: PushDeviceBinding["state"]) {
    // No binding counts as revision 0, so a first registration has to expect 0 and makes revision
    // 1. A conflict leaves the binding as it was.
    if (request.expectedRevision !== (this.binding?.revision ?? 0)) throw conflict();
    const appliedRevision = request.expectedRevision + 1;
    this.binding = {
      ...identity,
      instanceId: INSTANCE,
      userId: USER,
      sessionId: this.sessionId,
      platform: "android",
      revision: appliedRevision,
      state,
      verification: "unverified",
      delivery: "unavailable",
      expiresAtMs: Date.now() + this.leaseMs,
    };
    return { ...this.#answer(), binding: this.binding, appliedRevision, replayed: false };
  }

  /**
   * Shows the binding under the current sign-in, even if an earlier one made it. Both ids in an
   * answer therefore agree, and the client can notice a new sign-in only by comparing with the id
   * it saw before.
   */
  #answer() {
    const { binding, sessionId } = this;
    return { callerSessionId: sessionId, ...(binding && { binding: { ...binding, sessionId } }) };
  }
}

const conflict = () =>
  new CoreError("HTTP_ERROR", "", { status: 409, serverCode: "PUSH_DEVICE_CONFLICT" });
const fail = (failure: Error) => () => {
  throw failure;
};

/**
 * Leaves timeouts and retry delays at their defaults, which the time steps in the tests rely on;
 * change is spread last and can replace any option.
 */
function start(server: HomeServer, change: Partial<PushDeviceLifecycleOptions> = {}) {
  const phases: string[] = [];
  const lifecycle = new PushDeviceLifecycle({
    api: server,
    scope,
    generation: 1,
    platform: "android",
    identity,
    createRequestId: randomUUID,
    foreground: true,
    onChange: ({ phase }) => phases.push(phase),
    ...change,
  });
  return { lifecycle, phases };
}

/**
 * Two seconds outlast both default retry pauses, 250 + 1000 ms, but stay below the default request
 * timeout of 5000 ms.
 */
const settle = () => vi.advanceTimersByTimeAsync(2000);

describe("a registration", () => {
  it("takes a token that changes meanwhile too, and says so once", async () => {
    const server = new HomeServer();
    const { lifecycle, phases } = start(server);
    // The first entry lets the read pass; the second sets the new token while the first
    // registration is under way. Its promise must not be returned: it resolves when the run ends,
    // and the run is waiting for this fault.
    server.faults.push(
      () => {},
      () => void lifecycle.setToken("token-two"),
    );
    await lifecycle.setToken("token-one");
    expect(server.tokens).toEqual(["token-one", "token-two"]);
    expect(phases).toEqual(["registering", "registered"]);
  });

  // The lifecycle gives up when its count of mismatches exceeds 3. Conflicts one to three are each
  // followed by a read and a new registration, and the fourth is thrown.
  it.each([
    ["after passing failures", [fail(new CoreError("NETWORK_ERROR", ""))], "registered"],
    ["after three conflicts", Array(3).fill(fail(conflict())), "registered"],
    ["not after four", Array(4).fill(fail(conflict())), "registration-unconfirmed"],
  ])("is confirmed or not: %s", async (_, faults, phase) => {
    const server = new HomeServer();
    const { lifecycle } = start(server);
    // Conflicts are answers to registrations; a read comes before each.
    server.faults.push(...faults.flatMap((fault) => [() => {}, fault]));
    // Not awaited, because a run that pauses before a retry goes on only when settle moves the
    // clock.
    void lifecycle.setToken("token-one");
    await settle();
    expect(lifecycle.snapshot.phase).toBe(phase);
  });

  it.each([
    ["belongs to another sign-in", (server: HomeServer) => (server.sessionId = randomUUID())],
    [
      "is refused for the sign-in",
      (server: HomeServer) => server.faults.push(fail(new CoreError("AUTH_REQUIRED", ""))),
    ],
  ])("is given up for good when an answer %s", async (_, change) => {
    const server = new HomeServer();
    const { lifecycle } = start(server);
    await lifecycle.setToken("token-one");
    change(server);
    // Forces a read, which meets the change: STALE_SESSION in the first case, AUTH_REQUIRED in the
    // second. Both are final.
    await lifecycle.reconcile();
    const count = server.calls.length;
    await lifecycle.setToken("token-two");
    await lifecycle.retry();
    expect(lifecycle.snapshot.phase).toBe("registration-unconfirmed");
    expect(server.calls).toHaveLength(count);
  });

  it("sends no token that breaks the rules, and keeps the one before", async () => {
    const server = new HomeServer();
    const { lifecycle } = start(server);
    await lifecycle.setToken("token-one");
    await lifecycle.setToken("has space");
    expect(lifecycle.snapshot.phase).toBe("registration-unconfirmed");
    // The refused token replaced neither the wanted nor the confirmed one, so this run finds them
    // equal and publishes without a new registration.
    await lifecycle.retry();
    expect(lifecycle.snapshot.phase).toBe("registered");
    expect(server.tokens).toEqual(["token-one"]);
  });

  it("ends when the app goes to the background, and starts over when it is back", async () => {
    const server = new HomeServer();
    const { lifecycle, phases } = start(server);
    // Only the first read hangs. After two seconds it is still within its timeout, so the abort
    // ends the run, not the deadline.
    server.faults.push(() => new Promise(() => {}));
    void lifecycle.setToken("token-one");
    await settle();
    lifecycle.setForeground(false);
    await settle();
    expect(phases.at(-1)).toBe("registration-unconfirmed");
    lifecycle.setForeground(true);
    await settle();
    expect(phases.at(-1)).toBe("registered");
  });
});

// The margin is the smaller of 60,000 ms and half the remaining time: 60,000 for a day, 50,000 for
// 100,000. A lease of 2000 ms or less gets no margin.
it.each([
  ["a minute before a day ends", DAY_MS, DAY_MS - 60_000],
  ["at half time of a short one", 100_000, 50_000],
  ["at the end of a very short one", 2000, 2000],
])("a lease is renewed %s", async (_, leaseMs, renewedAfterMs) => {
  const server = new HomeServer();
  server.leaseMs = leaseMs;
  await start(server).lifecycle.setToken("token-one");
  // Stops 1 ms before the renewal is due; the next step ends 1 ms after it.
  await vi.advanceTimersByTimeAsync(renewedAfterMs - 1);
  expect(server.tokens).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(2);
  expect(server.tokens).toHaveLength(2);
});

it("what the server still has needs no new registration after a pause", async () => {
  const server = new HomeServer();
  const { lifecycle, phases } = start(server);
  await lifecycle.setToken("token-one");
  // The return leads to a read. It finds the same revision and more than a minute of lease left,
  // so the confirmed token stands.
  lifecycle.setForeground(false);
  lifecycle.setForeground(true);
  await settle();
  expect(phases.at(-1)).toBe("registered");
  expect(server.tokens).toHaveLength(1);

  // Another program took it meanwhile.
  server.touch();
  // The read finds revision 2 where 1 was remembered, so the confirmed token is dropped and the
  // same token is registered again.
  await lifecycle.reconcile();
  expect(server.tokens).toHaveLength(2);
});

describe("a stop", () => {
  it.each<[string, (server: HomeServer) => void, boolean]>([
    ["confirmed", () => {}, true],
    ["confirmed after a conflict", (server) => server.touch(), true],
    [
      "confirmed when the registration is gone already",
      (server) => {
        // Runs within the revocation call. The client expects 1, the server is now at 9, and the
        // read after the conflict finds the binding revoked.
        server.faults.push(() => {
          if (server.binding) server.binding = { ...server.binding, revision: 9, state: "revoked" };
        });
      },
      true,
    ],
    ["unconfirmed when nobody answers", (s) => s.faults.push(() => new Promise(() => {})), false],
    [
      "unconfirmed when the sign-in is over",
      (s) => s.faults.push(fail(new CoreError("AUTH_REQUIRED", ""))),
      false,
    ],
  ])("is %s", async (_, change, confirmed) => {
    const server = new HomeServer();
    const { lifecycle } = start(server);
    await lifecycle.setToken("token-one");
    change(server);
    const stopped = lifecycle.stop();
    // Equals the default cleanup timeout, which is shorter than that of a request, so a silent
    // server is given up by the cleanup deadline.
    await vi.advanceTimersByTimeAsync(4000);
    expect(await stopped).toEqual({ confirmed });
    expect(server.binding?.state).toBe(confirmed ? "revoked" : "registered");
  });

  it("asks the server only when there may be something to end", async () => {
    const server = new HomeServer();
    expect(await start(server).lifecycle.stop()).toEqual({ confirmed: true });
    expect(server.calls).toEqual([]);
    await start(server).lifecycle.setToken("token-one");
    // This object has attempted nothing itself, so without cleanupRequired it would confirm at
    // once. It knows no session id either, so its revocation starts with a read.
    const later = start(server, { cleanupRequired: true }).lifecycle;
    expect(await later.stop()).toEqual({ confirmed: true });
    expect(server.binding?.state).toBe("revoked");
  });

  it("ends a registration whose answer never came", async () => {
    const server = new HomeServer();
    const { lifecycle, phases } = start(server);
    const register = server.registerPushDevice.bind(server);
    // The server is at revision 1 while the client, without an answer, still expects 0. The first
    // revocation conflicts, the read brings 1, and the second succeeds.
    server.registerPushDevice = async (request) => {
      await register(request);
      return new Promise(() => {});
    };
    void lifecycle.setToken("token-one");
    await settle();
    const stopped = lifecycle.stop();
    await settle();
    expect(await stopped).toEqual({ confirmed: true });
    expect(server.binding?.state).toBe("revoked");
    // The aborted run ends after the stop was published and stays silent, because the lifecycle is
    // no longer active.
    expect(phases.at(-1)).toBe("stopped");
  });
});
