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

/**
 * At most 256 characters: to the end, to a blank, or else to a letter or emoji that is not joined to the one before. In
 * India, Burma and Cambodia a sign joins two consonants; in Thai and Lao some vowels are letters that belong to the next
 * one, or to the one before.
 */
const PIECE =
  /.{1,256}$|.{0,255}\s|.{127,254}[^\p{Ps}\p{Pi}\u094d\u09cd\u0a4d\u0acd\u0b4d\u0bcd\u0c4d\u0ccd\u0d4d\u0dca\u0e40-\u0e44\u0ec0-\u0ec4\u1039\u17d2\u200d](?![\u0e30-\u0e33\u0eb0-\u0eb3\u0ebd])(?=[\p{L}\p{Extended_Pictographic}])|.{1,256}/gsu;

/** Scripts from right to left or from Southern Asia, and marks alone: where no line can end, these take longest. */
const NEEDS_LINE_END = /[\u0590-\u1cff\ua800-\uabff]|^[^\p{L}\p{N}]+$/u;

/**
 * What a browser draws at once as elements of their own. To end a line it goes through a whole element: with 20,000
 * letters in one that takes minutes. Joined they are the text, with places for line ends in words that have none.
 */
export function textPieces(text: string): readonly string[] {
  const pieces = text.match(PIECE) ?? [];
  return pieces.map((piece, index) => {
    const isWordCut = index < pieces.length - 1 && !/\s$/.test(piece);
    return isWordCut && NEEDS_LINE_END.test(piece) ? `${piece}\u200b` : piece;
  });
}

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
