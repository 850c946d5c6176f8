import type { OpenImEventName } from "../../../core/openim/library/events";
import type { ImClientEvent } from "../../../core/session/state/ImClient";

/** What the client does unasked; an event of the library that could not be taken stands for itself. */
export type BackgroundWork =
  "messages" | "conversations" | "boundaries" | "authority" | OpenImEventName;

/**
 * Failures that cost nothing but themselves: the session goes on. People are told once for each kind of work,
 * and again when all of it works.
 */
export class BackgroundErrors {
  readonly #emit: (event: ImClientEvent) => void;
  readonly #failing = new Set<BackgroundWork>();

  constructor(emit: (event: ImClientEvent) => void) {
    this.#emit = emit;
  }

  fail(work: BackgroundWork, text: string): void {
    if (this.#failing.has(work)) return;
    this.#failing.add(work);
    this.#emit({ type: "error", recoverable: true, error: new Error(text) });
  }

  succeed(work: BackgroundWork): void {
    if (!this.#failing.delete(work) || this.#failing.size > 0) return;
    this.#emit({ type: "message-authority-recovered" });
  }

  reset(): void {
    this.#failing.clear();
  }
}
