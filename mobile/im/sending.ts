import { MAX_TEXT_LENGTH } from "../../core/kernel/limits";
import type {
  AttachmentMessage,
  ChatMessage,
  ImageMessage,
  TextMessage,
} from "../../core/messages/chatMessage";
import { sameGroupMentions } from "../../core/messages/mentionRecords";
import { openImMentionParams, parseOpenImAtText } from "../../core/messages/mentionText";
import { type ImRecipient, sameRecipient } from "../../core/messages/recipient";
import { sameReplyReference } from "../../core/messages/replyReference";
import { readMaxSequence } from "../../core/openim/authorityUpdates";
import { sessionTypeFor } from "../../core/openim/conversationRecords";
import type { OpenImMessage } from "../../core/openim/library/records";
import { MessageStatus, MessageType } from "../../core/openim/library/values";
import { readOpenImMessageWindow } from "../../core/openim/messageWindows";
import { refusedOutcome, wireRecord, wireText } from "../../core/openim/wireChecks";
import type { MessageKey, SendTextInput } from "../../core/session/state/ImClient";
import { assertQuotable, findRawMessage, normalizeMessage, quoteSource } from "./messages";
import { prepareQuotes } from "./quotes";
import type { AdapterCore } from "./state/AdapterCore";
import { requestService } from "./state/serviceRequest";

/** What the phone of the other side may show: never the content of the message. */
const OFFLINE_PUSH_INFO = {
  title: "栎聊",
  desc: "你有一条新消息",
  ex: "",
  iOSPushSound: "",
  iOSBadgeCount: false,
};

const SEARCHED_SEQUENCES = 40;

export async function createTextMessage(
  core: AdapterCore,
  input: SendTextInput,
): Promise<TextMessage> {
  const { conversationId, recipient, text, replyTo, mentions } = input;
  if (text.trim() === "" || text.length > MAX_TEXT_LENGTH) {
    throw new Error("文字消息必须为 1–20000 字符。");
  }
  const { generation } = core.requireSession();
  const quoted = replyTo && (await quoteSource(core, replyTo, conversationId, recipient));
  core.assertCurrent(generation);
  const canMention =
    recipient.kind === "group" && core.admissionSession?.capabilities?.groupMentionsProtocol === 1;
  if (mentions?.length && !canMention) throw new Error("当前服务器尚未启用群提及消息。");

  const created = await createLibraryText(core, input, quoted);
  core.assertCurrent(generation);
  const raw = createdRecord(core, created, conversationId);
  const message = normalizeMessage(core, provisionalRecord(raw, recipient), conversationId, {
    remember: false,
  });
  const isAsked =
    message.kind === "text" &&
    message.senderId === core.imUserId &&
    message.text === text &&
    sameReplyReference(message.replyTo, replyTo) &&
    sameGroupMentions(message.mentions, mentions);
  if (!isAsked) throw new Error("创建的文字消息或引用与输入不一致。");
  const pending = rememberPending(core, raw, message);
  if (pending.kind !== "text") throw new Error("创建的消息已失效。");
  return pending;
}

function createLibraryText(
  core: AdapterCore,
  { text, mentions }: SendTextInput,
  quoted: OpenImMessage | undefined,
): Promise<OpenImMessage> {
  const { sdk } = core.requireSession();
  if (mentions?.length) {
    return core.nativeCall(() =>
      sdk.createTextAtMessage({
        text,
        ...openImMentionParams(mentions),
        ...(quoted && { message: { ...quoted } }),
      }),
    );
  }
  if (quoted) {
    return core.nativeCall(() => sdk.createQuoteMessage({ text, message: { ...quoted } }));
  }
  return core.nativeCall(() => sdk.createTextMessage(text));
}

export function createdRecord(
  core: AdapterCore,
  value: unknown,
  conversationId: string,
): OpenImMessage {
  wireText(wireRecord(value).clientMsgID, "clientMsgID");
  const raw = value as OpenImMessage;
  const createTime = core.known.messageState.timeOfNew(conversationId, raw.createTime);
  return createTime === raw.createTime ? raw : { ...raw, createTime, arrivalTime: raw.createTime };
}

/** A new record as it will look on its way to the recipient. */
export function provisionalRecord(raw: OpenImMessage, recipient: ImRecipient): OpenImMessage {
  return {
    ...raw,
    status: MessageStatus.Sending,
    isRead: false,
    serverMsgID: "",
    seq: 0,
    recvID: recipient.kind === "user" ? recipient.id : "",
    groupID: recipient.kind === "group" ? recipient.id : "",
    sessionType: sessionTypeFor(recipient),
  };
}

export function rememberPending(
  core: AdapterCore,
  raw: OpenImMessage,
  message: ChatMessage,
): ChatMessage {
  core.known.rawMessages.set(message.clientMsgId, raw);
  return core.rememberMessage({ ...message, status: "pending" } as ChatMessage);
}

export async function sendText(
  core: AdapterCore,
  message: TextMessage,
  permission?: Promise<unknown>,
): Promise<ChatMessage> {
  const { scope, generation } = core.requireSession();
  const { conversationId, clientMsgId, recipient, replyTo } = message;
  const raw = core.known.rawMessages.get(clientMsgId);
  if (!raw || message.scopeKey !== scope.scopeKey) throw new Error("待发送消息不属于当前账号。");
  const mentioned =
    raw.contentType === MessageType.AtTextMessage
      ? parseOpenImAtText(raw.atTextElem)?.mentions
      : undefined;
  if (!sameGroupMentions(mentioned, message.mentions)) {
    throw new Error("待发送消息的提及对象已变化。");
  }
  if (replyTo) await assertQuotable(core, replyTo, conversationId, recipient);
  core.assertCurrent(generation);

  const sent = await nativeSend(core, message, raw, permission);
  core.assertCurrent(generation);
  await prepareQuotes(core, [{ conversationId, messages: [sent] }]);
  core.assertCurrent(generation);
  const confirmed = normalizeMessage(core, sent, conversationId, { remember: false });
  if (!confirmsText(core, confirmed, message)) throw new Error("发送确认的消息或目标不一致。");
  if (confirmed.status !== "server-confirmed") throw new Error("消息尚未获得服务器确认。");
  const stored = finishSending(core, confirmed);
  if (stored.kind !== "text" && stored.kind !== "revoked") throw new Error("消息确认类型无效。");
  return stored;
}

function confirmsText(core: AdapterCore, confirmed: ChatMessage, message: TextMessage): boolean {
  if (!isSameSent(core, confirmed, message)) return false;
  if (confirmed.kind !== "text") return confirmed.kind === "revoked";
  const { kind } = message.recipient;
  return (
    confirmed.text === message.text &&
    sameGroupMentions(confirmed.mentions, message.mentions) &&
    core.known.messageState.confirmsReply(confirmed.replyTo, message.replyTo, kind)
  );
}

export function isSameSent(core: AdapterCore, confirmed: ChatMessage, message: ChatMessage) {
  return (
    confirmed.clientMsgId === message.clientMsgId &&
    confirmed.senderId === core.imUserId &&
    confirmed.senderId === message.senderId &&
    sameRecipient(confirmed.recipient, message.recipient)
  );
}

export function finishSending(core: AdapterCore, confirmed: ChatMessage): ChatMessage {
  const stored = core.rememberMessage(confirmed);
  core.authority?.invalidate();
  core.known.rawMessages.delete(stored.clientMsgId);
  return stored;
}

/**
 * Sends a message once. When the outcome of an earlier attempt is unknown, the message is looked for on the
 * server first, so that it never arrives twice.
 */
export async function nativeSend(
  core: AdapterCore,
  message: TextMessage | ImageMessage | AttachmentMessage,
  raw: OpenImMessage,
  permission?: Promise<unknown>,
): Promise<unknown> {
  const key = core.known.messageState.key(message.conversationId, message.clientMsgId);
  if (core.known.sendConfirmation.needsConfirmation(key) && core.messageMutations) {
    const arrived = await findArrived(core, message);
    if (arrived) return arrived;
  }
  const { sdk } = core.requireSession();
  const { recipient } = message;
  return core.known.sendConfirmation.run(key, () =>
    core.nativeMutation(() =>
      sdk.sendMessage({
        recvID: recipient.kind === "user" ? recipient.id : "",
        groupID: recipient.kind === "group" ? recipient.id : "",
        message: raw,
        permission,
        offlinePushInfo: OFFLINE_PUSH_INFO,
      }),
    ),
  );
}

async function findArrived(core: AdapterCore, message: ChatMessage): Promise<unknown> {
  const { generation, imUserId } = core.requireSession();
  const { conversationId, recipient, clientMsgId } = message;
  const sequences = await requestService(core, {
    path: "/msg/get_conversations_has_read_and_max_seq",
    body: { userID: imUserId, conversationIDs: [conversationId], returnPinned: false },
  });
  const end = readMaxSequence(sequences, conversationId);
  if (end === 0 || !core.admissionSession) return undefined;
  const window = await readOpenImMessageWindow(
    { conversationId, recipient, begin: Math.max(1, end - SEARCHED_SEQUENCES + 1), end },
    core.admissionSession,
    core.device.fetch,
    () => core.assertCurrent(generation),
    core.device.randomUuid(),
  );
  core.assertCurrent(generation);
  const rows = window.messages.filter(
    (row) => row.clientMsgID === clientMsgId && row.sendID === imUserId,
  );
  return rows.length === 1 ? rows[0] : undefined;
}

export async function revokeMessage(
  core: AdapterCore,
  { scopeKey, conversationId, clientMsgId }: MessageKey,
): Promise<void> {
  const { sdk, scope, imUserId, generation } = core.requireSession();
  const own = core.known.messageState.get(conversationId, clientMsgId);
  const canRevoke =
    scopeKey === scope.scopeKey &&
    own?.kind === "text" &&
    own.status === "server-confirmed" &&
    own.senderId === imUserId;
  if (!canRevoke) throw new Error("只能撤回当前账号已确认发送的文字消息。");

  let { message } = await findRawMessage(core, conversationId, clientMsgId);
  if (!isSameSent(core, message, own) || message.status !== "server-confirmed") {
    throw new Error("查询的原消息身份或状态已变化。");
  }
  if (message.kind !== "revoked") {
    const answer = await core.nativeMutation(() =>
      sdk.revokeMessage({ conversationID: conversationId, clientMsgID: clientMsgId }),
    );
    core.assertCurrent(generation);
    if (refusedOutcome(answer)) throw new Error("撤回请求失败，请重试。");
    ({ message } = await findRawMessage(core, conversationId, clientMsgId));
  }
  core.assertCurrent(generation);
  if (message.kind !== "revoked") throw new Error("尚未确认消息撤回，请重新同步后重试。");
  if (!isSameSent(core, message, own)) throw new Error("撤回确认不属于原消息。");
  core.emit({ type: "messages", messages: [message], areUpdates: true });
}
