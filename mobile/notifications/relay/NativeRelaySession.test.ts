/*
 * Plays whole lives of a relay registration: consent, renewal, token changes, outages, sign-out,
 * change of account and restart. A fake phone and one or more fake home servers stand around the
 * session, and time moves by pass(). What counts in the end is that three places agree: the
 * bindings registered at the home server, the tokens held by the relay and the ledger on the
 * phone. Session calls are therefore usually started, given time, and awaited afterwards.
 */
import { randomUUID } from "node:crypto";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { MINUTE, pass, RelayPhone, signIn, TestHomeServer } from "./relaySessionFixtures";

let phone: RelayPhone;
let home: TestHomeServer;

beforeEach(() => {
  vi.useFakeTimers();
  phone = new RelayPhone();
  home = new TestHomeServer();
});

afterEach(() => {
  vi.useRealTimers();
});

/** Ann is signed in, wants notifications and has a binding. */
async function registered(input = signIn(home, "ann")) {
  // The default account is Ann on the shared home server; other tests pass in another sign-in to
  // make the session change accounts.
  phone.session.sync(input);
  await pass();
  // Not awaited at once: on a fake clock the promise could wait for a timer that nobody moves.
  const consenting = phone.session.setConsent(true);
  await pass();
  await consenting;
  expect(phone.phase).toBe("registered");
  return { input, authorization: phone.session.view.authorization! };
}

/** A push of the relay for the binding that the home server has registered. */
function pushed(event: object = { conversationId: "ben", clientMsgId: "m1" }) {
  const eventId = randomUUID();
  // The event is kept at the home server, and the push carries just its id, so its content has to
  // be looked up.
  home.events.set(eventId, event);
  // A registered binding is written as id and revision joined by a dot, such as one ending in .1
  // for the first revision. With nothing registered the id is empty and the revision NaN.
  const [bindingId = "", revision] = (home.registered[0] ?? "").split(".");
  return {
    schemaVersion: 1,
    kind: "velmar-relay",
    bindingId,
    revision: Number(revision),
    eventId,
  };
}

async function ledgerSize() {
  return (await phone.ledger.persistence.entries()).length;
}

async function expectNothingLeft() {
  // Compared as one object, so that a failure shows which of the three places still holds
  // something.
  expect({ home: home.registered, relay: phone.pushedTo, ledger: await ledgerSize() }).toEqual({
    home: [],
    relay: [],
    ledger: 0,
  });
}

it("binds nothing before the account consents", async () => {
  phone.session.sync(signIn(home, "ann"));
  await pass();
  expect(phone.phase).toBe("disabled");
  // Being signed in with notifications wanted is not enough: without the consent the home server
  // is not even called.
  expect(home.calls).toEqual([]);
});

it("looks up what is pushed for the registered binding, and nothing else", async () => {
  const { authorization } = await registered();
  const push = pushed();
  expect(await authorization.authorize(push)).toEqual({
    schemaVersion: 1,
    kind: "velmar-message",
    scopeKey: signIn(home, "ann").scope.scopeKey,
    generation: 1,
    conversationId: "ben",
    clientMsgId: "m1",
  });
  // An event with a kind of its own becomes an application target instead of a message.
  const target = { kind: "group-requests", groupId: "g" };
  expect(await authorization.authorize(pushed(target))).toMatchObject({
    kind: "velmar-application",
    target,
  });

  const { calls } = home;
  // Counted before the foreign pushes, to show that they are turned down without a call to the
  // home server: a wrong revision, an unknown binding and a surplus field.
  const asked = calls.length;
  for (const foreign of [
    { ...push, revision: 2 },
    { ...push, bindingId: randomUUID() },
    { ...push, more: 1 },
  ]) {
    expect(await authorization.authorize(foreign)).toBeUndefined();
  }
  expect(calls.length).toBe(asked);
});

it("asks for a presented notification only when it is told to", async () => {
  const { authorization } = await registered();
  const push = pushed();
  // The event now exists among the presented ones alone, so the plain lookup ends in a 404 and the
  // one for presented notifications finds it.
  home.events.clear();
  home.presented.set(push.eventId, { kind: "friend-requests" });
  await expect(authorization.authorize(push)).rejects.toMatchObject({ status: 404 });
  expect(await authorization.authorize(push, "presented-read")).toMatchObject({
    target: { kind: "friend-requests" },
  });
});

it("names a local notification as the relay names its own, for this sign-in only", async () => {
  const { authorization } = await registered();
  const { scopeKey } = authorization;
  const message = { scopeKey, generation: 1, conversationId: "ben", clientMsgId: "m1" };
  const name = await authorization.localFcmIdentifier?.(message);
  // The name has the shape of a UUID of version 8: the third group starts with 8 and the fourth
  // with 8, 9, a or b.
  expect(name).toMatch(/^velmar-relay:[0-9a-f]{8}-[0-9a-f]{4}-8[0-9a-f]{3}-[89ab]/);
  expect(await authorization.localFcmIdentifier?.({ ...message, generation: 2 })).toBeUndefined();
  // Encoding turns the colon of the name into %3A, as in an identifier listed by Android. The
  // envelope can be read back with id=0 but not with id=1.
  const listed = `expo-notifications://foreign_notifications?tag=${encodeURIComponent(name!)}&id=`;
  expect(authorization.presentedFcmEnvelope?.(`${listed}0`)).toMatchObject({ revision: 1 });
  expect(authorization.presentedFcmEnvelope?.(`${listed}1`)).toBeUndefined();
});

it("renews the binding a minute before it ends, and lets the relay push to the new one alone", async () => {
  const { authorization } = await registered();
  const [first] = home.registered;
  // The binding lasts an hour. One millisecond before the 59th minute nothing has changed yet, and
  // the next millisecond brings the renewal.
  await pass(59 * MINUTE - 1);
  expect(home.registered).toEqual([first]);
  await pass(1);
  // A renewal keeps the id of the binding and raises its revision from 1 to 2.
  expect(home.registered).toEqual([first?.replace(".1", ".2")]);
  expect([...phone.relay.tokens.keys()]).toEqual(home.registered);
  expect(await ledgerSize()).toBe(1);
  // An authorization is tied to the revision it was made for. The old object turns the new push
  // down, and the one now in the view accepts it.
  expect(await authorization.authorize(pushed())).toBeUndefined();
  expect(await phone.session.view.authorization?.authorize(pushed())).toBeDefined();
});

it("says whether pushes arrive, for as long as the binding is registered", async () => {
  phone.getsPushes = false;
  await registered();
  expect(phone.session.view.fcmHealth).toEqual({ phase: "checking" });
  // As long as a health probe waits for its push.
  await pass(12_000);
  expect(phone.session.view.fcmHealth).toMatchObject({ reason: "timeout" });
  phone.getsPushes = true;
  // The pause after a first failure is a minute plus at most 30 s, so two minutes are sure to
  // contain the next probe.
  await pass(2 * MINUTE);
  expect(phone.session.view).toMatchObject({
    phase: "registered",
    fcmHealth: { phase: "available" },
  });
  phone.session.sync(undefined);
  // Counted after the account is gone: ten more minutes may not bring another view, so no health
  // timer has survived.
  const views = phone.views.length;
  await pass(10 * MINUTE);
  expect(phone.views.length).toBe(views);
  expect(phone.session.view.fcmHealth).toBeUndefined();
});

it("waits for a binding that lasts longer than a timer can", async () => {
  // This is 60 days. Timers hold their delay in a signed 32-bit number, about 24.8 days, and a
  // longer delay fires almost at once. An uncut wait would renew again and again, which the
  // unchanged count of calls rules out.
  home.lasts = 60 * 24 * 60 * MINUTE;
  await registered();
  const calls = home.calls.length;
  await pass(10 * MINUTE);
  expect(home.calls.length).toBe(calls);
});

it("binds a new token, also one that comes while the old one is being bound", async () => {
  home.before = async (operation) => {
    if (operation !== "confirm") return;
    // The hook takes itself away first; otherwise the confirmation of the second token would
    // change the token again.
    home.before = async () => undefined;
    phone.changeToken("second-token");
  };
  await registered();
  await pass();
  // The first token may not remain at the relay beside the second.
  expect(phone.pushedTo).toEqual(["second-token"]);
  phone.changeToken("third-token");
  await pass();
  expect(phone.pushedTo).toEqual(["third-token"]);
  expect(phone.phase).toBe("registered");
});

it("rests when notifications are forbidden, whatever the token does", async () => {
  await registered();
  phone.isAllowed = false;
  // The changed token makes the session look again, and it then finds that notifications are
  // forbidden.
  phone.changeToken("second-token");
  await pass();
  expect(phone.phase).toBe("waiting-permission");
  const views = phone.views.length;
  await pass(MINUTE);
  // No new view within a minute shows that the session rests and does not keep trying.
  expect(phone.views.length).toBe(views);
});

it("does not call a binding registered whose token the push service has refused", async () => {
  home.before = async (operation) => {
    if (operation !== "confirm") return;
    // The refusal comes in the middle of the confirmation, so the home server's answer alone would
    // look like success.
    for (const { onInvalid } of phone.listeners) onInvalid();
  };
  phone.session.sync(signIn(home, "ann"));
  await pass();
  const consenting = phone.session.setConsent(true);
  await pass();
  await consenting;
  expect(phone.phase).toBe("unconfirmed");

  home.before = async () => undefined;
  phone.session.retry();
  await pass();
  expect(phone.phase).toBe("registered");
  // The retry leaves one token at the relay, not a second one beside the refused one.
  expect(phone.pushedTo).toHaveLength(1);
});

it.each(["grant", "confirm", "revoke"] as const)(
  "leaves no second binding when the home server is away at %s",
  async (operation) => {
    home.fails.add(operation);
    // Something has to go wrong first for there to be a binding to take back, so the confirmation
    // fails as well.
    if (operation === "revoke") home.fails.add("confirm");
    phone.session.sync(signIn(home, "ann"));
    await pass();
    const consenting = phone.session.setConsent(true);
    await pass();
    await consenting;
    expect(phone.phase).toBe("unconfirmed");
    phone.session.retry();
    await pass();
    // If the revocation itself fails, the session names the old binding as the obstacle and not
    // the new registration.
    expect(phone.phase).toBe(operation === "revoke" ? "cleanup-unconfirmed" : "unconfirmed");

    home.fails.clear();
    phone.session.retry();
    await pass();
    expect(phone.phase).toBe("registered");
    // Whatever the failed attempts left behind is gone: the relay and the home server hold the
    // same binding, and the ledger has one entry.
    expect([...phone.relay.tokens.keys()]).toEqual(home.registered);
    expect(await ledgerSize()).toBe(1);
  },
);

// Each row breaks the expired binding at another place; in all of them a new one must come about.
it.each<[string, () => void]>([
  ["the home server has forgotten the expired binding", () => home.bindings.clear()],
  ["the relay has forgotten it", () => phone.relay.tokens.clear()],
  [
    "the relay does not confirm its end",
    () => {
      phone.relay.revokes = false;
    },
  ],
])("binds anew when %s", async (_, happen) => {
  await registered();
  await pass(59 * MINUTE);
  const [first = ""] = home.registered;
  // One renewal has taken place, so the binding is at its second revision.
  expect(first).toMatch(/\.2$/);
  phone.session.setForeground(false);
  // A day in the background is far longer than the hour of a binding, so it ends without a
  // renewal.
  await pass(24 * 60 * MINUTE);
  happen();
  phone.session.setForeground(true);
  await pass();
  expect(phone.phase).toBe("registered");
  // The home server may still list the old binding in some rows, so it is filtered out before the
  // new one is looked for at the relay.
  const [bound] = home.registered.filter((binding) => binding !== first);
  expect(phone.relay.tokens.has(bound ?? "")).toBe(true);
  expect(await ledgerSize()).toBe(1);
});

it("starts anew after the app has left the front in the middle", async () => {
  home.before = async (operation) => {
    // The app leaves the front just before the home server confirms, with the binding half made.
    if (operation === "confirm") phone.session.setForeground(false);
  };
  phone.session.sync(signIn(home, "ann"));
  await pass();
  // Left unawaited, since the registration stays stuck while the app is in the background.
  void phone.session.setConsent(true);
  await pass(MINUTE);
  expect(phone.phase).toBe("registering");

  home.before = async () => undefined;
  phone.session.setForeground(true);
  await pass();
  expect(phone.phase).toBe("registered");
  expect([...phone.relay.tokens.keys()]).toEqual(home.registered);
});

it("revokes everything when the consent is withdrawn", async () => {
  const { authorization } = await registered();
  const push = pushed();
  const withdrawing = phone.session.setConsent(false);
  // Checked before any time passes: the device stops listening and authorizing at once, whatever
  // the servers answer later.
  expect(phone.phase).toBe("disabled");
  expect(phone.listeners.size).toBe(0);
  expect(await authorization.authorize(push)).toBeUndefined();
  await pass();
  await withdrawing;
  await expectNothingLeft();
});

it("says that a withdrawal has not reached the relay, and revokes the rest later", async () => {
  await registered();
  phone.relay.isAway = true;
  // The expectation is attached before time moves. A rejection during pass() would otherwise have
  // no handler yet and be reported as unhandled.
  const withdrawing = expect(phone.session.setConsent(false)).rejects.toThrow(
    "旧通知转发解绑尚未确认。",
  );
  await pass();
  await withdrawing;
  expect(phone.phase).toBe("cleanup-unconfirmed");
  phone.relay.isAway = false;
  // Even without an account the session goes on with what it still has to revoke.
  phone.session.sync(undefined);
  await pass();
  await expectNothingLeft();
});

it("keeps a consent that is given while its withdrawal still runs", async () => {
  await registered();
  // Both are called in the same turn, so the consent arrives before the withdrawal has done its
  // work. The later call decides.
  const changes = [phone.session.setConsent(false), phone.session.setConsent(true)];
  await pass();
  await Promise.all(changes);
  expect(phone.phase).toBe("registered");
  expect([...phone.relay.tokens.keys()]).toEqual(home.registered);
  // The relay and the home server could also agree on two bindings, so the number is checked too.
  expect(home.registered).toHaveLength(1);
});

it("revokes the binding of one account before the next one gets its own", async () => {
  const { authorization } = await registered();
  const push = pushed();
  const homeOfBen = new TestHomeServer();
  // Ben has a home server of his own, while the relay is shared. Both therefore have to be looked
  // at to see that Ann's binding is gone.
  await registered(signIn(homeOfBen, "ben"));
  expect(await authorization.authorize(push)).toBeUndefined();
  expect(home.registered).toEqual([]);
  expect([...phone.relay.tokens.keys()]).toEqual(homeOfBen.registered);
});

it("revokes after a sign-out what it could not revoke during it", async () => {
  await registered();
  phone.relay.isAway = true;
  home.fails.add("revoke");
  // Taken before the stop; it is called further down, once the server has ended the sign-in.
  const consume = phone.session.captureSessionRevocationConsumer();
  const stopping = phone.session.stop();
  await pass();
  // A stop that could not revoke everything answers false and does not reject.
  expect(await stopping).toBe(false);
  expect(await phone.session.retryCleanup()).toBe(false);

  // The server has ended the sign-in, and its grants with it.
  consume();
  phone.relay.isAway = false;
  const cleaning = phone.session.retryCleanup();
  await pass();
  // The home server still refuses to revoke at this point. The cleanup can finish because the
  // consumer has settled that half, which leaves the relay.
  expect(await cleaning).toBe(true);
  expect([phone.pushedTo, await ledgerSize()]).toEqual([[], 0]);
});

it("binds the next account after a sign-out without a network, and lets go of the first", async () => {
  await registered();
  // With the status failing too, the session cannot find out what the home server still holds.
  home.fails.add("revoke").add("status");
  phone.relay.isAway = true;
  const stopping = phone.session.stop();
  await pass();
  expect(await stopping).toBe(false);

  // The sign-in is gone from this device, and nothing can be revoked with it.
  home.isExpired = true;
  phone.relay.isAway = false;
  const homeOfBen = new TestHomeServer();
  await registered(signIn(homeOfBen, "ben"));
  // Ann's old binding no longer gets pushes from the relay, although her sign-in could not be used
  // to revoke it.
  expect([...phone.relay.tokens.keys()]).toEqual(homeOfBen.registered);
});

it("binds no account while the one before is still bound", async () => {
  await registered();
  // The relay can be reached here; the refusal of Ann's home server alone is enough to hold Ben
  // back.
  home.fails.add("revoke");
  const homeOfBen = new TestHomeServer();
  phone.session.sync(signIn(homeOfBen, "ben"));
  await pass();
  const consenting = phone.session.setConsent(true);
  await pass();
  await consenting;
  expect(phone.phase).toBe("cleanup-unconfirmed");
  // Ben's server has not heard of the phone yet: the old binding goes first, and no grant is asked
  // for before that.
  expect(homeOfBen.calls).toEqual([]);

  home.fails.clear();
  // One retry does both steps, the overdue revocation and then the registration of Ben.
  phone.session.retry();
  await pass();
  expect(phone.phase).toBe("registered");
  expect(home.registered).toEqual([]);
  expect([...phone.relay.tokens.keys()]).toEqual(homeOfBen.registered);
});

/** The app ends with the sign-in kept, and starts again. */
async function restarted() {
  const { input } = await registered();
  // The detachment keeps the binding in place at the server and the relay, which is what the next
  // run resumes.
  expect(phone.session.detachForResume(input.api)).toBe(true);
  await pass(MINUTE);
  phone.start();
  // The same account signs in again, now marked as one whose binding may already exist.
  const restored = { ...signIn(home, "ann"), resumeExistingBinding: true };
  phone.session.sync(restored);
  await pass();
  return restored;
}

it("looks up the tap that started the app with the binding of the last run, and keeps it", async () => {
  await restarted();
  const bound = home.registered;
  const { authorization } = phone.session.view;
  // The tap can be looked up before the registration is finished, by means of the binding from the
  // last run.
  expect(await authorization?.authorize(pushed())).toMatchObject({ conversationId: "ben" });
  // Tells the session that the tap has been dealt with; it then goes on to registered.
  authorization?.initialResponseHandled?.();
  await pass();
  expect(phone.phase).toBe("registered");
  expect(home.registered).toEqual(bound);
  expect([...phone.relay.tokens.keys()]).toEqual(bound);
  // The single grant is that of the first run, so resuming has asked for no new one.
  expect(home.calls.filter((call) => call === "grant")).toHaveLength(1);
});

it("resumes the same binding again when nobody says what became of the tap", async () => {
  await restarted();
  const bound = home.registered;
  // Without word of the tap the session gives up waiting within these six seconds, but it leaves
  // the binding alone.
  await pass(6000);
  expect(phone.phase).toBe("unconfirmed");
  phone.session.retry();
  await pass();
  // The retry offers a fresh authorization, and this time the tap is reported as handled.
  phone.session.view.authorization?.initialResponseHandled?.();
  await pass();
  expect(phone.phase).toBe("registered");
  expect(home.registered).toEqual(bound);
});

it("keeps a resumed binding that an earlier owner could not revoke", async () => {
  const input = await restarted();
  phone.session.view.authorization?.initialResponseHandled?.();
  await pass();
  const bound = home.registered;
  home.fails.add("revoke");
  phone.relay.isAway = true;
  // Switching notifications off asks for a revocation that neither side can carry out, so it stays
  // open.
  phone.session.sync({ ...input, enabled: false });
  await pass();
  home.fails.clear();
  phone.session.sync(input);
  await pass();
  // The relay comes back after the binding has been taken up again. The open revocation may not
  // strike it now, or the account would lose the binding it is using.
  phone.relay.isAway = false;
  phone.session.view.authorization?.initialResponseHandled?.();
  await pass();
  expect(phone.phase).toBe("registered");
  expect(home.registered).toEqual(bound);
  expect([...phone.relay.tokens.keys()]).toEqual(bound);
});

it("detaches only from a binding that can be resumed", async () => {
  const { input } = await registered();
  // The same account, but the api of another sign-in: the binding is not given up for it.
  expect(phone.session.detachForResume(signIn(home, "ann").api)).toBe(false);
  // After its token is refused the binding is no longer worth resuming, even for the right api.
  for (const { onInvalid } of phone.listeners) onInvalid();
  expect(phone.session.detachForResume(input.api)).toBe(false);
  // A refused detachment changes nothing: the session still listens for tokens.
  expect(phone.listeners.size).toBe(1);
});
