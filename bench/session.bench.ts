/*
 * Measures the session's own work when messages or chats reach it: small arrivals in a history of
 * 50,000, with and without a planner, and one changed chat in lists of different length. All
 * sessions are filled before the first timing. They keep what they receive, so the histories grow
 * from one measurement to the next and copying or merging always uses the current snapshot.
 */
import type { ChatMessage } from "../core/messages/chatMessage";
import { snapshotUnreadCount } from "../core/messages/chats/snapshotConversations";
import type { HistoryWorker } from "../core/messages/history/HistoryWorker";
import {
  historyInsertionIndex,
  mergeNormalizedMessages,
} from "../core/messages/history/historyOrder";
import { createReadySession, text } from "../core/session/testing/account";
import type { Measurement } from "./Measurement";
import { timeRatio } from "./timing";

const LOADED = 50_000;

/** Knows the place at once: what is measured is the session's own part of a planned batch. */
const planner: HistoryWorker = {
  // The first message decides the place of the whole batch. This is enough here because `incoming`
  // gives rising times, so a batch belongs together at the end.
  plan: async (messages, [first]) => ({
    index: historyInsertionIndex(messages, first?.sentAtMs ?? 0),
    reverse: false,
    remember() {},
  }),
  // Nothing is kept between batches, so there is nothing to forget.
  reset() {},
};

/**
 * Each call starts a counter of its own: two sessions get the same IDs, but within one session
 * none repeats and times only rise.
 */
function incoming() {
  let count = 0;
  const next = (): ChatMessage => {
    count += 1;
    const id = `m${count}`;
    const conversationId = `chat-${count % 50}`;
    return text({ clientMsgId: id, sequence: count, sentAtMs: count * 1000, conversationId });
  };
  return (length: number) => Array.from({ length }, next);
}

async function loadedSession(historyWorker?: HistoryWorker) {
  const messages = incoming();
  const { im, session } = await createReadySession({ historyWorker });
  im.emit({ type: "messages", messages: messages(LOADED) });
  // Gives the session time to take in the messages before anything is measured.
  await new Promise((resolve) => setTimeout(resolve, 10));
  return {
    receive: (count: number) => im.emit({ type: "messages", messages: messages(count) }),
    copy: () => [...session.snapshot.messages],
    // With no new messages this is the bare cost of a full merge, and the snapshot stays as it is.
    mergeAll: () => mergeNormalizedMessages(session.snapshot.messages, messages(0)),
  };
}

async function chatList(count: number) {
  const { im, session } = await createReadySession();
  const row = (index: number, unreadCount: number) =>
    im.addChat({ id: `chat-${index}`, unreadCount });
  const conversations = Array.from({ length: count }, (_, index) => row(index, 1));
  im.emit({ type: "conversations", conversations });
  return {
    report(round: number) {
      // 7919 shares no factor with 5,000 or 50, so every chat has its turn before one comes again.
      // Of 5,000 chats, round 1 changes number 2,919 and round 2 number 838. The unread count is
      // the round, so a chat's count differs each time it returns.
      const changed = row((round * 7919) % count, round);
      im.emit({ type: "conversations", conversations: [changed] });
    },
    unread: () => snapshotUnreadCount(session.snapshot.conversations),
    sum: () =>
      session.snapshot.conversations.reduce((sum, { unreadCount }) => sum + unreadCount, 0),
  };
}

export async function run(): Promise<Measurement[]> {
  const history = await loadedSession();
  const planned = await loadedSession(planner);
  const chats = await chatList(5000);
  const few = await chatList(50);
  return [
    {
      name: "a live message reaching a session with 50,000, against copying them",
      ratio: timeRatio(300, () => history.receive(1), history.copy),
      aim: 3,
    },
    {
      name: "64 live messages, against merging the history in full",
      ratio: timeRatio(40, () => history.receive(64), history.mergeAll),
      aim: 0.2,
    },
    {
      name: "handing 64 live messages to the planner, against merging them at once",
      ratio: timeRatio(
        300,
        () => planned.receive(64),
        () => history.receive(64),
      ),
      aim: 1,
    },
    {
      name: "one changed chat reaching a session with 5,000, against one with 50",
      ratio: timeRatio(2000, chats.report, few.report),
      aim: 10,
    },
    {
      name: "the unread count of 5,000 chats, against adding it up",
      ratio: timeRatio(2000, chats.unread, chats.sum),
      aim: 0.1,
    },
  ];
}
