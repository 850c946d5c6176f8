import { z } from "zod";
import { timeMs } from "../../core/kernel/fields";
import { MAX_TEXT_LENGTH } from "../../core/kernel/limits";
import { quotedText } from "../../core/messages/replyReference";
import { elementField, withoutQuote } from "../../core/openim/library/elements";
import type { OpenImMessage } from "../../core/openim/library/records";
import {
  GroupStatus,
  MESSAGE_EDIT_EXTENSION,
  MessageType,
  OpenImErrorCode,
  SessionType,
} from "../../core/openim/library/values";
import { badArgument, noPermission, notFound, ServiceError, tooMuch } from "../failures";
import type { Hub } from "../Hub";
import type { MessageRow } from "../store/records";
import { type CallTable, key, text } from "./callTable";
import { directPlace, groupPlace, type Place, peerOf, visibility } from "./conversations";
import { addMessage, readOwn } from "./delivery";
import { editMessage, withText } from "./edits";
import { areFriends } from "./friends";
import {
  assertActiveMember,
  assertManager,
  changeMember,
  groupOf,
  isManager,
} from "./groupMembers";
import { messageRecord } from "./messageRecords";

/** The longest text takes 60,000, unless it is made of control characters. */
export const MAX_ELEMENT_BYTES = 100_000;
/** Apps read no longer ones; an edit has a whole text. */
const MAX_DATA = 8192;
const MENTION_ALL_PAUSE_MS = 60_000;
const EVERYONE = "AtAllTag";

const messageText = z.string().min(1).max(MAX_TEXT_LENGTH);
const quoted = z.object({ clientMsgID: text(256) }).passthrough();
const elements = {
  textElem: z.object({ content: messageText }),
  atTextElem: z.object({
    text: messageText,
    atUserList: z.array(text(256)).max(10),
    atUsersInfo: z
      .array(z.object({ atUserID: text(256), groupNickname: text(256) }))
      .max(10)
      .nullish(),
    quoteMessage: quoted.nullish(),
  }),
  quoteElem: z.object({ text: messageText, quoteMessage: quoted }),
  customElem: z
    .object({ data: text(100_000), extension: text(256), description: text(1024) })
    .refine(
      ({ data, extension }) => data.length <= MAX_DATA || extension === MESSAGE_EDIT_EXTENSION,
    ),
};

const SENDABLE: ReadonlySet<number> = new Set([
  MessageType.TextMessage,
  MessageType.AtTextMessage,
  MessageType.QuoteMessage,
  MessageType.CustomMessage,
]);

const message = z
  .object({
    clientMsgID: key(200),
    contentType: z.number().int(),
    createTime: timeMs.optional(),
  })
  .passthrough();

const target = {
  recvID: text(256).default(""),
  groupID: text(256).default(""),
  message: message as unknown as z.ZodType<OpenImMessage, z.ZodTypeDef, unknown>,
};

export const sendingCalls: CallTable<"sendMessage" | "sendMessageNotOss"> = {
  sendMessage: {
    argument: z.object(target),
    run(hub, caller, { recvID, groupID, message: sent }) {
      const place = targetPlace(hub, caller.userID, recvID, groupID);
      const known = hub.store.messages.find(place.id, sent.clientMsgID);
      if (known) {
        if (known.sendID !== caller.userID) throw badArgument("Message id is taken");
        return messageRecord(hub, caller.userID, place, known);
      }
      const element = withTrueQuote(hub, caller.userID, place, readElement(sent));
      const bytes = Buffer.byteLength(JSON.stringify(element));
      if (bytes > MAX_ELEMENT_BYTES) throw badArgument("Message is too long");
      assertMaySend(hub, caller.userID, place);
      if (!hub.allowance.take(caller.userID, "texts", bytes)) throw tooMuch();
      if (groupID && isMentionOfAll(element)) noteMentionOfAll(hub, caller.userID, groupID);
      const row = addMessage(hub, place, {
        sendID: caller.userID,
        contentType: sent.contentType,
        element,
        clientMsgID: sent.clientMsgID,
        createTime: sent.createTime,
        from: caller.connection,
      });
      readOwn(hub, caller.userID, place, row.seq);
      return messageRecord(hub, caller.userID, place, row);
    },
  },
  sendMessageNotOss: {
    argument: z.object({ ...target, isOnlineOnly: z.boolean() }),
    run(hub, caller, { recvID, groupID, message: sent }) {
      const element = readElement(sent, true);
      const place = targetPlace(hub, caller.userID, recvID, groupID);
      assertMaySend(hub, caller.userID, place);
      editMessage(hub, caller, place, (element as { data: string }).data);
      return undefined;
    },
  },
};

function targetPlace(hub: Hub, own: string, recvID: string, groupID: string): Place {
  if (groupID) {
    if (!hub.tables.group.get(groupID)) throw notFound("GroupIDNotFoundError");
    return groupPlace(groupID);
  }
  if (!hub.account(recvID)) throw notFound("UserIDNotFoundError");
  return directPlace(own, recvID);
}

/** The content as it will be kept; only edit commands may travel without being kept. */
function readElement(sent: OpenImMessage, isCommand = false): unknown {
  const field = SENDABLE.has(sent.contentType) ? elementField(sent.contentType) : undefined;
  if (!field || field === "notificationElem") throw badArgument("Message type is not supported");
  const checked = elements[field].safeParse(sent[field]);
  if (!checked.success) throw badArgument("Message content is not valid");
  const isEdit = field === "customElem" && sent.customElem?.extension === MESSAGE_EDIT_EXTENSION;
  if (isEdit !== isCommand) throw badArgument("Message type is not supported");
  return checked.data;
}

/** People quote what was said, not what they claim was said. */
function withTrueQuote(hub: Hub, own: string, place: Place, element: unknown): unknown {
  const { quoteMessage } = element as { quoteMessage?: { clientMsgID: string } | null };
  if (!quoteMessage) return element;
  const row = hub.store.messages.find(place.id, quoteMessage.clientMsgID);
  if (!row || row.contentType >= 1000 || !visibility(hub, own, place)(row)) {
    throw badArgument("Quoted message is gone");
  }
  const { attachedInfo: _, ...record } = messageRecord(hub, own, place, inShort(row));
  return { ...(element as object), quoteMessage: withoutQuote(record) };
}

/** Apps show the beginning of what is quoted: all members of a group would get the whole once more. */
function inShort(row: MessageRow): MessageRow {
  const { content, text = "" } = row.element as { content?: string; text?: string };
  return { ...row, element: withText(row, quotedText(content ?? text)) ?? row.element };
}

function assertMaySend(hub: Hub, own: string, place: Place): void {
  const peer = peerOf(place, own);
  if (place.sessionType === SessionType.Group) assertMayWrite(hub, peer, own);
  else if (peer !== own) assertFriends(hub, own, peer);
}

export function assertFriends(hub: Hub, own: string, other: string): void {
  if (hub.tables.block.get(other, own)) throw noPermission("BLOCKED_BY_PEER");
  if (!areFriends(hub, own, other)) {
    throw new ServiceError(OpenImErrorCode.FriendsOnly, "NOT_FRIEND");
  }
}

function assertMayWrite(hub: Hub, groupID: string, own: string): void {
  const member = assertActiveMember(hub, groupID, own);
  const isMuted = groupOf(hub, groupID).status === GroupStatus.Muted;
  if (isMuted && !isManager(member)) throw noPermission("MutedGroup");
  if (member.muteEndTime > hub.now()) throw noPermission("MutedInGroup");
}

function isMentionOfAll(element: unknown): boolean {
  const { atUserList } = element as { atUserList?: string[] };
  return atUserList?.includes(EVERYONE) ?? false;
}

/** Owner and admins can mention everyone, each once a minute. */
function noteMentionOfAll(hub: Hub, own: string, groupID: string): void {
  const { mentionedAllAt = 0 } = assertManager(hub, groupID, own);
  // The clock may have been wrong, and far ahead.
  if (Math.abs(hub.now() - mentionedAllAt) < MENTION_ALL_PAUSE_MS) {
    throw new ServiceError(OpenImErrorCode.DuplicateKey, "mention-all cooldown is active");
  }
  changeMember(hub, groupID, own, { mentionedAllAt: hub.now() });
}
