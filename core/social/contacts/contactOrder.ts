import type { Contact } from "./contacts";

/** The sections of the contact list, in their order. */
export const contactAlphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZ#";

/** No syllable of pinyin begins with I, U or V. */
const PINYIN_INITIALS = "ABCDEFGHJKLMNOPQRSTWXYZ";
/** The first character in the order of pinyin that is read with each initial after A. */
const FIRST_CHARACTERS = "丷嚓咑妸发旮哈丌咔垃呣拏喔妑七呥仨他屲夕丫帀";
const PINYIN_LOCALE = "zh-Hans-u-co-pinyin";

/** The section of a title. Chinese names stand under the first letter of their pinyin reading. */
export function contactInitial(title: string): string {
  const [first] = title.trimStart();
  if (first === undefined) return "#";
  const letter = first.normalize("NFKD").charAt(0).toUpperCase();
  if (/^[A-Z]$/.test(letter)) return letter;
  return /\p{Script=Han}/u.test(first) ? pinyinInitial(first) : "#";
}

let pinyinCollator: Intl.Collator | undefined;

function pinyinInitial(character: string): string {
  pinyinCollator ??= new Intl.Collator(PINYIN_LOCALE, { sensitivity: "base" });
  let low = 0;
  let high = FIRST_CHARACTERS.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    if (pinyinCollator.compare(FIRST_CHARACTERS.charAt(middle), character) <= 0) low = middle + 1;
    else high = middle;
  }
  return PINYIN_INITIALS.charAt(low);
}

export interface ContactRow {
  readonly contact: Contact;
  readonly title: string;
  readonly initial: string;
}

type RowOrder = (a: ContactRow, b: ContactRow) => number;

const orders = new Map<string, RowOrder>();

export function contactRowOrder(locale: string): RowOrder {
  let order = orders.get(locale);
  if (!order) {
    order = makeOrder(locale.startsWith("zh") ? PINYIN_LOCALE : locale);
    orders.set(locale, order);
  }
  return order;
}

function makeOrder(locale: string): RowOrder {
  const titles = new Intl.Collator(locale, { usage: "sort", sensitivity: "base", numeric: true });
  const ids = new Intl.Collator();
  return (a, b) =>
    contactAlphabet.indexOf(a.initial) - contactAlphabet.indexOf(b.initial) ||
    titles.compare(a.title, b.title) ||
    ids.compare(a.contact.userId, b.contact.userId);
}

/** Merges two sorted lists; of equal rows the old one comes first. An unchanged list comes back itself. */
export function mergeSortedRows(
  old: readonly ContactRow[],
  added: readonly ContactRow[],
  order: RowOrder,
): readonly ContactRow[] {
  const [first] = added;
  const last = old.at(-1);
  if (!last) return added;
  if (!first) return old;
  if (order(last, first) <= 0) return [...old, ...added];
  const merged: ContactRow[] = [];
  let position = 0;
  for (const row of added) {
    const next = firstAfter(old, position, row, order);
    for (; position < next; position += 1) merged.push(old[position] as ContactRow);
    merged.push(row);
  }
  for (; position < old.length; position += 1) merged.push(old[position] as ContactRow);
  return merged;
}

function firstAfter(
  rows: readonly ContactRow[],
  from: number,
  row: ContactRow,
  order: RowOrder,
): number {
  let low = from;
  let high = rows.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    if (order(rows[middle] as ContactRow, row) <= 0) low = middle + 1;
    else high = middle;
  }
  return low;
}
