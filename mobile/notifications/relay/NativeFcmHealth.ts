/*
 * Keeps a verdict on push delivery by a cycle that renews itself. A check starts a probe, which
 * listens first and then asks the relay for a push; arrival, failure or timeout ends the probe,
 * publishes a view and schedules the next check. Going to the background ends the probe without
 * counting a failure and keeps the time of the next attempt. There is one probe and one open
 * request at a time, and nothing is published once the binding is over or the object is disposed.
 */
import { NativeFcmProbeSchema } from "../../../core/api/relayRecords";
import { isUuid } from "../../../core/kernel/fields";
import { isRecord } from "../messages/notificationTarget";
import { isNativeRemoteNotification } from "../messages/relayAuthorization";
import type { RemovableSubscription } from "../push/remotePushProvider";

/**
 * How long a probe waits for its push before it fails.
 */
const ARRIVAL_MS = 12_000;
const PROOF_MS = 300_000;
/** Between the starts of two probes, and the first pause after a failure. */
const SPACING_MS = 60_000;
/**
 * Leaves room for a full renewal within the proof: with the largest jitter it starts after 270 s
 * and has timed out by 282 s, before the 300 s are over.
 */
const REFRESH_MS = 240_000;
const LONGEST_PAUSE_MS = 900_000;
const JITTER_MS = 30_000;
/**
 * Bounds the exponent: the fifth failure gives 60 s times 16, or 960 s, which is already above the
 * longest pause.
 */
const MAX_FAILURES = 5;

/** Whether pushes reach this device. */
export type FcmHealthView =
  | { readonly phase: "unavailable"; readonly reason: FcmHealthReason }
  | { readonly phase: "checking" }
  | { readonly phase: "available"; readonly verifiedUntilMs: number };

/**
 * "unverified" is just the starting value and is not published.
 */
export type FcmHealthReason =
  | "unverified"
  | "expired"
  | "foreground-required"
  | "listener-unavailable"
  | "request-failed"
  | "timeout";

export interface NativeFcmHealthOptions {
  /** The binding that is probed. */
  readonly bindingId: string;
  readonly revision: number;
  /**
   * Caps the length of a proof and stops probes, timers and views once it has passed.
   */
  readonly expiresAtMs: number;
  readonly randomUUID: () => string;
  readonly now?: (() => number) | undefined;
  /** From 0 to 1. */
  readonly random?: () => number;
  /** Asks the relay for a push. */
  readonly request: (probeId: string, signal: AbortSignal) => Promise<void>;
  readonly subscribe: (listener: (notification: unknown) => void) => RemovableSubscription;
  /** The binding is still in use. */
  readonly current: () => boolean;
  /**
   * May be called from inside setForeground, not just later from a timer.
   */
  readonly changed: (view: FcmHealthView) => void;
}

/**
 * The subscription and the timer are optional because the probe is recorded before they exist, so
 * that a failed subscription can end it in the usual way.
 */
interface Probe {
  readonly id: string;
  readonly abort: AbortController;
  subscription?: RemovableSubscription;
  timer?: ReturnType<typeof setTimeout>;
}

/**
 * Proves that pushes arrive, as long as the app is in front: the relay sends one, and the device waits for it. A
 * proof holds for five minutes and is renewed before; after failures the pauses grow.
 */
export class NativeFcmHealth {
  readonly #options: NativeFcmHealthOptions;
  readonly #now: () => number;
  #view: FcmHealthView = { phase: "unavailable", reason: "unverified" };
  #isActive = false;
  #isDisposed = false;
  /**
   * Minus infinity makes the first check due at once.
   */
  #lastAttempt = Number.NEGATIVE_INFINITY;
  #nextAttempt = Number.NEGATIVE_INFINITY;
  #failures = 0;
  #probe: Probe | undefined;
  /** It may go on after its probe has ended. */
  #isRequesting = false;
  /**
   * A listener whose removal has failed; it must be gone before another probe may start.
   */
  #pendingRemoval: RemovableSubscription | undefined;
  #refreshTimer: ReturnType<typeof setTimeout> | undefined;
  #expiryTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(options: NativeFcmHealthOptions) {
    this.#options = options;
    this.#now = options.now ?? Date.now;
  }

  get view(): FcmHealthView {
    return this.#view;
  }

  setForeground(active: boolean): void {
    if (this.#isDisposed || active === this.#isActive) return;
    this.#isActive = active;
    if (active) {
      // The first activation comes here too, so "unverified" turns into "expired" before the check
      // begins.
      if (!this.#hasProof) this.#publish({ phase: "unavailable", reason: "expired" });
      this.#check();
      return;
    }
    this.#cancelRefresh();
    this.#endProbe();
    // A proof already gained stays valid in the background; just an open check is called off.
    if (this.#view.phase === "checking") {
      this.#publish({ phase: "unavailable", reason: "foreground-required" });
    }
  }

  dispose(): void {
    this.#isDisposed = true;
    this.#isActive = false;
    this.#endProbe();
    // If no probe was running, endProbe did nothing, and a listener left by an earlier failed
    // removal gets its last try here.
    this.#retryRemoval();
    this.#cancelRefresh();
    clearTimeout(this.#expiryTimer);
  }

  get #isValid(): boolean {
    const { current, expiresAtMs } = this.#options;
    return !this.#isDisposed && current() && expiresAtMs > this.#now();
  }

  get #hasProof(): boolean {
    // The phase alone does not tell, since a view can still say available after its time has
    // passed.
    return this.#view.phase === "available" && this.#view.verifiedUntilMs > this.#now();
  }

  #publish(view: FcmHealthView): void {
    if (!this.#isValid) return;
    this.#view = view;
    this.#options.changed(view);
  }

  #check(): void {
    // An aborted request may still be running without a probe. The check then gives up, and
    // #request schedules the next one when it settles.
    if (!this.#isActive || !this.#isValid || this.#probe || this.#isRequesting) return;
    const now = this.#now();
    // After a first failure at 0 s, the next attempt is due at 60 s. A return to the front at 20 s
    // therefore waits 40 s more.
    const waitMs = Math.max(this.#nextAttempt, this.#lastAttempt + SPACING_MS) - now;
    if (waitMs > 0) {
      this.#schedule(waitMs);
      return;
    }
    if (!this.#retryRemoval()) {
      this.#fail("listener-unavailable");
      return;
    }
    const id = this.#options.randomUUID();
    if (!isUuid(id)) {
      this.#fail("request-failed");
      return;
    }
    const probe: Probe = { id, abort: new AbortController() };
    this.#probe = probe;
    this.#lastAttempt = now;
    // While a proof is being renewed the view stays available.
    if (!this.#hasProof) this.#publish({ phase: "checking" });
    try {
      probe.subscription = this.#options.subscribe((notification) => {
        // The first test drops what a listener still hears after its probe has ended.
        if (this.#probe === probe && this.#answers(notification, probe)) this.#arrived();
      });
    } catch {
      this.#fail("listener-unavailable");
      return;
    }
    probe.timer = setTimeout(() => this.#fail("timeout"), ARRIVAL_MS);
    // Asked last, so that the listener is in place before the relay can send.
    void this.#request(probe);
  }

  /** A push may arrive before the relay has answered: its answer then changes nothing. */
  async #request(probe: Probe): Promise<void> {
    this.#isRequesting = true;
    try {
      await this.#options.request(probe.id, probe.abort.signal);
    } catch {
      // Ending a probe aborts its request. The rejection that follows finds the probe gone and
      // does not count as a failure.
      if (this.#probe === probe) this.#fail("request-failed");
    }
    this.#isRequesting = false;
    // Idle means that the app left the front and came back while this request was open, so the
    // check gave up. Without a new schedule here the cycle would stand still.
    const isIdle = !this.#probe && this.#refreshTimer === undefined;
    if (this.#isActive && this.#isValid && isIdle) {
      this.#schedule(Math.max(SPACING_MS, this.#nextAttempt - this.#now()));
    }
  }

  #answers(notification: unknown, { id }: Probe): boolean {
    if (!isNativeRemoteNotification(notification)) return false;
    const request = isRecord(notification) ? notification["request"] : undefined;
    const content = isRecord(request) ? request["content"] : undefined;
    const data = isRecord(content) ? content["data"] : undefined;
    // A payload that does not fit the schema gives undefined, and the comparison below is then
    // false.
    const answer = NativeFcmProbeSchema.safeParse(data).data;
    const { bindingId, revision } = this.#options;
    return answer?.probeId === id && answer.bindingId === bindingId && answer.revision === revision;
  }

  #arrived(): void {
    this.#failures = 0;
    const now = this.#now();
    const verifiedUntilMs = Math.min(now + PROOF_MS, this.#options.expiresAtMs);
    this.#endProbe();
    // The timer of the previous proof would otherwise declare this new one expired.
    clearTimeout(this.#expiryTimer);
    this.#expiryTimer = setTimeout(
      () => this.#publish({ phase: "unavailable", reason: "expired" }),
      Math.max(1, verifiedUntilMs - now),
    );
    this.#publish({ phase: "available", verifiedUntilMs });
    this.#schedule(REFRESH_MS + this.#jitter());
  }

  #fail(reason: FcmHealthReason): void {
    this.#endProbe();
    this.#failures = Math.min(this.#failures + 1, MAX_FAILURES);
    this.#publish({ phase: "unavailable", reason });
    // The third failure in a row gives 60 s times 4, or 240 s, plus at most 30 s of jitter. Only
    // an arrived push sets the count back.
    const pauseMs = Math.min(LONGEST_PAUSE_MS, SPACING_MS * 2 ** (this.#failures - 1));
    this.#schedule(pauseMs + this.#jitter());
  }

  /** In the background only the time is kept. */
  #schedule(delayMs: number): void {
    this.#cancelRefresh();
    this.#nextAttempt = this.#now() + delayMs;
    if (!this.#isActive || !this.#isValid) return;
    this.#refreshTimer = setTimeout(() => {
      // Cleared before the check, because #request reads undefined as nothing being scheduled.
      this.#refreshTimer = undefined;
      this.#check();
    }, delayMs);
  }

  #cancelRefresh(): void {
    clearTimeout(this.#refreshTimer);
    this.#refreshTimer = undefined;
  }

  /** Keeps the devices that started together from asking together. */
  #jitter(): number {
    const share = (this.#options.random ?? Math.random)();
    // A share of 0.5 gives 15 s. Values outside 0 to 1 are clamped, and NaN or infinity gives no
    // jitter.
    return Number.isFinite(share) ? Math.floor(JITTER_MS * Math.min(1, Math.max(0, share))) : 0;
  }

  #endProbe(): void {
    const probe = this.#probe;
    if (!probe) return;
    // Forgotten before the abort, so that whatever the abort sets off no longer finds this probe
    // current.
    this.#probe = undefined;
    probe.abort.abort();
    clearTimeout(probe.timer);
    // Only one can be pending: the next probe begins after its removal.
    this.#pendingRemoval = probe.subscription;
    this.#retryRemoval();
  }

  #retryRemoval(): boolean {
    try {
      this.#pendingRemoval?.remove();
      // Not reached when the removal throws: the listener then stays pending for the next try.
      this.#pendingRemoval = undefined;
      return true;
    } catch {
      return false;
    }
  }
}
