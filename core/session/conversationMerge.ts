import { CoreError } from "../kernel/CoreError";
import type { SessionLease } from "../kernel/SessionScope";
import { normalizeMessage } from "../messages/chatMessage";
import { indexEditedTexts } from "../messages/historyChanges";
import { type ConversationSummary, ConversationSummarySchema } from "./ConversationSummary";
import { rememberDeletedMessages } from "./removals";
import type { SessionCore } from "./SessionCore";
import {
  conversationIndex,
  moveIndex,
  rememberAppendedConversations,
  rememberSingleConversation,
  sameConversation,
} from "./snapshotConversations";
import { projectStoredMessages, redactConversation, validateImageScope } from "./visibility";

/**
 * Merges reported rows into the session's list and publishes when something changed. Rows keep the
 * order in which they first arrived. Returns the rows as they were checked.
 */
export function mergeConversations(
  core: SessionCore,
  lease: SessionLease,
  rows: readonly ConversationSummary[],
): ConversationSummary[] {
  // Batches that wait were sent before the clearing or revocation that these rows tell of.
  if (
    rows.some((row) => raisesClearBoundary(core, row) || row?.latestMessage?.kind === "revoked")
  ) {
    core.historyBatches.flush();
  }
  core.scope.assertCurrent(lease);

  const { connection } = core;
  const previous = core.current.conversations;
  const index = conversationIndex(previous);
  const edits = indexEditedTexts(core.current.messages);
  const checked: ConversationSummary[] = [];
  const next = [...previous];
  const added = new Map<string, number>();
  const changed = new Set<number>();
  const removed = new Set<number>();
  let leftGroupIds = core.current.leftGroupIds;
  let deletionsChanged = false;
  let revocationSeen = false;

  for (const value of rows) {
    const row = checkConversation(core, lease, value);
    checked.push(row);
    const known = index.get(row.id) ?? added.get(row.id);
    const { kind, id: recipientId } = row.recipient;
    if (kind === "group" && (row.hasLeftGroup || leftGroupIds?.has(recipientId))) {
      if (!leftGroupIds?.has(recipientId)) {
        leftGroupIds = new Set([...(leftGroupIds ?? []), recipientId]);
      }
      if (known !== undefined) removed.add(known);
      continue;
    }
    if (row.latestMessage?.kind === "revoked") {
      connection.revocations.remember(row.latestMessage);
      revocationSeen = true;
    }
    if (raisesClearBoundary(core, row)) {
      rememberDeletedMessages(core, row.id, row.clearedThroughSequence ?? 0);
      deletionsChanged = true;
    }
    const position = known ?? next.length;
    const current = next[position];
    const redacted = redactConversation(core, row, { edits, previous: current });
    if (current && sameConversation(current, redacted)) continue;
    next[position] = redacted;
    changed.add(position);
    if (known === undefined) added.set(row.id, position);
  }

  if (deletionsChanged) core.readEpoch += 1;
  if (revocationSeen && connection.locatedMessages.size > 0) core.locatedRevision += 1;
  const leftChanged = leftGroupIds !== core.current.leftGroupIds;
  if (!changed.size && !removed.size && !deletionsChanged && !revocationSeen && !leftChanged) {
    return checked;
  }

  const kept = removed.size ? next.filter((_, position) => !removed.has(position)) : next;
  if (deletionsChanged || revocationSeen) {
    core.publish({
      leftGroupIds,
      conversations: kept.map((row) => redactConversation(core, row, { edits })),
      messages: projectStoredMessages(core, core.current.messages),
      ...(deletionsChanged && {
        messageDeletionRevision: (core.current.messageDeletionRevision ?? 0) + 1,
      }),
    });
    return checked;
  }
  const conversations = changed.size || removed.size ? kept : previous;
  if (removed.size === 0 && changed.size > 0) rememberChange(previous, conversations, changed);
  core.publish({ leftGroupIds, conversations });
  return checked;
}

function rememberChange(
  previous: readonly ConversationSummary[],
  next: readonly ConversationSummary[],
  changed: ReadonlySet<number>,
): void {
  const [first = 0] = changed;
  const onlyAdded = [...changed].every((position) => position >= previous.length);
  if (changed.size === 1) rememberSingleConversation(previous, next, first);
  else if (onlyAdded && previous.length > 0) rememberAppendedConversations(previous, next);
  else moveIndex(previous, next);
}

function checkConversation(
  core: SessionCore,
  lease: SessionLease,
  value: unknown,
): ConversationSummary {
  const result = ConversationSummarySchema.safeParse(value);
  if (!result.success) throw new CoreError("INVALID_RESPONSE", "会话列表格式不正确。");
  const { latestMessage, ...row } = result.data;
  if (latestMessage === undefined) return row;
  const message = normalizeMessage(latestMessage);
  validateImageScope(core, lease, message);
  if (message.scopeKey !== lease.scope.scopeKey || message.conversationId !== row.id) {
    throw new CoreError("STALE_SESSION", "会话消息不属于当前实例账号与会话。");
  }
  return { ...row, latestMessage: message };
}

function raisesClearBoundary(core: SessionCore, row: ConversationSummary): boolean {
  const known = core.connection.clearedThroughSequence.get(row?.id) ?? 0;
  return (row?.clearedThroughSequence ?? 0) > known;
}
