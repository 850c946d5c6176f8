import { MAX_TEXT_LENGTH } from "../kernel/limits";
import {
  type GroupMention,
  GroupMentionSchema,
  type GroupMentions,
  GroupMentionsSchema,
  mentionKey,
} from "./mentionRecords";

/** A mention inside a draft text: "@" and the name, from `start` to just before `end`. */
export interface MentionSpan {
  readonly start: number;
  readonly end: number;
  readonly label: string;
  readonly target: GroupMention;
}

const ALL_LABELS = ["所有人", "All members"];
/** Not in an address. Scripts without capitals, such as Chinese, have no blank before it. */
const OPENS_MENTION = /[\s([{]|[^\p{ASCII}\p{Lu}\p{Ll}]/u;
const CONTINUES_NAME = /[\p{L}\p{N}\p{M}_]/u;

/** Whether the span's label stands at its place as a word of its own. */
export function matchesSpanText(
  text: string,
  { start, end, label }: Omit<MentionSpan, "target">,
): boolean {
  if (!isRange(text, start, end) || start === end) return false;
  const next = text.codePointAt(end);
  return (
    text.slice(start, end) === label &&
    (start === 0 || OPENS_MENTION.test(text.charAt(start - 1))) &&
    (next === undefined || !CONTINUES_NAME.test(String.fromCodePoint(next)))
  );
}

function isRange(text: string, start: number, end: number): boolean {
  return (
    Number.isInteger(start) &&
    Number.isInteger(end) &&
    start >= 0 &&
    start <= end &&
    end <= text.length
  );
}

function isValidSpan(text: string, span: MentionSpan): boolean {
  const target = GroupMentionSchema.safeParse(span.target);
  if (!target.success) return false;
  const labels = target.data.kind === "all" ? ALL_LABELS : [target.data.displayName];
  return labels.some((label) => span.label === `@${label}`) && matchesSpanText(text, span);
}

/** Keeps the mentions of a draft through an edit: those around it move, those inside it go. */
export function reconcileMentionSpans(
  oldText: string,
  newText: string,
  spans: readonly MentionSpan[],
): MentionSpan[] {
  if (spans.length === 0) return [];
  const reach = Math.max(0, ...spans.map(({ end }) => end).filter((end) => end <= oldText.length));
  const prefix = commonStart(oldText, newText, Math.min(reach, newText.length));
  const rest = Math.min(oldText.length, newText.length);
  const suffix = prefix < reach ? commonEnd(oldText, newText, rest) : 0;
  const shift = newText.length - oldText.length;
  const kept: MentionSpan[] = [];
  for (const span of spans) {
    if (!isValidSpan(oldText, span)) continue;
    // Text that repeats around the edit leaves open where it was: "@Ann @Bob" to "@Bob" has lost either
    // "@Ann " or "Ann @". So a mention stays when the rest of the text behind it is unchanged as well.
    const behindEdit = span.end > prefix && span.start >= oldText.length - suffix;
    if (span.end > prefix && !behindEdit) continue;
    const moved = movedSpan(span, behindEdit ? shift : 0);
    const free = kept.every((other) => other.end <= moved.start || other.start >= moved.end);
    if (free && matchesSpanText(newText, moved)) kept.push(moved);
  }
  return kept;
}

function movedSpan(span: MentionSpan, by: number): MentionSpan {
  return { ...span, start: span.start + by, end: span.end + by };
}

function commonStart(a: string, b: string, most: number): number {
  let length = 0;
  while (length < most && a[length] === b[length]) length += 1;
  return length;
}

function commonEnd(a: string, b: string, most: number): number {
  let length = 0;
  while (length < most && a[a.length - 1 - length] === b[b.length - 1 - length]) length += 1;
  return length;
}

/** The mentions that a draft is sent with, each once. */
export function draftGroupMentions(
  text: string,
  spans: readonly MentionSpan[],
): GroupMentions | undefined {
  const targets = new Map(
    spans
      .filter((span) => isValidSpan(text, span))
      .map(({ target }) => [mentionKey(target), target]),
  );
  return targets.size === 0 ? undefined : GroupMentionsSchema.parse([...targets.values()]);
}

export interface MentionQuery {
  readonly start: number;
  readonly end: number;
  readonly query: string;
}

/** The mention that is being typed before the cursor. */
export function mentionQueryAt(
  text: string,
  cursor: number,
  spans: readonly MentionSpan[] = [],
): MentionQuery | undefined {
  if (!isRange(text, cursor, text.length)) return undefined;
  const from = Math.max(0, cursor - 257);
  const at = text.slice(from, cursor).lastIndexOf("@");
  if (at < 0) return undefined;
  const start = from + at;
  if (start > 0 && !OPENS_MENTION.test(text.charAt(start - 1))) return undefined;
  const inMention = spans.some(
    (span) =>
      (span.start < cursor && cursor <= span.end) ||
      (span.start <= start && start < span.end && isValidSpan(text, span)),
  );
  const query = text.slice(start + 1, cursor);
  if (inMention || [...query].length > 128 || /\p{Cc}/u.test(query)) return undefined;
  return { start, end: cursor, query };
}

export interface MentionDraft {
  readonly text: string;
  readonly spans: MentionSpan[];
  readonly cursor: number;
}

/** Puts a mention and a space in place of a range of the draft. */
export function insertDraftMention(
  text: string,
  spans: readonly MentionSpan[],
  { start, end }: { readonly start: number; readonly end: number },
  mention: GroupMention,
  allLabel = "所有人",
): MentionDraft {
  const target = GroupMentionSchema.parse(mention);
  if (!isRange(text, start, end) || splitsPair(text, start) || splitsPair(text, end)) {
    throw new Error("提及位置已变化，请重新选择。");
  }
  if (target.kind === "all" && !ALL_LABELS.includes(allLabel)) {
    throw new Error("提及显示文字无效。");
  }
  const label = `@${target.kind === "all" ? allLabel : target.displayName}`;
  const next = `${text.slice(0, start)}${label} ${text.slice(end)}`;
  if (next.length > MAX_TEXT_LENGTH) throw new Error("草稿超过 20,000 字，请缩短后再发送。");
  // The place of the edit is known here: comparing the texts would mistake a mention behind it for an equal new one.
  const kept = spans
    .filter((span) => (span.end <= start || span.start >= end) && isValidSpan(text, span))
    .map((span) => movedSpan(span, span.end <= start ? 0 : next.length - text.length))
    .filter((span) => matchesSpanText(next, span));
  const added = { start, end: start + label.length, label, target };
  const nextSpans = [...kept, added];
  // Refuses one mention too many before the draft changes.
  draftGroupMentions(next, nextSpans);
  return { text: next, spans: nextSpans, cursor: added.end + 1 };
}

function splitsPair(text: string, index: number): boolean {
  return /^[\ud800-\udbff][\udc00-\udfff]$/.test(text.slice(index - 1, index + 1));
}
