import { CoreError } from "../kernel/CoreError";
import type { SessionLease } from "../kernel/SessionScope";
import { normalizeMessage } from "../messages/chatMessage";
import {
  type ConversationSummary,
  ConversationSummarySchema,
} from "../messages/chats/ConversationSummary";
import {
  conversationIndex,
  findSnapshotConversation,
  moveIndex,
  rememberAppendedConversations,
  rememberSingleConversation,
  sameConversation,
} from "../messages/chats/snapshotConversations";
import { indexEditedTexts } from "../messages/history/editedTexts";
import { prepareGroupHistory } from "./incoming";
import { rememberDeletedMessages } from "./state/removals";
import type { SessionCore } from "./state/SessionCore";
import { projectStoredMessages, redactConversation, validateImageScope } from "./state/visibility";

/**
 * Merges rows once their groups' history windows are known, and gives them as the list holds them then.
 * A chat that was reported anew during the wait keeps its newer row.
 */
export async function mergeReadConversations(
  core: SessionCore,
  lease: SessionLease,
  rows: readonly ConversationSummary[],
): Promise<ConversationSummary[]> {
  const { conversationRevisions: revisions } = core.connection;
  const readAt = revisions.current;
  await prepareGroupHistory(core, lease, rows);
  core.scope.assertCurrent(lease);
  const newest = rows.filter(({ id }) => revisions.get(id) <= readAt);
  mergeConversations(core, lease, newest);
  core.scope.assertCurrent(lease);
  const { conversations } = core.current;
  return rows.flatMap(({ id }) => findSnapshotConversation(conversations, id) ?? []);
}

/**
 * Merges reported rows into the session's list and publishes when something changed. Rows keep the
 * order in which they first arrived.
 */
export function mergeConversations(
  core: SessionCore,
  lease: SessionLease,
  rows: readonly ConversationSummary[],
): void {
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
  const next = [...previous];
  const added = new Map<string, number>();
  const changed = new Set<number>();
  const removed = new Set<number>();
  let leftGroupIds = core.current.leftGroupIds;
  let deletionsChanged = false;
  let revocationSeen = false;

  for (const value of rows) {
    const row = checkConversation(core, lease, value);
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

  for (const { id } of rows) connection.conversationRevisions.advance(id);
  if (revocationSeen && connection.locatedMessages.size > 0) core.locatedRevision += 1;
  const rowsChanged = changed.size > 0 || removed.size > 0;
  const leftChanged = leftGroupIds !== core.current.leftGroupIds;
  if (!rowsChanged && !deletionsChanged && !revocationSeen && !leftChanged) return;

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
    return;
  }
  const conversations = rowsChanged ? kept : previous;
  if (removed.size === 0 && changed.size > 0) rememberChange(previous, conversations, changed);
  core.publish({ leftGroupIds, conversations });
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
