import type { MessageRow } from "../store/records";

/** About where an answer ends; clients read no more than 4 MiB of some. The rest has to be asked for. */
const MAX_ANSWER_BYTES = 4_000_000;

/** Counts what goes into one answer. The first item fits always. */
export class AnswerBound {
  readonly #maxItems: number;
  readonly #maxBytes: number;
  #items = 0;
  #bytes = 0;

  constructor(maxItems = Number.POSITIVE_INFINITY, maxBytes = MAX_ANSWER_BYTES) {
    this.#maxItems = maxItems;
    this.#maxBytes = maxBytes;
  }

  get isReached(): boolean {
    return this.#bytes >= this.#maxBytes || this.#items >= this.#maxItems;
  }

  /** One item, of these texts. */
  add(...texts: readonly string[]): void {
    this.#items += 1;
    for (const text of texts) this.#bytes += Buffer.byteLength(text);
  }

  addMessage({ element }: MessageRow): void {
    this.add(JSON.stringify(element));
  }
}
