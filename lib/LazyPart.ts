const RETRY_MS = 1000;

/** A part of the program that a browser fetches once it is needed. A phone has it already. */
export class LazyPart<T> {
  readonly #fetch: () => Promise<T>;
  #loading: Promise<T> | undefined;
  #loaded: T | undefined;

  constructor(fetch: () => Promise<T>) {
    this.#fetch = fetch;
  }

  get loaded(): T | undefined {
    return this.#loaded;
  }

  load(): Promise<T> {
    this.#loading ??= this.#fetchUntilThere();
    return this.#loading;
  }

  /** The server may be away for a moment. */
  async #fetchUntilThere(): Promise<T> {
    for (;;) {
      try {
        this.#loaded = await this.#fetch();
        return this.#loaded;
      } catch {
        await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
      }
    }
  }
}
