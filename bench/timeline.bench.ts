import type { ChatMessage } from "../core/messages/chatMessage";
import { selectChatMessages } from "../core/messages/history/selectChatMessages";
import { mergeSessionHistory } from "../core/messages/history/sessionHistory";
import { text } from "../core/messages/messageFixtures";
import { createChatCellSource } from "../mobile/chat/state/chatCellSource";
import { groupChatDays } from "../mobile/chat/state/chatDays";
import { createChatTimeline } from "../mobile/chat/state/chatTimeline";
import { sameReceiptLayout } from "../mobile/chat/state/receiptLayout";
import { type ChatItem, isMessageRow } from "../mobile/chat/state/rowKinds";
import type { Measurement } from "./Measurement";
import { timeRatio } from "./timing";

type Messages = readonly ChatMessage[];

const MESSAGES = 50_000;
const OBSERVED = 500;
const ROUNDS = 60;
const STEP_MS = 900_000;

/** A chat of years on the screen: what a receipt, a new message and an older page cost its rows. */
export async function run(): Promise<Measurement[]> {
  const receipts = measure((history, round) => {
    const row = history[MESSAGES - 1 - round] as ChatMessage;
    return [{ ...row, isRead: true, readAtMs: row.sentAtMs + 1 }];
  });
  const appends = measure((_, round) => messages(1, MESSAGES + round));
  const pages = measure((_, round) => messages(30, -30 * (round + 1)));
  return [
    { name: "rows after a receipt / all rows anew", ratio: receipts.ratio, aim: 0.1 },
    { name: "row views woken by a receipt", ratio: receipts.woken / ROUNDS, aim: 1 },
    { name: "rows after a new message / all rows anew", ratio: appends.ratio, aim: 0.5 },
    { name: "rows after an older page / all rows anew", ratio: pages.ratio, aim: 0.5 },
  ];
}

/** The times of successive changes against grouping the whole chat each time. */
function measure(change: (history: Messages, round: number) => Messages) {
  const select = selectChatMessages("chat");
  let history: Messages = mergeSessionHistory([], messages(MESSAGES, 0));
  const first = select(history);
  // The history's own work is done before the clock starts.
  const lists = Array.from({ length: ROUNDS }, (_, round) => {
    history = mergeSessionHistory(history, change(history, round));
    return select(history);
  });

  const update = createChatTimeline(
    (a: ChatItem, b: ChatItem) => isMessageRow(a) && isMessageRow(b) && sameReceiptLayout(a, b),
  );
  const source = createChatCellSource();
  const { rows } = update(first);
  source.commit(update(first));
  let woken = 0;
  rows.forEach((row, position) => {
    if (row.kind === "day" || position < rows.length - OBSERVED) return;
    source.at(position, row).subscribe(() => {
      woken += 1;
    });
  });
  const ratio = timeRatio(
    ROUNDS,
    (round) => source.commit(update(lists[round] as Messages)),
    (round) => groupChatDays(lists[round] as Messages),
  );
  return { ratio, woken };
}

const messages = (count: number, from: number): ChatMessage[] =>
  Array.from({ length: count }, (_, index) => {
    const place = from + index;
    return text({ clientMsgId: `m${place}`, sentAtMs: 1e12 + place * STEP_MS });
  });
