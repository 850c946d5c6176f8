import type { ChatMessage } from "../../core/messages/chatMessage";
import type { HistoryWorker } from "../../core/messages/history/HistoryWorker";
import { historyInsertionIndex } from "../../core/messages/history/historyOrder";
import { historyPageDirection } from "../../core/messages/history/historyPageOrder";
import { hasHistoryRowIndex } from "../../core/messages/history/sessionHistory";

/** What a planner needs to know of a message: sent time, scope, chat, client id, server id. */
export type PlannerRow = [number, string, string, string, string | null];

/**
 * Looks, away from the screen's thread, whether a batch can go into the loaded history as it is. It keeps
 * the list of each worker's latest revision; null in place of the rows says that it has not changed.
 */
export interface VelmarHistoryWorker {
  /** 1: as given, -1: reversed; only when time order is kept and no message comes twice. */
  plan(
    workerId: number,
    previousRevision: number,
    revision: number,
    rows: PlannerRow[] | null,
    batch: PlannerRow[],
  ): number | Promise<number>;
  release(workerId: number): void;
}

type Messages = readonly ChatMessage[];

let lastWorkerId = 0;

/** Undefined where the device has no planner: the session then merges at once. */
export function createNativeHistoryWorker(
  planner: VelmarHistoryWorker | undefined,
): HistoryWorker | undefined {
  if (!planner) return undefined;
  lastWorkerId += 1;
  return new PlannedHistory(planner, lastWorkerId);
}

class PlannedHistory implements HistoryWorker {
  readonly #planner: VelmarHistoryWorker;
  readonly #id: number;
  #revision = 0;
  /** The list that the planner holds. */
  #held: Messages | undefined;

  constructor(planner: VelmarHistoryWorker, id: number) {
    this.#planner = planner;
    this.#id = id;
  }

  async plan(messages: Messages, batch: Messages) {
    const [first] = batch;
    const last = batch.at(-1);
    if (!first || !last) return undefined;
    const isHeld = messages === this.#held;
    if (!isHeld && hasHistoryRowIndex(messages)) {
      // The session can look rows up by itself already: that is faster than sending them.
      this.#held = undefined;
      return undefined;
    }
    const index = historyInsertionIndex(messages, Math.min(first.sentAtMs, last.sentAtMs));
    const next = messages[index];
    const overlaps = next && next.sentAtMs <= Math.max(first.sentAtMs, last.sentAtMs);
    if (overlaps || historyPageDirection(batch) === 0) return undefined;

    const previous = this.#revision;
    this.#revision += 1;
    const revision = this.#revision;
    // Forgotten until the answer is used: one that never comes makes the next plan send everything.
    this.#held = undefined;
    const rows = isHeld ? null : messages.map(toRow);
    const answer = await this.#planner.plan(this.#id, previous, revision, rows, batch.map(toRow));
    if (revision !== this.#revision || (answer !== 1 && answer !== -1)) return undefined;
    return {
      index,
      reverse: answer === -1,
      remember: (placed: Messages) => {
        if (revision === this.#revision) this.#held = placed;
      },
    };
  }

  reuse(previous: Messages, next: Messages): void {
    if (this.#held === previous) this.#held = next;
  }

  reset(): void {
    this.#revision += 1;
    this.#held = undefined;
    this.#planner.release(this.#id);
  }
}

function toRow(message: ChatMessage): PlannerRow {
  const { sentAtMs, scopeKey, conversationId, clientMsgId, serverMsgId } = message;
  return [sentAtMs, scopeKey, conversationId, clientMsgId, serverMsgId ?? null];
}
