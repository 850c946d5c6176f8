import type { ChatMessage } from "../../../core/messages/chatMessage";
import {
  findHistoryMessage,
  isCanonicalHistory,
} from "../../../core/messages/history/sessionHistory";
import type { GroupMention, GroupMentions } from "../../../core/messages/mentionRecords";
import {
  draftGroupMentions,
  insertDraftMention,
  type MentionSpan,
  reconcileMentionSpans,
} from "../../../core/messages/mentionSpans";
import type { ReplyReference } from "../../../core/messages/replyReference";
import { Subscribable } from "../../../lib/subscribable";

/** A text that was not sent and waits to be taken up again. */
export interface DraftRecovery {
  readonly text: string;
  readonly reply?: ReplyReference | undefined;
  readonly mentionSpans?: readonly MentionSpan[] | undefined;
}

/** A text on its way. Who sends it settles with this very object. */
export interface DraftReceipt extends DraftRecovery {
  readonly sequence: number;
  readonly mentions?: GroupMentions | undefined;
}

export interface TextDraft extends DraftRecovery {
  readonly pending?: DraftReceipt | undefined;
  /** Oldest first. */
  readonly recoveries: readonly DraftRecovery[];
}

/** What another page can take up. */
export type KeptDraft = Omit<TextDraft, "pending">;

const MOST_RECOVERIES = 20;

/** What the person writes in one chat: the text, its mentions and reply, and what could not be sent. */
export class NativeDraftStore {
  readonly #draft = new Subscribable<TextDraft>({ text: "", recoveries: [] });
  #sequence = 0;
  /** Stays the same object while `pending` may lose its reply. */
  #pendingReceipt: DraftReceipt | undefined;

  readonly getSnapshot = this.#draft.getSnapshot;
  readonly subscribe = this.#draft.subscribe;

  /** Takes up what an earlier page has left, unless something else is being written already. */
  readonly restore = (kept: KeptDraft): void => {
    const draft = this.getSnapshot();
    if (isUntouched(draft)) this.#draft.publish({ ...draft, ...kept });
  };

  readonly setText = (text: string): void => {
    const { text: oldText, mentionSpans, ...rest } = this.getSnapshot();
    if (text === oldText) return;
    const spans = reconcileMentionSpans(oldText, text, mentionSpans ?? []);
    this.#draft.publish({ ...rest, text, ...withSpans(spans) });
  };

  /** Returns the new place of the caret, or undefined when the text has changed since it was read. */
  readonly insertMention = (
    expectedText: string,
    range: { readonly start: number; readonly end: number },
    target: GroupMention,
    allLabel?: string,
  ): number | undefined => {
    const { text, mentionSpans = [], ...rest } = this.getSnapshot();
    if (text !== expectedText) return undefined;
    const next = insertDraftMention(text, mentionSpans, range, target, allLabel);
    this.#draft.publish({ ...rest, text: next.text, ...withSpans(next.spans) });
    return next.cursor;
  };

  readonly setReply = (reply: ReplyReference | undefined): void => {
    const draft = this.getSnapshot();
    if (draft.reply !== reply) this.#draft.publish({ ...draft, reply });
  };

  readonly clearUnavailableReplies = (hasSource: (reply: ReplyReference) => boolean): void => {
    const draft = this.getSnapshot();
    const keep = <T extends DraftRecovery>(item: T): T =>
      item.reply?.state === "available" && !hasSource(item.reply)
        ? { ...item, reply: undefined }
        : item;
    const pending = draft.pending && keep(draft.pending);
    const recoveries = draft.recoveries.map(keep);
    const next = keep(draft);
    const changed =
      next !== draft ||
      pending !== draft.pending ||
      recoveries.some((recovery, index) => recovery !== draft.recoveries[index]);
    if (changed) this.#draft.publish({ ...next, pending, recoveries });
  };

  /** Takes the text out of the composer; undefined when there is no text that may be sent now. */
  readonly submit = (): DraftReceipt | undefined => {
    const draft = this.getSnapshot();
    const { text, reply, mentionSpans, recoveries } = draft;
    if (text.trim() === "" || isHeldUp(draft)) return undefined;
    const mentions = draftGroupMentions(text, mentionSpans ?? []);
    this.#sequence += 1;
    const receipt = { sequence: this.#sequence, text, reply, mentionSpans, mentions };
    this.#pendingReceipt = receipt;
    this.#draft.publish({ text: "", pending: receipt, recoveries });
    return receipt;
  };

  /** Ends a send. What was not delivered comes back, or waits while something else is being written. */
  readonly settle = (receipt: DraftReceipt, delivered: boolean): void => {
    const { pending, ...draft } = this.getSnapshot();
    if (receipt !== this.#pendingReceipt || !pending) return;
    this.#pendingReceipt = undefined;
    if (delivered) {
      this.#draft.publish(draft);
      return;
    }
    const { text, reply, mentionSpans } = pending;
    const unsent = { text, reply, mentionSpans };
    this.#draft.publish(
      isUntouched(draft)
        ? { ...draft, ...unsent }
        : { ...draft, recoveries: [...draft.recoveries, unsent] },
    );
  };

  readonly restoreRecovery = (): void => {
    const draft = this.getSnapshot();
    const [oldest, ...recoveries] = draft.recoveries;
    if (!oldest || !isUntouched(draft)) return;
    const { text, reply, mentionSpans } = oldest;
    this.#draft.publish({ ...draft, text, reply, mentionSpans, recoveries });
  };
}

/** A text is on its way, or too many wait that could not be sent. */
export const isHeldUp = ({ pending, recoveries }: TextDraft): boolean =>
  pending !== undefined || recoveries.length >= MOST_RECOVERIES;

const isUntouched = ({ text, reply }: DraftRecovery) => text === "" && !reply;

const withSpans = (mentionSpans: readonly MentionSpan[]) =>
  mentionSpans.length > 0 ? { mentionSpans } : {};

type ReplySource = Pick<ReplyReference, "scopeKey" | "conversationId" | "clientMsgId" | "senderId">;

const sourceKey = ({ scopeKey, conversationId, clientMsgId, senderId }: ReplySource) =>
  JSON.stringify([scopeKey, conversationId, clientMsgId, senderId]);

export const canBeQuoted = ({ kind, status }: ChatMessage) =>
  kind === "text" && status === "server-confirmed";

/** Tells which replies still point at a message that can be quoted. */
export function nativeReplySources(
  messages: readonly ChatMessage[],
  scopeKey: string,
): (reply: ReplyReference) => boolean {
  let keys: Set<string> | undefined;
  return (reply) => {
    if (reply.scopeKey !== scopeKey) return false;
    if (isCanonicalHistory(messages)) {
      const source = findHistoryMessage(messages, reply);
      return source !== undefined && canBeQuoted(source) && source.senderId === reply.senderId;
    }
    keys ??= new Set(
      messages
        .filter((message) => message.scopeKey === scopeKey && canBeQuoted(message))
        .map(sourceKey),
    );
    return keys.has(sourceKey(reply));
  };
}
