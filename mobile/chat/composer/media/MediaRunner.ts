import type { LocalizedText } from "../../../../core/i18n/localize";
import { Subscribable } from "../../../../lib/subscribable";
import { pageLeft } from "../../media/foreground";

export interface RunState {
  readonly busy: boolean;
  /** Why the last run ended early. */
  readonly failure?: { readonly cause: unknown } | undefined;
  readonly notice?: string | LocalizedText | undefined;
}

export interface Run {
  readonly signal: AbortSignal;
  /** Fails when the run is over; asked after every wait. */
  readonly assertCurrent: () => void;
}

/** One piece of work at a time. */
export class MediaRunner {
  readonly #state = new Subscribable<RunState>({ busy: false });
  readonly getSnapshot = this.#state.getSnapshot;
  readonly subscribe = this.#state.subscribe;

  #abort: AbortController | undefined;
  /** Rises when the person leaves: what ends after that is told to nobody. */
  #visit = 0;

  async run(work: (run: Run) => Promise<void>): Promise<void> {
    if (this.#abort) return;
    const abort = new AbortController();
    const { signal } = abort;
    const visit = this.#visit;
    const isVisited = () => visit === this.#visit;
    this.#abort = abort;
    this.#state.publish({ busy: true });
    let failure: RunState["failure"];
    try {
      await work({
        signal,
        assertCurrent: () => {
          if (signal.aborted) throw pageLeft();
        },
      });
    } catch (cause) {
      if (isVisited()) failure = { cause };
    }
    this.#abort = undefined;
    this.#state.publish({ ...this.getSnapshot(), busy: false, ...(failure && { failure }) });
  }

  notify(notice: string | LocalizedText): void {
    this.#state.publish({ ...this.getSnapshot(), notice });
  }

  /** How the last run ended was told where it began. */
  readonly forget = (): void => this.#state.publish({ busy: this.getSnapshot().busy });

  /** The person wants no more of it, and is told how it ended. */
  readonly stop = (): void => this.#abort?.abort();

  readonly leave = (): void => {
    this.#visit += 1;
    this.stop();
  };
}
