import type { PushDeviceSessionPort } from "../api/contract";
import {
  type PushDeviceBinding,
  type PushDeviceIdentity,
  PushDeviceRegistrationSchema,
} from "../api/pushRecords";
import type { AccountScope } from "../kernel/accountScope";
import { CoreError } from "../kernel/CoreError";
import { withDeadline } from "../kernel/deadline";
import { isPushDeviceConflict, PushDeviceCalls } from "./PushDeviceCalls";

/** Registrations in a row that the server may leave unconfirmed or refuse as outdated. */
const MAX_MISMATCHES = 3;
/** A lease is renewed this long before it ends, or at half time when it is shorter. */
const RENEWAL_MS = 60_000;
const SHORTEST_RENEWABLE_MS = 2000;
const LONGEST_TIMER_MS = 2 ** 31 - 1;

export type PushDevicePhase =
  "waiting-for-token" | "registering" | "registered" | "registration-unconfirmed" | "stopped";

export interface PushDeviceSnapshot {
  readonly phase: PushDevicePhase;
  /** Of the chat session. */
  readonly generation: number;
  readonly revision?: number;
}

export interface PushDeviceLifecycleOptions {
  /** A client gives the port of the sign-in that it has now. */
  readonly api:
    | PushDeviceSessionPort
    | { readonly capturePushDeviceSession: () => PushDeviceSessionPort };
  readonly scope: AccountScope;
  readonly generation: number;
  readonly platform: "android" | "ios";
  readonly identity: PushDeviceIdentity;
  readonly createRequestId: () => string;
  readonly foreground?: boolean;
  readonly requestTimeoutMs?: number;
  readonly cleanupTimeoutMs?: number;
  readonly retryDelaysMs?: readonly number[];
  /** Ends a registration that another object has made. */
  readonly cleanupRequired?: boolean;
  readonly onChange?: ((snapshot: PushDeviceSnapshot) => void) | undefined;
  readonly now?: () => number;
}

/**
 * Keeps the newest push token of this device registered at the home server while the app is in front, and ends the
 * registration in the end. After any doubt the server's state is read before anything is changed.
 */
export class PushDeviceLifecycle {
  readonly #options: PushDeviceLifecycleOptions;
  readonly #calls: PushDeviceCalls;
  readonly #cleanupTimeoutMs: number;
  readonly #now: () => number;
  #snapshot: PushDeviceSnapshot;

  #isActive = true;
  /** No retry can mend the last failure. */
  #isTerminal = false;
  #isForeground: boolean;
  #desiredToken: string | undefined;
  #confirmedToken: string | undefined;
  /** Kept when a lease is renewed. */
  #lastAcceptedToken: string | undefined;
  #isResolved = false;
  #hasAttempted = false;
  #mustReconcile = false;
  #mustRestart = false;
  #run: { readonly work: Promise<void>; readonly abort: AbortController } | undefined;
  #cleanup: Promise<{ readonly confirmed: boolean }> | undefined;

  #expiresAtMs = 0;
  #renewAtMs = 0;
  #leaseTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(options: PushDeviceLifecycleOptions) {
    const { api, scope, platform, identity, createRequestId } = options;
    const { requestTimeoutMs: timeoutMs = 5000, cleanupTimeoutMs = 4000 } = options;
    const { retryDelaysMs = [250, 1000] } = options;
    const isValid =
      [timeoutMs, cleanupTimeoutMs].every((limit) => Number.isFinite(limit) && limit > 0) &&
      retryDelaysMs.length <= 4 &&
      retryDelaysMs.every((delay) => delay >= 0 && delay <= 10_000);
    if (!isValid) throw new RangeError("Invalid push retry bounds");

    const port = "capturePushDeviceSession" in api ? api.capturePushDeviceSession() : api;
    this.#options = options;
    this.#calls = new PushDeviceCalls({
      port,
      scope,
      platform,
      identity,
      createRequestId,
      timeoutMs,
      retryDelaysMs,
    });
    this.#cleanupTimeoutMs = cleanupTimeoutMs;
    this.#now = options.now ?? Date.now;
    this.#isForeground = options.foreground ?? false;
    this.#snapshot = { phase: "waiting-for-token", generation: options.generation };
  }

  get snapshot(): PushDeviceSnapshot {
    return this.#snapshot;
  }

  /** As the next two, resolves when the run that follows from it has ended; never rejects. */
  async setToken(token: string): Promise<void> {
    if (!this.#isActive || this.#isTerminal) return;
    if (!PushDeviceRegistrationSchema.shape.token.safeParse(token).success) {
      this.#cancelLeaseTimer();
      this.#publish("registration-unconfirmed");
      return;
    }
    if (token === this.#desiredToken) return this.#run?.work;
    this.#desiredToken = token;
    this.#cancelLeaseTimer();
    this.#mustRestart = this.#run !== undefined;
    return this.#schedule();
  }

  async retry(): Promise<void> {
    if (this.#desiredToken !== undefined) await this.#schedule();
  }

  /** Reads the server's state again before anything else. */
  async reconcile(): Promise<void> {
    if (!this.#canRun || this.#desiredToken === undefined) return;
    this.#mustReconcile = true;
    this.#mustRestart = this.#run !== undefined;
    await this.#schedule();
  }

  setForeground(foreground: boolean): void {
    if (!this.#isActive || foreground === this.#isForeground) return;
    this.#isForeground = foreground;
    if (foreground) {
      void this.reconcile();
      return;
    }
    this.#cancelLeaseTimer();
    this.#run?.abort.abort();
  }

  /** Ends the registration. Never rejects: what could not be confirmed may still deliver. */
  stop(): Promise<{ readonly confirmed: boolean }> {
    this.#cleanup ??= this.#stop();
    return this.#cleanup;
  }

  async #stop(): Promise<{ readonly confirmed: boolean }> {
    this.#isActive = false;
    this.#cancelLeaseTimer();
    this.#run?.abort.abort();
    this.#desiredToken = undefined;
    this.#confirmedToken = undefined;
    this.#publish("stopped");
    if (!this.#hasAttempted && !this.#options.cleanupRequired) return { confirmed: true };
    const revoke = (signal: AbortSignal) => this.#calls.revoke(signal);
    return withDeadline(revoke, { timeoutMs: this.#cleanupTimeoutMs }).then(
      () => ({ confirmed: true }),
      () => ({ confirmed: false }),
    );
  }

  get #canRun(): boolean {
    return this.#isActive && this.#isForeground && !this.#isTerminal;
  }

  #publish(phase: PushDevicePhase): void {
    const { revision } = this.#calls;
    const { generation, onChange } = this.#options;
    this.#snapshot = { phase, generation, ...(revision > 0 && { revision }) };
    onChange?.(this.#snapshot);
  }

  /** Gives the run that is going on, or starts one. */
  async #schedule(): Promise<void> {
    if (this.#run) return this.#run.work;
    if (!this.#canRun) return;
    this.#cancelLeaseTimer();
    this.#mustRestart = false;
    const abort = new AbortController();
    const work = this.#registerLatest(abort.signal).then(() => {
      this.#run = undefined;
      const isOutdated = this.#desiredToken !== this.#confirmedToken || this.#mustReconcile;
      if (this.#isActive && this.#mustRestart && isOutdated) void this.#schedule();
    });
    this.#run = { work, abort };
    return work;
  }

  async #registerLatest(signal: AbortSignal): Promise<void> {
    const mustRead = this.#mustReconcile || !this.#isResolved;
    this.#mustReconcile = false;
    this.#publish("registering");
    try {
      if (mustRead) await this.#readState(signal);
      await this.#registerTokens(signal);
      if (!this.#isActive) return;
      this.#publish("registered");
      this.#armLeaseTimer();
    } catch (failure) {
      if (!this.#isActive) return;
      this.#doubt();
      this.#cancelLeaseTimer();
      this.#isTerminal ||= isFinal(failure);
      this.#publish("registration-unconfirmed");
    }
  }

  async #readState(signal: AbortSignal): Promise<void> {
    const { revision } = this.#calls;
    const binding = await this.#calls.read(signal);
    this.#isResolved = true;
    const isKept =
      binding?.state === "registered" &&
      binding.revision === revision &&
      binding.expiresAtMs - this.#now() > RENEWAL_MS;
    if (!isKept) this.#confirmedToken = undefined;
    if (binding?.state === "registered") this.#expiresAtMs = binding.expiresAtMs;
  }

  /** Goes on until the token that is wanted by then is registered. */
  async #registerTokens(signal: AbortSignal): Promise<void> {
    let mismatches = 0;
    for (;;) {
      const token = this.#desiredToken;
      if (!this.#isActive || token === undefined || token === this.#confirmedToken) return;
      this.#hasAttempted = true;
      try {
        const { binding, appliedRevision } = await this.#calls.register(token, signal);
        this.#isResolved = true;
        if (binding.state === "registered" && binding.revision === appliedRevision) {
          this.#confirm(token, binding);
          mismatches = 0;
          continue;
        }
        mismatches += 1;
        if (mismatches > MAX_MISMATCHES) {
          throw new CoreError("INVALID_RESPONSE", "设备通知绑定版本未确认。");
        }
      } catch (failure) {
        if (!isPushDeviceConflict(failure)) throw failure;
        mismatches += 1;
        if (mismatches > MAX_MISMATCHES) throw failure;
        await this.#calls.read(signal);
      }
    }
  }

  #confirm(token: string, { expiresAtMs }: PushDeviceBinding): void {
    const remaining = expiresAtMs - this.#now();
    if (remaining <= 0) throw new CoreError("INVALID_RESPONSE", "设备通知租约已到期。");
    // A server that gives no longer lease now is asked again when this one has ended.
    const isCapped = token === this.#lastAcceptedToken && expiresAtMs <= this.#expiresAtMs;
    this.#confirmedToken = token;
    this.#lastAcceptedToken = token;
    this.#expiresAtMs = expiresAtMs;
    this.#renewAtMs =
      isCapped || remaining <= SHORTEST_RENEWABLE_MS
        ? expiresAtMs
        : expiresAtMs - Math.min(RENEWAL_MS, Math.floor(remaining / 2));
  }

  #cancelLeaseTimer(): void {
    clearTimeout(this.#leaseTimer);
    this.#leaseTimer = undefined;
  }

  #armLeaseTimer(): void {
    this.#cancelLeaseTimer();
    const isRegistered = this.#snapshot.phase === "registered" && this.#confirmedToken;
    if (!this.#canRun || !isRegistered) return;
    const delayMs = Math.min(LONGEST_TIMER_MS, Math.max(1, this.#renewAtMs - this.#now()));
    this.#leaseTimer = setTimeout(() => this.#leaseEnds(), delayMs);
  }

  #leaseEnds(): void {
    if (!this.#canRun) return;
    if (this.#now() < this.#renewAtMs) {
      this.#armLeaseTimer();
      return;
    }
    this.#doubt();
    void this.#schedule();
  }

  /** The next run reads the server's state and registers anew. */
  #doubt(): void {
    this.#isResolved = false;
    this.#confirmedToken = undefined;
  }
}

/** The sign-in is over, or the server does not keep to the protocol. */
function isFinal(failure: unknown): boolean {
  if (!(failure instanceof CoreError)) return false;
  const { code, status } = failure;
  return (
    code === "AUTH_REQUIRED" ||
    code === "STALE_SESSION" ||
    code === "INVALID_RESPONSE" ||
    (code === "HTTP_ERROR" && (status === 401 || status === 403))
  );
}
