/*
 * Turns raw records of the messaging library into the chat messages the app shows, and builds such
 * a record back from a confirmed text. readMessage first reads the fields that all kinds share,
 * checks the chat, then picks a reader by content type. Malformed records throw, while well-formed
 * ones of an unknown type become "unsupported" messages. Quotes run through readMessage a second
 * time with replies switched off, so the recursion ends after one level. The only lasting state is
 * the `memory` object in the reading, which handles revocations and makes reply references.
 */
import type { AccountScope } from "../kernel/accountScope";
import type { ChatMessage, TextMessage } from "../messages/chatMessage";
import { decodePrivateAttachmentCustom, decodePrivateImageCustom } from "../messages/mediaPayloads";
import { parseOpenImAtText } from "../messages/mentionText";
import { type ImRecipient, sameRecipient } from "../messages/recipient";
import {
  FRIEND_ADDED_MESSAGE_LABEL,
  SYSTEM_MESSAGE_LABELS,
  type SystemMessageEvent,
} from "../messages/systemMessages";
import { messageReceptionKey } from "../notifications/MessageReceptionGate";
import type { OpenImMessage } from "./library/records";
import { MessageStatus, MessageType, SessionType } from "./library/values";
import type { OpenImMessageState } from "./OpenImMessageState";
import { shownName } from "./people";
import { isWireRecord, type WireRecord, wireCount, wireRecord, wireText } from "./wireChecks";

/** The account and the chat for which a record is read. */
export interface MessageReading {
  scope: AccountScope;
  /**
   * Decides direction: which side of a direct chat is the peer, and whether a read flag counts.
   */
  ownUserId: string;
  /**
   * Copied onto the message as given; it is not compared with anything in the record.
   */
  conversationId: string;
  /** The chat's peer or group, when it is known. */
  recipient?: ImRecipient | undefined;
  /**
   * Shared with the quoted record too, because readReply passes the same object on.
   */
  memory: OpenImMessageState;
  /** Resolve the quote into a reply reference. */
  includeReply: boolean;
  /** Record what a revoked message tells; other messages are stored by the caller. */
  rememberRevoked: boolean;
  /** Is told of each quoted record, which must never count as newly received. */
  onQuoted?: (quoted: unknown) => void;
}

/**
 * Keyed by unknown so that an unchecked wire value can be looked up directly. A status without an
 * entry, such as Deleted, makes readCommonFields refuse the record.
 */
const STATUSES: ReadonlyMap<unknown, ChatMessage["status"]> = new Map([
  [MessageStatus.Succeed, "server-confirmed"],
  [MessageStatus.Failed, "failed"],
  [MessageStatus.Sending, "sending"],
]);

/** What the notices in a group chat tell of. */
const GROUP_EVENTS: ReadonlyMap<number, SystemMessageEvent> = new Map([
  [MessageType.GroupCreated, "group-created"],
  [MessageType.GroupInfoSet, "group-info-updated"],
  [MessageType.MemberQuit, "group-member-left"],
  [MessageType.GroupOwnerTransferred, "group-owner-transferred"],
  [MessageType.MemberKicked, "group-member-removed"],
  [MessageType.MemberInvited, "group-members-invited"],
  [MessageType.MemberEnter, "group-member-joined"],
  [MessageType.GroupDismissed, "group-dismissed"],
  [MessageType.GroupMemberMuted, "group-member-muted"],
  [MessageType.GroupMemberCancelMuted, "group-member-unmuted"],
  [MessageType.GroupMuted, "group-muted"],
  [MessageType.GroupCancelMuted, "group-unmuted"],
  [MessageType.GroupAnnouncementUpdated, "group-announcement-updated"],
  [MessageType.GroupNameUpdated, "group-name-updated"],
]);

/** The chat that a record belongs to, as the own account sees it. */
export function messageRecipient(value: unknown, ownUserId: string): ImRecipient {
  const raw = wireRecord(value);
  if (raw.sessionType === SessionType.Single) {
    const sender = wireText(raw.sendID, "sendID");
    const receiver = wireText(raw.recvID, "recvID");
    // One side must be the own account, or the line below would take a stranger's sender for the
    // peer.
    if (sender !== ownUserId && receiver !== ownUserId) throw new Error("消息不属于当前账号。");
    // The peer is whichever side isn't the own account: for own id "me", both me→peer and peer→me
    // give "peer", so the two directions land in one chat.
    return { kind: "user", id: sender === ownUserId ? receiver : sender };
  }
  if (raw.sessionType === SessionType.Group) {
    return { kind: "group", id: wireText(raw.groupID, "groupID") };
  }
  throw new Error("暂不支持此会话类型。");
}

/** The name of a record inside the reception gate; none for a record that can't be named. */
export function receptionKey(raw: unknown, ownUserId: string): string | undefined {
  // Checked before the try, so the gate's key is built only from a string id.
  if (!isWireRecord(raw) || typeof raw.clientMsgID !== "string") return undefined;
  try {
    return messageReceptionKey(messageRecipient(raw, ownUserId), raw.clientMsgID);
  } catch {
    // A record without a chat has no name: the gate treats it as one that can't be told apart.
    return undefined;
  }
}

/** `createTime` stands in until the service has given the message its time. */
export function messageTime(raw: WireRecord): number {
  // With `||`, a sendTime of 0 or an empty one also falls back to createTime, not just a missing
  // one. An invalid createTime is still reported under the name "sendTime".
  return wireCount(raw.sendTime || raw.createTime, "sendTime");
}

/** Turns a record of the messaging library into a chat message. */
export function readMessage(value: unknown, reading: MessageReading): ChatMessage {
  const raw = wireRecord(value);
  // Comes before the switch, so a bad status, id or time fails the record whatever its type, even
  // one that would end as unsupported.
  const common = readCommonFields(raw, reading);
  // Without a known recipient the chat is taken from the record alone and this check is skipped.
  if (reading.recipient && !sameRecipient(reading.recipient, common.recipient)) {
    throw new Error("消息不属于请求的原始会话。");
  }
  const contentType = wireCount(raw.contentType, "contentType");
  switch (contentType) {
    case MessageType.RevokeMessage:
      // The flag is passed on, not tested here; readReply sets it to false so that reading a quote
      // records nothing.
      return reading.memory.revoked(unsupported(common), raw, reading.rememberRevoked);
    case MessageType.FriendAdded:
      return {
        ...common,
        kind: "system",
        event: "friend-added",
        label: FRIEND_ADDED_MESSAGE_LABEL,
      };
    case MessageType.CustomMessage:
      return readCustom(raw, common, reading);
    case MessageType.AtTextMessage:
      return readAtText(raw, common, reading);
    case MessageType.QuoteMessage:
      return readQuote(raw, common, reading);
    case MessageType.TextMessage: {
      const { content } = wireRecord(raw.textElem);
      if (typeof content !== "string") throw new Error("通讯数据缺少 textElem.content。");
      return { ...common, kind: "text", text: content };
    }
    default:
      // Unknown types land here as well and come back as unsupported, so one new type doesn't
      // break the reading of a chat.
      return readGroupNotice(contentType, common);
  }
}

/** The record of a text that the service has confirmed, for a message that quotes it. */
export function textRecord(message: TextMessage, ownUserId: string): OpenImMessage {
  const { recipient, senderId, sentAtMs } = message;
  const isDirect = recipient.kind === "user";
  // Used only for direct chats. With own id "me" and peer "peer", a text by "me" gets recvID
  // "peer" and one by "peer" gets "me", so messageRecipient reads the same chat back from either.
  const receiver = senderId === ownUserId ? recipient.id : ownUserId;
  return {
    clientMsgID: message.clientMsgId,
    serverMsgID: message.serverMsgId ?? "",
    sendID: senderId,
    recvID: isDirect ? receiver : "",
    groupID: isDirect ? "" : recipient.id,
    sessionType: isDirect ? SessionType.Single : SessionType.Group,
    senderNickname: message.senderName ?? "",
    sendTime: sentAtMs,
    createTime: sentAtMs,
    seq: message.sequence ?? 0,
    status: MessageStatus.Succeed,
    isRead: message.isRead ?? false,
    contentType: MessageType.TextMessage,
    textElem: { content: message.text },
  };
}

type CommonFields = ReturnType<typeof readCommonFields>;

/**
 * Builds the part shared by all kinds. Optional fields are spread in conditionally: spreading
 * `false` adds nothing, so an absent value leaves no key instead of a key holding undefined.
 */
function readCommonFields(raw: WireRecord, { scope, ownUserId, conversationId }: MessageReading) {
  const status = STATUSES.get(raw.status);
  if (!status) throw new Error("消息状态无效。");
  const clientMsgId = wireText(raw.clientMsgID, "clientMsgID");
  const senderId = wireText(raw.sendID, "sendID");
  const recipient = messageRecipient(raw, ownUserId);
  const sentAtMs = messageTime(raw);
  const sequence = wireCount(raw.seq, "seq");
  // The empty fallback id makes a blank name come out as "", which then leaves senderName off the
  // message.
  const senderName =
    typeof raw.senderNickname === "string" ? shownName(raw.senderNickname, "") : "";
  // The flag is kept only on the own account's messages in a direct chat. On received messages and
  // in groups it is dropped.
  const isReadByPeer = raw.isRead === true && recipient.kind === "user" && senderId === ownUserId;
  return {
    scopeKey: scope.scopeKey,
    conversationId,
    clientMsgId,
    ...(typeof raw.serverMsgID === "string" &&
      raw.serverMsgID !== "" && { serverMsgId: raw.serverMsgID }),
    senderId,
    ...(senderName !== "" && { senderName }),
    recipient,
    sentAtMs,
    ...(raw.arrivalTime !== undefined && {
      arrivedAtMs: wireCount(raw.arrivalTime, "arrivalTime"),
    }),
    sequence,
    status,
    ...(isReadByPeer && { isRead: true }),
  };
}

function unsupported(common: CommonFields): ChatMessage {
  return { ...common, kind: "unsupported", label: "暂不支持此消息类型" };
}

function readGroupNotice(contentType: number, common: CommonFields): ChatMessage {
  // A notice type in a direct chat gets no event, and so is shown as unsupported.
  const event = common.recipient.kind === "group" ? GROUP_EVENTS.get(contentType) : undefined;
  if (!event) return unsupported(common);
  return { ...common, kind: "system", event, label: SYSTEM_MESSAGE_LABELS[event] };
}

function readCustom(raw: WireRecord, common: CommonFields, reading: MessageReading): ChatMessage {
  const context = {
    instanceId: reading.scope.instanceId,
    ownUserId: reading.ownUserId,
    senderId: common.senderId,
    recipient: common.recipient,
  };
  // The image decoder is asked first; the attachment decoder sees the element only when no image
  // came back. Both get the sender and the chat of the outer record as context.
  const image = decodePrivateImageCustom(raw.customElem, context);
  if (image) return { ...common, kind: "image", image };
  const attachment = decodePrivateAttachmentCustom(raw.customElem, context);
  if (attachment) return { ...common, kind: "attachment", attachment };
  return unsupported(common);
}

function readAtText(raw: WireRecord, common: CommonFields, reading: MessageReading): ChatMessage {
  // Mentions are read only in groups. The same type in a direct chat, or an element the parser
  // gives nothing for, becomes unsupported.
  const element = common.recipient.kind === "group" ? parseOpenImAtText(raw.atTextElem) : undefined;
  if (!element) return unsupported(common);
  const { text, mentions, quoteMessage } = element;
  const replyTo =
    reading.includeReply && quoteMessage !== undefined
      ? readReply(quoteMessage, common, reading)
      : undefined;
  return { ...common, kind: "text", text, mentions, ...(replyTo && { replyTo }) };
}

function readQuote(raw: WireRecord, common: CommonFields, reading: MessageReading): ChatMessage {
  const element = wireRecord(raw.quoteElem);
  let replyTo: ReturnType<typeof readReply> | undefined;
  // With replies off the quoted record isn't touched, so a damaged quote can't stop the text from
  // being read.
  if (reading.includeReply) {
    const quoted = wireRecord(element.quoteMessage);
    // Compared before readReply, so that onQuoted isn't told of a record from another chat.
    if (!sameRecipient(messageRecipient(quoted, reading.ownUserId), common.recipient)) {
      throw new Error("引用不属于当前消息会话。");
    }
    replyTo = readReply(quoted, common, reading);
  }
  const text = wireText(element.text, "quoteElem.text");
  return { ...common, kind: "text", text, ...(replyTo && { replyTo }) };
}

function readReply(quotedRecord: unknown, common: CommonFields, reading: MessageReading) {
  // Told before the record is parsed, so the caller hears of the quote even when reading it fails.
  reading.onQuoted?.(quotedRecord);
  // If A quotes B and B quotes C, A gets a reference to B, and C is not resolved.
  const quoted = readMessage(quotedRecord, {
    ...reading,
    includeReply: false,
    rememberRevoked: false,
  });
  // A message may not quote itself, and both must be in one chat. This is the only comparison with
  // the quoting message's chat that mention texts get.
  if (
    quoted.clientMsgId === common.clientMsgId ||
    !sameRecipient(quoted.recipient, common.recipient)
  ) {
    throw new Error("引用不属于当前消息会话。");
  }
  return reading.memory.replyReference(quoted);
}
