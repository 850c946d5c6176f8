import { randomBytes, randomUUID } from "node:crypto";
import { afterEach, beforeEach, expect, it } from "vitest";
import {
  createTestService,
  TEST_PASSWORD,
  type TestService,
  type TestUser,
} from "../../e2e/testService";
import { DEFAULT_TAP, type NotificationTap } from "../../platform/notificationsDoor";
import { relayEventId } from "../../server/home/pushRelay";
import { revokeSession } from "../../server/home/sessions";
import { MessageNotifications } from "../notifications/MessageNotifications";
import { FakePhone, preferences } from "../notifications/notificationFixtures";
import { createPushInstallation } from "../notifications/push/pushInstallation";
import type { ConfiguredPushProvider } from "../notifications/push/remotePushProvider";
import { createNativeRelayClient } from "../notifications/relay/relayClient";
import { relayConfiguration } from "../notifications/relay/relayFixtures";
import { createNativeRelayPersistence } from "../notifications/relay/relayLedger";
import { createRelayParts } from "../notifications/relay/relayParts";
import { createRelayOwnerSecret } from "../notifications/relay/relaySecrets";
import { TestRelay } from "../notifications/relay/relaySessionFixtures";
import { createNativeGroupJoinJournal } from "./account/nativeGroupJoinJournal";
import { type RunningRoot, sha256Hex, startRoot, TestDevice } from "./rootFixtures";

const DAY = 86_400_000;
const nobody: ReadonlySet<string> = new Set();

let ahead: number;
const now = () => Date.now() + ahead;
let service: TestService;
let relay: TestRelay;
let phone: FakePhone;
let device: TestDevice;
let running: RunningRoot | undefined;
let isHomeAway: boolean;

beforeEach(() => {
  ahead = 0;
  isHomeAway = false;
  service = createTestService({ now });
  relay = new TestRelay();
  phone = new FakePhone();
  device = new TestDevice();
});

afterEach(async () => {
  running?.close();
  running = undefined;
  await service.close();
});

const provider: ConfiguredPushProvider = {
  availability: "configured",
  platform: "android",
  provider: "fcm",
  appId: relayConfiguration.appId,
  environment: relayConfiguration.environment,
  readToken: async () => ({
    provider: "fcm",
    kind: "fcm-registration-token",
    token: "token-of-the-phone",
  }),
  subscribe: () => ({ remove: () => undefined }),
};

/** The app of a build with a relay, with what its signed-in pages do for notifications. */
async function start(): Promise<RunningRoot> {
  const ledger = createNativeRelayPersistence({ ...device.secureStore, digest: sha256Hex });
  const { library } = service;
  const fetch: TestService["fetch"] = (...request) =>
    isHomeAway ? Promise.reject(new TypeError("No network")) : service.fetch(...request);
  const app = startRoot({ library, fetch }, device, {
    backgroundOnly: false,
    relayCleanup: undefined,
    appState: phone.appState,
    startRelay: async (changed) =>
      createRelayParts(
        {
          central: createNativeRelayClient(relayConfiguration, relay.transport),
          persistence: ledger,
          provider,
          installationId: createPushInstallation(device.files, randomUUID),
          permission: async () => true,
          randomUUID,
          ownerSecret: () => createRelayOwnerSecret(randomBytes),
          hashToken: sha256Hex,
          changed,
          now,
        },
        phone.notifications,
      ),
  });
  running = app;
  const notifications = new MessageNotifications(phone);

  const draw = () => {
    const { root, state, im } = app;
    const { selected, snapshot, user, busy, relayView } = state;
    const { taps, notifications: relayed } = root.relay ?? {};
    taps?.update({
      enabled: true,
      api: selected?.api,
      snapshot,
      signedIn: user !== undefined,
      busy,
      reauthenticate: root.reauthenticateForNotification,
      issue: root.showNotice,
    });
    if (!selected || !user || !snapshot?.scope) return notifications.stop();
    if (snapshot.phase === "ready") root.updateRemotePushEnabled(true);
    notifications.update({
      session: selected.session,
      snapshot,
      messageReceptions: im,
      preferences: preferences(),
      userId: user.openImUserId,
      suppressedUserIds: nobody,
      activeApplication: undefined,
      relay: relayed && { ...relayed, authorization: relayView?.authorization },
      remoteClickPending: taps?.getSnapshot().pending ?? false,
      onConversation: () => undefined,
      onUnlistedChat: () => undefined,
      onFriendRequests: () => undefined,
      onGroupRequests: () => undefined,
      onError: root.showNotice,
    });
  };
  let isDue = false;
  const drawSoon = () => {
    if (isDue) return;
    isDue = true;
    queueMicrotask(() => {
      isDue = false;
      if (running === app) draw();
    });
  };
  app.root.subscribe(drawSoon);
  await app.until((state) => !state.busy && !state.recentServers.loading);
  app.root.relay?.taps?.subscribe(drawSoon);
  drawSoon();
  return app;
}

/** The program ends as a phone ends it. */
function close(app: RunningRoot): void {
  running = undefined;
  app.close();
}

const isRegistered = (app: RunningRoot) =>
  app.until(({ relayView }) => relayView?.phase === "registered");

/** Ann is registered, and wants to be told of her messages through the relay. */
async function annWithRelay(): Promise<{ app: RunningRoot; ben: TestUser }> {
  const app = await start();
  await app.root.discover();
  app.root.switchMode();
  app.root.editUsername("Ann_1");
  app.root.editDisplayName("Ann");
  app.root.editPassword(TEST_PASSWORD);
  await app.root.authenticate();
  const { selected, snapshot, user } = await app.until(
    ({ relayView }) => relayView?.consent === false,
  );
  const { openImUserId } = user!;
  relay.readGrant = (grant) => {
    const bindings = [...service.hub.tables.relayBinding.of(openImUserId)];
    const [bindingId, row] = bindings.find(([, { grant: known }]) => known === grant)!;
    return { bindingId, revision: row.revision, expiresAtMs: row.expiresAtMs };
  };
  const { scope, generation } = snapshot!;
  const login = { selected: selected!, scopeKey: scope?.scopeKey, generation };
  await app.root.setRelayConsent(login, true);
  await isRegistered(app);

  const ben = await service.user("Ben");
  await ben.im.addFriend({ toUserID: openImUserId, reqMsg: "" });
  const answer = { fromUserId: ben.id, decision: "accept" } as const;
  const { session } = selected!;
  await session.listFriendApplications({ direction: "incoming", limit: 20 });
  await session.respondFriendApplication(answer);
  return { app, ben };
}

/** Ben writes, and the relay pushes: the tap on what the phone shows. */
async function tapOnMessage(app: RunningRoot, ben: TestUser, text: string) {
  const { user, selected } = app.state;
  const { clientMsgID } = await ben.send({ user: user!.openImUserId }, text);
  const { snapshot } = await app.until((state) =>
    state.snapshot?.conversations.some(
      ({ latestMessage }) => latestMessage?.clientMsgId === clientMsgID,
    ),
  );
  const conversationId = snapshot!.conversations[0]!.id;
  const [name = ""] = relay.tokens.keys();
  const [bindingId = "", revision] = name.split(".");
  const binding = { bindingId, revision: Number(revision) };
  const { instanceId } = selected!.instance;
  const eventId = relayEventId(instanceId, binding, conversationId, clientMsgID);
  const data = { schemaVersion: 1, kind: "velmar-relay", ...binding, eventId };
  const request = { identifier: eventId, trigger: { type: "push" }, content: { data } };
  const tap: NotificationTap = { actionIdentifier: DEFAULT_TAP, notification: { request } };
  return { tap, conversationId };
}

/** A request to join a group that got no answer. */
async function keepUnansweredJoin({ state }: RunningRoot): Promise<void> {
  const storage = device.secureStore;
  const journal = createNativeGroupJoinJournal({ storage, sha256Hex, randomUuid: randomUUID });
  const scope = state.snapshot?.scope;
  if (!scope || !state.user) throw new Error("Nobody is signed in");
  const clientOperationId = randomUUID();
  await journal.save(scope, {
    version: 1,
    scopeKey: scope.scopeKey,
    applicantUserId: state.user.openImUserId,
    request: { groupId: "g", clientOperationId, message: "", groupCreatedAtMs: 1 },
    groupName: "Garden",
    startedAtMs: 1,
  });
}

it("registers anew after a sign-out without a network", async () => {
  const { app } = await annWithRelay();
  relay.isAway = true;
  isHomeAway = true;
  await app.root.logout();
  expect(app.state.notice).toContain("服务器会话撤销未确认");

  relay.isAway = false;
  isHomeAway = false;
  await app.root.discover();
  app.root.editUsername("Ann");
  app.root.editPassword(TEST_PASSWORD);
  await app.root.authenticate();
  await isRegistered(app);
  expect(relay.tokens.size).toBe(1);
});

it("shows the first page at once, also when the relay hangs", async () => {
  const { app } = await annWithRelay();
  relay.isAway = true;
  await app.root.logout();
  close(app);
  relay.isAway = false;
  relay.before = () => new Promise(() => undefined);
  const next = await start();
  expect(next.state.restoring).toBeUndefined();
});

it("wakes a phone for its account alone, from the consent to the sign-out", async () => {
  const { app, ben } = await annWithRelay();
  expect(relay.tokens.size).toBe(1);
  phone.appState.turn(false);
  const { tap, conversationId } = await tapOnMessage(app, ben, "Are you there?");

  // The sign-in has ended meanwhile: the tap waits for the next one, and so does what is not known yet.
  await keepUnansweredJoin(app);
  for (const [, , session] of service.hub.tables.session.entries()) {
    if (session.userID === app.state.user?.openImUserId) revokeSession(service.hub, session);
  }
  phone.appState.turn(true);
  phone.tap(tap);
  await app.until(({ user, busy }) => !user && !busy);
  expect(app.root.relay?.taps?.getSnapshot()).toMatchObject({ pending: true });
  expect(device.keptKeys.filter((key) => key.startsWith("velmar.group-joins"))).not.toEqual([]);
  app.root.editUsername("Ann");
  app.root.editPassword(TEST_PASSWORD);
  await app.root.authenticate();
  await isRegistered(app);
  await expect
    .poll(() => app.root.relay?.taps?.getSnapshot())
    .toMatchObject({ pending: false, chat: { conversationId } });
  expect(relay.tokens.size).toBe(1);

  // A day later the binding is about to end.
  const [bound] = relay.tokens.keys();
  phone.appState.turn(false);
  ahead += DAY - 30_000;
  phone.appState.turn(true);
  await expect.poll(() => [...relay.tokens.keys()]).toEqual([bound?.replace(/1$/, "2")]);
  await isRegistered(app);

  relay.isAway = true;
  await app.root.logout();
  expect(app.state.notice).toContain("MOBILE-RELAY-02");
  expect(relay.tokens.size).toBe(1);
  close(app);

  relay.isAway = false;
  await start();
  await expect.poll(() => device.secrets.get("velmar.relay.ledger.v1")).toBe("[]");
  expect(relay.tokens.size).toBe(0);
});

it("goes on with the same binding after a restart, and opens what was tapped to start the app", async () => {
  const { app, ben } = await annWithRelay();
  await app.root.updateKeepSignedIn(true);
  const { tap, conversationId } = await tapOnMessage(app, ben, "Good morning");
  const bound = [...relay.tokens.keys()];
  close(app);

  phone.startingTap = tap;
  const next = await start();
  expect(next.state.user?.displayName).toBe("Ann");
  await isRegistered(next);
  await expect
    .poll(() => next.root.relay?.taps?.getSnapshot())
    .toMatchObject({ pending: false, chat: { conversationId } });
  await expect
    .poll(() => next.state.relayView?.authorization?.initialResponseHandled)
    .toBe(undefined);
  expect(next.state.relayView?.phase).toBe("registered");
  expect([...relay.tokens.keys()]).toEqual(bound);
});

it("keeps a sign-in for ten years that was kept for one", async () => {
  const { app } = await annWithRelay();
  await app.root.updateKeepSignedIn(true);
  close(app);
  const kept = () => JSON.parse(device.secrets.get("ticket") ?? "");
  const { expiresAt } = kept();
  const earlier = expiresAt - 9 * 365 * DAY;
  for (const [id, , session] of service.hub.tables.session.entries()) {
    service.hub.store.put("session", id, "", { ...session, expiresAt: earlier });
  }
  device.secrets.set("ticket", JSON.stringify({ ...kept(), expiresAt: earlier }));
  await isRegistered(await start());
  await expect.poll(() => kept().expiresAt).toBe(expiresAt);
});
