import type { AttachmentMessage, ImageMessage } from "../../../core/messages/chatMessage";
import type { PreviewAccess, PreviewFiles } from "./PreviewFiles";
import type { PreviewDescriptor } from "./previewFile";

type MediaMessage = ImageMessage | AttachmentMessage;

export interface PreviewPrefetchSource {
  readonly files: Pick<PreviewFiles, "peek" | "load">;
  readonly api: PreviewAccess;
  readonly describe: (message: MediaMessage) => PreviewDescriptor | undefined;
  /** The messages with pictures in the rows just above one, the nearest first. */
  readonly above: (row: number) => readonly MediaMessage[];
}

/** So many rows above the screen have their pictures before the reader comes to them. */
export const ROWS_AHEAD = 14;
const MOST_BYTES = 2 * 1024 * 1024;
const MOST_LOADERS = 2;

/** Fetches the pictures that a reader who scrolls up sees next. */
export class PreviewPrefetch {
  readonly #source: PreviewPrefetchSource;
  readonly #abort = new AbortController();
  readonly #described = new WeakMap<MediaMessage, { preview: PreviewDescriptor | undefined }>();
  readonly #loading = new Set<string>();
  #queue: PreviewDescriptor[] = [];
  #older: readonly PreviewDescriptor[] = [];
  #loaders = 0;

  constructor(source: PreviewPrefetchSource) {
    this.#source = source;
  }

  /** What was waiting before is forgotten; loads that run go on. */
  schedule(firstVisibleRow: number): void {
    const above = this.#source.above(firstVisibleRow);
    const previews = above.flatMap((message) => this.#describe(message) ?? []);
    const room = Math.max(0, ROWS_AHEAD - firstVisibleRow);
    this.#queue = [...previews, ...this.#older.slice(0, room)].filter(this.#isWanted);
    while (this.#loaders < MOST_LOADERS && this.#queue.length > 0) void this.#load();
  }

  /** Messages before all rows, the newest first. */
  addOlder(messages: readonly MediaMessage[]): void {
    this.#older = messages.flatMap((message) => this.#describe(message) ?? []);
  }

  stop(): void {
    this.#queue = [];
    this.#abort.abort();
  }

  /** Worked out once for each record of a message. */
  #describe(message: MediaMessage): PreviewDescriptor | undefined {
    let known = this.#described.get(message);
    if (!known) {
      const preview = this.#source.describe(message);
      known = { preview: preview && preview.size <= MOST_BYTES ? preview : undefined };
      this.#described.set(message, known);
    }
    return known.preview;
  }

  readonly #isWanted = ({ key }: PreviewDescriptor): boolean =>
    !this.#loading.has(key) && this.#source.files.peek(key) === undefined;

  async #load(): Promise<void> {
    const { files, api } = this.#source;
    const { signal } = this.#abort;
    this.#loaders += 1;
    for (let next = this.#queue.shift(); next && !signal.aborted; next = this.#queue.shift()) {
      if (!this.#isWanted(next)) continue;
      this.#loading.add(next.key);
      // The row asks again when it is drawn.
      await files.load(next, api, signal).catch(() => undefined);
      this.#loading.delete(next.key);
    }
    this.#loaders -= 1;
  }
}
