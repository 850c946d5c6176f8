import { isPageAppend } from "../../kernel/PageIndex";
import {
  type ContactRow,
  contactAlphabet,
  contactInitial,
  contactRowOrder,
  mergeSortedRows,
} from "./contactOrder";
import type { Contact } from "./contacts";
import { createListSearch } from "./listSearch";

/** The contact list in its order, with the position where each section begins. */
export interface ContactIndex {
  readonly rows: readonly ContactRow[];
  readonly starts: ReadonlyMap<string, number>;
}

export interface ContactSearch {
  readonly ordered: ContactIndex;
  /** The matching rows, or undefined for a blank query. */
  readonly select: (query: string) => ContactIndex | undefined;
}

/** The title a contact is listed under; undefined leaves the contact out. */
export type ContactTitle = (contact: Contact) => string | undefined;

export function indexContacts(
  contacts: readonly Contact[],
  titleOf: ContactTitle,
  filter: string,
  locale: string,
): ContactIndex {
  const sought = filter.trim().toLocaleLowerCase();
  const rows = contactRows(contacts, titleOf).filter(
    (row) => sought === "" || searchText(row).toLocaleLowerCase().includes(sought),
  );
  return withStarts(rows.sort(contactRowOrder(locale)));
}

function contactRows(contacts: readonly Contact[], titleOf: ContactTitle): ContactRow[] {
  return contacts.flatMap((contact) => {
    const title = titleOf(contact);
    return title === undefined ? [] : [{ contact, title, initial: contactInitial(title) }];
  });
}

function searchText({ title, contact }: ContactRow): string {
  return `${title} ${contact.displayName}`;
}

function withStarts(rows: readonly ContactRow[]): ContactIndex {
  const starts = new Map<string, number>();
  for (const [position, { initial }] of rows.entries()) {
    if (!starts.has(initial)) starts.set(initial, position);
  }
  return { rows, starts };
}

/**
 * Follows a list of contacts that grows page by page: a page is sorted alone and merged, and an unchanged
 * list gives the same search.
 */
export function createPagedContactSearch(
  titleOf: ContactTitle,
  locale: string,
): (contacts: readonly Contact[]) => ContactSearch {
  const order = contactRowOrder(locale);
  let previous: readonly Contact[] = [];
  let counts = new Map<string, number>();
  let texts = new Map<ContactRow, string>();
  let result: ContactSearch | undefined;

  return (contacts) => {
    if (result && contacts === previous) return result;
    const isAppend = isPageAppend(previous, contacts);
    const added = contactRows(isAppend ? contacts.slice(previous.length) : contacts, titleOf);
    added.sort(order);
    const known = result?.ordered.rows;
    const rows = known && isAppend ? mergeSortedRows(known, added, order) : added;
    previous = contacts;
    if (result && rows === known) return result;
    if (!isAppend) {
      counts = new Map();
      texts = new Map();
    }
    for (const { initial } of added) counts.set(initial, (counts.get(initial) ?? 0) + 1);
    result = contactSearch({ rows, starts: startsOf(counts) }, texts);
    return result;
  };
}

export function prepareContactSearch(
  contacts: readonly Contact[],
  titleOf: ContactTitle,
  locale: string,
): ContactSearch {
  return createPagedContactSearch(titleOf, locale)(contacts);
}

function startsOf(counts: ReadonlyMap<string, number>): ReadonlyMap<string, number> {
  const starts = new Map<string, number>();
  let position = 0;
  for (const initial of contactAlphabet) {
    const count = counts.get(initial) ?? 0;
    if (count > 0) starts.set(initial, position);
    position += count;
  }
  return starts;
}

function contactSearch(ordered: ContactIndex, texts: Map<ContactRow, string>): ContactSearch {
  const search = createListSearch(ordered.rows, searchText, texts);
  let selection: ContactIndex | undefined;
  return {
    ordered,
    select: (query) => {
      const rows = search(query.trim());
      if (!rows) return undefined;
      if (rows === ordered.rows) return ordered;
      if (rows !== selection?.rows) selection = withStarts(rows);
      return selection;
    },
  };
}
