import { describe, expect, it } from "vitest";
import { localDayBounds } from "../../../core/i18n/messageTime";
import type { ChatMessage, SystemMessage } from "../../../core/messages/chatMessage";
import { selectChatMessages } from "../../../core/messages/history/selectChatMessages";
import { mergeSessionHistory } from "../../../core/messages/history/sessionHistory";
import { text } from "../../../core/messages/messageFixtures";
import { seededRandom } from "../../../lib/seededRandom";
import { type ChatCell, createChatCellSource } from "./chatCellSource";
import { groupChatDays } from "./chatDays";
import { createChatTimeline, fittingRowsHeight } from "./chatTimeline";
import { sameReceiptLayout } from "./receiptLayout";
import { type ChatItem, isMessageRow } from "./rowKinds";

const noon = new Date(2026, 2, 10, 12).getTime();
const hour = 3_600_000;
const day = 24 * hour;

const at = (clientMsgId: string, sentAtMs: number, more = {}) =>
  text({ clientMsgId, sentAtMs, text: clientMsgId, ...more });

const friendAdded = (clientMsgId: string, sentAtMs: number): SystemMessage => {
  const { text: _text, ...common } = text({ clientMsgId, sentAtMs });
  const label = "你们已成为联系人，可以开始聊天了。";
  return { ...common, kind: "system", event: "friend-added", label };
};

const sameLayout = (a: ChatItem, b: ChatItem) =>
  isMessageRow(a) && isMessageRow(b) && sameReceiptLayout(a, b);

describe("day rows", () => {
  it("stand before the first message of each local day", () => {
    const days = groupChatDays([at("a", noon), at("b", noon + hour), at("c", noon + day)]);
    expect(days.rows.map((row) => row.clientMsgId)).toEqual([
      `day:${localDayBounds(noon).start}:0`,
      "a",
      "b",
      `day:${localDayBounds(noon + day).start}:0`,
      "c",
    ]);
    expect(days.stickyHeaderIndices).toEqual([0, 3]);
  });

  it("get a key of their own when a day comes back", () => {
    const days = groupChatDays([at("a", noon), at("b", noon + day), at("c", noon)]);
    expect(days.chronologicalDays).toBe(false);
    expect(days.rows[4]?.clientMsgId).toBe(`day:${localDayBounds(noon).start}:1`);
  });
});

/** Makes the kinds of changes that a chat sees, in random order, through the real history. */
function* randomLists(seed: number): Generator<readonly ChatMessage[]> {
  const random = seededRandom(seed);
  const select = selectChatMessages("chat");
  let history: readonly ChatMessage[] = [];
  let [first, last, count] = [noon, noon, 0];
  const page = (start: number, step: number) =>
    Array.from({ length: 1 + random(6) }, (_, index) => {
      count += 1;
      const time = start + index * step;
      return random(12) === 0 ? friendAdded(`m${count}`, time) : at(`m${count}`, time);
    });
  for (let step = 0; step < 80; step += 1) {
    const choice = random(7);
    const chat = select(history);
    const any = chat[random(Math.max(1, chat.length))];
    if (choice === 0) {
      first -= 40 * hour;
      history = mergeSessionHistory(history, page(first, random(7) * hour));
    } else if (choice === 1 || !any) {
      last += random(12) * hour;
      const added = page(last, random(4) * hour);
      last = Math.max(last, ...added.map(({ sentAtMs }) => sentAtMs)) + 1;
      history = mergeSessionHistory(history, added);
    } else if (choice === 2) {
      history = mergeSessionHistory(history, [{ ...any, isRead: true }]);
    } else if (choice === 3 && any.kind === "text") {
      const edited = { text: `${any.text}!`, editRevision: (any.editRevision ?? 0) + 1 };
      history = mergeSessionHistory(history, [{ ...any, ...edited }]);
    } else if (choice === 4) {
      history = mergeSessionHistory(history, [at(`other${step}`, last, { conversationId: "x" })]);
    } else if (choice === 5) {
      const { sentAtMs } = chat.at(-1) ?? any;
      history = mergeSessionHistory(history, [at(`late${step}`, sentAtMs - 1)]);
    } else {
      history = history.filter((message) => message !== any);
    }
    yield select(history);
  }
}

describe("the timeline", () => {
  it("has the rows of a full grouping after any sequence of changes", () => {
    for (let seed = 0; seed < 25; seed += 1) {
      const update = createChatTimeline(sameLayout);
      const source = createChatCellSource();
      let days: readonly number[] = [];
      let cells = new Map<ChatItem, ChatCell>();
      for (const messages of randomLists(seed)) {
        const timeline = update(messages);
        const plain = groupChatDays(messages);
        const ids = (rows: typeof plain.rows) => rows.map((row) => [row.kind, row.clientMsgId]);
        expect(ids(timeline.rows)).toEqual(ids(plain.rows));
        expect(timeline.stickyHeaderIndices).toEqual(plain.stickyHeaderIndices);
        expect(timeline.friendNoticeIndices).toEqual(plain.friendNoticeIndices);
        expect(timeline.chronologicalDays).toBe(plain.chronologicalDays);

        source.commit(timeline);
        // What a row shows is always the newest record of its message. All are drawn anew for another list of days.
        if (days !== timeline.stickyHeaderIndices) cells = new Map();
        days = timeline.stickyHeaderIndices;
        const stale = timeline.rows.filter((row, index) => {
          if (row.kind === "day") return false;
          const cell = cells.get(row) ?? source.at(index - timeline.prependedRows, row);
          cells.set(row, cell);
          return cell.get() !== plain.rows[index];
        });
        expect(stale).toEqual([]);
      }
    }
  });

  it("keeps its rows for a receipt and wakes only the row of that message", () => {
    const select = selectChatMessages("chat");
    const update = createChatTimeline(sameLayout);
    const source = createChatCellSource();
    let history = mergeSessionHistory(
      [],
      Array.from({ length: 50 }, (_, index) => at(`m${index}`, noon + index)),
    );
    const before = update(select(history));
    source.commit(before);
    const woken: string[] = [];
    before.rows.forEach((row, index) => {
      if (row.kind !== "day") {
        source.at(index, row).subscribe(() => woken.push(row.clientMsgId));
      }
    });
    const message = history[20] as ChatMessage;
    history = mergeSessionHistory(history, [{ ...message, isRead: true }]);
    const after = update(select(history));
    source.commit(after);
    expect(after.rows).toBe(before.rows);
    expect(woken).toEqual(["m20"]);
  });

  it("keeps the day row and the cell positions when older messages of the same day come", () => {
    const select = selectChatMessages("chat");
    const update = createChatTimeline();
    let history = mergeSessionHistory([], [at("c", noon), at("d", noon + day)]);
    const before = update(select(history));
    history = mergeSessionHistory(history, [at("a", noon - day), at("b", noon - hour)]);
    const after = update(select(history));
    expect(after.rows.map((row) => row.clientMsgId).filter((id) => id.length === 1)).toEqual([
      "a",
      "b",
      "c",
      "d",
    ]);
    expect(after.prependedRows).toBe(3);
    expect(after.rows[2]).toBe(before.rows[0]);
  });
});

describe("looking behind", () => {
  const source = createChatCellSource();
  const messages = Array.from({ length: 30 }, (_, index) => at(`m${index}`, noon + index));
  source.commit(createChatTimeline()(messages));

  it("gives the nearest matches first and tests each row once", () => {
    let tested = 0;
    const query = source.lookBehind(14, (row) => {
      tested += 1;
      return row.kind === "text" && Number(row.clientMsgId.slice(1)) % 5 === 0;
    });
    expect(query(0)).toEqual([]);
    expect(query(20).map((item) => item.clientMsgId)).toEqual(["m15", "m10", "m5"]);
    expect(tested).toBe(14);
    const last = query(21);
    expect(query(21)).toBe(last);
    expect(tested).toBe(15);
    expect(query(5).map((item) => item.clientMsgId)).toEqual(["m0"]);
  });
});

it("rows fit up to one point more than the space", () => {
  expect(
    [
      [500, 499],
      [500, 498],
      [0, 100],
    ].map(([rows, space]) => fittingRowsHeight(rows as number, space as number)),
  ).toEqual([500, 0, 0]);
});
