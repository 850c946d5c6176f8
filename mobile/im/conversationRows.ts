import type { ConversationSummary } from "../../core/messages/chats/ConversationSummary";
import type { ImRecipient } from "../../core/messages/recipient";
import {
  conversationIdOf,
  isNotificationConversation,
  readConversationRow,
  readConversationTarget,
} from "../../core/openim/conversationRecords";
import { receptionKey } from "../../core/openim/messageRecords";
import { isWireRecord, type WireRecord, wireRecord, wireText } from "../../core/openim/wireChecks";
import { readMissingBoundaries } from "./clearBoundaries";
import { normalizeMessage } from "./messages";
import { prepareQuotes } from "./quotes";
import type { AdapterCore } from "./state/AdapterCore";

const MAX_NOTIFICATION_HEADS = 256;

/** Turns a record of the library into a row of the chat list. */
export function normalizeConversation(core: AdapterCore, value: unknown): ConversationSummary {
  const raw = wireRecord(value);
  const { conversationId, recipient } = readConversationTarget(raw);
  const row = readConversationRow(raw, recipient);
  core.known.conversationIds.set(recipientKey(recipient), conversationId);
  core.known.recipients.set(conversationId, recipient);

  const clearedThroughSequence = core.known.clearedThroughSequences.get(conversationId);
  const summary: ConversationSummary = {
    id: conversationId,
    recipient,
    ...row,
    ...latestMessage(core, raw, conversationId),
    ...(clearedThroughSequence !== undefined && { clearedThroughSequence }),
  };
  rememberHead(core, summary);
  return summary;
}

export function recipientKey({ kind, id }: ImRecipient): string {
  return JSON.stringify({ kind, id });
}

/** A row whose latest message can't be read is shown without it; nothing was cleared then. */
function latestMessage(
  core: AdapterCore,
  raw: WireRecord,
  conversationId: string,
): Pick<ConversationSummary, "latestMessage" | "historyCleared"> {
  if (typeof raw.latestMsg !== "string") return {};
  try {
    const head = visibleConversationHead(core, raw, conversationId);
    if (!head) return { historyCleared: true };
    return { latestMessage: normalizeMessage(core, head, conversationId) };
  } catch (failure) {
    core.recordFailure("conversation-summary", failure);
    return {};
  }
}

function rememberHead(core: AdapterCore, summary: ConversationSummary): void {
  const heads = core.known.notificationHeads;
  if (!heads.has(summary.id) && heads.size >= MAX_NOTIFICATION_HEADS) {
    const [oldest] = heads.keys();
    if (oldest !== undefined) heads.delete(oldest);
  }
  heads.set(summary.id, summary);
}

export function conversationHead(core: AdapterCore, value: unknown): unknown {
  const raw = wireRecord(value);
  const wire = wireText(raw.latestMsg, "latestMsg");
  const parsed = core.known.parsedHeads.get(raw);
  if (parsed?.wire === wire) return parsed.head;
  const head: unknown = JSON.parse(wire);
  core.known.parsedHeads.set(raw, { wire, head });
  return head;
}

/** Undefined for a head that was cleared with the rest of the conversation. */
export function visibleConversationHead(
  core: AdapterCore,
  raw: WireRecord,
  conversationId: string,
): WireRecord | undefined {
  if (typeof raw.latestMsg !== "string" || raw.latestMsg === "") return undefined;
  const head = wireRecord(conversationHead(core, raw));
  const cleared = core.known.clearedThroughSequences.get(conversationId) ?? 0;
  const isCleared = typeof head.seq === "number" && head.seq > 0 && head.seq <= cleared;
  return isCleared ? undefined : head;
}

export function* conversationReceptionKeys(core: AdapterCore, records: Iterable<unknown>) {
  for (const raw of records) {
    if (!isWireRecord(raw) || isNotificationConversation(raw) || !raw.latestMsg) continue;
    let key: string | undefined;
    try {
      key = receptionKey(conversationHead(core, raw), core.imUserId ?? "");
    } catch {
      // A head that can't be parsed has no name.
    }
    yield key;
  }
}

export interface PrepareOptions {
  /** The epoch of the reception gate when the records arrived. */
  liveEpoch?: number | undefined;
  /** A sync has completed since login: unread heads may still raise a recovered notice. */
  recovering?: boolean;
  checkCurrent?: () => void;
}

/** Runs before any row is published: reads what the rows themselves do not carry. */
export async function prepareConversationQuotes(
  core: AdapterCore,
  records: readonly unknown[],
  { liveEpoch, recovering = false, checkCurrent }: PrepareOptions = {},
): Promise<void> {
  const { generation } = core;
  const assertCurrent = () => {
    core.assertCurrent(generation);
    checkCurrent?.();
  };
  const rememberHeads = () => {
    if (recovering || core.liveReception.current(liveEpoch)) return;
    core.liveReception.rememberNonLive(conversationReceptionKeys(core, records));
  };
  rememberHeads();
  await readMissingBoundaries(core, records, assertCurrent);
  await prepareQuotes(core, headRecords(core, records), checkCurrent);
  assertCurrent();
  rememberHeads();
}

function headRecords(core: AdapterCore, records: readonly unknown[]) {
  return records.flatMap((value) => {
    if (isNotificationConversation(value)) return [];
    try {
      const raw = wireRecord(value);
      const conversationId = conversationIdOf(raw);
      const head = visibleConversationHead(core, raw, conversationId);
      return head ? [{ conversationId, messages: [head] }] : [];
    } catch {
      // Said when the row itself is made.
      return [];
    }
  });
}
