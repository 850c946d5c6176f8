import type { NativeRelayLedgerEntry } from "../../../core/api/relayRecords";
import { withDeadline } from "../../../core/kernel/deadline";
import { endBinding, type NativeRelayClient } from "./relayClient";
import type { NativeRelayPersistence } from "./relayLedger";

const PASS_MS = 8000;
const PAUSE_MS = 60_000;

/** Revokes the bindings that an earlier build left, on a device that is told of its messages without a relay. */
export class BackgroundRelayCleanup {
  readonly #persistence: Pick<NativeRelayPersistence, "entries" | "remove">;
  readonly #central: Pick<NativeRelayClient, "configuration" | "revoke"> | undefined;
  readonly #now: () => number;
  #isComplete = false;
  #retryAfter = 0;
  #pass: Promise<boolean> | undefined;
  /** Goes on after the deadline of its pass until the device and the relay have answered. */
  #isDraining = false;

  constructor(
    persistence: Pick<NativeRelayPersistence, "entries" | "remove">,
    central?: Pick<NativeRelayClient, "configuration" | "revoke">,
    now: () => number = Date.now,
  ) {
    this.#persistence = persistence;
    this.#central = central;
    this.#now = now;
  }

  /** True when nothing is left. Never fails; after a false answer it looks again in a minute. */
  retry(): Promise<boolean> {
    if (this.#pass) return this.#pass;
    if (this.#isDraining || this.#now() < this.#retryAfter) return Promise.resolve(false);
    if (this.#isComplete) return Promise.resolve(true);
    this.#pass = this.#run().finally(() => {
      this.#pass = undefined;
    });
    return this.#pass;
  }

  async #run(): Promise<boolean> {
    const drain = async (signal: AbortSignal) => {
      this.#isDraining = true;
      try {
        return await this.#drain(signal);
      } finally {
        this.#isDraining = false;
      }
    };
    this.#isComplete = await withDeadline(drain, { timeoutMs: PASS_MS }).catch(() => false);
    if (!this.#isComplete) this.#retryAfter = this.#now() + PAUSE_MS;
    return this.#isComplete;
  }

  /** Ends at the first binding that is not revoked: it stays, and so do those behind it. */
  async #drain(signal: AbortSignal): Promise<boolean> {
    for (const entry of await this.#persistence.entries()) {
      if (signal.aborted) return false;
      const relay = this.#isOurs(entry) ? this.#central : undefined;
      const isOver = await endBinding(relay, entry, signal, this.#now());
      if (!isOver || signal.aborted) return false;
      await this.#persistence.remove(entry);
    }
    return !signal.aborted;
  }

  #isOurs({ relayOrigin, appId, environment, provider }: NativeRelayLedgerEntry): boolean {
    const known = this.#central?.configuration;
    return (
      relayOrigin === known?.relayOrigin &&
      appId === known.appId &&
      environment === known.environment &&
      (provider === "jpush" || provider === "fcm")
    );
  }
}
