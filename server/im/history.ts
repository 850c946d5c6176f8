import { z } from "zod";
import type { OpenImMessage, OpenImReadReceipt } from "../../core/openim/library/records";
import { SessionType } from "../../core/openim/library/values";
import { notFound } from "../failures";
import type { Hub } from "../Hub";
import type { MessageRow } from "../store/records";
import { type Reading, within } from "../store/sight";
import { AnswerBound } from "./answerBound";
import { type CallTable, conversationID, text } from "./callTable";
import {
  changeView,
  ownPlace,
  type Place,
  peerOf,
  visibility,
  visibleMessages,
} from "./conversations";
import { messageRecord } from "./messageRecords";

const MAX_RECEIPT_MESSAGES = 4096;
/** Each takes the database a moment, and nobody else is served meanwhile. */
const MAX_LOOKED_UP = 2000;

export const historyCalls: CallTable<
  "getAdvancedHistoryMessageList" | "findMessageList" | "markConversationMessageAsRead"
> = {
  getAdvancedHistoryMessageList: {
    argument: z.object({
      conversationID,
      startClientMsgID: text(256),
      count: z.number().int().min(1).max(1000),
      viewType: z.number().int(),
    }),
    run(hub, { userID: own }, { conversationID: id, startClientMsgID, count }) {
      const place = ownPlace(hub, own, id);
      const start = startClientMsgID && hub.store.messages.find(id, startClientMsgID);
      if (startClientMsgID && !start) throw notFound();
      const before = start ? start.seq : hub.store.messages.chat(id).maxSeq + 1;
      const { rows, isEnd } = olderMessages(hub, own, place, before, count);
      return {
        errCode: 0,
        messageList: rows.map((row) => messageRecord(hub, own, place, row)),
        isEnd,
        ...(start ? { startTime: start.sendTime } : undefined),
      };
    },
  },
  findMessageList: {
    argument: z
      .array(z.object({ conversationID, clientMsgIDList: z.array(text(256)).max(1000) }))
      .max(1000)
      .refine((lookups) => lookups.flatMap((one) => one.clientMsgIDList).length <= MAX_LOOKED_UP),
    run(hub, { userID: own }, lookups) {
      const wanted = new Map<string, Set<string>>();
      for (const { conversationID: id, clientMsgIDList } of lookups) {
        const ids = wanted.get(id) ?? new Set();
        wanted.set(id, ids);
        for (const clientID of clientMsgIDList) ids.add(clientID);
      }
      const bound = new AnswerBound();
      const items = [...wanted].flatMap(([id, clientIDs]) => {
        const place = ownPlace(hub, own, id);
        const isVisible = visibility(hub, own, place);
        const messageList: OpenImMessage[] = [...clientIDs].flatMap((clientID) => {
          const row = hub.store.messages.find(id, clientID);
          if (!row || !isVisible(row) || bound.isReached) return [];
          bound.addMessage(row);
          return messageRecord(hub, own, place, row);
        });
        const messageCount = messageList.length;
        return messageCount > 0 ? [{ conversationID: id, messageCount, messageList }] : [];
      });
      const totalCount = items.reduce((sum, { messageCount }) => sum + messageCount, 0);
      return { totalCount, findResultItems: totalCount > 0 ? items : null };
    },
  },
  markConversationMessageAsRead: {
    argument: conversationID,
    run(hub, { userID: own, position }, id) {
      markRead(hub, own, ownPlace(hub, own, id), position);
      return undefined;
    },
  },
};

/** Oldest first, at most `count` and no more than an answer holds, all before a sequence. */
function olderMessages(
  hub: Hub,
  own: string,
  place: Place,
  before: number,
  count: number,
): { rows: MessageRow[]; isEnd: boolean } {
  const sight = within(visibleMessages(hub, own, place), { lastSeq: before - 1 });
  const found: MessageRow[] = [];
  const bound = new AnswerBound();
  for (const row of hub.store.messages.seenBack(sight)) {
    if (found.length === count || bound.isReached) return { rows: found.reverse(), isEnd: false };
    bound.addMessage(row);
    found.push(row);
  }
  return { rows: found.reverse(), isEnd: true };
}

/** Nobody has seen what the device had not been told of when it asked. */
function markRead(hub: Hub, own: string, place: Place, position = hub.store.order): void {
  const view = hub.tables.view.get(own, place.id);
  const readSeq = hub.store.messages.firstSince(place.id, position) - 1;
  if (!view || view.readSeq >= readSeq) return;
  const peer = peerOf(place, own);
  if (place.sessionType === SessionType.Single && peer !== own) {
    const at = hub.now();
    const read = hub.store.messages.markRead(place.id, peer, at, readSeq);
    if (read) {
      hub.connections.tell([peer], "OnRecvC2CReadReceipt", () => [
        ...readReceipts(hub, place, peer, { ...read, at }),
      ]);
    }
  }
  changeView(hub, own, place.id, { readSeq });
  hub.connections.tellRow(own, place.id);
}

/** What the writer of the messages is told. */
export function* readReceipts(
  hub: Hub,
  place: Place,
  writer: string,
  { at: readTime, ...range }: Reading,
): Iterable<OpenImReadReceipt> {
  const userID = peerOf(place, writer);
  const { sessionType } = place;
  const sight = within(visibleMessages(hub, writer, place), range);
  for (const msgIDList of hub.store.messages.ownIds(sight, MAX_RECEIPT_MESSAGES)) {
    yield { userID, msgIDList, sessionType, readTime };
  }
}
