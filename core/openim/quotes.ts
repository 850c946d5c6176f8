/*
 * Collects which messages a chat's records quote, and checks the library's answer to a search for
 * them. quoteLookup makes one request per chat through quotedRecord, and quoteLookupResult matches
 * the answer to those requests. A missing message is accepted, but anything unasked, repeated or
 * miscounted throws.
 */
import { MessageType } from "./library/values";
import { isCount, isWireRecord, type WireRecord, wireRecord } from "./wireChecks";

/** Which messages a chat's records quote. */
export interface QuoteLookup {
  conversationId: string;
  /**
   * Without repeats, in the order in which they were first quoted.
   */
  clientMsgIds: string[];
}

export interface FoundMessage {
  conversationId: string;
  message: WireRecord;
}

export function quoteLookup(conversationId: string, raws: readonly unknown[]): QuoteLookup {
  const ids = new Set<string>();
  for (const raw of raws) {
    const quoted = quotedRecord(raw);
    if (!quoted) continue;
    const id = quoted.clientMsgID;
    // A quote with an unusable id fails the whole lookup, while a record without a quote is just
    // skipped.
    if (typeof id !== "string" || id.length < 1 || id.length > 256) {
      throw new Error("引用原消息标识无效。");
    }
    ids.add(id);
  }
  return { conversationId, clientMsgIds: [...ids] };
}

/** The record that a quoting message carries of the message it quotes. */
export function quotedRecord(value: unknown): WireRecord | undefined {
  const raw = lookupRecord(value);
  // A quote message must carry its quoted record, so a missing one throws; a mention text may go
  // without one and gives undefined.
  if (raw.contentType === MessageType.QuoteMessage) {
    return lookupRecord(lookupRecord(raw.quoteElem).quoteMessage);
  }
  if (raw.contentType !== MessageType.AtTextMessage) return undefined;
  if (raw.atTextElem === undefined || raw.atTextElem === null) return undefined;
  const { quoteMessage } = lookupRecord(raw.atTextElem);
  if (quoteMessage === undefined || quoteMessage === null) return undefined;
  return lookupRecord(quoteMessage);
}

/** Checks what the library found against what it was asked for. Messages that it omits were not found. */
export function quoteLookupResult(value: unknown, lookups: readonly QuoteLookup[]): FoundMessage[] {
  const { totalCount, findResultItems } = lookupRecord(value);
  const total = foundCount(totalCount);
  // A missing list passes only with a total of 0. With a total of 2 it stays undefined and is
  // refused below.
  const items = findResultItems ?? (total === 0 ? [] : undefined);
  if (!Array.isArray(items) || items.length > lookups.length) {
    throw new Error("引用查询结果无效。");
  }
  const asked = new Map(lookups.map((lookup) => [lookup.conversationId, lookup.clientMsgIds]));
  const found = items.flatMap((item) => foundMessages(item, asked));
  // The total counts messages over all chats, not chats: two chats with 2 and 1 messages need a
  // total of 3.
  if (found.length !== total) throw new Error("引用查询总数不一致。");
  return found;
}

/** Takes the conversation, and each message found in it, out of `asked`, so that none may come twice. */
function foundMessages(value: unknown, asked: Map<string, string[]>): FoundMessage[] {
  const item = lookupRecord(value);
  // The cast checks nothing, but an id that isn't text finds no entry in `asked` and is refused.
  const conversationId = item.conversationID as string;
  const expected = asked.get(conversationId);
  if (!expected) throw new Error("引用查询返回了其他会话。");
  asked.delete(conversationId);

  const count = foundCount(item.messageCount);
  const list = item.messageList ?? (count === 0 ? [] : undefined);
  if (!Array.isArray(list) || list.length !== count) throw new Error("引用查询消息数不一致。");
  // A copy, so the caller's lookup keeps its ids. `delete` returns false for an id that wasn't
  // asked for and for one already taken, so one test catches both.
  const open = new Set<unknown>(expected);
  return list.map((message: unknown) => {
    if (!isWireRecord(message) || !open.delete(message.clientMsgID)) {
      throw new Error("引用查询返回了其他原消息。");
    }
    return { conversationId, message };
  });
}

function lookupRecord(value: unknown): WireRecord {
  return wireRecord(value, "引用查询格式无效。");
}

function foundCount(value: unknown): number {
  if (!isCount(value)) throw new Error("引用查询条数无效。");
  return value;
}
