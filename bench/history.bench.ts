/*
 * Times merging messages into a history of 50,000, with five chat selectors run on each result,
 * and checks the memory held by replaced versions. The three merge variants share one history that
 * grows with each call, so later timings run on a slightly longer one. The memory check uses a
 * history of its own.
 */
import type { ChatMessage } from "../core/messages/chatMessage";
import { selectChatMessages } from "../core/messages/history/selectChatMessages";
import {
  mergeKnownHistoryRows,
  mergeSessionHistory,
} from "../core/messages/history/sessionHistory";
import { text } from "../core/messages/messageFixtures";
import type { Measurement } from "./Measurement";
import { heldBytes, timeRatio } from "./timing";

type History = readonly ChatMessage[];

let created = 0;
/**
 * The counter is shared by all histories here, so IDs never repeat and each message is newer than
 * the one before. Message 41 goes to "chat 1", like message 1.
 */
function nextMessage(): ChatMessage {
  created += 1;
  return text({
    conversationId: `chat ${created % 40}`,
    clientMsgId: `c${created}`,
    serverMsgId: `s${created}`,
    sentAtMs: created * 1000,
    sequence: created,
  });
}

function messages(count: number): ChatMessage[] {
  return Array.from({ length: count }, nextMessage);
}

export async function run(): Promise<Measurement[]> {
  let history: History = mergeSessionHistory([], messages(50_000));
  const selectors = Array.from({ length: 5 }, (_, chat) => selectChatMessages(`chat ${chat}`));
  const merge = (page: History) => {
    history = mergeSessionHistory(history, page);
    for (const select of selectors) select(history);
  };
  // A merge before any timing lets the selectors go through the full history once, so that this
  // first pass isn't measured.
  merge(messages(1));

  const copy = () => [...history];
  const live = () => merge(messages(1));
  const pageBehind = () => merge(messages(20));
  // Starts with the newest message already held and adds 19 new ones. Both pages thus have 20
  // messages and differ only in the overlap.
  const overlappingPage = () => merge([...history.slice(-1), ...messages(19)]);
  return [
    {
      name: "a live message into 50,000, against copying them",
      ratio: timeRatio(400, live, copy),
      aim: 3,
    },
    {
      name: "a page that overlaps by one message, against one that does not",
      ratio: timeRatio(400, overlappingPage, pageBehind),
      aim: 1.5,
    },
    {
      name: "memory after 10,000 versions of the history, against before",
      ratio: await heldAfterVersions(),
      aim: 1.1,
    },
  ];
}

/** Each version replaces the newest message, so that only a version that is held can take more memory. */
async function heldAfterVersions(): Promise<number> {
  const select = selectChatMessages("chat 0");
  let history: History = mergeSessionHistory([], messages(2000));
  const replaceLast = (version: number) => {
    const last = { ...history.at(-1), readAtMs: 20_000 - version } as ChatMessage;
    // Without a merged result the history stays as it was.
    history = mergeKnownHistoryRows(history, [last]) ?? history;
    select(history);
  };
  // Done once before the first reading, so that what the first replacement and selection set up
  // counts in both readings.
  replaceLast(0);
  const before = await heldBytes();
  for (let version = 1; version <= 10_000; version += 1) replaceLast(version);
  return (await heldBytes()) / before;
}
