import type { ConfiguredPushProvider, RemovableSubscription } from "./remotePushProvider";

/** The right to listen to a provider. */
export interface NativeRemotePushProviderLease {
  /** Its holder is about to give it back. */
  readonly retired: boolean;
  /** Resolves when it is given back. */
  readonly done: Promise<void>;
}

interface Lease {
  retired: boolean;
  readonly done: Promise<void>;
  readonly release: () => void;
}

/**
 * Lets the users of one provider take turns, and clean up after one another. A user acquires the lease, retries an
 * earlier removal, subscribes, and in the end retires the lease, removes its subscription and releases the lease.
 */
export class NativeRemotePushProviderScope {
  #current: Lease | undefined;
  #waiter: object | undefined;
  #pendingRemoval: RemovableSubscription | undefined;
  /** A call to subscribe has failed: a listener that nobody can remove may still be there. */
  #isOrphaned = false;
  #read: object | undefined;

  get lease(): NativeRemotePushProviderLease | undefined {
    return this.#current;
  }

  get subscriptionCleanupConfirmed(): boolean {
    return !this.#pendingRemoval && !this.#isOrphaned;
  }

  get rawReadPending(): boolean {
    return this.#read !== undefined;
  }

  /** The place for reading the token: one read at a time, whoever asks. */
  acquireRead(): object | undefined {
    if (this.#read) return undefined;
    this.#read = {};
    return this.#read;
  }

  releaseRead(slot: object): void {
    if (this.#read === slot) this.#read = undefined;
  }

  acquire(): NativeRemotePushProviderLease | undefined {
    if (this.#current || this.#isOrphaned || this.#waiter) return undefined;
    let release = () => {};
    const done = new Promise<void>((resolve) => {
      release = resolve;
    });
    this.#current = { retired: false, done, release };
    return this.#current;
  }

  retire(lease: NativeRemotePushProviderLease): void {
    if (this.#current && this.#current === lease) this.#current.retired = true;
  }

  /** Makes the caller the next to acquire, until it calls what it gets. Only one can wait. */
  waitForRetirement(lease: NativeRemotePushProviderLease): (() => void) | undefined {
    if (this.#current !== lease || !lease.retired || this.#waiter) return undefined;
    const waiter = {};
    this.#waiter = waiter;
    return () => {
      if (this.#waiter === waiter) this.#waiter = undefined;
    };
  }

  release(lease: NativeRemotePushProviderLease): void {
    const current = this.#current;
    if (!current || current !== lease) return;
    this.#current = undefined;
    current.release();
  }

  /** Whether no subscription of an earlier holder can deliver any more. */
  retryRemoval(lease: NativeRemotePushProviderLease): boolean {
    if (this.#current !== lease || this.#isOrphaned) return false;
    return !this.#pendingRemoval || this.remove(lease, this.#pendingRemoval);
  }

  /** A subscription that can't be removed stays here for the next holder. */
  remove(lease: NativeRemotePushProviderLease, subscription: RemovableSubscription): boolean {
    if (this.#current !== lease) return false;
    try {
      subscription.remove();
    } catch {
      this.#pendingRemoval = subscription;
      return false;
    }
    if (this.#pendingRemoval === subscription) this.#pendingRemoval = undefined;
    return true;
  }

  orphan(lease: NativeRemotePushProviderLease): void {
    if (this.#current === lease) this.#isOrphaned = true;
  }
}

const scopes = new WeakMap<object, NativeRemotePushProviderScope>();

/** The same for every user of the same provider object. */
export function nativeRemotePushProviderScope(
  provider: ConfiguredPushProvider,
): NativeRemotePushProviderScope {
  const scope = scopes.get(provider) ?? new NativeRemotePushProviderScope();
  scopes.set(provider, scope);
  return scope;
}
