import type { ChatMessage, TextMessage } from "../../core/messages/chatMessage";
import { type ReplyReference, sameReplyReference } from "../../core/messages/replyReference";
import { MessageType, OpenImErrorCode } from "../../core/openim/library/values";
import { authorityKey, MAX_TARGETS } from "../../core/openim/MessageAuthorityProjection";
import {
  type FoundMessage,
  type QuoteLookup,
  quoteLookup,
  quoteLookupResult,
} from "../../core/openim/quotes";
import { isWireRecord, wireRecord } from "../../core/openim/wireChecks";
import { normalizeMessage, rememberNonLiveMessages } from "./messages";
import type { AdapterCore, ConversationRecords } from "./state/AdapterCore";

/**
 * Looks up all messages that the records quote, so that a quote shows what the library holds and not the
 * copy that the quoting message carries. One question for all conversations together. When it gets no
 * answer, the records are read all the same: better a message whose quote can't be shown than none.
 */
export async function prepareQuotes(
  core: AdapterCore,
  groups: readonly ConversationRecords[],
  checkCurrent?: () => void,
): Promise<void> {
  const lookups = groups
    .map(({ conversationId, messages }) => readableQuotes(conversationId, messages))
    .filter((lookup) => lookup.clientMsgIds.length > 0);
  if (lookups.length === 0) return;

  const { sdk, generation } = core.requireSession();
  const find = () =>
    sdk.findMessageList(
      lookups.map(({ conversationId, clientMsgIds }) => ({
        conversationID: conversationId,
        clientMsgIDList: clientMsgIds,
      })),
    );
  let found: FoundMessage[] | undefined;
  let isAnswered = false;
  try {
    const result = await (checkCurrent ? core.nativeMutation(find) : core.nativeCall(find));
    isAnswered = true;
    found = quoteLookupResult(result, lookups);
  } catch (failure) {
    core.recordFailure("receive-messages", failure);
    if (!isAnswered && !isRefusal(failure) && core.isCurrent(generation)) keepOpen(core, groups);
  }
  core.assertCurrent(generation);
  checkCurrent?.();
  if (!found) return;
  rememberNonLiveMessages(
    core,
    found.map(({ message }) => message),
  );
  for (const { conversationId, clientMsgIds } of lookups) {
    for (const id of clientMsgIds) core.known.messageState.quoteUnavailable(conversationId, id);
  }
  for (const { conversationId, message } of found) {
    try {
      normalizeMessage(core, message, conversationId, { includeReply: false, isQuoted: true });
    } catch (failure) {
      // An unreadable original stays unavailable; the messages beside it are not touched.
      core.recordFailure("receive-messages", failure);
    }
  }
}

/** A refusal is an answer. The library's own failures, such as a silent line, have higher codes. */
function isRefusal(failure: unknown): boolean {
  const code = isWireRecord(failure) ? failure.code : undefined;
  return typeof code === "number" && code < OpenImErrorCode.NetworkError;
}

function keepOpen({ openQuotes }: AdapterCore, groups: readonly ConversationRecords[]): void {
  for (const { conversationId, messages } of groups) {
    const open = openQuotes.get(conversationId)?.messages ?? [];
    const quoting = messages.filter(isQuoting);
    if (quoting.length === 0) continue;
    openQuotes.add(conversationId, { conversationId, messages: [...open, ...quoting] });
  }
}

/** Asks again for quoted messages that got no answer. The messages that quote them are shown already. */
export async function repeatQuotes(
  core: AdapterCore,
  groups: readonly ConversationRecords[],
): Promise<void> {
  await prepareQuotes(core, groups);
  const quoting = groups.flatMap(({ conversationId, messages: records }) =>
    records.flatMap((raw) => {
      const id = String(wireRecord(raw).clientMsgID);
      return core.authority?.projection.get(conversationId, id) ?? [];
    }),
  );
  const messages = withEditedQuotes(core, quoting);
  if (messages.length > 0) core.emit({ type: "messages", messages, areUpdates: true });
}

/**
 * The loaded messages whose quote reads otherwise by now, with the present one. Looks at those that are updated or
 * quote what is: an update that began before an edit, or before the original was found, brings the older quote back.
 */
export function withEditedQuotes(
  core: AdapterCore,
  updates: readonly ChatMessage[],
): ChatMessage[] {
  const updated = new Set(updates.map(authorityKey));
  if (updated.size === 0) return [];
  return (core.authority?.projection.messages() ?? []).flatMap((message) => {
    if (message.kind !== "text" || message.status !== "server-confirmed") return [];
    const { replyTo } = message;
    if (!replyTo || replyTo.state === "revoked") return [];
    const isOfUpdated = updated.has(authorityKey(replyTo));
    if (!isOfUpdated && !updated.has(authorityKey(message))) return [];
    const quote = currentQuote(core, replyTo);
    // The row of the chat may have brought the present one, which the history does not hear of.
    return isOfUpdated || !sameReplyReference(quote, replyTo)
      ? withQuote(core, message, quote)
      : [];
  });
}

/** The originals that the chat on screen quotes without having them loaded: no poll would tell of their edits. */
export function quotedElsewhere({ authority, known }: AdapterCore): ChatMessage[] {
  const originals = new Map<string, ChatMessage>();
  for (const { replyTo } of authority?.projection.activeTexts() ?? []) {
    if (replyTo?.state !== "available") continue;
    const { conversationId, clientMsgId } = replyTo;
    if (authority?.projection.get(conversationId, clientMsgId)) continue;
    const original = known.messageState.get(conversationId, clientMsgId);
    if (original) originals.set(clientMsgId, original);
  }
  return [...originals.values()].slice(-MAX_TARGETS);
}

function currentQuote(core: AdapterCore, quote: ReplyReference): ReplyReference | undefined {
  const original = core.known.messageState.get(quote.conversationId, quote.clientMsgId);
  return original && core.known.messageState.replyReference(original);
}

function withQuote(
  core: AdapterCore,
  message: TextMessage,
  replyTo: ReplyReference | undefined,
): ChatMessage[] {
  if (!replyTo || replyTo.state === "unavailable") return [];
  return [core.rememberMessage({ ...message, replyTo })];
}

/** Each record is asked by itself: one with a broken quote is skipped here and refused when it is read. */
function readableQuotes(conversationId: string, messages: readonly unknown[]): QuoteLookup {
  const ids = new Set<string>();
  for (const message of messages) {
    try {
      for (const id of quoteLookup(conversationId, [message]).clientMsgIds) ids.add(id);
    } catch {
      // Refused when the message itself is read.
    }
  }
  return { conversationId, clientMsgIds: [...ids] };
}

export function isQuoting(raw: unknown): boolean {
  if (!isWireRecord(raw)) return false;
  if (raw.contentType === MessageType.QuoteMessage) return true;
  return (
    raw.contentType === MessageType.AtTextMessage &&
    isWireRecord(raw.atTextElem) &&
    isWireRecord(raw.atTextElem.quoteMessage)
  );
}
