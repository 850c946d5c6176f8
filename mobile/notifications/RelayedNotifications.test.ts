import { randomUUID } from "node:crypto";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { RelayEnvelope } from "../../core/api/relayRecords";
import { DEFAULT_TAP } from "../../platform/notificationsDoor";
import type { NotificationRelayAuthorization } from "./messages/relayAuthorization";
import { SignedIn, scope } from "./notificationFixtures";
import { createPushedMessages } from "./relay/pushedMessages";
import { connectRemoteNotifications } from "./relay/RemoteNotifications";
import { NOT_FOLLOWED } from "./relay/tapTarget";

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

const settled = () => vi.advanceTimersByTimeAsync(0);

/** The signed-in app with a binding at a relay that knows what its events stand for. */
class Bound extends SignedIn {
  readonly events = new Map<string, object>();
  lookups = 0;
  readonly #pushedMessages = createPushedMessages(Date.now);

  bind(change: Partial<NotificationRelayAuthorization> = {}): void {
    const login = { scopeKey: scope.scopeKey, generation: 1 };
    const authorization: NotificationRelayAuthorization = {
      ...login,
      localFcmIdentifier: async ({ clientMsgId }) => `velmar-relay:${clientMsgId}`,
      presentedFcmEnvelope: () => undefined,
      authorize: async (envelope) => {
        this.lookups += 1;
        const found = this.events.get((envelope as RelayEnvelope).eventId);
        return found && { schemaVersion: 1, ...login, ...found };
      },
      ...change,
    };
    this.draw({
      relay: {
        authorization,
        source: undefined,
        clicksHandledExternally: false,
        connect: connectRemoteNotifications,
        pushedMessages: this.#pushedMessages,
      },
    });
  }

  event(found: object): RelayEnvelope {
    const eventId = randomUUID();
    this.events.set(eventId, found);
    const bindingId = "11111111-1111-4111-8111-111111111111";
    return { schemaVersion: 1, kind: "velmar-relay", bindingId, revision: 1, eventId };
  }

  /** The relay pushes for a message. */
  async push(clientMsgId: string, conversationId = "ann"): Promise<void> {
    const message = { kind: "velmar-message", conversationId, clientMsgId };
    const arriving = this.phone.push(`push-${clientMsgId}`, this.event(message));
    await settled();
    await arriving;
  }

  get shown(): string[] {
    return [...this.phone.shown.keys(), ...this.phone.pushed.keys()];
  }
}

it("shows a message once, whether the push or the message comes first", async () => {
  const app = new Bound();
  app.bind();
  app.receive({ clientMsgId: "m1" });
  await settled();
  await app.push("m1");
  expect(app.shown).toEqual(["velmar-relay:m1"]);

  app.hold({ clientMsgId: "m2" });
  await app.push("m2");
  app.report({ clientMsgId: "m2" });
  await settled();
  expect(app.shown).toEqual(["velmar-relay:m1", "push-m2"]);
});

it("shows no second one for what the system has presented by itself", async () => {
  const app = new Bound();
  app.bind();
  const name = "expo-notifications://foreign_notifications?tag=velmar-relay%3Am1&id=0";
  app.phone.pushed.set(name, undefined);
  app.receive({ clientMsgId: "m1" });
  await settled();
  expect(app.shown).toEqual([name]);
});

it.each<[string, (app: Bound) => void]>([
  ["without a binding", (app) => app.draw({ relay: undefined })],
  ["with the binding of an earlier sign-in", (app) => app.bind({ generation: 0 })],
  ["for a muted chat", (app) => app.session.changeChat("ann", { notificationsMuted: true })],
  ["for the chat on the screen", (app) => app.draw({ activeConversationId: "ann" })],
  ["after the sign-out", (app) => app.leave()],
])("shows nothing that is pushed %s", async (_, prepare) => {
  const app = new Bound();
  app.bind();
  app.hold({ clientMsgId: "m1" });
  prepare(app);
  await app.push("m1");
  expect(app.shown).toEqual([]);
});

it("takes a pushed notification down once its message is read, and asks for each only once", async () => {
  const app = new Bound();
  app.bind();
  app.hold({ clientMsgId: "m1" });
  await app.push("m1");
  expect(app.shown).toEqual(["push-m1"]);
  app.session.change({ recoveryRevision: 1 });
  await vi.advanceTimersByTimeAsync(1000);
  app.session.changeChat("ben", { title: "Ben" });
  await vi.advanceTimersByTimeAsync(1000);
  app.session.changeChat("ben", { title: "Benny" });
  await vi.advanceTimersByTimeAsync(1000);
  expect([app.shown, app.lookups]).toEqual([["push-m1"], 2]);

  app.session.changeChat("ann", { unreadCount: 0 });
  await vi.advanceTimersByTimeAsync(1000);
  expect(app.shown).toEqual([]);
});

it("looks up twelve notifications a minute", async () => {
  const app = new Bound();
  app.bind();
  for (let count = 0; count < 15; count += 1) {
    app.phone.pushed.set(`push-${count}`, app.event({}));
  }
  app.session.changeChat("ben", { title: "Ben" });
  await vi.advanceTimersByTimeAsync(1000);
  app.session.changeChat("ben", { title: "Benny" });
  await vi.advanceTimersByTimeAsync(1000);
  expect(app.lookups).toBe(12);
  await vi.advanceTimersByTimeAsync(60_000);
  app.session.changeChat("ben", { title: "Ben" });
  await vi.advanceTimersByTimeAsync(1000);
  expect(app.lookups).toBe(24);
});

it("drops a tap that could not be looked up, and says so", async () => {
  const app = new Bound();
  const data = app.event({ kind: "velmar-message", conversationId: "ann", clientMsgId: "m1" });
  const request = { identifier: "push", trigger: { type: "push" }, content: { data } };
  app.phone.startingTap = { actionIdentifier: DEFAULT_TAP, notification: { request } };
  app.bind({ authorize: () => Promise.reject(new Error("No connection")) });
  await settled();
  expect(app.issues).toEqual([NOT_FOLLOWED]);
  app.bind();
  await settled();
  expect(app.opened).toEqual([]);
});

it("leads from a pushed request to its page, and says when the first tap is dealt with", async () => {
  const phone = new Bound().phone;
  const app = new Bound(phone);
  const target = { kind: "group-requests", groupId: "g" };
  const data = app.event({ kind: "velmar-application", target });
  const request = { identifier: "push", trigger: { type: "push" }, content: { data } };
  phone.startingTap = { actionIdentifier: DEFAULT_TAP, notification: { request } };
  const initialResponseHandled = vi.fn(() => expect(app.opened).toEqual(["requests of g"]));
  app.bind({ initialResponseHandled });
  await settled();
  expect(initialResponseHandled).toHaveBeenCalledExactlyOnceWith();
});
