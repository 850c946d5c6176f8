/*
 * Checks conversation data in both directions: schemas for requests to change options or delete a
 * message, and readers for rows, clear boundaries and deletion notices that the service sends. Raw
 * values are narrowed first and only then turned into a recipient, which is a user or a group
 * depending on the session type. Anything that doesn't fit the account, the conversation or the
 * expected shape throws, so callers never get a half-read record.
 */
import { z } from "zod";
import { countNumber, idText } from "../kernel/fields";
import type { ImRecipient } from "../messages/recipient";
import type { ClearedHistory } from "../session/state/ImClient";
import { MessageReceiveOptType, SessionType } from "./library/values";
import { isWireRecord, type WireRecord, wireCount, wireRecord, wireText } from "./wireChecks";

/** The most characters that the id of a conversation, and that of a person or group, may have. */
const [MAX_ID, MAX_PEER_ID] = [512, 256];
const conversationId = z.string().min(1).max(MAX_ID);
const peerId = z.string().max(MAX_PEER_ID).optional();

/**
 * Unknown keys are refused, and at least one option must be given. False counts as given, so
 * unpinning is a valid request.
 */
export const ImConversationOptionsSchema = z
  .strictObject({
    conversationId,
    isPinned: z.boolean().optional(),
    notificationsMuted: z.boolean().optional(),
  })
  .refine(
    (options) => options.isPinned !== undefined || options.notificationsMuted !== undefined,
    "Missing conversation option",
  );

/**
 * The sequence must be at least 1, so a message that has no sequence yet can't be named in such a
 * request.
 */
export const ImDeleteMessageSchema = z.strictObject({
  scopeKey: z.string().min(1),
  conversationId,
  clientMsgId: idText,
  sequence: countNumber.min(1),
});

/** A conversation and the peer or group it is held with. */
export interface ConversationTarget {
  conversationId: string;
  recipient: ImRecipient;
}

export function conversationIdOf(value: unknown): string {
  return readConversationId(wireRecord(value).conversationID);
}

export function readConversationId(value: unknown): string {
  return wireText(value, "conversationID", MAX_ID);
}

/** Conversations that only carry notices of the service are never shown. */
export function isNotificationConversation(value: unknown): boolean {
  return isWireRecord(value) && value.conversationType === SessionType.Notification;
}

/**
 * The session type decides which field holds the peer: `userID` for a direct chat, `groupID` for a
 * group. Every other type throws, notification conversations included, so callers that may meet
 * those need isNotificationConversation first.
 */
export function readConversationTarget(value: unknown): ConversationTarget {
  const raw = wireRecord(value);
  const id = conversationIdOf(raw);
  if (raw.conversationType === SessionType.Single) {
    return {
      conversationId: id,
      recipient: { kind: "user", id: wireText(raw.userID, "userID", MAX_PEER_ID) },
    };
  }
  if (raw.conversationType === SessionType.Group) {
    return {
      conversationId: id,
      recipient: { kind: "group", id: wireText(raw.groupID, "groupID", MAX_PEER_ID) },
    };
  }
  throw new Error("暂不支持此会话类型。");
}

export function sessionTypeFor(recipient: ImRecipient): number {
  return recipient.kind === "user" ? SessionType.Single : SessionType.Group;
}

/** Whether a record is the conversation with that peer or group. */
export function isConversationWith(raw: WireRecord, recipient: ImRecipient): boolean {
  // The id is compared together with the session type, so a user and a group that share an id are
  // never confused.
  const peer = recipient.kind === "user" ? raw.userID : raw.groupID;
  return raw.conversationType === sessionTypeFor(recipient) && peer === recipient.id;
}

/** The most characters that a row's title may have. */
const MAX_TITLE = 256;

/**
 * Undefined is in the list because a row may leave the option out.
 */
const RECEIVE_OPTIONS: readonly unknown[] = [undefined, ...Object.values(MessageReceiveOptType)];

/** What a row shows besides its latest message. */
export function readConversationRow(raw: WireRecord, recipient: ImRecipient) {
  // This must come first: the lines below copy a field only when it has the right type, and would
  // silently drop a malformed one instead of refusing the row.
  assertConversationOptions(raw);
  if (typeof raw.showName !== "string") throw new Error("通讯数据缺少 showName。");
  // An empty name falls back to the recipient's id, but a missing name has already thrown.
  // Optional fields are left out when the row doesn't state them, so "not stated" remains distinct
  // from false. Leaving is reported for groups only.
  return {
    title: (raw.showName || recipient.id).slice(0, MAX_TITLE),
    unreadCount: wireCount(raw.unreadCount, "unreadCount"),
    ...(recipient.kind === "group" && raw.isNotInGroup === true && { hasLeftGroup: true }),
    ...(typeof raw.isPinned === "boolean" && { isPinned: raw.isPinned }),
    ...(raw.recvMsgOpt !== undefined && {
      notificationsMuted: raw.recvMsgOpt === MessageReceiveOptType.NotNotify,
    }),
  };
}

function assertConversationOptions(raw: WireRecord): void {
  const valid =
    ["undefined", "boolean"].includes(typeof raw.isPinned) &&
    ["undefined", "boolean"].includes(typeof raw.isNotInGroup) &&
    ["undefined", "string"].includes(typeof raw.latestMsg) &&
    RECEIVE_OPTIONS.includes(raw.recvMsgOpt);
  if (!valid) throw new Error("会话选项格式无效。");
}

/** Numbers of the service's answers may come as decimal text. */
export const wireNumber = z.union([
  countNumber,
  z
    .string()
    .regex(/^(0|[1-9][0-9]*)$/)
    .transform(Number)
    .pipe(countNumber),
]);

const ClearBoundariesSchema = z.object({
  errCode: z.literal(0),
  data: z.object({
    conversations: z
      .array(
        z.object({
          ownerUserID: idText,
          conversationID: conversationId,
          conversationType: z.number().int(),
          userID: peerId,
          groupID: peerId,
          minSeq: wireNumber.optional(),
        }),
      )
      .max(100)
      .nullish(),
  }),
});

/** Up to which sequence each conversation was cleared. `confirm` demands that every one was. */
export function parseOpenImClearBoundaries(
  response: unknown,
  ownUserId: string,
  targets: readonly ConversationTarget[],
  confirm: boolean,
): ClearedHistory[] {
  const rows = ClearBoundariesSchema.parse(response).data.conversations ?? [];
  // A repeated conversation id collapses in the map, so comparing its size with the number of
  // targets reveals duplicates.
  const asked = new Map(targets.map((target) => [target.conversationId, target.recipient]));
  // Between 1 and 100 distinct targets are required. With `confirm` the row count must match too;
  // since the loop below refuses unknown and repeated rows, equal counts then mean one row for
  // every target.
  const isComplete =
    targets.length >= 1 &&
    targets.length <= 100 &&
    asked.size === targets.length &&
    (!confirm || rows.length === targets.length);
  if (!isComplete) throw new Error("清空边界查询结果不完整。");

  const boundaries = new Map<string, number>();
  for (const row of rows) {
    const recipient = asked.get(row.conversationID);
    // One row that was not asked for, is repeated, or belongs to another account or peer rejects
    // the whole answer.
    if (
      !recipient ||
      boundaries.has(row.conversationID) ||
      row.ownerUserID !== ownUserId ||
      !isConversationWith(row, recipient)
    ) {
      throw new Error("清空边界不属于当前账号或会话。");
    }
    // `minSeq` is the first sequence that remains, so the cleared part ends one before it: 13
    // gives 12, while 1 and 0 both give 0. With `confirm`, 0 or a missing value throws, but 1
    // passes.
    const minSeq = row.minSeq ?? 0;
    if (confirm && minSeq < 1) throw new Error("清空边界尚未确认，请重新同步。");
    boundaries.set(row.conversationID, Math.max(0, minSeq - 1));
  }
  // Results follow the order of the targets. Without `confirm`, a target that has no row counts as
  // never cleared and gets 0.
  return targets.map((target) => ({
    conversationId: target.conversationId,
    throughSequence: boundaries.get(target.conversationId) ?? 0,
  }));
}

const DeletionNoticeSchema = z.object({
  clientMsgID: idText,
  sendID: idText,
  recvID: peerId,
  groupID: peerId,
  sessionType: z.number().int(),
  seq: countNumber.optional(),
  conversationID: conversationId.optional(),
});

export interface DeletionNotice {
  clientMsgId: string;
  recipient: ImRecipient;
  sequence?: number;
  conversationId?: string;
}

/**
 * Ties the notice to a recipient. A `seq` of 0 is treated like a missing one and left out of the
 * result.
 */
export function parseOpenImDeletion(value: unknown, ownUserId: string): DeletionNotice {
  const notice = DeletionNoticeSchema.parse(value);
  return {
    clientMsgId: notice.clientMsgID,
    recipient: deletionRecipient(notice, ownUserId),
    ...(notice.seq && { sequence: notice.seq }),
    ...(notice.conversationID !== undefined && { conversationId: notice.conversationID }),
  };
}

function deletionRecipient(
  notice: z.infer<typeof DeletionNoticeSchema>,
  ownUserId: string,
): ImRecipient {
  const { sendID, recvID, groupID } = notice;
  if (notice.sessionType === SessionType.Single) {
    // The account must be the sender or the receiver of a direct message; a notice between two
    // other people is refused.
    if (!recvID || (sendID !== ownUserId && recvID !== ownUserId)) {
      throw new Error("删除通知不属于当前账号。");
    }
    // The chat is named after the other side. If "me" sent to "peer" or "peer" sent to "me", the
    // id is "peer" both times.
    return { kind: "user", id: sendID === ownUserId ? recvID : sendID };
  }
  if (notice.sessionType === SessionType.Group) {
    // An empty `groupID` also falls through to `recvID`, which `??` would not do.
    const id = groupID || recvID;
    if (!id) throw new Error("删除通知缺少群组目标。");
    return { kind: "group", id };
  }
  throw new Error("删除通知的会话类型无效。");
}
