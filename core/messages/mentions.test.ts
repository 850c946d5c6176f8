import { describe, expect, it } from "vitest";
import { seededRandom } from "../../lib/seededRandom";
import { GroupMentionsSchema, mentionKey, sameGroupMentions } from "./mentionRecords";
import {
  draftGroupMentions,
  insertDraftMention,
  type MentionSpan,
  matchesSpanText,
  mentionQueryAt,
  reconcileMentionSpans,
} from "./mentionSpans";
import { groupMentionSendError, openImMentionParams, parseOpenImAtText } from "./mentionText";

const user = (userId: string, displayName = userId) => ({
  kind: "user" as const,
  userId,
  displayName,
});
const all = { kind: "all" as const };

function span(text: string, name: string, from = 0): MentionSpan {
  const label = `@${name}`;
  const start = text.indexOf(label, from);
  return { start, end: start + label.length, label, target: user(name) };
}

describe("mention records", () => {
  it("takes one to ten different mentions", () => {
    const problems = (mentions: unknown) =>
      GroupMentionsSchema.safeParse(mentions).error?.issues.map(({ message }) => message);
    expect(problems([user("u1"), user("u1", "Ann")])).toEqual(["重复的提及对象。"]);
    expect(problems([user("AtAllTag")])).toHaveLength(1);
    expect(problems([user("u1", "a\u0007b")])).toHaveLength(1);
    expect(problems([])).toHaveLength(1);
    expect(problems(Array.from({ length: 11 }, (_, index) => user(`u${index}`)))).toHaveLength(1);
    expect(sameGroupMentions([user("a"), all], [all, user("a")])).toBe(false);
    expect(sameGroupMentions(undefined, [])).toBe(true);
  });

  it("goes to the messaging service and back", () => {
    const params = openImMentionParams([all, user("u2", "Bo")]);
    expect(params.atUserIDList).toEqual(["AtAllTag", "u2"]);
    expect(params.atUsersInfo.map(({ groupNickname }) => groupNickname)).toEqual(["所有人", "Bo"]);
    const element = {
      text: "hi",
      atUserList: params.atUserIDList,
      atUsersInfo: params.atUsersInfo,
    };
    expect(parseOpenImAtText({ ...element, other: 1, quoteMessage: null })).toEqual({
      text: "hi",
      mentions: [all, user("u2", "Bo")],
    });
    expect(parseOpenImAtText({ ...element, atUserList: ["AtAllTag"] })).toBe(undefined);
    expect(parseOpenImAtText({ ...element, atUserList: ["u2", "u2"] })).toBe(undefined);
  });

  it("names the limit on mentions of everyone", () => {
    const refusal = { errCode: "1003", errMsg: "x: mention-all cooldown is active" };
    expect(groupMentionSendError(refusal, [all]).message).toContain("提及所有人过于频繁");
    expect(groupMentionSendError(refusal, [user("u1")]).message).toContain("暂时无法确认");
  });
});

describe("mentions in a draft", () => {
  it.each([
    ["@Ann", true],
    ["@Ann, hi", true],
    ["(@Ann)", true],
    ["@Annie", false],
    ["@Ann_", false],
    ["x@Ann", false],
    ["é@Ann", false],
    ["https://a.example/@Ann", false],
    ["大家好@Ann", true],
    ["好了，@Ann", true],
    ["ユーザー@Ann", true],
    ["😀@Ann", true],
  ])("stand as words: %s", (text, stands) => {
    expect(matchesSpanText(text, span(text, "Ann"))).toBe(stands);
  });

  it.each([
    ["typing before", "@Ann", "hi @Ann", ["Ann"]],
    ["typing behind", "@Ann ", "@Ann hi", ["Ann"]],
    ["typing inside", "@Ann", "@Axnn", []],
    ["deleting the first character", "a @Ann", " @Ann", ["Ann"]],
    ["deleting the mention before", "@Ann @Bob", "@Bob", ["Bob"]],
    ["deleting a mention between", "@Ann @Bo @Bob x", "@Ann @Bob x", ["Ann", "Bob"]],
    ["replacing everything", "@Ann @Bob", "x", []],
  ])("survive %s", (_name, before, after, kept) => {
    const names = before.match(/(?<=@)\w+/g) ?? [];
    const spans = names.map((name) => span(before, name));
    expect(reconcileMentionSpans(before, after, spans)).toEqual(
      kept.map((name) => span(after, name)),
    );
  });

  it("keep every mention that a random edit does not touch", () => {
    const names = ["Ann", "Bob", "Cy"];
    for (let seed = 0; seed < 500; seed += 1) {
      const random = seededRandom(seed);
      const gap = () => [" ", " a ", " @ ", "  "][random(4)];
      const text = names.map((name) => `@${name}${gap()}`).join("");
      const spans = names.map((name) => span(text, name));
      const start = random(text.length + 1);
      const end = Math.min(text.length, start + random(8));
      const next = text.slice(0, start) + ["", " ", "@", "Ann "][random(4)] + text.slice(end);
      const shift = next.length - text.length;
      const expected = spans.flatMap((old) => {
        const by = old.end <= start ? 0 : old.start >= end ? shift : undefined;
        if (by === undefined) return [];
        const moved = { ...old, start: old.start + by, end: old.end + by };
        return matchesSpanText(next, moved) ? [moved] : [];
      });
      expect(reconcileMentionSpans(text, next, spans)).toEqual(expect.arrayContaining(expected));
    }
  });

  it("are searched for while a name is typed", () => {
    expect(mentionQueryAt("hi @an", 6)).toEqual({ start: 3, end: 6, query: "an" });
    expect(mentionQueryAt("hi@an", 5)).toBe(undefined);
    expect(mentionQueryAt("饭好了，@小", 6)).toEqual({ start: 4, end: 6, query: "小" });
    expect(mentionQueryAt("@Ann", 4, [span("@Ann", "Ann")])).toBe(undefined);
    expect(mentionQueryAt("@an\nx", 5)).toBe(undefined);
    expect(mentionQueryAt("@", 0)).toBe(undefined);
    expect(mentionQueryAt(`@${"a".repeat(129)}`, 130)).toBe(undefined);
  });

  it("are put in place of what was typed", () => {
    const draft = insertDraftMention("hi @an", [], { start: 3, end: 6 }, user("u1", "Ann"));
    expect(draft).toMatchObject({ text: "hi @Ann ", cursor: 8, spans: [{ start: 3, end: 7 }] });
    expect(draftGroupMentions(draft.text, draft.spans)).toEqual([user("u1", "Ann")]);
    const range = { start: 0, end: 0 };
    const namesakes = insertDraftMention("@Ann ", [span("@Ann", "Ann")], range, user("u1", "Ann"));
    expect(namesakes.spans.map(({ start, target }) => [start, mentionKey(target)])).toEqual([
      [5, "user:Ann"],
      [0, "user:u1"],
    ]);
    expect(insertDraftMention("", [], range, all, "All members").text).toBe("@All members ");
    expect(() => insertDraftMention("", [], range, all, "Everyone")).toThrow("提及显示文字无效。");
    expect(() => insertDraftMention("😀", [], { start: 1, end: 2 }, all)).toThrow("提及位置已变化");
    expect(() => insertDraftMention("a".repeat(19_997), [], range, all)).toThrow("草稿超过");
    let full = { text: "", spans: [] as MentionSpan[], cursor: 0 };
    for (let index = 0; index < 10; index += 1) {
      full = insertDraftMention(full.text, full.spans, range, user(`u${index}`));
    }
    expect(draftGroupMentions(full.text, full.spans)).toHaveLength(10);
    expect(() => insertDraftMention(full.text, full.spans, range, user("u10"))).toThrow();
  });
});
