import { describe, expect, it } from "vitest";
import {
  boundedUnicodePreview,
  isWithinUnicodeLength,
  isWithinUtf8ByteLimit,
  joinLines,
  withoutEndlessWords,
} from "./textBounds";

const HIGH = "\ud83d";
const LOW = "\ude00";

describe("text bounds", () => {
  it("counts bytes as UTF-8 does", () => {
    for (const text of ["", "a", "é", "中", "😀", "a中😀é"]) {
      const bytes = new TextEncoder().encode(text).length;
      expect(isWithinUtf8ByteLimit(text, bytes)).toBe(true);
      expect(isWithinUtf8ByteLimit(text, bytes - 1)).toBe(false);
    }
  });

  it("counts code points", () => {
    expect(isWithinUnicodeLength("😀".repeat(128), 128)).toBe(true);
    expect(isWithinUnicodeLength("😀".repeat(128), 127)).toBe(false);
  });

  it.each([HIGH, LOW, `${LOW}${HIGH}`, `a${HIGH}`, `${HIGH}${HIGH}${LOW}`])(
    "refuses an unpaired surrogate (case %#)",
    (text) => {
      expect(isWithinUtf8ByteLimit(text, 100)).toBe(false);
      expect(isWithinUnicodeLength(text, 100)).toBe(false);
    },
  );

  it.each([
    ["", 5, "", false],
    ["abc", 0, "", true],
    ["a😀b", 2, "a😀", true],
    ["a😀b", 3, "a😀b", false],
    [`a${HIGH}b`, 5, "a\ufffdb", true],
    [`${HIGH}😀`, 2, "\ufffd😀", true],
  ])("previews (case %#)", (text, max, preview, truncated) => {
    expect(boundedUnicodePreview(text, max)).toEqual({ text: preview, truncated });
  });

  it.each([
    [0, "a b c  d"],
    [2, "a\nb\r\nc  d"],
  ])("keeps %i line breaks", (keptBreaks, joined) => {
    expect(joinLines("a\nb\r\nc\n\u2028d", keptBreaks)).toBe(joined);
  });

  it("parts words that no language has, between two letters", () => {
    const word = "\u0c95\u0ccd".repeat(100);
    expect(
      withoutEndlessWords(word)
        .split("\u200b")
        .map(({ length }) => length),
    ).toEqual([64, 64, 64, 8]);
    const others = `${"\u0c95\u0ccd".repeat(20)} ${"a".repeat(200)} ${"\u0e01".repeat(200)}`;
    expect(withoutEndlessWords(others)).toBe(others);
  });
});
