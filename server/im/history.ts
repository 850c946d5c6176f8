import { z } from "zod";
import type { OpenImMessage, OpenImReadReceipt } from "../../core/openim/library/records";
import { SessionType } from "../../core/openim/library/values";
import { notFound } from "../failures";
import type { Hub } from "../Hub";
import type { MessageRow } from "../store/records";
import { AnswerBound } from "./answerBound";
import { type CallTable, conversationID, text } from "./callTable";
import { changeView, ownPlace, type Place, peerOf, visibility } from "./conversations";
import { messageRecord } from "./messageRecords";

const MAX_RECEIPT_MESSAGES = 4096;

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
      const before = start ? start.seq : hub.store.messages.maxSeq(id) + 1;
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
      .max(1000),
    run(hub, { userID: own }, lookups) {
      const wanted = new Map<string, Set<string>>();
      for (const { conversationID: id, clientMsgIDList } of lookups) {
        wanted.set(id, new Set([...(wanted.get(id) ?? []), ...clientMsgIDList]));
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
    run(hub, { userID: own }, id) {
      markRead(hub, own, ownPlace(hub, own, id));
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
  const rows = hub.store.messages.rows(place.id);
  const isVisible = visibility(hub, own, place);
  const minSeq = Math.max(1, hub.tables.view.get(own, place.id)?.minSeq ?? 0);
  const found: MessageRow[] = [];
  const bound = new AnswerBound();
  for (let seq = before - 1; seq >= minSeq; seq -= 1) {
    const row = rows[seq - 1];
    if (!row || !isVisible(row)) continue;
    if (found.length === count || bound.isReached) return { rows: found.reverse(), isEnd: false };
    bound.addMessage(row);
    found.push(row);
  }
  return { rows: found.reverse(), isEnd: true };
}

function markRead(hub: Hub, own: string, place: Place): void {
  const view = hub.tables.view.get(own, place.id);
  const rows = hub.store.messages.rows(place.id);
  if (!view || view.readSeq >= rows.length) return;
  if (place.sessionType === SessionType.Single) {
    const readTime = hub.now();
    const read = hub.store.markRead(place.id, own, readTime);
    if (read.length > 0) {
      const receipts = readReceipts(own, read, readTime);
      hub.connections.tell([peerOf(place, own)], "OnRecvC2CReadReceipt", receipts);
    }
  }
  changeView(hub, own, place.id, { readSeq: rows.length });
  hub.connections.tellRow(own, place.id);
}

export function readReceipts(
  reader: string,
  read: readonly MessageRow[],
  readTime: number,
): OpenImReadReceipt[] {
  const receipts: OpenImReadReceipt[] = [];
  for (let start = 0; start < read.length; start += MAX_RECEIPT_MESSAGES) {
    const msgIDList = read
      .slice(start, start + MAX_RECEIPT_MESSAGES)
      .map(({ clientMsgID }) => clientMsgID);
    receipts.push({ userID: reader, msgIDList, sessionType: SessionType.Single, readTime });
  }
  return receipts;
}
