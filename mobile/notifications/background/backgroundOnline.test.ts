/*
 * Drives the background service control, the connection recovery and the power state parser
 * against fakes, on a clock that moves only when a test moves it. signedIn joins a FakeService, a
 * FakeAppState and a FakeSession to one control, and a session.change is drawn into that control
 * at once. A test then alters one of the fakes, awaits settled() so that the pending promises run,
 * and looks at what the phone, the issues or the retries hold. Two tests build the recovery alone,
 * because they need its own clock or its exact delays.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { CoreError } from "../../../core/kernel/CoreError";
import { FakeAppState, FakeSession } from "../notificationFixtures";
import { BackgroundConnectionRecovery } from "./BackgroundConnectionRecovery";
import { BackgroundOnlineControl, type BackgroundOnlineInput } from "./BackgroundOnlineControl";
import { parseBackgroundPowerState } from "./powerState";

// The clock starts at zero, so Date.now() in a test reads as the milliseconds since it began.
beforeEach(() => {
  vi.useFakeTimers({ now: 0 });
});
afterEach(() => {
  vi.useRealTimers();
});

/**
 * Advancing by nothing runs the timers that are due and lets promise chains finish, while
 * Date.now() stays the same.
 */
const settled = () => vi.advanceTimersByTimeAsync(0);

/** The app's native side, which remembers what it was told. */
class FakeService {
  /**
   * Holds starts, stops and network watches in order. isRunning and update leave no trace here, so
   * a test sees an update only by the body.
   */
  readonly calls: string[] = [];
  readonly #listeners = new Set<(event: unknown) => void>();
  /**
   * The owner that the service runs for. Tests clear it by hand to play a system that ended the
   * service without telling the app.
   */
  running: string | undefined;
  /**
   * What start resolves with; the service runs only after exactly true.
   */
  answer: unknown = true;
  body = "";

  start = async (owner: string, title: string, body: string) => {
    this.calls.push(`start ${title}`);
    if (this.answer === true) this.running = owner;
    // The body is kept even when the start is refused, so a matching body alone doesn't prove that
    // the service runs.
    this.body = body;
    return this.answer;
  };
  stop = async (owner: string) => {
    this.calls.push("stop");
    // A stop that names an earlier owner leaves the service of the present one alone.
    if (this.running === owner) this.running = undefined;
  };
  isRunning = async (owner: string) => this.running === owner;
  update = async (owner: string, body: string) => {
    this.body = body;
    return this.running === owner;
  };
  watchNetwork = async () => this.calls.push("watch");
  unwatchNetwork = async () => this.calls.push("unwatch");

  onNetworkEvent = (listener: (event: unknown) => void) => {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  };
  /**
   * The owner defaults to whoever the service runs for at the moment of the call. Another name
   * plays an event that isn't meant for this control.
   */
  network(available: boolean, owner = this.running): void {
    for (const listener of this.#listeners) listener({ owner, available });
  }
}

/** The signed-in app on such a phone. */
function signedIn({ service = true, backgroundOnly = true, allowed = true } = {}) {
  const phone = new FakeService();
  const appState = new FakeAppState();
  const session = new FakeSession();
  const issues: string[] = [];
  const retries: number[] = [];
  // Each new owner takes the next name, so "owner-2" in a test proves that a second identity was
  // drawn.
  const names = ["owner-1", "owner-2"];
  const control = new BackgroundOnlineControl({
    module: service ? phone : undefined,
    onNetworkEvent: phone.onNetworkEvent,
    appState,
    backgroundOnly,
    isDeliveryAllowed: async () => allowed,
    randomUuid: () => names.shift() ?? "",
    // With a constant instead of chance, delays come out the same in every run and can be checked
    // exactly.
    random: () => 0,
  });
  let input: BackgroundOnlineInput = {
    session: session.controller,
    snapshot: session.snapshot,
    notificationsEnabled: true,
    english: true,
    onError: (issue) => issues.push(issue),
    retryFailedChat: async () => {
      retries.push(Date.now());
    },
  };
  const draw = (change: Partial<BackgroundOnlineInput> = {}) => {
    // Changes stay in `input` for later draws: after notificationsEnabled was set to false, a draw
    // caused by the session keeps it false. The snapshot is taken afresh from the session each
    // time.
    input = { ...input, ...change, snapshot: session.snapshot };
    control.update(input);
  };
  draw();
  session.subscribe(() => draw());
  return { phone, appState, session, issues, retries, control, draw };
}

describe("the service", () => {
  it("runs while the account has notifications, and says how the connection is", async () => {
    const { phone, session, control, draw } = signedIn();
    await settled();
    expect(control.getSnapshot()).toMatchObject({ available: true, enabled: true });
    expect(phone.body).toBe("Pelio Chat is receiving messages in the background");
    session.change({ phase: "reconnecting" });
    await settled();
    expect(phone.body).toBe("Connection interrupted; waiting to receive messages");
    session.change({ phase: "ready" });
    await settled();
    expect(phone.body).toBe("Pelio Chat is receiving messages in the background");
    draw({ notificationsEnabled: false });
    await settled();
    expect(phone.running).toBeUndefined();
    expect(control.getSnapshot().enabled).toBe(false);
  });

  it("begins with what it says while there is a connection, also when that has just gone", async () => {
    const { phone, session } = signedIn();
    // signedIn has already drawn once, yet this spy still has to see the start. That holds only
    // while the control calls start after a tick, and looks it up on the phone at that moment.
    const start = vi.spyOn(phone, "start");
    // Nothing is drawn yet.
    session.snapshot = { ...session.snapshot, phase: "reconnecting" };
    await settled();
    // The start carries the sentence for a working connection although the session is
    // reconnecting. A later update puts the interruption into the body, which is why the two lines
    // expect different texts.
    expect(start.mock.lastCall?.[2]).toMatch(/receiving messages/);
    expect(phone.body).toMatch(/interrupted/);
  });

  it("begins anew in another language, also while there is no connection", async () => {
    const { phone, session, draw } = signedIn();
    await settled();
    session.change({ phase: "reconnecting" });
    const start = vi.spyOn(phone, "start");
    draw({ english: false });
    await settled();
    // One start with the same owner replaces the texts, with no stop between. It again carries the
    // connected sentence, and the body is corrected afterwards.
    expect(start.mock.calls).toEqual([["owner-1", "栎聊后台在线", "栎聊正在后台接收消息"]]);
    expect(phone.body).toBe("连接恢复中，暂时无法接收新消息");
    expect(phone.calls).not.toContain("stop");
  });

  it.each(["failed", "auth-expired", "logging-out"] as const)(
    "stops when the session is %s",
    async (phase) => {
      const { phone, session } = signedIn();
      await settled();
      // Unlike "reconnecting", which keeps the service and changes its text, these phases end it.
      session.change({ phase });
      await settled();
      expect(phone.running).toBeUndefined();
    },
  );

  it("starts again when the system has ended it, once the person is back", async () => {
    const { phone, appState } = signedIn();
    await settled();
    // The system ends the service here. Going to the background must not revive it; coming back
    // must, under the same owner.
    phone.running = undefined;
    appState.turn(false);
    await settled();
    expect(phone.running).toBeUndefined();
    appState.turn(true);
    await settled();
    expect(phone.running).toBe("owner-1");
    expect(phone.calls).not.toContain("stop");
  });

  it("starts also when the person has left before the chats were there", async () => {
    const { phone, appState, session, issues, draw } = signedIn();
    await settled();
    draw({ notificationsEnabled: false });
    session.change({ phase: "connecting" });
    await settled();
    appState.turn(false);
    draw({ notificationsEnabled: true });
    // The start is refused while the app is in the background. That is expected there, so no issue
    // may reach the person.
    phone.answer = false;
    session.change({ phase: "ready" });
    await settled();
    // Android allows it for some seconds only.
    expect([phone.running, issues]).toEqual([undefined, []]);
    // Leaving "ready" and reaching it again gives the control a new occasion to start, still in
    // the background.
    session.change({ phase: "syncing" });
    phone.answer = true;
    session.change({ phase: "ready" });
    await settled();
    expect(phone.running).toBe("owner-1");
  });

  it("is tried again when the person comes back while a start is refused", async () => {
    const { phone, appState, issues, draw } = signedIn();
    await settled();
    draw({ notificationsEnabled: false });
    await settled();
    appState.turn(false);
    const { start } = phone;
    let refuse = (_: boolean) => {};
    phone.start = () => {
      // The replacement serves one call: it puts the real start back at once, so the next attempt
      // reaches the fake as usual.
      phone.start = start;
      return new Promise((resolve) => {
        refuse = resolve;
      });
    };
    draw({ notificationsEnabled: true });
    await settled();
    // The person is back before the refusal arrives. The control has to notice this when the first
    // start settles, and try again instead of reporting an issue.
    appState.turn(true);
    refuse(false);
    await settled();
    expect([phone.running, issues]).toEqual(["owner-1", []]);
  });

  it("can be started by hand while the system's question still covers the app", async () => {
    const { phone, appState, control } = signedIn({ allowed: false });
    await settled();
    appState.turn(false);
    // isDeliveryAllowed still answers false and the app is not active, but a start by hand goes
    // ahead regardless.
    await control.getSnapshot().setEnabled(true);
    expect(phone.running).toBe("owner-1");
  });

  it("has another owner after another sign-in", async () => {
    const { phone, session } = signedIn();
    await settled();
    // A new generation stands for another sign-in, and the service must not go on under the name
    // of the former one.
    session.change({ generation: 2 });
    await settled();
    expect(phone.running).toBe("owner-2");
  });

  it("tells of a start that failed", async () => {
    const { phone, issues, control, draw } = signedIn();
    await settled();
    draw({ notificationsEnabled: false });
    await settled();
    phone.answer = false;
    draw({ notificationsEnabled: true });
    await settled();
    expect(issues).toEqual([
      "Background status could not be confirmed. Check Notifications & Sounds. (MOBILE-BG-03)",
    ]);
    // The same refusal ends differently by hand: the caller gets a rejection with its own code,
    // where the automatic start reports through onError. Either way a stop follows, so that
    // nothing half started stays.
    await expect(control.getSnapshot().setEnabled(true)).rejects.toThrow("MOBILE-BG-07");
    expect(phone.calls.at(-1)).toBe("stop");
  });

  it("is missing in builds without it, which is said plainly", async () => {
    const { control } = signedIn({ service: false });
    await settled();
    expect(control.getSnapshot()).toMatchObject({ available: false, enabled: false });
    await expect(control.getSnapshot().setEnabled(true)).rejects.toThrow("MOBILE-BG-05");
  });
});

describe("a lost connection", () => {
  it("is asked for again after 30, 60, 120, 240 and 300 seconds, and from the start once it was back", async () => {
    const attempts: number[] = [];
    const recovery = new BackgroundConnectionRecovery(
      async () => attempts.push(Date.now() / 1000),
      undefined,
      () => 0,
    );
    // There was no "ready" before this, so nothing counts as lost and a minute passes without an
    // attempt.
    recovery.sync("reconnecting", true);
    await vi.advanceTimersByTimeAsync(60_000);
    expect(attempts).toEqual([]);
    recovery.sync("ready", true);
    recovery.sync("reconnecting", true);
    await vi.advanceTimersByTimeAsync(1_050_000);
    // The loss begins at 60 seconds, hence the subtraction. The delays add up: 30, 30 + 60 = 90,
    // then 210, 450 and 750, and 1050 because the last delay of 300 repeats.
    expect(attempts.map((at) => at - 60)).toEqual([30, 90, 210, 450, 750, 1050]);
    // Being ready for a moment resets the delays, so the seventh attempt comes after 30 seconds
    // and not after 300.
    recovery.sync("ready", true);
    recovery.sync("reconnecting", true);
    await vi.advanceTimersByTimeAsync(30_000);
    expect(attempts).toHaveLength(7);
  });

  it("is asked for again soon, also after the device's clock was put back", async () => {
    let attempts = 0;
    let behind = 0;
    const recovery = new BackgroundConnectionRecovery(
      async () => (attempts += 1),
      () => Date.now() - behind,
    );
    recovery.sync("ready", true);
    recovery.sync("reconnecting", true);
    // Chance isn't replaced here, so five seconds are left on top of the first delay of 30.
    await vi.advanceTimersByTimeAsync(35_000);
    expect(attempts).toBe(1);
    // One day in milliseconds. Only the clock handed to the recovery jumps back; the timers run
    // on. A wait measured against the old time would last about a day.
    behind = 86_400_000;
    recovery.foreground();
    await vi.advanceTimersByTimeAsync(30_000);
    expect(attempts).toBe(2);
  });

  it("is asked for again in the background while the service runs and the network is there", async () => {
    const { phone, appState, session } = signedIn();
    await settled();
    appState.turn(false);
    session.change({ phase: "reconnecting" });
    phone.network(false);
    await vi.advanceTimersByTimeAsync(600_000);
    // The network is back, but the event names another owner, so ten more minutes must pass
    // without an attempt.
    phone.network(true, "somebody else");
    await vi.advanceTimersByTimeAsync(600_000);
    expect(session.recoveries).toBe(0);
    phone.network(true);
    await vi.advanceTimersByTimeAsync(1000);
    expect(session.recoveries).toBe(1);
  });

  it.each([{ service: false }, { backgroundOnly: false }])(
    "waits for the person where nothing holds it in the background: %j",
    async (build) => {
      const { appState, session } = signedIn(build);
      // Without the service, or with backgroundOnly off, ten minutes in the background bring no
      // attempt. The return of the person brings one within a second.
      await settled();
      appState.turn(false);
      session.change({ phase: "reconnecting" });
      await vi.advanceTimersByTimeAsync(600_000);
      expect(session.recoveries).toBe(0);
      appState.turn(true);
      await vi.advanceTimersByTimeAsync(1000);
      expect(session.recoveries).toBe(1);
    },
  );

  it("that failed is tried again while the person looks", async () => {
    const { appState, session, retries } = signedIn();
    await settled();
    const error = new CoreError("NETWORK_ERROR", "");
    session.change({ phase: "failed", error });
    await vi.advanceTimersByTimeAsync(1000);
    // The session failed at 0, so the first retry comes one second later. It goes through
    // retryFailedChat, not through the recoveries of the session.
    expect(retries).toEqual([1000]);
    appState.turn(false);
    await vi.advanceTimersByTimeAsync(600_000);
    expect(retries).toHaveLength(1);
  });
});

it("takes a power state only whole", () => {
  const state = {
    batteryOptimized: true,
    backgroundRestricted: null,
    powerSaveMode: false,
    xiaomi: false,
    lastStopForPower: false,
  };
  // The unknown key is dropped and null passes for backgroundRestricted. One field of a wrong type
  // rejects the whole answer.
  expect(parseBackgroundPowerState({ ...state, more: 1 })).toEqual(state);
  for (const raw of [null, {}, { ...state, backgroundRestricted: "yes" }]) {
    expect(() => parseBackgroundPowerState(raw)).toThrow("MOBILE-BG-08");
  }
});
