import type { MessageRow } from "../store/records";

/** About where an answer ends; clients read no more than 4 MiB of some. The rest has to be asked for. */
const MAX_ANSWER_BYTES = 4_000_000;

/** Counts what goes into one answer. The first item fits always. */
export class AnswerBound {
  #bytes = 0;

  get isReached(): boolean {
    return this.#bytes >= MAX_ANSWER_BYTES;
  }

  add(...texts: readonly string[]): void {
    for (const text of texts) this.#bytes += Buffer.byteLength(text);
  }

  addMessage({ element }: MessageRow): void {
    this.add(JSON.stringify(element));
  }
}
