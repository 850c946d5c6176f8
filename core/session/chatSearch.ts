import type { Locale } from "../i18n/public";
import type { ChatMessage, TextMessage } from "../messages/chatMessage";
import { chatMessageChangeRange, selectChatMessages } from "../messages/historyChanges";
import { historyInsertionIndex } from "../messages/historyOrder";
import { messageCardLabel, parseMessageCard } from "../social/shareLinks";

export interface ChatSearchHit {
  readonly message: TextMessage;
  /** What the search looked at: the text, or the label of the card that the text stands for. */
  readonly displayText: string;
  /** Where the query begins in the lower-cased display text. */
  readonly at: number;
}

type Hits = readonly ChatSearchHit[];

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
  let hits: Hits = [];
  let baseQuery = "";
  let baseHits: Hits = [];

  const find = (rows: readonly ChatMessage[], text: string): ChatSearchHit[] =>
    rows.flatMap((message) => {
      const texts = readText(message);
      const at = texts?.folded.indexOf(text) ?? -1;
      return texts && at >= 0 ? [{ message: texts.message, displayText: texts.display, at }] : [];
    });

  const narrow = (text: string): Hits => {
    const source = text.startsWith(query) ? hits : baseHits;
    if (text === baseQuery) return source;
    let changed = false;
    const next = source.flatMap((hit) => {
      const at = readText(hit.message)?.folded.indexOf(text, hit.at) ?? -1;
      if (at === hit.at) return [hit];
      changed = true;
      return at < 0 ? [] : [{ ...hit, at }];
    });
    return changed ? next : source;
  };

  const scan = (next: readonly ChatMessage[], text: string): Hits => {
    const range = list && text === query ? chatMessageChangeRange(list, next) : undefined;
    const added = range && (range.prepended || range.start === list?.length) ? range : undefined;
    if (!added) return newestFirst(find(next, text));
    const found = find(next.slice(added.start, added.end), text);
    if (found.length === 0) return hits;
    return newestFirst(added.prepended ? [...found, ...hits] : [...hits, ...found]);
  };

  return (messages, typed) => {
    const text = typed.trim().toLocaleLowerCase();
    if (text === "") return [];
    const next = selectMessages(messages);
    if (next === list && text === query) return hits;
    if (next === list && baseQuery !== "" && text.startsWith(baseQuery)) {
      hits = narrow(text);
    } else {
      hits = scan(next, text);
      baseQuery = text;
      baseHits = hits;
    }
    list = next;
    query = text;
    return hits;
  };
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

function newestFirst(hits: ChatSearchHit[]): Hits {
  return hits.sort(
    ({ message: a }, { message: b }) =>
      b.sentAtMs - a.sentAtMs || (b.sequence ?? 0) - (a.sequence ?? 0),
  );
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
