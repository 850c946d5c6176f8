import { Subscribable } from "../../../lib/subscribable";

/** The text of a search, kept outside the list screen so that typing does not redraw it. */
export interface SearchDraft {
  readonly getText: () => string;
  readonly setText: (text: string) => void;
  readonly subscribe: (listener: () => void) => () => void;
}

export function createSearchDraft(): SearchDraft {
  const text = new Subscribable("");
  return {
    getText: text.getSnapshot,
    setText: (next) => text.publish(next),
    subscribe: text.subscribe,
  };
}
