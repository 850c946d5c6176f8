import type { AccountScope } from "./accountScope";
import { CoreError } from "./CoreError";

/** Ties asynchronous work to one sign-in: take it before the first wait, check it after every wait. */
export interface SessionLease {
  readonly generation: number;
  readonly scope: AccountScope;
  /** Fires when the lease is retired. */
  readonly signal: AbortSignal;
}

export class SessionScope {
  #generation = 0;
  #lease: SessionLease | undefined;
  #source: AbortController | undefined;

  get generation(): number {
    return this.#generation;
  }

  begin(scope: AccountScope): SessionLease {
    this.invalidate();
    const source = new AbortController();
    const lease = Object.freeze({ generation: this.#generation, scope, signal: source.signal });
    this.#source = source;
    this.#lease = lease;
    return lease;
  }

  invalidate(): void {
    const source = this.#source;
    // State first: a listener of the signal that looks back must not find the old lease.
    this.#generation += 1;
    this.#lease = undefined;
    this.#source = undefined;
    source?.abort();
  }

  isCurrent(lease: SessionLease): boolean {
    return lease === this.#lease && !lease.signal.aborted;
  }

  assertCurrent(lease: SessionLease): void {
    if (!this.isCurrent(lease))
      throw new CoreError("STALE_SESSION", "会话已切换，已丢弃旧操作结果。");
  }

  /** Forwards to the callback only while the lease is current. */
  guard<Arguments extends readonly unknown[]>(
    lease: SessionLease,
    callback: (...args: Arguments) => unknown,
  ): (...args: Arguments) => void {
    return (...args) => {
      if (this.isCurrent(lease)) callback(...args);
    };
  }
}
