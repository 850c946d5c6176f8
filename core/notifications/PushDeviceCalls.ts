/*
 * Reads, registers and revokes one push binding through the session port, carrying the caller
 * session id and the revision from each accepted answer into the next change. A read has to
 * succeed before the first registration, because a change without a known session id is refused; a
 * revocation makes that read itself. Requests run under a deadline and are repeated after passing
 * failures, and answers are checked for their owner before the shared state moves. Conflicts leave
 * a registration as errors, whereas a revocation reads again and tries anew.
 */
import type { PushDeviceSessionPort } from "../api/contract";
import {
  type PushDeviceBinding,
  type PushDeviceIdentity,
  type PushDeviceMutationResult,
  PushDeviceRegistrationSchema,
  PushDeviceRevocationSchema,
  type PushDeviceState,
} from "../api/pushRecords";
import type { AccountScope } from "../kernel/accountScope";
import { CoreError, isPassingFailure } from "../kernel/CoreError";
import { withDeadline } from "../kernel/deadline";

/**
 * Counts whole revocations, each with its own request id, not the repeats inside #request.
 * Conflicts one to three lead to a new read; the fourth is thrown.
 */
const MAX_REVOCATIONS = 4;

export interface PushDeviceCallOptions {
  readonly port: PushDeviceSessionPort;
  readonly scope: AccountScope;
  readonly platform: "android" | "ios";
  readonly identity: PushDeviceIdentity;
  readonly createRequestId: () => string;
  /** Of one attempt. */
  readonly timeoutMs: number;
  /**
   * The length limits the repeats too: [250, 1000] permits three attempts, an empty list one.
   */
  readonly retryDelaysMs: readonly number[];
}

/** One push device at the home server: its calls with their retries, and what the answers say about it. */
export class PushDeviceCalls {
  readonly #options: PushDeviceCallOptions;
  /** The server's name for this sign-in: every answer must come for the same. */
  #callerSessionId: string | undefined;
  #revision = 0;

  constructor(options: PushDeviceCallOptions) {
    this.#options = options;
  }

  /** Of the binding that was last seen; 0 without one. */
  get revision(): number {
    return this.#revision;
  }

  async read(signal: AbortSignal): Promise<PushDeviceBinding | undefined> {
    const { port, identity } = this.#options;
    return this.#accept(
      await this.#request((inner) => port.getPushDevice(identity, inner), signal),
      signal,
    );
  }

  /** Also gives the revision that the request itself has made: somebody else may have made a later one. */
  async register(
    token: string,
    signal: AbortSignal,
  ): Promise<{ readonly binding: PushDeviceBinding; readonly appliedRevision: number }> {
    const { port } = this.#options;
    // Built once, outside the callback, so that a repeat after a lost answer carries the same
    // request id and expected revision. A token that breaks the schema throws here, before
    // anything is sent.
    const request = PushDeviceRegistrationSchema.parse({ ...this.#change(), token });
    const result = await this.#request((inner) => port.registerPushDevice(request, inner), signal);
    const { appliedRevision } = result;
    return { binding: this.#accept(result, signal), appliedRevision };
  }

  /** Fails unless the server confirms that there is no registration any more. */
  async revoke(signal: AbortSignal): Promise<void> {
    if (this.#callerSessionId === undefined) await this.read(signal);
    for (let attempt = 1; ; attempt += 1) {
      try {
        await this.#revokeOnce(signal);
        return;
      } catch (failure) {
        if (!isPushDeviceConflict(failure) || attempt === MAX_REVOCATIONS) throw failure;
      }
      // Brings the expected revision up to date; without it the next attempt would conflict in the
      // same way. If 3 was expected and the server is at 4, this read sets 4 and the next attempt
      // sends 4.
      const binding = await this.read(signal);
      if (binding?.state === "revoked") return;
    }
  }

  async #revokeOnce(signal: AbortSignal): Promise<void> {
    assertRunning(signal);
    const { port } = this.#options;
    const request = PushDeviceRevocationSchema.parse(this.#change());
    const result = await this.#request((inner) => port.revokePushDevice(request, inner), signal);
    if (this.#accept(result, signal).state !== "revoked") {
      throw new CoreError("INVALID_RESPONSE", "设备通知解绑未确认。");
    }
  }

  /**
   * Makes a new request id at each call, so it is called once for a change and not for its
   * repeats.
   */
  #change() {
    if (this.#callerSessionId === undefined) {
      throw new CoreError("INVALID_RESPONSE", "设备通知登录归属未确认。");
    }
    return {
      ...this.#options.identity,
      requestId: this.#options.createRequestId(),
      expectedSessionId: this.#callerSessionId,
      expectedRevision: this.#revision,
    };
  }

  /** The same request again, its id included: the server applies it once. */
  async #request<Result>(
    call: (signal: AbortSignal) => Promise<Result>,
    signal: AbortSignal,
  ): Promise<Result> {
    const { timeoutMs, retryDelaysMs } = this.#options;
    for (let attempt = 0; ; attempt += 1) {
      assertRunning(signal);
      try {
        return await withDeadline(call, { signal, timeoutMs });
      } catch (failure) {
        // The first failure takes the first delay. Past the end of the list the index gives
        // undefined, and the failure is thrown.
        const delayMs = retryDelaysMs[attempt];
        if (!isPassingFailure(failure) || delayMs === undefined || signal.aborted) throw failure;
        await pause(delayMs, signal);
      }
    }
  }

  #accept(answer: PushDeviceMutationResult, signal: AbortSignal): PushDeviceBinding;
  #accept(answer: PushDeviceState, signal: AbortSignal): PushDeviceBinding | undefined;
  #accept({ callerSessionId, binding }: PushDeviceState, signal: AbortSignal) {
    // An answer that arrives after the abort is dropped before it can move the session id or the
    // revision.
    assertRunning(signal);
    if (this.#callerSessionId !== undefined && callerSessionId !== this.#callerSessionId) {
      throw new CoreError("STALE_SESSION", "设备通知登录归属已改变。");
    }
    if (binding && !this.#isOurs(binding, callerSessionId)) {
      throw new CoreError("INVALID_RESPONSE", "服务器返回了其他设备通知绑定。");
    }
    // Set only after the checks, so a refused answer leaves the last accepted state in place.
    // Without a binding the next change expects revision 0.
    this.#callerSessionId = callerSessionId;
    this.#revision = binding?.revision ?? 0;
    return binding;
  }

  #isOurs(binding: PushDeviceBinding, callerSessionId: string): boolean {
    const { scope, platform, identity } = this.#options;
    return (
      binding.instanceId === scope.instanceId &&
      binding.userId === scope.userId &&
      binding.sessionId === callerSessionId &&
      binding.platform === platform &&
      binding.installationId === identity.installationId &&
      binding.appId === identity.appId &&
      binding.provider === identity.provider &&
      binding.environment === identity.environment
    );
  }
}

/** Somebody else has changed the binding since it was last read. */
export function isPushDeviceConflict(failure: unknown): boolean {
  return failure instanceof CoreError && failure.serverCode === "PUSH_DEVICE_CONFLICT";
}

function assertRunning(signal: AbortSignal): void {
  if (signal.aborted) throw cancelled();
}

function pause(delayMs: number, signal: AbortSignal): Promise<void> {
  // A signal that is aborted already fires no further event, so without this check the pause would
  // last its full time.
  assertRunning(signal);
  return new Promise((resolve, reject) => {
    // Whichever comes first, timer or abort, removes the other, so no listener stays behind on a
    // signal that outlives the pause.
    const end = (settle: () => void) => () => {
      clearTimeout(timer);
      signal.removeEventListener("abort", cancel);
      settle();
    };
    const cancel = end(() => reject(cancelled()));
    const timer = setTimeout(end(resolve), delayMs);
    signal.addEventListener("abort", cancel);
  });
}

function cancelled(): CoreError {
  return new CoreError("REQUEST_CANCELLED", "设备通知操作已取消。");
}
