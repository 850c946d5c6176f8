import { withDeadline } from "../../core";
import type { NativeRelayPersistence } from "./relayLedger";

const PASS_MS = 8000;
const PAUSE_MS = 60_000;

/**
 * Looks for bindings at a notification relay that an earlier build may have left. This build knows no relay
 * to revoke them at: they end by themselves, and until then the person is told.
 */
export class BackgroundRelayCleanup {
  readonly #persistence: NativeRelayPersistence;
  readonly #now: () => number;
  #complete = false;
  #retryAfter = 0;
  #pass: Promise<boolean> | undefined;

  constructor(persistence: NativeRelayPersistence, now: () => number = Date.now) {
    this.#persistence = persistence;
    this.#now = now;
  }

  /** True when nothing is left. Never fails; after a false answer it looks again in a minute. */
  retry(): Promise<boolean> {
    if (this.#complete) return Promise.resolve(true);
    if (!this.#pass && this.#now() < this.#retryAfter) return Promise.resolve(false);
    this.#pass ??= this.#look().finally(() => {
      this.#pass = undefined;
    });
    return this.#pass;
  }

  async #look(): Promise<boolean> {
    const read = () => this.#persistence.entries();
    this.#complete = await withDeadline(read, { timeoutMs: PASS_MS }).then(
      (entries) => entries.length === 0,
      () => false,
    );
    if (!this.#complete) this.#retryAfter = this.#now() + PAUSE_MS;
    return this.#complete;
  }
}
