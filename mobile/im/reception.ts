import type { ChatMessage } from "../../core/messages/chatMessage";
import { isNotificationConversation } from "../../core/openim/conversationRecords";
import { SessionType } from "../../core/openim/library/values";
import { isWireRecord, type WireRecord, wireRecord } from "../../core/openim/wireChecks";
import type { ClearedHistory } from "../../core/session/state/ImClient";
import { emitCleared } from "./clearBoundaries";
import { prepareConversationQuotes } from "./conversationRows";
import { identifiedRows, readRow, resolveConversation } from "./conversations";
import { keepFailedText, normalizeMessage, receptionKeys, recipientOf } from "./messages";
import { isQuoting, prepareQuotes } from "./quotes";
import type { AdapterCore } from "./state/AdapterCore";

/** One delivery of the library, with what the reception gate knew when it arrived. */
export interface Delivery {
  records: readonly unknown[];
  generation: number;
  /** None for a delivery that is not live. */
  liveEpoch?: number | undefined;
  /** One for each record; none for a record that can't be named. */
  keys: readonly (string | undefined)[];
  /** Messages that may raise a notice after a reconnect. */
  recoveryKeys: ReadonlySet<string>;
}

/** Takes messages as the library delivers them, online or offline. */
export function receiveDelivery(core: AdapterCore, records: unknown, online: boolean): void {
  if (!Array.isArray(records)) throw new Error("消息列表格式无效。");
  markArrival(core, records, online);
  const { generation } = core;
  const liveEpoch = online ? core.liveReception.capture() : undefined;
  const keys = [...receptionKeys(core, records)];
  const recoveryKeys = new Set<string>();
  if (core.known.hasCompletedSync) {
    for (const key of keys) {
      if (key !== undefined && !core.liveReception.hasSeen(key)) recoveryKeys.add(key);
    }
  }
  receiveMessages(core, { records, generation, liveEpoch, keys, recoveryKeys }).catch(
    (failure: unknown) => {
      if (core.isCurrent(generation)) reportUnreadable(core, failure);
    },
  );
}

function reportUnreadable(core: AdapterCore, failure: unknown): void {
  core.recordFailure("receive-messages", failure);
  core.background.fail("messages", "收到的消息无法读取。");
}

function markArrival(core: AdapterCore, records: readonly unknown[], online: boolean): void {
  const timing = core.device.syncTiming;
  if (!timing) return;
  const reading = timing.clock();
  for (const raw of records) {
    const element = isWireRecord(raw) ? raw.textElem : undefined;
    const text = isWireRecord(element) ? element.content : undefined;
    const sample = typeof text === "string" ? timing.number(text) : undefined;
    timing.mark(online ? "sdk-live" : "sdk-offline", sample, reading);
  }
}

/**
 * Decodes a delivery and publishes it in order. A record that can't be read is skipped: it may come from
 * anyone, and must not cost the messages beside it.
 */
export async function receiveMessages(core: AdapterCore, delivery: Delivery): Promise<void> {
  const { records, generation, liveEpoch, keys } = delivery;
  const drops = core.known.droppedHistories.length;
  let release: (() => void) | undefined;
  if (liveEpoch === undefined) {
    core.liveReception.rememberNonLive(keys);
    release = core.liveReception.suppressWhileDecoding(keys);
  }
  let areQuotesReady = false;
  let unreadable: unknown;
  try {
    for (const [index, raw] of records.entries()) {
      core.assertCurrent(generation);
      try {
        if (!areQuotesReady && isQuoting(raw)) {
          // What is decoded already must not wait for these lookups.
          core.incoming.flush();
          await prepareAnswers(core, delivery);
          areQuotesReady = true;
        }
        const decoding = decode(core, raw, generation);
        const message = decoding instanceof Promise ? await decoding : decoding;
        if (!message) continue;
        keepFailedText(core, raw, message);
        const key = keys[index];
        const published = () =>
          publishMessageReceipt(core, wireRecord(raw), message, delivery, key);
        if (core.known.droppedHistories.includes(message.conversationId, drops)) {
          // What was loaded when it arrived has been dropped: as a new message it would stand alone.
          core.emit({ type: "messages", messages: [message], areUpdates: true });
          published();
        } else {
          core.incoming.add({ message, published });
        }
      } catch (failure) {
        core.assertCurrent(generation);
        unreadable ??= failure;
      }
    }
  } finally {
    if (core.isCurrent(generation)) core.incoming.flush();
    release?.();
  }
  if (unreadable !== undefined) reportUnreadable(core, unreadable);
  else core.background.succeed("messages");
}

/** Known conversations need no wait, so that a burst is decoded in one go. */
function decode(
  core: AdapterCore,
  raw: unknown,
  generation: number,
): ChatMessage | undefined | Promise<ChatMessage> {
  const record = wireRecord(raw);
  if (record.sessionType === SessionType.Notification) return undefined;
  const conversationId = resolveConversation(core, recipientOf(core, record));
  if (typeof conversationId === "string") return normalizeMessage(core, record, conversationId);
  core.incoming.flush();
  return conversationId.then((id) => {
    core.assertCurrent(generation);
    return normalizeMessage(core, record, id);
  });
}

/**
 * Looks up what the answers of a delivery quote, all at once: whoever comes back to hundreds of messages would wait for
 * each of them in turn.
 */
async function prepareAnswers(core: AdapterCore, { records, generation }: Delivery): Promise<void> {
  const chats = new Map<string, unknown[]>();
  for (const answer of records.filter(isQuoting)) {
    try {
      const id = await resolveConversation(core, recipientOf(core, answer));
      chats.set(id, [...(chats.get(id) ?? []), answer]);
    } catch {
      // Refused when the message itself is read.
      core.assertCurrent(generation);
    }
  }
  const groups = [...chats].map(([conversationId, messages]) => ({ conversationId, messages }));
  await prepareQuotes(core, groups);
  core.assertCurrent(generation);
}

/** Tells the notification layer of a message that is worth a notification. */
function publishMessageReceipt(
  core: AdapterCore,
  raw: WireRecord,
  message: ChatMessage,
  { generation, liveEpoch, recoveryKeys }: Delivery,
  key: string | undefined,
): void {
  const gate = core.liveReception;
  const isLive = gate.current(liveEpoch);
  if (generation !== core.generation) return;
  if (!isLive) gate.rememberNonLive([key]);
  const isWorthNotice =
    core.isUsable &&
    message.status === "server-confirmed" &&
    message.senderId !== core.imUserId &&
    message.kind !== "system" &&
    message.kind !== "revoked";
  if (!isWorthNotice) return;

  const { scopeKey, conversationId, clientMsgId } = message;
  const receipt = { scopeKey, conversationId, clientMsgId };
  if (gate.claim(liveEpoch, key)) {
    for (const listener of [...core.liveListeners]) listener(receipt);
  } else if (!isLive && recoveryKeys.has(key ?? "") && raw.isRead !== true) {
    for (const listener of [...core.recoveryListeners]) listener(receipt);
  }
}

/** Takes new and changed conversations as the library reports them. */
export async function receiveConversations(
  core: AdapterCore,
  records: unknown,
  generation: number,
): Promise<void> {
  core.assertCurrent(generation);
  if (!Array.isArray(records)) throw new Error("会话列表格式无效。");
  const liveEpoch = core.liveReception.capture();
  const revisions = core.known.conversationRevisions;
  const claimed = identifiedRows(core, records).map((row) => ({
    ...row,
    revision: revisions.advance(row.id),
  }));
  await prepareConversationQuotes(core, records, {
    liveEpoch,
    recovering: core.known.hasCompletedSync,
  });
  core.assertCurrent(generation);

  const shown = claimed.filter(
    (row) => !isNotificationConversation(row.raw) && revisions.get(row.id) === row.revision,
  );
  const conversations = shown.flatMap((row) => readRow(core, row.raw));
  emitCleared(core, clearedConversations(core, claimed));
  if (conversations.length > 0) core.emit({ type: "conversations", conversations });
  const isComplete = claimed.length === records.length && conversations.length === shown.length;
  if (isComplete) core.background.succeed("conversations");
  core.gaps.scan();
}

function clearedConversations(
  core: AdapterCore,
  rows: readonly { raw: WireRecord; id: string }[],
): ClearedHistory[] {
  const cleared = new Map<string, ClearedHistory>();
  for (const { raw, id } of rows) {
    const throughSequence = core.known.clearedThroughSequences.get(id) ?? 0;
    if (raw.latestMsg === "") cleared.set(id, { conversationId: id, throughSequence });
  }
  return [...cleared.values()];
}
