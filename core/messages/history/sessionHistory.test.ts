import { describe, expect, it } from "vitest";
import { seededRandom } from "../../../lib/seededRandom";
import type { ChatMessage } from "../chatMessage";
import { text } from "../messageFixtures";
import { indexEditedTexts } from "./editedTexts";
import { historyChange } from "./historyLog";
import { historyOrder, mergeNormalizedMessages } from "./historyOrder";
import { chatMessageChangeRange, selectChatMessages } from "./selectChatMessages";
import {
  isCanonicalHistory,
  mergeKnownHistoryRows,
  mergeSessionHistory,
  projectHistoryRows,
} from "./sessionHistory";

describe("common pages", () => {
  const message = (sentAtMs: number) => text({ clientMsgId: `c${sentAtMs}`, sentAtMs });
  const pending = text({ clientMsgId: "own", sentAtMs: 35, status: "sending" });
  const confirmed = text({ clientMsgId: "own", serverMsgId: "s", sentAtMs: 38 });
  it.each([
    ["a live message", [message(60)], { start: 4, count: 1 }],
    ["older messages, newest first", [message(9), message(8)], { start: 0, count: 2 }],
    ["a page that overlaps", [message(50), message(60)], { start: 4, count: 1 }],
    ["a page that fills a gap", [message(20), message(25), message(30)], { start: 1, count: 1 }],
    [
      "the confirmation of an own message",
      [confirmed],
      { replacements: new Map([[2, confirmed]]) },
    ],
  ])("tell what changed: %s", (_name, page, change) => {
    const start = mergeSessionHistory([], [message(20), message(30), pending]);
    const history = mergeSessionHistory(start, [message(50)]);
    selectChatMessages("chat")(history);
    expect(historyChange(history, mergeSessionHistory(history, page))).toEqual(change);
    expect(isCanonicalHistory(history)).toBe(false);
  });
});

it("orders a new message after a known one only by what the history knows", () => {
  const known = text({ clientMsgId: "known", serverMsgId: "s", sequence: 9 });
  const added = text({ clientMsgId: "added", sequence: 8 });
  const history = mergeSessionHistory([], [text({ clientMsgId: "old", sentAtMs: 1 }), known]);
  const page = [{ ...known, sequence: 0 }, added];
  expect(mergeSessionHistory(history, page).slice(1)).toEqual([added, known]);
});

describe("random changes of a history", () => {
  it.each(Array.from({ length: 25 }, (_, seed) => seed))(
    "agree with the full merge (%i)",
    (seed) => {
      const random = seededRandom(seed);
      let history: readonly ChatMessage[] = [];
      let shown: readonly ChatMessage[] = [];
      const select = selectChatMessages("chat-0");
      for (let step = 0; step < 120; step += 1) {
        const before = history;
        const drop = random(history.length * 4 + 8);
        if (drop < history.length) {
          history = projectHistoryRows(history, (row) => (row === before[drop] ? undefined : row));
          expect(history).toEqual(before.filter((_, index) => index !== drop));
        } else {
          const page = randomPage(history, random, seed % 2 === 1);
          const expected = mergeNormalizedMessages(history, page);
          history = mergeKnownHistoryRows(history, page) ?? mergeSessionHistory(history, page);
          expect(history).toEqual(expected);
          // A list that has been merged into is out of date, but never wrong.
          if (before !== history) expect(mergeSessionHistory(before, page)).toEqual(expected);
        }
        checkChange(before, history);
        const rows = select(history);
        expect(rows).toEqual(history.filter((row) => row.conversationId === "chat-0"));
        checkRange(shown, rows);
        shown = rows;
        if (random(3) === 0)
          expect(indexEditedTexts(history)).toEqual(indexEditedTexts([...history]));
      }
    },
  );
});

type Random = (below: number) => number;

/** Live messages, pages that overlap what is known, confirmations, edits and read states. */
function randomPage(history: readonly ChatMessage[], random: Random, sequenced: boolean) {
  const start = random(history.length + 1);
  const overlap = random(2) === 0 ? history.slice(start, start + random(4)) : [];
  const end = history.at(-1)?.sentAtMs ?? 500;
  const from = overlap.at(-1)?.sentAtMs ?? (random(4) === 0 ? random(1000) : end);
  const added = Array.from({ length: random(3) }, (_, offset) =>
    newMessage(from + offset + random(6), random, sequenced),
  );
  const page = [...overlap.map((row) => changedCopy(row, random)), ...added];
  return random(3) === 0 ? page.reverse() : page.sort(historyOrder);
}

function newMessage(sentAtMs: number, random: Random, sequenced: boolean): ChatMessage {
  const id = `${random(1e9)}`;
  return text({
    conversationId: `chat-${random(3)}`,
    clientMsgId: id,
    sentAtMs,
    ...(random(3) > 0 ? { serverMsgId: `s-${id}` } : { status: "sending" }),
    ...(sequenced && { sequence: 1 + random(1e6) }),
  });
}

function changedCopy(row: ChatMessage, random: Random): ChatMessage {
  if (row.kind !== "text" || random(4) > 0) return { ...row };
  const moved = row.serverMsgId ? 0 : random(4);
  return {
    ...row,
    status: "server-confirmed",
    serverMsgId: `s-${row.clientMsgId}`,
    sentAtMs: row.sentAtMs + moved,
    ...(random(2) === 0 && { isRead: true }),
    ...(random(2) === 0 && { editRevision: 1 + random(3) }),
  };
}

function checkChange(before: readonly ChatMessage[], after: readonly ChatMessage[]): void {
  const change = before === after ? undefined : historyChange(before, after);
  if (!change) return;
  const applied = [...before];
  if ("start" in change) {
    applied.splice(change.start, 0, ...after.slice(change.start, change.start + change.count));
  } else {
    for (const [index, row] of change.replacements) applied[index] = row;
  }
  expect(applied).toEqual(after);
}

/** Outside the range, every row must be the one that stood there before. */
function checkRange(before: readonly ChatMessage[], after: readonly ChatMessage[]): void {
  const range = chatMessageChangeRange(before, after);
  if (!range) return;
  if (range.prepended) {
    expect(after.slice(range.end)).toEqual(before);
    return;
  }
  after.forEach((row, index) => {
    const changed = range.indices
      ? range.indices.includes(index)
      : index >= range.start && index < range.end;
    if (!changed) expect(row).toBe(before[index]);
  });
}
