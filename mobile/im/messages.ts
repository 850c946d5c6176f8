import {
  type ChatMessage,
  createReplyReference,
  type TextMessage,
} from "../../core/messages/chatMessage";
import { type ImRecipient, sameRecipient } from "../../core/messages/recipient";
import {
  type ReplyReference,
  ReplyReferenceSchema,
  sameReplyIdentity,
  sameReplyReference,
} from "../../core/messages/replyReference";
import type { OpenImMessage } from "../../core/openim/library/records";
import {
  messageRecipient,
  readMessage,
  receptionKey,
  textRecord,
} from "../../core/openim/messageRecords";
import { isWireRecord } from "../../core/openim/wireChecks";
import type { AdapterCore } from "./state/AdapterCore";

export interface NormalizeOptions {
  includeReply?: boolean;
  /** Keep the result in the adapter's memory. */
  remember?: boolean;
  /** It is read for its quote alone, and is no part of the loaded history. */
  isQuoted?: boolean;
}

export function recipientOf(core: AdapterCore, raw: unknown): ImRecipient {
  return messageRecipient(raw, core.imUserId ?? "");
}

export function normalizeMessage(
  core: AdapterCore,
  raw: unknown,
  conversationId: string,
  { includeReply = true, remember = true, isQuoted = false }: NormalizeOptions = {},
): ChatMessage {
  const { scope, imUserId } = core.requireSession();
  const message = readMessage(raw, {
    scope,
    ownUserId: imUserId,
    conversationId,
    recipient: core.known.recipients.get(conversationId),
    memory: core.known.messageState,
    includeReply,
    rememberRevoked: remember,
    onQuoted: (quoted) => rememberNonLiveMessages(core, [quoted]),
  });
  if (!remember || message.kind === "revoked") return message;
  return isQuoted ? core.rememberQuoted(message) : core.rememberMessage(message);
}

export function* receptionKeys(core: AdapterCore, raws: Iterable<unknown>) {
  for (const raw of raws) yield receptionKey(raw, core.imUserId ?? "");
}

/** Messages that were read for another reason than their arrival never raise a notification. */
export function rememberNonLiveMessages(core: AdapterCore, raws: Iterable<unknown>): void {
  core.liveReception.rememberNonLive(receptionKeys(core, raws));
}

/** Keeps the library's record of an own text that failed, so that it can be sent again. */
export function keepFailedText(core: AdapterCore, raw: unknown, message: ChatMessage): void {
  const canRetry =
    message.kind === "text" && message.status === "failed" && message.senderId === core.imUserId;
  if (canRetry) core.known.rawMessages.set(message.clientMsgId, raw as OpenImMessage);
}

/** The library's present record of one message, and what it says. */
export async function findRawMessage(
  core: AdapterCore,
  conversationId: string,
  clientMsgId: string,
  options?: NormalizeOptions,
): Promise<{ raw: OpenImMessage; message: ChatMessage }> {
  const { sdk, generation } = core.requireSession();
  const result = await core.nativeCall(() =>
    sdk.findMessageList([{ conversationID: conversationId, clientMsgIDList: [clientMsgId] }]),
  );
  core.assertCurrent(generation);
  const items = isWireRecord(result) ? result.findResultItems : undefined;
  const messages = items?.[0]?.messageList;
  const raw = messages?.[0];
  const isFound =
    result.totalCount === 1 &&
    items?.length === 1 &&
    items[0]?.conversationID === conversationId &&
    messages?.length === 1 &&
    raw?.clientMsgID === clientMsgId;
  if (!isFound || !raw) throw new Error("未能查询原消息，请重新加载会话。");
  rememberNonLiveMessages(core, [raw]);
  return { raw, message: normalizeMessage(core, raw, conversationId, options) };
}

/**
 * The record of the message that a new message quotes, if it is still what the screen shows. Only a message that
 * was not seen yet, or not as it is now, is looked up: a reply is as quick as any text.
 */
export async function quoteSource(
  core: AdapterCore,
  replyTo: ReplyReference,
  conversationId: string,
  recipient: ImRecipient,
): Promise<OpenImMessage> {
  const { imUserId } = core.requireSession();
  const message = await quotedText(core, replyTo, conversationId, recipient, (text) =>
    sameReplyReference(createReplyReference(text), replyTo),
  );
  return textRecord(message, imUserId);
}

/** Refuses a message whose original was taken back. One that was edited since is still the same original. */
export async function assertQuotable(
  core: AdapterCore,
  replyTo: ReplyReference,
  conversationId: string,
  recipient: ImRecipient,
): Promise<void> {
  await quotedText(core, replyTo, conversationId, recipient, (text) =>
    sameReplyIdentity(text, replyTo),
  );
}

async function quotedText(
  core: AdapterCore,
  replyTo: ReplyReference,
  conversationId: string,
  recipient: ImRecipient,
  fits: (text: TextMessage) => boolean,
): Promise<TextMessage> {
  const reference = ReplyReferenceSchema.parse(replyTo);
  const { scope } = core.requireSession();
  const isChosen =
    reference.state === "available" &&
    reference.scopeKey === scope.scopeKey &&
    reference.conversationId === conversationId;
  if (!isChosen) throw new Error("请重新选择当前会话中可用的原消息。");
  const isOriginal = (message: ChatMessage | undefined): message is TextMessage =>
    message?.kind === "text" && message.status === "server-confirmed" && fits(message);
  let message = core.known.messageState.get(conversationId, reference.clientMsgId);
  if (!isOriginal(message) && message?.kind !== "revoked") {
    message = await lookUpQuoted(core, conversationId, reference.clientMsgId);
  }
  if (!isOriginal(message) || !sameRecipient(message.recipient, recipient)) {
    throw new Error("原消息已变化或撤回，请重新选择。");
  }
  return message;
}

/** The message as it is now, with its edits. */
async function lookUpQuoted(
  core: AdapterCore,
  conversationId: string,
  clientMsgId: string,
): Promise<ChatMessage> {
  const { generation, authority } = core;
  const isQuoted = true;
  const { message } = await findRawMessage(core, conversationId, clientMsgId, { isQuoted });
  const isLoaded = authority?.projection.get(conversationId, clientMsgId) !== undefined;
  const keep = (updates: readonly ChatMessage[]) =>
    updates.map((update) => core.rememberQuoted(update));
  const [record = message] =
    (await authority?.refresh([message], isLoaded ? {} : { projectPage: keep })) ?? [];
  core.assertCurrent(generation);
  return record;
}
