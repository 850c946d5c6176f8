const MAX_LINKS = 20;
const MAX_LINK_LENGTH = 2048;
/** Chinese has no blank behind a link: its punctuation ends one. */
const CANDIDATE =
  /\bhttps?:\/\/[^\s<>"'`\\，。！？；：、（）《》「」【】“”‘’\u0000-\u001f\u007f-\u009f]+/gi;
const CLOSING_PUNCTUATION = ".,!;:";
const BRACKETS = ["()", "[]", "{}"] as const;

/** The links of a text, each once, in the form that the URL parser gives them. */
export function extractMessageLinks(text: string): string[] {
  if (!text.includes("://")) return [];
  const links = new Set<string>();
  for (const [candidate] of text.matchAll(CANDIDATE)) {
    const link = parseLink(withoutSentenceEnd(candidate));
    if (link !== undefined) links.add(link);
    if (links.size === MAX_LINKS) break;
  }
  return [...links];
}

/** Drops what belongs to the sentence around the link: its punctuation, and brackets it did not open. */
function withoutSentenceEnd(candidate: string): string {
  let end = candidate.length;
  while (end > 0 && CLOSING_PUNCTUATION.includes(candidate.charAt(end - 1))) end -= 1;
  for (const [open, close] of BRACKETS) {
    if (candidate[end - 1] !== close) continue;
    let excess = 0;
    for (const character of candidate.slice(0, end)) {
      if (character === close) excess += 1;
      else if (character === open) excess -= 1;
    }
    for (; excess > 0 && candidate[end - 1] === close; excess -= 1) end -= 1;
  }
  return candidate.slice(0, end);
}

function parseLink(text: string): string | undefined {
  if (text.length > MAX_LINK_LENGTH) return undefined;
  try {
    const url = new URL(text);
    const isWeb = url.protocol === "https:" || url.protocol === "http:";
    return isWeb && url.hostname && !url.username && !url.password ? url.href : undefined;
  } catch {
    // Not a link after all.
    return undefined;
  }
}
