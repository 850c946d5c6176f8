import { expect, it } from "vitest";
import { localize } from "../../../../core/i18n/localize";
import { FLUENT_EMOJI_CATEGORIES } from "./emojiTable";
import {
  createEmojiSplitter,
  type EmojiPart,
  isJumboFluentEmojiMessage,
  rememberingSplitter,
} from "./splitEmoji";

const split = createEmojiSplitter(
  new Map([
    ["😀", 1],
    ["❤", 2],
    ["👍", 3],
  ]),
);
const read = (parts: readonly EmojiPart<number>[]) =>
  parts.map((part) => (part.kind === "emoji" ? [part.value, part.source] : part.value));

it("finds the emoji that have a picture and leaves everything else as text", () => {
  expect(read(split("Hi 😀❤️!"))).toEqual(["Hi ", ["😀", 1], ["❤️", 2], "!"]);
  expect(read(split("❤ 🦄"))).toEqual([["❤", 2], " 🦄"]);
  expect(split("")).toEqual([]);
});

it.each(["👍🏽", "❤️‍🔥", "👩‍❤️‍👨", "👩‍❤‍👨"])("leaves %s whole, which has no picture", (text) => {
  expect(read(split(`😀${text}😀`))).toEqual([["😀", 1], text, ["😀", 1]]);
});

it.each([
  ["😀", true],
  [" 😀 😀\n😀", true],
  ["😀😀😀😀", false],
  ["😀 ok", false],
  ["ok", false],
  ["", false],
])("draws %j large: %s", (text, expected) => {
  expect(isJumboFluentEmojiMessage(split(text))).toBe(expected);
});

it("draws 300 of them at most", () => {
  const parts = split("😀".repeat(302));
  expect(parts).toHaveLength(301);
  expect(parts.at(-1)).toEqual({ kind: "text", value: "😀😀" });
});

it("splits a short text once, until it has seen 256 others", () => {
  const asked: string[] = [];
  const remembering = rememberingSplitter<number>((text) => {
    asked.push(text);
    return text === "plain" ? undefined : split(text);
  });
  for (const text of ["plain", "plain", "😀", "😀"]) remembering(text);
  expect(asked).toEqual(["plain", "😀"]);
  const long = "😀".repeat(257);
  remembering(long);
  remembering(long);
  expect(asked).toHaveLength(4);
  for (let count = 0; count < 255; count += 1) remembering(`text ${count}`);
  remembering("plain");
  expect(asked.at(-1)).toBe("plain");
});

it("every emoji has a name in every language", () => {
  const names = FLUENT_EMOJI_CATEGORIES.flatMap(({ zh, en, items }) => [
    [zh, en] as const,
    ...items.map(([, itemZh, itemEn]) => [itemZh, itemEn] as const),
  ]);
  expect(names.filter(([zh, en]) => localize(zh, en, "th") === en)).toEqual([]);
});
