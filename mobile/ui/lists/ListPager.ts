import { PageIndex } from "../../../core/kernel/PageIndex";
import { repeatOvertaken } from "../../../core/session/state/repeatOvertaken";
import { Subscribable } from "../../../lib/subscribable";
import { NativePageRequestState } from "./NativePageRequestState";

export interface Page<Item, Cursor> {
  readonly items: readonly Item[];
  readonly nextCursor?: Cursor | undefined;
}

export type PageLoader<Item, Cursor> = (cursor: Cursor | undefined) => Promise<Page<Item, Cursor>>;

export interface PagerState<Item, Cursor> {
  readonly items: readonly Item[];
  readonly cursor: Cursor | undefined;
  readonly loaded: boolean;
  readonly busy: boolean;
  readonly failure: PageFailure<Cursor> | undefined;
  /** The list that all this belongs to. */
  readonly identity: string;
}

export interface PageFailure<Cursor> {
  readonly cause: unknown;
  readonly cursor: Cursor | undefined;
  readonly revision: number;
}

/** How one drawing of the screen saw the list; requests made from an older one are refused. */
export interface PagerView {
  readonly identity: string;
  readonly revision: number;
}

export interface PagerSource<Item, Cursor> {
  readonly load: PageLoader<Item, Cursor>;
  /** Absent when only the cursor is followed and the items are kept elsewhere. */
  readonly keyOf: ((item: Item) => string) | undefined;
}

/** Reads a list page by page, one read at a time, and merges the pages by key. */
export class ListPager<Item, Cursor> {
  readonly guard: NativePageRequestState;
  readonly #state: Subscribable<PagerState<Item, Cursor>>;
  readonly getSnapshot: () => PagerState<Item, Cursor>;
  readonly subscribe: (listener: () => void) => () => void;
  #resetTo: string;
  #index = new PageIndex<Item>();
  readonly #source: () => PagerSource<Item, Cursor>;

  constructor(identity: string, enabled: boolean, source: () => PagerSource<Item, Cursor>) {
    this.guard = new NativePageRequestState(identity, enabled);
    this.#source = source;
    this.#resetTo = identity;
    this.#state = new Subscribable<PagerState<Item, Cursor>>(emptyState(identity));
    this.getSnapshot = this.#state.getSnapshot;
    this.subscribe = this.#state.subscribe;
  }

  /** Begins to serve the list that the guard names now, and reads its first page when none is there. */
  open(): void {
    const { identity, revision, enabled } = this.guard;
    this.guard.attach();
    if (identity === this.#resetTo) {
      const { busy, failure } = this.getSnapshot();
      if (busy || failure) this.#change({ busy: false, failure: undefined });
    } else {
      this.#resetTo = identity;
      this.#index = new PageIndex<Item>();
      this.#change(emptyState(identity));
    }
    if (enabled && !this.getSnapshot().loaded) void this.read({ identity, revision });
  }

  close(): void {
    this.guard.detach();
  }

  /** Resolves with the page that was read, or with undefined when it was refused, dropped or failed. */
  async read(
    view: PagerView,
    cursor?: Cursor,
    replacement?: PageLoader<Item, Cursor>,
  ): Promise<Page<Item, Cursor> | undefined> {
    const token = this.guard.begin(view.identity, view.revision);
    if (!token) return undefined;
    this.#change({ busy: true, failure: undefined });
    try {
      const load = replacement ?? this.#source().load;
      const page = await repeatOvertaken(
        () => this.guard.current(token),
        () => load(cursor),
      );
      if (!this.guard.current(token)) return undefined;
      this.#change({
        items: this.#merge(cursor === undefined ? [] : this.getSnapshot().items, page),
        cursor: page.nextCursor,
        loaded: true,
        identity: view.identity,
      });
      return page;
    } catch (cause) {
      if (this.guard.current(token)) {
        this.#change({ failure: { cause, cursor, revision: token.revision } });
      }
      return undefined;
    } finally {
      if (this.guard.finish(token)) this.#change({ busy: false });
    }
  }

  /** Repeats the read that failed; after a change of the list, starts with the first page. */
  retry(view: PagerView): Promise<Page<Item, Cursor> | undefined> {
    const { failure } = this.getSnapshot();
    return this.read(view, failure?.revision === this.guard.revision ? failure.cursor : undefined);
  }

  removeItem(key: string): void {
    const { keyOf } = this.#source();
    if (!keyOf) return;
    this.#index.clear();
    this.#change({ items: this.getSnapshot().items.filter((item) => keyOf(item) !== key) });
  }

  #merge(rows: readonly Item[], page: Page<Item, Cursor>): readonly Item[] {
    const { keyOf } = this.#source();
    if (!keyOf) return rows;
    const merged = this.#index.merge(rows, page.items, keyOf);
    // After the last page the positions are of no more use.
    if (page.nextCursor === undefined) this.#index.clear();
    return merged;
  }

  #change(change: Partial<PagerState<Item, Cursor>>): void {
    this.#state.publish({ ...this.getSnapshot(), ...change });
  }
}

const emptyState = (identity: string): PagerState<never, never> => ({
  items: [],
  cursor: undefined,
  loaded: false,
  busy: false,
  failure: undefined,
  identity,
});
