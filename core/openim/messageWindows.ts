/*
 * Reads a window of up to 40 consecutive sequences of one chat and finds the oldest row of a
 * history page. readOpenImMessageWindow asks for the chat's highest sequence first, shortens the
 * window to it, then pulls the rows. parseMessageWindow checks every row against the range and the
 * chat, drops deleted ones and decodes the rest into library records. One bad row fails the whole
 * window, so callers get no partial result.
 */
import { z } from "zod";
import { requestOpenImUser } from "../api/openImRest";
import { countNumber } from "../kernel/fields";
import { type MessageWindowRequest, MessageWindowRequestSchema } from "../messages/pinRecords";
import type { ImRecipient } from "../messages/recipient";
import type { ImLoginRequest } from "../session/state/ImClient";
import { readMaxSequence } from "./authorityUpdates";
import { wireNumber } from "./conversationRecords";
import { elementField } from "./library/elements";
import { MessageStatus, MessageType, SessionType } from "./library/values";
import { messageTime } from "./messageRecords";
import { type WireRecord, wireCount, wireRecord, wireText } from "./wireChecks";

/** What a page of history needs to know of its rows to ask for the next older page. */
export interface HistoryCursorRow {
  clientMsgId: string;
  sequence: number;
  sentAtMs: number;
}

export function readCursorRow(value: unknown): HistoryCursorRow {
  const raw = wireRecord(value);
  return {
    clientMsgId: wireText(raw.clientMsgID, "clientMsgID"),
    sequence: wireCount(raw.seq, "seq"),
    sentAtMs: messageTime(raw),
  };
}

/**
 * The rows may come in any order. Of rows that compare equal the first stays, and an empty list
 * gives undefined.
 */
export function oldestRow(rows: readonly HistoryCursorRow[]): HistoryCursorRow | undefined {
  let oldest: HistoryCursorRow | undefined;
  for (const row of rows) {
    if (!oldest || compareAge(row, oldest) < 0) oldest = row;
  }
  return oldest;
}

function compareAge(a: HistoryCursorRow, b: HistoryCursorRow): number {
  // Sequence 0 means none, so sequences decide only when both rows have one and they differ.
  // Otherwise time decides: sequence 0 at time 1 is older than sequence 5 at time 9.
  if (a.sequence && b.sequence && a.sequence !== b.sequence) return a.sequence - b.sequence;
  // The service knows no unsent message, and gives no page before one.
  const unsent = Number(!a.sequence) - Number(!b.sequence);
  return a.sentAtMs - b.sentAtMs || unsent || a.clientMsgId.localeCompare(b.clientMsgId);
}

const MAX_ROWS = 40;
const MAX_PULL_BYTES = 4_194_304;

/**
 * Any errCode but 0 fails the parse. Both `msgs` and a chat's `Msgs` may be missing, which
 * pulledRows reads as no rows.
 */
const PullSchema = z.object({
  errCode: z.literal(0),
  data: z.object({
    msgs: z
      .record(z.object({ Msgs: z.array(z.unknown()).max(MAX_ROWS).nullish() }).passthrough())
      .optional(),
  }),
});

/**
 * Unlisted fields pass through, so they reach the library record unchanged.
 */
const PulledRowSchema = z
  .object({
    clientMsgID: z.string().min(1),
    serverMsgID: z.string().min(1),
    sendID: z.string().min(1),
    recvID: z.string().optional(),
    groupID: z.string().optional(),
    seq: wireNumber,
    sendTime: wireNumber,
    createTime: wireNumber,
    sessionType: z.number(),
    contentType: z.number(),
    status: countNumber.optional(),
    content: z.string().max(500_000).nullish(),
  })
  .passthrough();

type PulledRow = z.infer<typeof PulledRowSchema>;

export interface RawMessageWindow {
  /** Rows in the shape of the library's own message records. */
  messages: WireRecord[];
  /** The answer as received: it also holds the home server's record of each message. */
  payload: unknown;
  /** 1 where nothing older can be read. */
  begin: number;
  /**
   * The end really read, which may lie before the one asked for.
   */
  end: number;
  maxSequence: number;
}

/** Reads at most 40 consecutive sequences of a conversation from the messaging service. */
export async function readOpenImMessageWindow(
  input: MessageWindowRequest,
  request: ImLoginRequest,
  transport: typeof fetch,
  assertCurrent: () => void,
  operationId: string,
): Promise<RawMessageWindow> {
  // Parsed before any request goes out, so an oversized window costs no call.
  const window = MessageWindowRequestSchema.parse(input);
  const { conversationId, begin } = window;
  const { userId } = request.im;
  const call = { request, transport, assertCurrent, operationId };
  const sequences = await requestOpenImUser({
    ...call,
    path: "/msg/get_conversations_has_read_and_max_seq",
    body: { userID: userId, conversationIDs: [conversationId], returnPinned: false },
  });
  const maxSequence = readMaxSequence(sequences, conversationId, "历史范围不匹配。");
  // For a window of 10 to 49 in a chat that ends at 30, this gives 30 and the range below asks for
  // 21 rows. If the chat ends before 10, nothing is left to read.
  const end = Math.min(window.end, maxSequence);
  if (end < begin) throw new Error("此处历史消息不可用。");

  const range = { conversationID: conversationId, begin, end, num: end - begin + 1 };
  const payload = await requestOpenImUser({
    ...call,
    path: "/msg/pull_msg_by_seq",
    body: { userID: userId, seqRanges: [range], order: 0 },
    maxResponseBytes: MAX_PULL_BYTES,
  });
  // Checked against the shortened end, so a row past what was asked for is refused.
  const messages = parseMessageWindow(payload, { ...window, end }, userId);
  if (window.target && !messages.some((row) => isTarget(row, window.target))) {
    throw new Error("原消息已删除、撤回或不可访问。");
  }
  // Deleted messages keep their place. Before a clearing, or before one came into the group, there is nothing.
  const isStart = pulledRows(payload, conversationId).length === 0;
  // isStart counts the raw rows, not `messages`: a window of deleted rows alone has empty
  // `messages`, yet older ones may follow.
  return { messages, payload, begin: isStart ? 1 : begin, end, maxSequence };
}

function pulledRows(response: unknown, conversationId: string): readonly unknown[] {
  const conversations = PullSchema.parse(response).data.msgs ?? {};
  // A foreign chat is refused even if its list is empty.
  if (Object.keys(conversations).some((id) => id !== conversationId)) {
    throw new Error("历史响应混入其他会话。");
  }
  return conversations[conversationId]?.Msgs ?? [];
}

export function parseMessageWindow(
  response: unknown,
  { conversationId, recipient, begin, end }: MessageWindowRequest,
  ownUserId: string,
): WireRecord[] {
  // Filled before deleted rows are dropped, so a live and a deleted row can't share a sequence.
  // Gaps are allowed, and the rows keep the order of the answer.
  const seen = new Set<number>();
  return pulledRows(response, conversationId).flatMap((value) => {
    const row = PulledRowSchema.parse(value);
    if (row.seq < begin || row.seq > end || seen.has(row.seq)) {
      throw new Error("历史消息序号无效。");
    }
    seen.add(row.seq);
    if (!isOfChat(row, recipient, ownUserId)) throw new Error("历史消息对象不匹配。");
    return row.status === MessageStatus.Deleted ? [] : [toLibraryRecord(row)];
  });
}

/**
 * All three ids must agree, and a revocation that took the message's place doesn't count.
 */
function isTarget(row: WireRecord, target: MessageWindowRequest["target"]): boolean {
  return (
    row.seq === target?.sequence &&
    row.clientMsgID === target?.clientMsgId &&
    row.serverMsgID === target?.serverMsgId &&
    row.contentType !== MessageType.RevokeMessage
  );
}

function isOfChat(row: PulledRow, recipient: ImRecipient, ownUserId: string): boolean {
  if (recipient.kind === "group") {
    return row.sessionType === SessionType.Group && row.groupID === recipient.id;
  }
  // Both directions belong to a direct chat, but each needs the own account on one side and the
  // peer on the other.
  const isSent = row.sendID === ownUserId && row.recvID === recipient.id;
  const isReceived = row.recvID === ownUserId && row.sendID === recipient.id;
  return row.sessionType === SessionType.Single && (isSent || isReceived);
}

function toLibraryRecord(row: PulledRow): WireRecord {
  // Refuses an empty string as well as null. Deleted rows don't get here, so they may lack
  // content.
  if (!row.content) throw new Error("历史消息正文缺失。");
  const element = elementField(row.contentType);
  // The status is overwritten because a row may come without one, which readMessage would refuse.
  // A type with no element field keeps its content undecoded.
  return {
    ...row,
    status: MessageStatus.Succeed,
    ...(element && { [element]: decodeContent(row.content) }),
  };
}

/**
 * Whole groups of four with correct padding. Needed because atob also accepts white space and
 * missing padding.
 */
const BASE64 = /^(?:[A-Za-z0-9+/]{4})*(?:[A-Za-z0-9+/]{2}==|[A-Za-z0-9+/]{3}=)?$/;

function decodeContent(content: string): unknown {
  if (!BASE64.test(content)) throw new Error("消息内容编码无效。");
  // atob gives one character per byte, so "你好" is six characters here until the decoder joins them
  // into two. `fatal` makes broken UTF-8 throw instead of turning into replacement characters.
  const bytes = Uint8Array.from(atob(content), (character) => character.charCodeAt(0));
  return JSON.parse(new TextDecoder("utf-8", { fatal: true }).decode(bytes));
}
