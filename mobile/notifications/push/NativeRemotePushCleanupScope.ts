/*
 * Keeps track of a push registration that must end before the next can begin, and runs the
 * attempts to end it. An obligation enters through begin and stays until an attempt confirms it, a
 * proof of the ended sign-in settles it, or clear is called. Attempts go through run, which
 * remembers the one in progress so that later callers share it. Once a revocation is armed, retry
 * ends the sign-in instead of calling the obligation's own retry. Obligations are compared by
 * identity, so callers must keep passing the same object.
 */
import type {
  PushDeviceSessionPort,
  SessionRevocationCapture,
  SessionRevocationProof,
} from "../../../core/api/contract";
import {
  isSessionRevocationCaptureForPort,
  isSessionRevocationProofFor,
} from "../../../core/api/sessionRevocation";
import type { AccountScope } from "../../../core/kernel/accountScope";
import { withDeadline } from "../../../core/kernel/deadline";
import type { ConfiguredPushProvider } from "./remotePushProvider";

const REVOCATION_MS = 5000;

export interface NativeRemotePushCleanupResult {
  readonly confirmed: boolean;
}

/** A registration of this device that has to end before there can be another one. */
export interface NativeRemotePushCleanupObligation {
  readonly retry: () => Promise<NativeRemotePushCleanupResult>;
  /** The sign-in that the registration ends with. */
  readonly session: { readonly api: PushDeviceSessionPort; readonly scope: AccountScope };
}

type Work = () => Promise<NativeRemotePushCleanupResult>;

/** Holds the one registration at a provider that nobody has confirmed to be over. */
export class NativeRemotePushCleanupScope {
  #obligation: NativeRemotePushCleanupObligation | undefined;
  /**
   * Names its own obligation because work can still be running after that obligation has been
   * cleared.
   */
  #operation:
    | {
        readonly obligation: NativeRemotePushCleanupObligation;
        readonly work: Promise<NativeRemotePushCleanupResult>;
      }
    | undefined;
  /**
   * Tied to its obligation, so a capture can't be used to settle a different one.
   */
  #revocation:
    | {
        readonly obligation: NativeRemotePushCleanupObligation;
        readonly capture: SessionRevocationCapture;
      }
    | undefined;

  get pending(): boolean {
    return this.#obligation !== undefined;
  }

  get sessionRevocationPending(): boolean {
    return this.#obligation !== undefined && this.#revocation?.obligation === this.#obligation;
  }

  /** Lets later retries end the sign-in itself, with which the registration ends. */
  armSessionRevocation(capture: SessionRevocationCapture, obligation = this.#obligation): boolean {
    if (!obligation) return false;
    const { api, scope } = obligation.session;
    const armed = this.#revocation;
    // Arming the same capture again is accepted and changes nothing; a second capture for the same
    // obligation is refused.
    const isFree =
      this.#isFreeFor(obligation) &&
      (!armed || (armed.obligation === obligation && armed.capture === capture));
    if (!isFree || !isSessionRevocationCaptureForPort(capture, api, scope)) return false;
    this.#revocation = { obligation, capture };
    return true;
  }

  /** Takes on an obligation and starts to meet it. While there is another one nothing is done. */
  async begin(
    obligation: NativeRemotePushCleanupObligation,
    work: Work,
  ): Promise<NativeRemotePushCleanupResult> {
    if (!this.#isFreeFor(obligation)) return { confirmed: false };
    this.#obligation = obligation;
    // If work for this obligation is already running, its result is shared and the new work is
    // never started.
    return this.#operation?.work ?? this.run(obligation, work);
  }

  /**
   * Joins a running attempt first. Otherwise, having no obligation counts as confirmed.
   */
  async retry(): Promise<NativeRemotePushCleanupResult> {
    if (this.#operation) return this.#operation.work;
    const obligation = this.#obligation;
    if (!obligation) return { confirmed: true };
    const armed = this.#revocation;
    if (armed?.obligation !== obligation) return this.run(obligation, obligation.retry);
    return this.run(obligation, async () => {
      const revoke = (signal: AbortSignal) => armed.capture.revoke(signal);
      const proof = await withDeadline(revoke, { timeoutMs: REVOCATION_MS });
      const isSettled = this.captureRevocationConsumer(obligation)(proof);
      // The obligation may have been cleared while the revocation was under way. The proof then
      // settles nothing, but the registration is over all the same.
      return { confirmed: isSettled || this.#obligation !== obligation };
    });
  }

  /**
   * Never falls back to the ordinary retry: with nothing armed it just tells whether anything is
   * pending.
   */
  async retrySessionRevocation(): Promise<NativeRemotePushCleanupResult> {
    return this.sessionRevocationPending ? this.retry() : { confirmed: !this.pending };
  }

  /** Gives the function that settles the obligation once its sign-in is proved to have ended. */
  captureRevocationConsumer(
    obligation = this.#obligation,
  ): (proof: SessionRevocationProof) => boolean {
    // The obligation was fixed when this function was made. A proof that comes after it was
    // settled or replaced returns false and leaves the present one alone.
    return (proof) => {
      if (!obligation || this.#obligation !== obligation) return false;
      const { api, scope } = obligation.session;
      if (!isSessionRevocationProofFor(proof, api, scope)) return false;
      this.clear(obligation);
      return true;
    };
  }

  clear(obligation: NativeRemotePushCleanupObligation): void {
    if (this.#obligation === obligation) this.#obligation = undefined;
    if (this.#revocation?.obligation === obligation) this.#revocation = undefined;
  }

  /** Never rejects: work that fails has confirmed nothing. */
  run(
    obligation: NativeRemotePushCleanupObligation,
    work: Work,
  ): Promise<NativeRemotePushCleanupResult> {
    const attempt = async () => {
      const result = await work();
      // Cleared before the result is passed on, so whoever awaits a confirmed result finds nothing
      // pending from it.
      if (result.confirmed) this.clear(obligation);
      return result;
    };
    const operation = {
      obligation,
      work: attempt()
        .catch(() => ({ confirmed: false }))
        .finally(() => {
          // Runs after the assignment below, since promise callbacks never run synchronously. The
          // comparison keeps an older attempt from removing a newer one.
          if (this.#operation === operation) this.#operation = undefined;
        }),
    };
    this.#operation = operation;
    return operation.work;
  }

  /**
   * Running work blocks others as well as the held obligation does: a new registration must wait
   * until the old attempt has ended, even if its obligation is already cleared.
   */
  #isFreeFor(obligation: NativeRemotePushCleanupObligation): boolean {
    const others = [this.#obligation, this.#operation?.obligation];
    return others.every((other) => !other || other === obligation);
  }
}

/**
 * Held weakly, so a provider that nobody uses any more can be collected along with its scope.
 */
const scopes = new WeakMap<object, NativeRemotePushCleanupScope>();

/** The same for every user of the same provider object. */
export function nativeRemotePushCleanupScope(
  provider: ConfiguredPushProvider,
): NativeRemotePushCleanupScope {
  const scope = scopes.get(provider) ?? new NativeRemotePushCleanupScope();
  scopes.set(provider, scope);
  return scope;
}
