import type { LocalizedText } from "../../../core/i18n/localize";
import { Subscribable } from "../../../lib/subscribable";

export type DisplayText = string | LocalizedText;

export interface ActionState {
  readonly busy: boolean;
  readonly failure: { readonly cause: unknown; readonly read: boolean } | undefined;
  readonly error: DisplayText;
  readonly readError: DisplayText;
  readonly notice: DisplayText;
}

export type ActionTask<Result> = (signal: AbortSignal) => Promise<Result>;

const IDLE: ActionState = {
  busy: false,
  failure: undefined,
  error: "",
  readError: "",
  notice: "",
};

/** Runs one action of a screen at a time and remembers what came of it. */
export class ActionRunner {
  readonly #state = new Subscribable(IDLE);
  readonly getSnapshot = this.#state.getSnapshot;
  readonly subscribe = this.#state.subscribe;
  #running = false;
  #open = false;
  #epoch = 0;
  #abort: AbortController | undefined;
  readonly #isActive: () => boolean;

  constructor(isActive: () => boolean) {
    this.#isActive = isActive;
  }

  readonly setError = (error: DisplayText): void => this.#change({ error, failure: undefined });

  readonly setReadError = (readError: DisplayText): void =>
    this.#change({ readError, failure: undefined });

  readonly setNotice = (notice: DisplayText): void => this.#change({ notice });

  readonly run = <Result>(
    task: ActionTask<Result>,
    succeed?: (result: Result) => void,
  ): Promise<void> => this.#run(task, succeed, false);

  readonly runRead = <Result>(
    task: ActionTask<Result>,
    succeed?: (result: Result) => void,
  ): Promise<void> => this.#run(task, succeed, true);

  /** Begins afresh: what ran before settles unseen. */
  open(): void {
    this.#open = true;
    this.#forget();
    this.#state.publish(IDLE);
  }

  close(): void {
    this.#open = false;
    this.#forget();
  }

  async #run<Result>(
    task: ActionTask<Result>,
    succeed: ((result: Result) => void) | undefined,
    read: boolean,
  ): Promise<void> {
    if (this.#running || !this.#open || !this.#isActive()) return;
    const epoch = this.#epoch;
    const isCurrent = () => this.#open && epoch === this.#epoch;
    this.#running = true;
    this.#change({ ...IDLE, busy: true });
    this.#abort ??= new AbortController();
    const { signal } = this.#abort;
    try {
      const result = await task(signal);
      if (isCurrent() && this.#isActive()) succeed?.(result);
    } catch (cause) {
      if (isCurrent() && this.#isActive() && !signal.aborted) {
        this.#change({ failure: { cause, read } });
      }
    }
    if (!isCurrent()) return;
    this.#running = false;
    this.#change({ busy: false });
  }

  #forget(): void {
    this.#epoch += 1;
    this.#abort?.abort();
    this.#abort = undefined;
    this.#running = false;
  }

  #change(change: Partial<ActionState>): void {
    this.#state.publish({ ...this.getSnapshot(), ...change });
  }
}
