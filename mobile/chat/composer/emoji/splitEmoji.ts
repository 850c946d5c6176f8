/** A stretch of a text: plain, or one emoji that is drawn as a picture. */
export type EmojiPart<Picture> =
  | { readonly kind: "text"; readonly value: string }
  | { readonly kind: "emoji"; readonly value: string; readonly source: Picture };

/** Gives the parts of a text that holds an emoji with a picture, else nothing. */
export type EmojiTextSplitter<Picture> = (
  text: string,
) => readonly EmojiPart<Picture>[] | undefined;

export const withoutVariation = (emoji: string): string => emoji.replaceAll("\ufe0f", "");

const MOST_JUMBO = 3;
/** More of them would hold up the whole chat: the system's letters stand in for the rest. */
const MOST_PICTURES = 300;
const LONGEST_KEPT = 512;
const MOST_KEPT = 256;

/** What joins an emoji to its neighbour or changes it: a joiner, a skin tone, the frame of a key. */
const JOINER = "\u200d";
const CHANGES = `\\ufe0f${JOINER}\\u20e3\\u{1f3fb}-\\u{1f3ff}`;

/**
 * Makes the function that finds in a text the emoji of this table. An emoji that is part of a longer one
 * stays text, as does the whole: the system's letters have it.
 */
export function createEmojiSplitter<Picture>(
  pictures: ReadonlyMap<string, Picture>,
): (text: string) => EmojiPart<Picture>[] {
  const emoji = [...pictures.keys()].join("|");
  const pattern = new RegExp(`(?:${emoji})\ufe0f?(?![${CHANGES}])`, "gu");
  return (text) => {
    const parts: EmojiPart<Picture>[] = [];
    let end = 0;
    let drawn = 0;
    for (const { 0: value, index } of text.matchAll(pattern)) {
      if (text[index - 1] === JOINER) continue;
      drawn += 1;
      if (drawn > MOST_PICTURES) break;
      if (index > end) parts.push({ kind: "text", value: text.slice(end, index) });
      const source = pictures.get(withoutVariation(value)) as Picture;
      parts.push({ kind: "emoji", value, source });
      end = index + value.length;
    }
    if (end < text.length) parts.push({ kind: "text", value: text.slice(end) });
    return parts;
  };
}

/** One to three emoji with nothing but white space around them are drawn large. */
export function isJumboFluentEmojiMessage(parts: readonly EmojiPart<unknown>[]): boolean {
  const emoji = parts.filter(({ kind }) => kind === "emoji").length;
  const isAlone = parts.every(({ kind, value }) => kind === "emoji" || value.trim() === "");
  return isAlone && emoji > 0 && emoji <= MOST_JUMBO;
}

/** Remembers the parts of short texts: rows are drawn again and again while a list scrolls. */
export function rememberingSplitter<Picture>(
  split: EmojiTextSplitter<Picture>,
): EmojiTextSplitter<Picture> {
  const kept = new Map<string, readonly EmojiPart<Picture>[] | undefined>();
  return (text) => {
    if (text.length > LONGEST_KEPT) return split(text);
    if (kept.has(text)) return kept.get(text);
    const parts = split(text);
    if (kept.size >= MOST_KEPT) kept.clear();
    kept.set(text, parts);
    return parts;
  };
}
