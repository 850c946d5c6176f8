/*
 * Turns the messaging service's raw answers into updates for messages already held locally.
 * Sequences found in those messages, or the highest one the service reports, become ranges to ask
 * for. The rows that come back are indexed by client id, matched strictly against each message,
 * and merged into a normalized copy of it. Read receipts take a separate, shorter path that ends
 * in the same merge. Nothing is kept between calls, so a result depends only on the arguments.
 */
import { z } from "zod";
import { countNumber, idText, positiveTimeMs } from "../kernel/fields";
import { MAX_TEXT_LENGTH } from "../kernel/limits";
import { type ChatMessage, normalizeMessage, toRevokedMessage } from "../messages/chatMessage";
import { mergeNormalizedMessages } from "../messages/history/historyOrder";
import { wireNumber } from "./conversationRecords";
import { MessageType, SessionType } from "./library/values";
import { isWireRecord } from "./wireChecks";

/** What the home server keeps about a message beside the messaging service's own record. */
const MessageMetaSchema = z.strictObject({
  schemaVersion: z.literal(1),
  editRevision: countNumber,
  editedAtMs: positiveTimeMs.optional(),
  firstReadAtMs: positiveTimeMs.optional(),
  lastOperationId: idText.optional(),
  text: z.string().min(1).max(MAX_TEXT_LENGTH).optional(),
});

type MessageMeta = z.infer<typeof MessageMetaSchema>;

/**
 * Rows are checked one at a time with this schema, so a row that fails is skipped alone. Unlisted
 * keys are dropped, not refused.
 */
const AuthorityRowSchema = z.object({
  clientMsgID: z.string(),
  serverMsgID: z.string(),
  sendID: z.string(),
  recvID: z.string().optional(),
  groupID: z.string().optional(),
  seq: wireNumber.refine((sequence) => sequence > 0),
  sessionType: z.number(),
  contentType: z.number(),
  isRead: z.boolean().optional(),
  attachedInfo: z.string().max(256_000).optional(),
});

type AuthorityRow = z.infer<typeof AuthorityRowSchema>;

/**
 * `Msgs` stays unknown here so that one malformed row can't fail the whole response; indexRows
 * checks the rows later. A non-zero `errCode` does make the parse throw.
 */
const PullResponseSchema = z.object({
  errCode: z.literal(0),
  data: z.object({
    msgs: z
      .record(
        z.strictObject({
          Msgs: z.array(z.unknown()).nullish(),
          isEnd: z.boolean().optional(),
          endSeq: wireNumber.optional(),
        }),
      )
      .optional(),
  }),
});

const MaxSequencesSchema = z.object({
  errCode: z.literal(0),
  data: z.object({ seqs: z.record(z.object({ maxSeq: wireNumber.optional() })).optional() }),
});

/**
 * Both ends are inclusive, so `num` equals `end - begin + 1`. Code that moves one end must move
 * `num` with it.
 */
export interface SequenceRange {
  conversationID: string;
  begin: number;
  end: number;
  num: number;
}

const MAX_DISCOVERED = 100;

/** Runs of consecutive sequences, conversation by conversation. */
export function authoritySequenceRanges(messages: readonly ChatMessage[]): SequenceRange[] {
  const sequences = new Map<string, Set<number>>();
  for (const { conversationId, sequence } of messages) {
    // A message with no sequence, or with 0, has no place in a range and is passed over.
    if (!sequence) continue;
    const known = sequences.get(conversationId);
    if (known) known.add(sequence);
    else sequences.set(conversationId, new Set([sequence]));
  }
  // The set has already removed duplicates and the sort is numeric, so each number either extends
  // the last run or opens a new one. Sequences 5, 3, 9, 4, 4 become 3 to 5 with `num` 3, and 9 to
  // 9 with `num` 1.
  return [...sequences].flatMap(([conversationID, found]) => {
    const ranges: SequenceRange[] = [];
    for (const sequence of [...found].sort((a, b) => a - b)) {
      const last = ranges.at(-1);
      // For the first number `last` is undefined, the comparison is false, and a run is opened.
      if (last?.end === sequence - 1) {
        last.end = sequence;
        last.num += 1;
      } else {
        ranges.push({ conversationID, begin: sequence, end: sequence, num: 1 });
      }
    }
    return ranges;
  });
}

/** The highest sequence of the one conversation that was asked for; 0 when it has no messages. */
export function readMaxSequence(
  response: unknown,
  conversationId: string,
  foreign = "消息序号响应混入其他会话。",
): number {
  const sequences = MaxSequencesSchema.parse(response).data.seqs ?? {};
  // One foreign id rejects the whole answer, even when the requested conversation is also in it.
  if (Object.keys(sequences).some((id) => id !== conversationId)) throw new Error(foreign);
  return sequences[conversationId]?.maxSeq ?? 0;
}

/**
 * Covers the newest messages when no local sequences are at hand. With a highest sequence of 250
 * the range is 151 to 250 and `num` is 100; with 40 it is 1 to 40, because `begin` never falls
 * below 1. An empty conversation gives no range at all.
 */
export function authorityRecentSequenceRanges(
  response: unknown,
  conversationID: string,
): SequenceRange[] {
  const end = readMaxSequence(response, conversationID);
  if (end === 0) return [];
  const begin = Math.max(1, end - MAX_DISCOVERED + 1);
  return [{ conversationID, begin, end, num: end - begin + 1 }];
}

/** The messages as the service holds them now. A message without exactly one row gets no update. */
export function authoritativeMessageUpdates(
  response: unknown,
  messages: readonly ChatMessage[],
): ChatMessage[] {
  const conversations = PullResponseSchema.parse(response).data.msgs ?? {};
  // Each conversation's rows are indexed on first use and then reused, so many messages of one
  // chat don't parse its rows again.
  const indexes = new Map<string, Map<string, AuthorityRow[]>>();
  return messages.flatMap((message) => {
    const { conversationId } = message;
    let index = indexes.get(conversationId);
    if (!index) {
      // Only the response's own keys count. A conversation that isn't among them gets an empty
      // index, which leaves its messages without updates.
      index = indexRows(
        Object.hasOwn(conversations, conversationId) ? conversations[conversationId]?.Msgs : [],
      );
      indexes.set(conversationId, index);
    }
    // A client id alone doesn't identify a row, so the candidates are narrowed by sequence, chat,
    // server id and sender before they are counted.
    const rows = (index.get(message.clientMsgId) ?? []).filter((row) => isRowOf(row, message));
    const [row] = rows;
    // Two matching rows are as useless as none, since nothing here could choose between them.
    return row && rows.length === 1 ? [applyRow(row, message)] : [];
  });
}

function indexRows(rows: readonly unknown[] | null | undefined): Map<string, AuthorityRow[]> {
  const index = new Map<string, AuthorityRow[]>();
  for (const value of rows ?? []) {
    // A row that fails the schema never enters the index, so it can't count as a second match
    // either.
    const row = AuthorityRowSchema.safeParse(value).data;
    if (!row) continue;
    const same = index.get(row.clientMsgID);
    if (same) same.push(row);
    else index.set(row.clientMsgID, [row]);
  }
  return index;
}

/**
 * All the identities must agree before a row may change a message. A message without a server id
 * never matches, even if its sequence does, because the row's `serverMsgID` is always a string.
 */
function isRowOf(row: AuthorityRow, message: ChatMessage): boolean {
  const { recipient, sequence, serverMsgId } = message;
  // A known sequence must be equal. Without one, the message must be confirmed by the server and
  // carry a server id, which then identifies the row in the sequence's place.
  const isSequence = sequence
    ? row.seq === sequence
    : message.status === "server-confirmed" && serverMsgId !== undefined;
  // In a direct chat the recipient may stand on either side of the row, so messages in both
  // directions can match. A group must match by `groupID`.
  const isChat =
    recipient.kind === "group"
      ? row.sessionType === SessionType.Group && row.groupID === recipient.id
      : row.sessionType === SessionType.Single &&
        (row.recvID === recipient.id || row.sendID === recipient.id);
  return isSequence && isChat && row.serverMsgID === serverMsgId && row.sendID === message.senderId;
}

/** The very same message when the row tells nothing new: most polls find nothing else. */
function applyRow(row: AuthorityRow, message: ChatMessage): ChatMessage {
  // Revocation is settled before any metadata is read, so a revoked row needs none. A message
  // already revoked at the same sequence is returned as it is.
  if (row.contentType === MessageType.RevokeMessage) {
    const isKnown = message.kind === "revoked" && message.sequence === row.seq;
    return isKnown ? message : toRevokedMessage(message, { sequence: row.seq });
  }
  const news = readNews(row, message);
  // Only the fields present in `news` are compared. A message that had no sequence yet therefore
  // counts as changed.
  const isNew = Object.entries(news).some(([field, value]) => {
    return message[field as keyof ChatMessage] !== value;
  });
  if (!isNew) return message;
  // The update is laid over a normalized base and merged with that same base, so the history merge
  // rules settle the final fields.
  const base = normalizeMessage(message);
  return mergeOne(base, { ...base, ...news } as ChatMessage);
}

/**
 * Gathers only what the row really states. Fields without a value are left out, not set to
 * undefined, because applyRow spreads the result over the message and would otherwise erase what
 * it holds.
 */
function readNews(row: AuthorityRow, { kind, recipient }: ChatMessage) {
  const meta = readMeta(row.attachedInfo ?? "{}");
  // Only a positive read mark in a direct chat is passed on. A row with `isRead` false adds
  // nothing, so it can't turn a read message back to unread, and `firstReadAtMs` is ignored
  // without the mark.
  const isRead = row.isRead === true && recipient.kind === "user";
  return {
    sequence: row.seq,
    editRevision: meta.editRevision,
    ...(meta.editedAtMs !== undefined && { editedAtMs: meta.editedAtMs }),
    ...(meta.lastOperationId !== undefined && { editOperationId: meta.lastOperationId }),
    ...(isRead && { isRead: true }),
    ...(isRead && meta.firstReadAtMs !== undefined && { readAtMs: meta.firstReadAtMs }),
    ...(kind === "text" && meta.text !== undefined && { text: meta.text }),
  };
}

/**
 * Separates two failures: text that isn't JSON or metadata that breaks the schema, and valid JSON
 * that has no metadata yet. A row without `attachedInfo` arrives as "{}" and ends in the second.
 * Either error stops the whole batch in authoritativeMessageUpdates.
 */
function readMeta(attachedInfo: string): MessageMeta {
  let meta: unknown;
  try {
    const info: unknown = JSON.parse(attachedInfo);
    if (isWireRecord(info) && "velmarMessageMeta" in info) {
      meta = MessageMetaSchema.parse(info.velmarMessageMeta);
    }
  } catch {
    throw new Error("消息权威元数据格式无效，请重新同步。");
  }
  if (!meta) throw new Error("服务器尚未返回消息权威元数据。");
  return meta as MessageMeta;
}

/**
 * The literal session type makes group receipts fail the parse, so they mark nothing.
 */
const ReadReceiptSchema = z.object({
  userID: idText,
  msgIDList: z.array(idText).max(4096),
  sessionType: z.literal(SessionType.Single),
  readTime: positiveTimeMs,
});

/** The own messages of direct chats that the receipts mark as read. A malformed receipt marks nothing. */
export function c2cReadUpdates(
  receipts: unknown,
  ownUserId: string,
  messages: readonly ChatMessage[],
): ChatMessage[] {
  // Input that isn't an array counts as empty, and each receipt that fails the schema is dropped
  // while the others still apply.
  const readings = (Array.isArray(receipts) ? receipts : []).flatMap((receipt) => {
    return ReadReceiptSchema.safeParse(receipt).data ?? [];
  });
  if (readings.length === 0 || messages.length === 0) return [];

  // Holds a list per client id, since several of the given messages may share one. The reader's id
  // decides between them below.
  const sent = new Map<string, ChatMessage[]>();
  for (const message of messages) {
    if (!isSentToUser(message, ownUserId)) continue;
    const same = sent.get(message.clientMsgId);
    if (same) same.push(message);
    else sent.set(message.clientMsgId, [message]);
  }
  // Keyed by the message object itself, this restores the caller's order within a receipt,
  // whatever order its id list has. Across receipts, the order of the receipts stands.
  const position = new Map(messages.map((message, index) => [message, index]));
  return readings.flatMap(({ userID, msgIDList, readTime }) =>
    [...new Set(msgIDList)]
      .flatMap((id) => sent.get(id) ?? [])
      .filter((message) => message.recipient.id === userID)
      .sort((a, b) => (position.get(a) ?? 0) - (position.get(b) ?? 0))
      .map((message) => {
        // Each update starts from the message as passed in, so two receipts naming the same
        // message give two separate updates.
        const base = normalizeMessage(message);
        return mergeOne(base, { ...base, isRead: true, readAtMs: readTime });
      }),
  );
}

/**
 * Receipts apply only to messages the account sent to a person and the server has confirmed;
 * pending or incoming ones are left alone.
 */
function isSentToUser(message: ChatMessage, ownUserId: string): boolean {
  return (
    message.senderId === ownUserId &&
    message.recipient.kind === "user" &&
    message.status === "server-confirmed"
  );
}

/**
 * Both callers pass a base from normalizeMessage and an update spread from it, as the merge works
 * on normalized messages. Should the merge give back nothing, the update stands.
 */
function mergeOne(base: ChatMessage, update: ChatMessage): ChatMessage {
  return mergeNormalizedMessages([base], [update])[0] ?? update;
}
