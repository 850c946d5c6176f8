import { CoreError } from "../../core/kernel/CoreError";
import type { ConversationSummary } from "../../core/messages/chats/ConversationSummary";
import type { ImRecipient } from "../../core/messages/recipient";
import {
  conversationIdOf,
  ImConversationOptionsSchema,
  isConversationWith,
  isNotificationConversation,
  readConversationId,
  sessionTypeFor,
} from "../../core/openim/conversationRecords";
import { MessageReceiveOptType } from "../../core/openim/library/values";
import {
  isWireRecord,
  refusedOutcome,
  validateLimit,
  type WireRecord,
  wireRecord,
} from "../../core/openim/wireChecks";
import { assertConversationReadCurrent } from "../../core/session/state/ConversationRevisions";
import type {
  ConversationOptionsInput,
  ConversationsRequest,
} from "../../core/session/state/ImClient";
import type { SessionPage } from "../../core/session/state/SessionSnapshot";
import { normalizeConversation, prepareConversationQuotes, recipientKey } from "./conversationRows";
import { searchConversationPage } from "./conversationSearch";
import type { AdapterCore } from "./state/AdapterCore";

/** One page of conversations as the library lists them. */
export interface ConversationRecordPage {
  items: unknown[];
  nextCursor?: string | undefined;
}

export async function listConversations(
  core: AdapterCore,
  { cursor, limit, query }: ConversationsRequest,
  assertCurrent?: () => void,
): Promise<SessionPage<ConversationSummary>> {
  validateLimit(limit);
  const offset = cursor === undefined ? 0 : Number(cursor);
  if (!Number.isSafeInteger(offset) || offset < 0) throw new Error("会话分页位置无效。");
  const { generation } = core.requireSession();
  const revisions = core.known.conversationRevisions;
  const startedAt = revisions.current;
  const wanted = query?.trim() ?? "";
  if (wanted.length > 64) throw new Error("搜索内容过长。");

  const page = wanted
    ? await searchConversationPage(core, wanted, offset, limit)
    : await listPage(core, offset, limit);
  core.assertCurrent(generation);

  // A conversation that changed meanwhile is left to the event that changed it.
  const isUnchanged = ({ id }: { id: string }) => revisions.get(id) <= startedAt;
  const rows = identifiedRows(core, page.items).filter(isUnchanged);
  await prepareConversationQuotes(
    core,
    rows.map(({ raw }) => raw),
    { liveEpoch: core.liveReception.capture(), recovering: core.known.hasCompletedSync },
  );
  core.assertCurrent(generation);
  // One that nobody takes would keep the rows from the events and the readings that have begun meanwhile.
  assertCurrent?.();
  const items = rows.filter(isUnchanged).flatMap(({ raw, id }) => {
    revisions.advance(id);
    return isNotificationConversation(raw) ? [] : readRow(core, raw);
  });
  core.gaps.scan();
  return { items, ...(page.nextCursor !== undefined && { nextCursor: page.nextCursor }) };
}

async function listPage(
  core: AdapterCore,
  offset: number,
  limit: number,
): Promise<ConversationRecordPage> {
  const { sdk } = core.requireSession();
  const rows: unknown = await core.nativeCall(() =>
    sdk.getConversationListSplit({ offset, count: limit }),
  );
  if (!Array.isArray(rows)) throw new Error("会话列表格式无效。");
  return {
    items: rows,
    nextCursor: rows.length === limit ? String(offset + rows.length) : undefined,
  };
}

/** The records with their ids; those without one are left out. */
export function identifiedRows(core: AdapterCore, records: readonly unknown[]) {
  return records.flatMap((value) => {
    try {
      return [{ raw: wireRecord(value), id: conversationIdOf(value) }];
    } catch (failure) {
      unreadableRow(core, failure);
      return [];
    }
  });
}

function unreadableRow(core: AdapterCore, failure: unknown): void {
  core.recordFailure("conversation-summary", failure);
  core.background.fail("conversations", "会话摘要同步失败，请重试。");
}

/** A row that can't be read is left out; the others are shown. */
export function readRow(core: AdapterCore, raw: unknown): ConversationSummary[] {
  try {
    return [normalizeConversation(core, raw)];
  } catch (failure) {
    unreadableRow(core, failure);
    return [];
  }
}

export function openConversation(
  core: AdapterCore,
  recipient: ImRecipient,
  isCurrent?: () => boolean,
): Promise<ConversationSummary> {
  const { sdk, generation } = core.requireSession();
  const peer: ImRecipient = { kind: recipient.kind, id: recipient.id.trim() };
  if (peer.id.length < 1 || peer.id.length > 256) {
    throw new Error("对端通讯 ID 必须为 1–256 字符。");
  }
  const check = () => {
    core.assertCurrent(generation);
    assertConversationReadCurrent(isCurrent);
  };
  const revisions = core.known.conversationRevisions;
  return revisions.readOne(async (startedAt) => {
    check();
    const raw: unknown = await core.nativeMutation(() =>
      sdk.getOneConversation({ sourceID: peer.id, sessionType: sessionTypeFor(peer) }),
    );
    check();
    const id = conversationIdOf(raw);
    if (!isConversationWith(wireRecord(raw), peer)) {
      throw new CoreError("INVALID_RESPONSE", "返回的会话与请求对象不一致。");
    }
    if (revisions.get(id) > startedAt) return undefined;
    await prepareConversationQuotes(core, [raw], {
      recovering: core.known.hasCompletedSync,
      checkCurrent: check,
    });
    check();
    if (revisions.get(id) > startedAt) return undefined;
    const summary = normalizeConversation(core, raw);
    revisions.advance(id);
    core.emit({ type: "conversations", conversations: [summary] });
    return summary;
  });
}

export async function loadConversationById(
  core: AdapterCore,
  conversationId: string,
): Promise<ConversationSummary | undefined> {
  const { sdk, generation } = core.requireSession();
  const revisions = core.known.conversationRevisions;
  const found = await revisions.readOne(async (startedAt) => {
    const rows: unknown = await core.nativeCall(() =>
      sdk.getMultipleConversation([conversationId]),
    );
    core.assertCurrent(generation);
    if (!Array.isArray(rows) || rows.length > 1) {
      throw new CoreError("INVALID_RESPONSE", "会话查询结果无效。");
    }
    const [raw]: unknown[] = rows;
    if (raw === undefined) return null;
    const isRequested =
      isWireRecord(raw) &&
      raw.conversationID === conversationId &&
      !isNotificationConversation(raw);
    if (!isRequested) throw new CoreError("INVALID_RESPONSE", "返回的会话与请求不一致。");
    await prepareConversationQuotes(core, [raw], { recovering: core.known.hasCompletedSync });
    core.assertCurrent(generation);
    return revisions.get(conversationId) > startedAt ? undefined : normalizeConversation(core, raw);
  });
  return found ?? undefined;
}

export async function setConversationOptions(
  core: AdapterCore,
  input: ConversationOptionsInput,
): Promise<ConversationSummary> {
  const { conversationId, isPinned, notificationsMuted } = ImConversationOptionsSchema.parse(input);
  const { sdk, generation } = core.requireSession();
  const recipient = loadedRecipient(core, conversationId);
  const options = {
    ...(isPinned !== undefined && { isPinned }),
    ...(notificationsMuted !== undefined && {
      recvMsgOpt: notificationsMuted
        ? MessageReceiveOptType.NotNotify
        : MessageReceiveOptType.Normal,
    }),
  };
  const answer = await core.nativeMutation(() =>
    sdk.setConversation({ conversationID: conversationId, ...options }),
  );
  core.assertCurrent(generation);
  if (refusedOutcome(answer)) throw new Error("会话设置失败，请重新同步。");

  const revisions = core.known.conversationRevisions;
  const claimed = revisions.advance(conversationId);
  const rows: unknown = await core.nativeCall(() => sdk.getMultipleConversation([conversationId]));
  core.assertCurrent(generation);
  const raw = onlyRow(rows, "会话设置查询结果无效。");
  const isConfirmed =
    isRowOf(raw, conversationId, recipient) &&
    Object.entries(options).every(([field, value]) => raw[field] === value);
  if (!isConfirmed) throw new Error("会话设置结果尚未确认，请重新同步。");
  await prepareConversationQuotes(core, [raw], { recovering: core.known.hasCompletedSync });
  core.assertCurrent(generation);
  const summary = normalizeConversation(core, raw);
  // In a busy chat a newer row has come meanwhile, which tells of the setting as well.
  if (revisions.get(conversationId) === claimed) {
    core.emit({ type: "conversations", conversations: [summary] });
  }
  return summary;
}

export async function markConversationRead(
  core: AdapterCore,
  conversationId: string,
): Promise<void> {
  const { sdk, generation } = core.requireSession();
  const recipient = loadedRecipient(core, conversationId);
  await core.nativeMutation(() => sdk.markConversationMessageAsRead(conversationId));
  core.assertCurrent(generation);

  const revisions = core.known.conversationRevisions;
  const claimed = revisions.advance(conversationId);
  const rows: unknown = await core.nativeMutation(() =>
    sdk.getMultipleConversation([conversationId]),
  );
  core.assertCurrent(generation);
  const raw = onlyRow(rows, "会话未读查询结果无效。");
  if (!isRowOf(raw, conversationId, recipient)) {
    throw new Error("返回的未读状态不属于请求的会话。");
  }
  if (revisions.get(conversationId) !== claimed) return;
  await prepareConversationQuotes(core, [raw], { recovering: core.known.hasCompletedSync });
  core.assertCurrent(generation);
  if (revisions.get(conversationId) !== claimed) return;
  core.emit({ type: "conversations", conversations: [normalizeConversation(core, raw)] });
}

export function loadedRecipient(core: AdapterCore, conversationId: string): ImRecipient {
  const recipient = core.known.recipients.get(conversationId);
  if (!recipient || conversationId.length > 512) throw new Error("请先加载当前账号的会话。");
  return recipient;
}

function onlyRow(rows: unknown, failure: string): WireRecord {
  if (!Array.isArray(rows) || rows.length !== 1 || !isWireRecord(rows[0])) throw new Error(failure);
  return rows[0];
}

function isRowOf(raw: WireRecord, conversationId: string, recipient: ImRecipient): boolean {
  return raw.conversationID === conversationId && isConversationWith(raw, recipient);
}

/** The conversation with a peer or group; at once when it is known, so that bursts need no call. */
export function resolveConversation(
  core: AdapterCore,
  recipient: ImRecipient,
): string | Promise<string> {
  const key = recipientKey(recipient);
  return core.known.conversationIds.get(key) ?? lookupConversationId(core, recipient, key);
}

async function lookupConversationId(
  core: AdapterCore,
  recipient: ImRecipient,
  key: string,
): Promise<string> {
  const { sdk, generation } = core.requireSession();
  const id: unknown = await core.nativeCall(() =>
    sdk.getConversationIDBySessionType({
      sourceID: recipient.id,
      sessionType: sessionTypeFor(recipient),
    }),
  );
  core.assertCurrent(generation);
  const conversationId = readConversationId(id);
  core.known.conversationIds.set(key, conversationId);
  return conversationId;
}
