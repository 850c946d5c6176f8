/*
 * Keeps which chat rows are selected, focused, under a menu or being deleted, and tells only the
 * rows whose look changes. A caller passes a whole new state to set, which compares it with the
 * old one and notifies by key through the base class; rows then read themselves through
 * rowSnapshot. A state must not be changed in place, since the same object passed again is
 * ignored.
 */
import { ChatRowSubscriptions } from "./ChatRowSubscriptions";

/** A set of keys, or a map that has them. */
export interface KeySet {
  has(key: string): boolean;
  keys(): Iterable<string>;
}

export interface ChatHighlightState {
  readonly selected: KeySet;
  readonly menu?: string | undefined;
  readonly focus?: string | undefined;
  /** Rows that are leaving with an animation. */
  readonly deleting?: KeySet | undefined;
}

export type RowHighlight = "selected" | "menu" | "focus" | undefined;

export interface RowSnapshot {
  readonly highlight: RowHighlight;
  readonly deleting: boolean;
}

export class ChatRowHighlights extends ChatRowSubscriptions {
  #state: ChatHighlightState;

  constructor(state: ChatHighlightState) {
    super();
    this.#state = state;
  }

  get(key: string): RowHighlight {
    return highlightOf(this.#state, key);
  }

  /** A reader for one row; it returns the same object while the row looks the same. */
  rowSnapshot(key: string): () => RowSnapshot {
    let last: RowSnapshot | undefined;
    return () => {
      const highlight = this.get(key);
      const deleting = this.#state.deleting?.has(key) ?? false;
      if (!last || last.highlight !== highlight || last.deleting !== deleting) {
        last = { highlight, deleting };
      }
      return last;
    };
  }

  set(state: ChatHighlightState): void {
    const before = this.#state;
    if (state === before) return;
    // Replaced before anyone is told, so that listeners read the new state.
    this.#state = state;
    const changed = new Set([
      ...difference(before.selected, state.selected),
      ...difference(before.deleting, state.deleting),
    ]);
    // Compares looks, not keys: a selected row that also gets the menu stays "selected" and hears
    // nothing. When the menu moves from a to b, both are told.
    for (const key of [before.menu, state.menu, before.focus, state.focus]) {
      if (key !== undefined && highlightOf(before, key) !== highlightOf(state, key)) {
        changed.add(key);
      }
    }
    for (const key of changed) this.notify(key);
  }
}

/**
 * The order is the precedence: selected, then menu, then focus.
 */
function highlightOf({ selected, menu, focus }: ChatHighlightState, key: string): RowHighlight {
  if (selected.has(key)) return "selected";
  if (key === menu) return "menu";
  return key === focus ? "focus" : undefined;
}

const NONE: KeySet = new Set<string>();

/** The keys that only one of the two has. */
function* difference(a: KeySet = NONE, b: KeySet = NONE): Generator<string> {
  if (a === b) return;
  for (const key of a.keys()) if (!b.has(key)) yield key;
  for (const key of b.keys()) if (!a.has(key)) yield key;
}
