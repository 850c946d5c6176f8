/** True when the text is well-formed and its UTF-8 form has at most `maxBytes` bytes. */
export function isWithinUtf8ByteLimit(text: string, maxBytes: number): boolean {
  if (text.length > maxBytes) return false;
  let bytes = 0;
  for (let index = 0; index < text.length; index += 1) {
    const unit = text.charCodeAt(index);
    if (isSurrogate(unit)) {
      if (!isPair(text, index)) return false;
      bytes += 4;
      index += 1;
    } else {
      bytes += unit < 0x80 ? 1 : unit < 0x800 ? 2 : 3;
    }
    if (bytes > maxBytes) return false;
  }
  return true;
}

/** True when the text is well-formed and has at most `maxCodePoints` code points. */
export function isWithinUnicodeLength(text: string, maxCodePoints: number): boolean {
  if (text.length > maxCodePoints * 2) return false;
  let count = 0;
  for (let index = 0; index < text.length; index += 1) {
    if (isSurrogate(text.charCodeAt(index))) {
      if (!isPair(text, index)) return false;
      index += 1;
    }
    count += 1;
    if (count > maxCodePoints) return false;
  }
  return true;
}

export interface UnicodePreview {
  readonly text: string;
  readonly truncated: boolean;
}

/** The first code points of a text, with U+FFFD for every unpaired surrogate. */
export function boundedUnicodePreview(text: string, maxCodePoints: number): UnicodePreview {
  let preview = "";
  let altered = false;
  let index = 0;
  for (let taken = 0; taken < maxCodePoints && index < text.length; taken += 1) {
    if (!isSurrogate(text.charCodeAt(index))) {
      preview += text[index];
      index += 1;
    } else if (isPair(text, index)) {
      preview += text.slice(index, index + 2);
      index += 2;
    } else {
      preview += "\uFFFD";
      altered = true;
      index += 1;
    }
  }
  return { text: preview, truncated: altered || index < text.length };
}

/** Marks on one letter beyond the eighth are in no language, and thousands of them take seconds to draw. */
export const withoutPiledMarks = (text: string): string => text.replace(/(\p{M}{8})\p{M}+/gu, "$1");

/** Of scripts whose letters join; Thai words stand without blanks between them. */
const ENDLESS_WORD =
  /([\u0600-\u0dff\u0f00-\u1cff\ua800-\uabff\u{10a00}-\u{1e95f}\p{M}\p{Cf}]{64})(?=\p{L})/gu;

/** With places for line breaks in words longer than any: browsers take minutes for one of thousands of letters. */
export const withoutEndlessWords = (text: string): string => text.replace(ENDLESS_WORD, "$1\u200b");

/** With blanks for the line breaks after the first ones: a text of nothing else would be as tall as a book. */
export function joinLines(text: string, keptBreaks = 0): string {
  let count = 0;
  return text.replace(/\r\n|[\n\r\v\f\u0085\u2028\u2029]/g, (lineBreak) => {
    count += 1;
    return count > keptBreaks ? " " : lineBreak;
  });
}

function isSurrogate(unit: number): boolean {
  return unit >= 0xd800 && unit <= 0xdfff;
}

function isPair(text: string, index: number): boolean {
  const next = text.charCodeAt(index + 1);
  return text.charCodeAt(index) <= 0xdbff && next >= 0xdc00 && next <= 0xdfff;
}
