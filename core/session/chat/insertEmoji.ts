import { MAX_TEXT_LENGTH } from "../../kernel/limits";

/** Puts an emoji in place of the selection; undefined when the text would get too long to send. */
export function insertEmoji(
  text: string,
  emoji: string,
  selectionStart: number,
  selectionEnd: number,
): { text: string; caret: number } | undefined {
  const start = Math.min(Math.max(selectionStart, 0), text.length);
  const end = Math.min(Math.max(selectionEnd, start), text.length);
  const next = text.slice(0, start) + emoji + text.slice(end);
  if (next.length > MAX_TEXT_LENGTH) return undefined;
  return { text: next, caret: start + emoji.length };
}
