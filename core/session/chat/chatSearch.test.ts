/*
 * Checks the incremental search and selection against plain filters over the same growing and
 * changing history. Seeded random steps make up the histories, so a failure can be repeated.
 * Besides equal contents, the tests ask for the same result object where nothing relevant changed.
 */
import { describe, expect, it } from "vitest";
import type { ChatMessage } from "../../messages/chatMessage";
import { selectChatMessages } from "../../messages/history/selectChatMessages";
import { mergeKnownHistoryRows, mergeSessionHistory } from "../../messages/history/sessionHistory";
import { SCOPE_KEY, text } from "../testing/account";
import { createChatSearch, findMessageIndexNearTime } from "./chatSearch";
import { createChatSelection } from "./chatSelection";

const WORDS = ["Apple", "apple pie", "pineapple", "Plum", "a p p", ""];
const choose = (zh: string) => zh;

/**
 * The same seed gives the same sequence: 11 leads to the state 530,981, from which `random(3)`
 * takes 2. The products stay far below 2^53 and so are exact.
 */
function randomly(seed: number) {
  let state = seed;
  return (below: number) => {
    state = (state * 48_271) % 2_147_483_647;
    return state % below;
  };
}

/**
 * Id 1 gives "apple pie 1", sent at 10 with sequence 1, so id, time and sequence rise together.
 */
function message(id: number, fields: Partial<ChatMessage> = {}): ChatMessage {
  const words = `${WORDS[id % WORDS.length]} ${id}`;
  const common = { clientMsgId: `m${id}`, sentAtMs: id * 10, sequence: id };
  return text({ ...common, text: words, ...(fields as object) });
}

/** A history that grows at both ends, in the middle of which single rows change. */
function* histories(steps: number, random: (below: number) => number) {
  let history: readonly ChatMessage[] = [];
  let oldest = 5000;
  let newest = 5000;
  for (let step = 0; step < steps; step += 1) {
    const kind = random(3);
    if (kind === 0 && history.length > 0) {
      const row = history[random(history.length)] as ChatMessage;
      const revision = (row.editRevision ?? 0) + 1;
      // An index below 5 leaves out the empty last word, so an edited row keeps some text.
      const edited = { ...row, text: WORDS[random(5)] as string, editRevision: revision };
      history = mergeKnownHistoryRows(history, [edited as ChatMessage]) ?? history;
    } else {
      const count = 1 + random(4);
      // Ids before `oldest` or from `newest` on are unused, so both ends grow without gaps or
      // repeats.
      const ids = Array.from({ length: count }, (_, index) =>
        kind === 1 ? oldest - count + index : newest + index,
      );
      if (kind === 1) oldest -= count;
      else newest += count;
      history = mergeSessionHistory(
        history,
        ids.map((id) => message(id)),
      );
    }
    yield history;
  }
}

describe("searching a chat", () => {
  it("finds what a plain search finds, whatever is typed and however the history changes", () => {
    const random = randomly(11);
    const search = createChatSearch(SCOPE_KEY, "chat-peer", choose);
    let query = "a";
    for (const history of histories(120, random)) {
      // Takes the first 1 to 9 letters of "apple pie", so the query gets shorter as well as longer
      // between lists.
      if (random(3) === 0) query = "apple pie".slice(0, 1 + random(9));
      const folded = query.trim().toLowerCase();
      const plain = history
        .flatMap((row) => (row.kind === "text" ? [row] : []))
        .filter((row) => row.text.toLowerCase().includes(folded))
        .reverse();
      const hits = search(history, query);
      expect(hits.map((hit) => hit.message)).toEqual(plain);
      for (const { at, displayText } of hits) {
        expect(at).toBe(displayText.toLowerCase().indexOf(folded));
      }
      // Spaces around the query must not cost a new scan: the very same list comes back.
      expect(search(history, ` ${query} `)).toBe(hits);
    }
  });

  it("skips failed texts, other accounts and blank queries", () => {
    const search = createChatSearch(SCOPE_KEY, "chat-peer", choose);
    const history = mergeSessionHistory(
      [],
      [
        message(1, { status: "failed" }),
        message(2, { scopeKey: "other" }),
        message(3, { status: "sending" }),
      ],
    );
    expect(search(history, "  ")).toEqual([]);
    // All three texts hold a "p", so status and account alone decide which are left out.
    expect(search(history, "P").map((hit) => hit.message.clientMsgId)).toEqual(["m3"]);
  });
});

describe("finding a message near its time", () => {
  // The times are 10, 20, 20 and 40. So m3 has to be told from m2 at the same time, and m4 is
  // found at 3 although the time 15 given for it is wrong.
  const list = [message(1), message(2), message(3, { sentAtMs: 20 }), message(4)];
  it.each([
    { id: "m3", time: 20, found: 2 },
    { id: "m4", time: 15, found: 3 },
    { id: "m1", time: undefined, found: 0 },
    { id: "m9", time: 20, found: -1 },
  ])("$id at $time is at $found", ({ id, time, found }) => {
    expect(findMessageIndexNearTime(list, time, (row) => row.clientMsgId === id)).toBe(found);
  });
});

describe("selected messages", () => {
  // Three distinct ids can be looked up by time from 13 rows on, as 3 × 4 = 12 is less than 13.
  // The larger selection needs a far longer list for that and mostly tests the walk.
  it.each([3, 60])("are those of the current list, %i of them", (count) => {
    const random = randomly(5);
    const chat = selectChatMessages("chat-peer");
    const chosen = new Map<string, number>();
    for (let index = 0; index < count; index += 1) {
      // Ids from 4950 to 5049 lie on both sides of the first row, 5000. Draws may repeat, so the
      // map can hold fewer than `count`.
      const id = 4950 + random(100);
      // One was chosen before its time was known for certain.
      chosen.set(`m${id}`, id * 10 + (index === 0 ? 1 : 0));
    }
    const select = createChatSelection(chosen, (row) => row.kind === "text");
    let last: readonly ChatMessage[] = [];
    for (const history of histories(150, random)) {
      const list = chat(history);
      const plain = list.filter((row) => chosen.has(row.clientMsgId));
      const selected = select(list);
      // Also holds for an id whose time is 1 ms off: the lookup by time comes up short, and the
      // full walk finds it.
      expect(selected).toEqual(plain);
      const isSame = plain.length === last.length && plain.every((row, at) => row === last[at]);
      // The same object is due only once all chosen ids are in the list; until then new rows may
      // complete the selection.
      if (isSame && plain.length === chosen.size) expect(selected).toBe(last);
      last = selected;
    }
  });
});
