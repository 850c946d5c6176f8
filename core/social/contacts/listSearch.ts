type Search<Item> = (query: string) => readonly Item[] | undefined;

/** A `WeakMap` where items come and go while the cache stays. */
interface TextCache<Item> {
  readonly get: (item: Item) => string | undefined;
  readonly set: (item: Item, text: string) => unknown;
}

/**
 * Filters a list while the user types. The text of an item is read once; the cache may be shared with
 * searches over other lists of the same items. Undefined for an empty query.
 */
export function createListSearch<Item>(
  items: readonly Item[],
  textOf: (item: Item) => string,
  cache: TextCache<Item> = new Map<Item, string>(),
): Search<Item> {
  const lowerText = (item: Item) => {
    let text = cache.get(item);
    if (text === undefined) {
      text = textOf(item).toLocaleLowerCase();
      cache.set(item, text);
    }
    return text;
  };
  const search = createSubstringFilter(items, (item, query) => lowerText(item).includes(query));
  return (query) => search(query.toLocaleLowerCase());
}

interface Answer<Item> {
  readonly query: string;
  readonly found: readonly Item[];
}

/**
 * The same with a test of one's own. An item that fails a query must fail every longer one: a query that
 * grows is then looked for in the last result only, and one that shrinks in the nearest result kept.
 */
export function createSubstringFilter<Item>(
  items: readonly Item[],
  matches: (item: Item, query: string) => boolean,
): Search<Item> {
  const all: Answer<Item> = { query: "", found: items };
  const none: readonly Item[] = [];
  let last = all;
  /** The last answer that was filtered from the whole list. */
  let root = all;
  /** An answer that a longer query was filtered from. */
  let base = all;
  let hopeless: string | undefined;

  const sourceOf = (query: string): readonly Item[] => {
    const kept = [last, ...(base === all ? [] : [base]), root];
    return kept.find((answer) => query.startsWith(answer.query))?.found ?? items;
  };

  return (query) => {
    if (query === "") return undefined;
    if (query === last.query) return last.found;
    if (hopeless !== undefined && query.startsWith(hopeless)) return none;
    const known = [root, base].find((answer) => answer.query === query);
    if (known) {
      last = known;
      return last.found;
    }
    const source = sourceOf(query);
    const matching = source.filter((item) => matches(item, query));
    const isNarrower = matching.length < source.length;
    const isKept = isNarrower && source !== items && source !== root.found;
    if (isKept && query.startsWith(last.query)) base = { query: last.query, found: source };

    let found = source;
    if (isNarrower && matching.length === 0) {
      found = none;
      hopeless = query;
    } else if (isNarrower) {
      found = sameItems(matching, last.found) ? last.found : matching;
    }
    last = { query, found };
    if (source === items && isNarrower && matching.length > 0) {
      root = last;
      base = all;
    }
    return found;
  };
}

function sameItems(a: readonly unknown[], b: readonly unknown[]): boolean {
  return a.length === b.length && a.every((item, index) => item === b[index]);
}
