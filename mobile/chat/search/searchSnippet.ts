/** What is searched for: the lower-cased text, and how many characters of the message it covers. */
export interface SearchNeedle {
  readonly lower: string;
  readonly length: number;
}

export interface SnippetPart {
  /** Where the part begins in the snippet. */
  readonly start: number;
  readonly text: string;
  readonly isMatch: boolean;
}

const BEFORE_MATCH = 22;
const LENGTH = 140;

/** The stretch of a message around its first match, in one line. `at` is the match in the whole text. */
export function searchSnippet(
  text: string,
  needle: SearchNeedle,
  at: number,
): readonly SnippetPart[] {
  const line = text.replace(/\s+/g, " ").trim();
  const hit =
    needle.lower === "" ? -1 : line === text ? at : line.toLowerCase().indexOf(needle.lower);
  const start = wholeCharacter(line, Math.max(0, hit - BEFORE_MATCH));
  const snippet = line.slice(start, wholeCharacter(line, start + LENGTH));
  if (hit < 0) return [{ start, text: snippet, isMatch: false }];

  const parts: SnippetPart[] = [];
  const add = (from: number, to: number, isMatch: boolean) => {
    if (to > from) parts.push({ start: from, text: snippet.slice(from, to), isMatch });
  };
  const lower = snippet.toLowerCase();
  let end = 0;
  for (let found = lower.indexOf(needle.lower); found >= 0; ) {
    add(end, found, false);
    end = found + needle.length;
    add(found, end, true);
    found = lower.indexOf(needle.lower, end);
  }
  add(end, snippet.length, false);
  return start === 0 ? parts : [{ start: -1, text: "…", isMatch: false }, ...parts];
}

/** Moves an edge out of the middle of a character that takes two units. */
function wholeCharacter(text: string, edge: number): number {
  const isInside = /^[\ud800-\udbff][\udc00-\udfff]$/.test(text.slice(edge - 1, edge + 1));
  return isInside ? edge + 1 : edge;
}
