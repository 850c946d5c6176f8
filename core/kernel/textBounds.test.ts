import { describe, expect, it } from "vitest";
import {
  boundedUnicodePreview,
  isWithinUnicodeLength,
  isWithinUtf8ByteLimit,
  joinLines,
  textPieces,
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

  it.each([
    ["Burmese", "မန္တလေးမြို့သည်မြန်မာနိုင်ငံ၏ဒုတိယအကြီးဆုံးမြို့ဖြစ်သည်။"],
    ["Khmer", "ប្រទេសកម្ពុជាស្ថិតនៅភាគខាងត្បូងនៃឧបទ្វីបឥណ្ឌូចិន។"],
    ["Thai", "น้ำแข็งและน้ำตาลทำให้ประชาชนจำนวนมากมีความสุขในเวลาเช้า"],
    ["Lao", "ນ້ຳກ້ອນແລະນ້ຳຕານເຮັດໃຫ້ປະຊາຊົນຈຳນວນຫຼາຍມີຄວາມສຸກ"],
    ["Hindi", "विद्यार्थी प्रत्यक्ष संस्कृत कक्षा में उपस्थित था।"],
    ["Chinese", "他说：“今天下雨，我们明天再去吧！”大家都同意了……"],
    ["Arabic", "فأسقيناكموه وما أنتم له بخازنين."],
    ["Kannada", "ಅವನು ಬೆಂಗಳೂರಿನಲ್ಲಿ ಕೆಲಸ ಮಾಡುತ್ತಿದ್ದಾನೆ."],
    ["emoji", "👨‍👩‍👧‍👦👍🏽🇩🇪"],
  ])("leaves what people write in %s as it is, and parts no character of a long row", (_, text) => {
    expect(textPieces(text)).toEqual([text]);

    const row = text.replace(/\s/g, "").repeat(40);
    // Wherever in a word the 256th letter falls.
    for (let start = 0; start < text.length; start += 1) {
      const pieces = textPieces(row.slice(start));
      expect(pieces.join("").replaceAll("\u200b", "")).toBe(row.slice(start));
      for (const piece of pieces.slice(1))
        expect(piece).not.toMatch(/^(\p{M}|\u200d|\p{Emoji_Modifier}|[ะาำະາຳ])/u);
      for (const piece of pieces.slice(0, -1))
        expect(piece).not.toMatch(/(\u200d|[\u094d\u0ccd\u1039\u17d2เแโใไເແໂໃໄ])\u200b?$/);
    }
  });

  it("adds nothing to long links and sentences", () => {
    for (const text of [
      `https://example.org/?${"q=1&".repeat(500)}`,
      "Some more words ".repeat(99),
    ]) {
      expect(textPieces(text).join("")).toBe(text);
    }
  });

  it.each(["က", "က္", "ب", "בa", "。", "、。、。…"])("parts endless rows of %s", (letters) => {
    const pieces = textPieces(letters.repeat(2000));
    expect(Math.max(...pieces.map(({ length }) => length))).toBeLessThanOrEqual(257);
    for (const piece of pieces.slice(0, -1)) expect(piece.at(-1)).toBe("\u200b");
  });
});
