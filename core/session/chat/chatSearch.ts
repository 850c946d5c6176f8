import type { Locale } from "../../i18n/locale";
import type { ChatMessage, TextMessage } from "../../messages/chatMessage";
import { historyInsertionIndex } from "../../messages/history/historyOrder";
import {
  chatMessageChangeRange,
  selectChatMessages,
} from "../../messages/history/selectChatMessages";
import { messageCardLabel, parseMessageCard } from "../../social/contacts/shareLinks";

export interface ChatSearchHit {
  readonly message: TextMessage;
  /** What the search looked at: the text, or the label of the card that the text stands for. */
  readonly displayText: string;
  /** Where the query begins in the lower-cased display text. */
  readonly at: number;
}

type Hits = readonly ChatSearchHit[];

interface Found {
  readonly hits: Hits;
  /** The lower-cased display text of each hit. */
  readonly texts: readonly string[];
}

const NOTHING: Found = { hits: [], texts: [] };

/**
 * Searches one chat's loaded texts, newest first, on every key stroke: typing on narrows the last hits,
 * and a list that grew at one end costs only its new rows. The same hits are the same list.
 */
export function createChatSearch(
  scopeKey: string,
  conversationId: string,
  choose: Locale["choose"],
): (messages: readonly ChatMessage[], query: string) => Hits {
  const selectMessages = selectChatMessages(conversationId);
  const readText = cachedTexts(scopeKey, choose);
  let list: readonly ChatMessage[] | undefined;
  let query = "";
  let last = NOTHING;
  /** What each query typed since the last scan found in the list. */
  const found = new Map<string, Found>();

  /** Looks at the newest rows first, which is the order of the hits. */
  const find = (rows: readonly ChatMessage[], text: string): Found => {
    const hits: ChatSearchHit[] = [];
    const texts: string[] = [];
    for (let index = rows.length - 1; index >= 0; index -= 1) {
      const searched = readText(rows[index] as ChatMessage);
      const at = searched?.folded.indexOf(text) ?? -1;
      if (!searched || at < 0) continue;
      hits.push({ message: searched.message, displayText: searched.display, at });
      texts.push(searched.folded);
    }
    return { hits, texts };
  };

  const scan = (next: readonly ChatMessage[], text: string): Found => {
    const range = list && text === query ? chatMessageChangeRange(list, next) : undefined;
    const added = range && (range.prepended || range.start === list?.length) ? range : undefined;
    if (!added) return newestFirst(find(next, text));
    const more = newestFirst(find(next.slice(added.start, added.end), text));
    if (more.hits.length === 0) return last;
    const [newer, older] = added.prepended ? [last, more] : [more, last];
    const joined = join(newer, older);
    const [before, after] = [newer.hits.at(-1), older.hits[0]];
    const isInOrder = !before || !after || compareHits(before, after) <= 0;
    return isInOrder ? joined : newestFirst(joined);
  };

  return (messages, typed) => {
    const text = typed.trim().toLocaleLowerCase();
    if (text === "") return [];
    const next = selectMessages(messages);
    if (next === list && text === query) return last.hits;
    const known = next === list ? longestPrefix(found, text) : undefined;
    if (known === undefined) {
      last = scan(next, text);
      found.clear();
    } else {
      const source = found.get(known) ?? NOTHING;
      last = known === text ? source : narrow(source, text);
    }
    found.set(text, last);
    list = next;
    query = text;
    return last.hits;
  };
}

function join(first: Found, second: Found): Found {
  return { hits: first.hits.concat(second.hits), texts: first.texts.concat(second.texts) };
}

/** Messages of the same time may still have to change places. */
function newestFirst(found: Found): Found {
  const { hits, texts } = found;
  const inOrder = hits.every((hit, index) => {
    const before = hits[index - 1];
    return !before || compareHits(before, hit) <= 0;
  });
  if (inOrder) return found;
  const places = [...hits.keys()].sort((a, b) =>
    compareHits(hits[a] as ChatSearchHit, hits[b] as ChatSearchHit),
  );
  return {
    hits: places.map((place) => hits[place] as ChatSearchHit),
    texts: places.map((place) => texts[place] as string),
  };
}

function compareHits({ message: a }: ChatSearchHit, { message: b }: ChatSearchHit): number {
  return b.sentAtMs - a.sentAtMs || (b.sequence ?? 0) - (a.sequence ?? 0);
}

function longestPrefix(found: ReadonlyMap<string, Found>, text: string): string | undefined {
  for (let length = text.length; length > 0; length -= 1) {
    const prefix = text.slice(0, length);
    if (found.has(prefix)) return prefix;
  }
  return undefined;
}

/** Keeps the hits that hold the longer query too; it cannot begin before the shorter one did. */
function narrow(source: Found, text: string): Found {
  const isSame = (hit: ChatSearchHit, index: number) =>
    source.texts[index]?.startsWith(text, hit.at) ?? false;
  const firstChange = source.hits.findIndex((hit, index) => !isSame(hit, index));
  if (firstChange < 0) return source;
  const hits = source.hits.slice(0, firstChange);
  const texts = source.texts.slice(0, firstChange);
  for (let index = firstChange; index < source.hits.length; index += 1) {
    const hit = source.hits[index] as ChatSearchHit;
    const folded = source.texts[index] as string;
    const at = folded.indexOf(text, hit.at);
    if (at < 0) continue;
    hits.push(at === hit.at ? hit : { ...hit, at });
    texts.push(folded);
  }
  return { hits, texts };
}

interface SearchedText {
  readonly message: TextMessage;
  readonly display: string;
  readonly folded: string;
}

function cachedTexts(
  scopeKey: string,
  choose: Locale["choose"],
): (message: ChatMessage) => SearchedText | undefined {
  const texts = new WeakMap<ChatMessage, SearchedText>();
  return (message) => {
    if (message.scopeKey !== scopeKey || message.kind !== "text" || message.status === "failed") {
      return undefined;
    }
    let searched = texts.get(message);
    if (!searched) {
      const card = parseMessageCard(message.text);
      const display = card ? messageCardLabel(card, choose) : message.text;
      searched = { message, display, folded: display.toLocaleLowerCase() };
      texts.set(message, searched);
    }
    return searched;
  };
}

/** The first matching message, looked for where its time points first. -1 when there is none. */
export function findMessageIndexNearTime(
  messages: readonly ChatMessage[],
  sentAtMs: number | undefined,
  matches: (message: ChatMessage) => boolean,
): number {
  if (sentAtMs === undefined) return messages.findIndex(matches);
  const start = historyInsertionIndex(messages, sentAtMs);
  let end = start;
  for (let row = messages[end]; row?.sentAtMs === sentAtMs; row = messages[end]) {
    if (matches(row)) return end;
    end += 1;
  }
  const isTested = (index: number) => index >= start && index < end;
  return messages.findIndex((message, index) => !isTested(index) && matches(message));
}
