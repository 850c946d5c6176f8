/*
 * Drives a push session against a test service and checks which accounts stay registered, which
 * issues are raised and what a stop confirms. Each test gets a new service, provider and session,
 * already in the foreground. The work behind sync runs on its own, so the tests poll the device
 * table instead of awaiting sync. Paths put into server.lost make the matching calls fail until
 * the set is cleared.
 */
import { randomUUID } from "node:crypto";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { createTestService, type TestService } from "../../../e2e/testService";
import { NativeRemotePushSession } from "./NativeRemotePushSession";
import { serverWithFaults, signedInAccount, TestPushProvider } from "./pushFixtures";

let service: TestService;
let server: ReturnType<typeof serverWithFaults>;
let provider: TestPushProvider;
let session: NativeRemotePushSession;
let issues: string[];

beforeEach(() => {
  service = createTestService();
  server = serverWithFaults(service);
  provider = new TestPushProvider();
  issues = [];
  // One id for the whole test, so the setups of different accounts speak of the same device.
  const installation = randomUUID();
  session = new NativeRemotePushSession({
    provider,
    platform: "android",
    installationId: async () => installation,
    createRequestId: randomUUID,
    onIssue: (issue) => issues.push(issue),
  });
  // A session begins in the background, where sync only notes the account; this opens the first
  // period.
  session.setForeground(true);
});
afterEach(() => service.close());

/** What the server would send notifications to, by account. */
const registered = () =>
  [...service.hub.tables.pushDevice.entries()]
    .map(([, , { binding }]) => binding)
    .filter(({ state }) => state === "registered")
    .map(({ userId }) => userId);

/**
 * Vitest ends a test after 5 seconds by default, so the tests with several slow waits set 20
 * seconds themselves.
 */
const until = (check: () => void) => vi.waitFor(check, { timeout: 10_000, interval: 5 });

describe("a device", () => {
  it("is registered for the account that is signed in, and for nobody after it", async () => {
    const ann = await signedInAccount("Ann", server.fetch);
    const ben = await signedInAccount("Ben", server.fetch);
    session.sync(ann);
    // Another object with the same scope, generation and api counts as the same account, so this
    // call returns before it stops anything.
    session.sync({ ...ann });
    await until(() => expect(registered()).toEqual([ann.scope.userId]));
    session.sync(ben);
    await until(() => expect(registered()).toEqual([ben.scope.userId]));
    expect(await session.stop()).toEqual({ confirmed: true });
    // Checked without polling: a confirmed stop means that the server has already dropped the
    // registration.
    expect(registered()).toEqual([]);
    expect(provider.listeners.size).toBe(0);
    expect(issues).toEqual([]);
  });

  it("is registered only in front of the person, with a token that the provider told before", async () => {
    session.setForeground(false);
    session.sync(await signedInAccount("Ann", server.fetch));
    session.setForeground(true);
    // Leaving in the same turn retires the setup just begun, before it gets past its first wait.
    session.setForeground(false);
    // An absence can't be polled for, so a wrong registration gets a moment to appear.
    await new Promise((resolve) => setTimeout(resolve, 20));
    expect(registered()).toEqual([]);
    session.setForeground(true);
    await until(() => expect(registered()).toHaveLength(1));
    // The setup given up above never came to its token read; only the second one did.
    expect(provider.reads).toBe(1);
  });

  it("keeps its registration when the provider tells something else than a token", async () => {
    session.sync(await signedInAccount("Ann", server.fetch));
    await until(() => expect(registered()).toHaveLength(1));
    provider.tell("a b");
    // The listener runs inside tell, so the issue is there at once. The refused token never
    // reaches the lifecycle, which keeps the earlier one.
    expect(issues).toEqual(["registration-unconfirmed"]);
    expect(registered()).toHaveLength(1);
  });
});

describe("when notifications are turned off", () => {
  it("ends the registration", async () => {
    const ann = await signedInAccount("Ann", server.fetch);
    session.sync(ann);
    await until(() => expect(registered()).toHaveLength(1));
    session.sync({ ...ann, enabled: false });
    await until(() => expect(registered()).toEqual([]));
    expect(issues).toEqual([]);
  });

  it("says so when that is not confirmed, and registers nothing new before it is", async () => {
    const ann = await signedInAccount("Ann", server.fetch);
    session.sync(ann);
    await until(() => expect(registered()).toHaveLength(1));
    server.lost.add("/v1/push-devices/");
    session.sync({ ...ann, enabled: false });
    await until(() => expect(issues).toEqual(["cleanup-unconfirmed"]));

    // The new setup first retries the open revocation. That fails too, which raises the second
    // issue and stops the setup before it subscribes.
    session.sync(ann);
    await until(() => expect(issues).toEqual(["cleanup-unconfirmed", "cleanup-unconfirmed"]));
    server.lost.clear();
    // The attempt of this period is used up. Leaving and coming back opens another one, in which a
    // new setup may try.
    session.setForeground(false);
    session.setForeground(true);
    await until(() => expect(registered()).toHaveLength(1));
    expect(await session.stop()).toEqual({ confirmed: true });
  }, 20_000);
});

describe("a sign-out without an answer from the push calls", () => {
  it("is settled by the end of the sign-in on the server", async () => {
    const ann = await signedInAccount("Ann", server.fetch);
    const ben = await signedInAccount("Ben", server.fetch);
    session.sync(ann);
    await until(() => expect(registered()).toHaveLength(1));
    // Taken before the stop, because it is bound to the obligation of the current owner, which
    // stop clears.
    const consume = session.captureSessionRevocationConsumer();
    const capture = ann.api.captureSessionRevocation(ann.scope);
    expect(session.armSessionRevocation(capture)).toBe(true);
    server.lost.add("/v1/push-devices/");
    expect(await session.stop()).toEqual({ confirmed: false });
    const other = ben.api.captureSessionRevocation(ben.scope);
    // After the stop there is no owner and so no obligation to pass on; the capture of another
    // account is turned down.
    expect(session.armSessionRevocation(other)).toBe(false);

    // The proof that Ann's sign-in has ended settles what the lost push call left open, so Ben is
    // no longer blocked.
    expect(consume(await capture.revoke(new AbortController().signal))).toBe(true);
    server.lost.clear();
    session.sync(ben);
    await until(() => expect(registered()).toContain(ben.scope.userId));
    expect(await session.stop()).toEqual({ confirmed: true });
  }, 20_000);

  it("is tried again when the person is back, until the server has ended the sign-in", async () => {
    const ann = await signedInAccount("Ann", server.fetch);
    const ben = await signedInAccount("Ben", server.fetch);
    session.sync(ann);
    await until(() => expect(registered()).toHaveLength(1));
    session.armSessionRevocation(ann.api.captureSessionRevocation(ann.scope));
    // This wider path also covers the call that ends the sign-in, so neither way can confirm the
    // sign-out.
    server.lost.add("/v1/");
    expect(await session.stop()).toEqual({ confirmed: false });
    server.lost.clear();
    session.setForeground(false);
    // The new period allows one more try at the revocation, begun before Ben is synced.
    session.setForeground(true);
    session.sync(ben);
    await until(() => expect(registered()).toContain(ben.scope.userId));
  }, 20_000);
});

it("registers nothing with a listener that may never go away", async () => {
  provider.canSubscribe = false;
  session.sync(await signedInAccount("Ann", server.fetch));
  await until(() => expect(issues).toEqual(["registration-unconfirmed"]));
  // After a failed subscribe the provider scope stays orphaned, so no stop on this provider object
  // can be confirmed again.
  expect(await session.stop()).toEqual({ confirmed: false });
  expect(registered()).toEqual([]);
});
