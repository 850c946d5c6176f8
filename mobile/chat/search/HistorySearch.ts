import type { SessionController } from "../../../core/session/SessionController";
import { Subscribable } from "../../../lib/subscribable";

export interface HistorySearchState {
  /** Where the next pass starts; undefined before the first and after the end of the history. */
  readonly cursor: string | undefined;
  /** A pass has finished. */
  readonly done: boolean;
  readonly busy: boolean;
  readonly failed: boolean;
}

const PASS_PAGES = 15;
const PAGE_MESSAGES = 60;

type Session = Pick<SessionController, "snapshot" | "loadHistory">;

/** Loads older messages of a chat in passes, so that a search finds them. */
export class HistorySearch {
  readonly #session: Session;
  readonly #conversationId: string;
  readonly #generation: number;
  readonly #state = new Subscribable<HistorySearchState>({
    cursor: undefined,
    done: false,
    busy: false,
    failed: false,
  });
  /** Rises with each pass: an older one then changes nothing. */
  #run = 0;

  constructor(session: Session, conversationId: string) {
    this.#session = session;
    this.#conversationId = conversationId;
    this.#generation = session.snapshot.generation;
  }

  readonly getSnapshot = this.#state.getSnapshot;
  readonly subscribe = this.#state.subscribe;

  /** Whether older messages than those searched may exist. */
  static hasMore({ done, cursor }: HistorySearchState): boolean {
    return !done || cursor !== undefined;
  }

  readonly pass = async (): Promise<void> => {
    this.#run += 1;
    const run = this.#run;
    const isCurrent = () => {
      const { generation, phase } = this.#session.snapshot;
      return run === this.#run && generation === this.#generation && phase === "ready";
    };
    this.#publish({ busy: true, failed: false });
    let { cursor } = this.getSnapshot();
    let outcome: Partial<HistorySearchState> = {};
    try {
      for (let page = 1; ; page += 1) {
        const { nextCursor } = await this.#session.loadHistory({
          conversationId: this.#conversationId,
          limit: PAGE_MESSAGES,
          ...(cursor !== undefined && { cursor }),
        });
        if (!isCurrent()) break;
        // A cursor that comes back leads nowhere new.
        cursor = nextCursor === cursor ? undefined : nextCursor;
        if (cursor === undefined || page === PASS_PAGES) {
          outcome = { done: true };
          break;
        }
      }
    } catch {
      if (isCurrent()) outcome = { failed: true };
    }
    if (run === this.#run) this.#publish({ ...outcome, cursor, busy: false });
  };

  /** Makes the running pass stale. */
  readonly stop = (): void => {
    this.#run += 1;
    if (this.getSnapshot().busy) this.#publish({ busy: false });
  };

  #publish(change: Partial<HistorySearchState>): void {
    this.#state.publish({ ...this.getSnapshot(), ...change });
  }
}
