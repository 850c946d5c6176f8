/*
 * Applies revocations, cleared chats and single deletions to a session. Notices are parsed first,
 * then recorded in the maps and registries of `core.connection`, and last the current messages and
 * conversation rows are projected again and published. That order matters, because the projection
 * decides what is visible by reading those records. The handlers of incoming notices first flush
 * the history batches, so that they work on the up-to-date lists. Raising `readEpoch` marks reads
 * already under way as overtaken.
 */
import { z } from "zod";
import { jsonKey } from "../../../lib/jsonKey";
import { CoreError } from "../../kernel/CoreError";
import { boundedText, countNumber, idText } from "../../kernel/fields";
import type { SessionLease } from "../../kernel/SessionScope";
import type { ChatMessage } from "../../messages/chatMessage";
import { ConversationIdSchema } from "../../messages/chats/ConversationSummary";
import { findSnapshotConversation } from "../../messages/chats/snapshotConversations";
import { findHistoryMessage, projectHistoryRows } from "../../messages/history/sessionHistory";
import {
  type MessageRevocation,
  MessageRevocationSchema,
  revocationMatchesMessage,
} from "../../messages/MessageRevocationRegistry";
import type { ClearedHistory, DeletedMessage } from "./ImClient";
import type { SessionCore } from "./SessionCore";
import { isWithinClearedHistory, redactConversation, visibleHistoryMessage } from "./visibility";

const ClearedHistoriesSchema = z.array(
  z.object({ conversationId: ConversationIdSchema, throughSequence: countNumber }).strict(),
);
/**
 * Unlike the cleared histories above, extra fields here are dropped instead of refused.
 */
const DeletedMessagesSchema = z.array(
  z.object({ conversationId: boundedText(1, 512), clientMsgId: idText }),
);

/** Records revocation notices and turns what they name into its revoked form everywhere. */
export function applyRevocations(
  core: SessionCore,
  lease: SessionLease,
  notices: readonly MessageRevocation[],
): void {
  core.historyBatches.flush();
  const revocations = z.array(MessageRevocationSchema).parse(notices);
  // The whole batch is checked before anything is recorded, so one notice of another account
  // leaves the registry untouched.
  if (revocations.some((revocation) => revocation.scopeKey !== lease.scope.scopeKey)) {
    throw new CoreError("STALE_SESSION", "撤回通知不属于当前实例账号。");
  }
  for (const revocation of revocations) {
    if (revocation.conversationId !== undefined) core.connection.revocations.add(revocation);
    else addUnplacedRevocation(core, revocation);
  }
  redactCurrent(core, lease);
}

/** Finds the chat of a notice that does not name it. */
function addUnplacedRevocation(core: SessionCore, revocation: MessageRevocation): void {
  const { messages, conversations } = core.current;
  // A set, because the same message may be both loaded and the latest of its row; that still
  // counts as one chat.
  const chats = new Set<string>();
  for (const message of messages) {
    if (revocationMatchesMessage(revocation, message)) chats.add(message.conversationId);
  }
  for (const { latestMessage } of conversations) {
    if (latestMessage && revocationMatchesMessage(revocation, latestMessage)) {
      chats.add(latestMessage.conversationId);
    }
  }
  // With one match the notice is stored with that chat filled in. With none it is stored as it
  // came, without a chat. With two, say chats A and B, neither is guessed: the notice is set aside
  // and an error published.
  if (chats.size <= 1) {
    const [conversationId] = chats;
    core.connection.revocations.add(
      conversationId ? { ...revocation, conversationId } : revocation,
    );
    return;
  }
  // Keyed by the notice's identifying fields, so a repeat replaces its entry instead of adding
  // another.
  core.connection.ambiguousRevocations.set(revocationKey(revocation), revocation);
  core.publish({
    error: new CoreError("INVALID_MESSAGE", "撤回通知暂时无法确认所属会话，请重新加载会话。"),
  });
}

function revocationKey(revocation: MessageRevocation): string {
  const { scopeKey, clientMsgId, senderId, sequence, recipientKind } = revocation;
  return jsonKey(scopeKey, clientMsgId, senderId, sequence, recipientKind);
}

/** Shows everything loaded as the known revocations leave it. */
export function redactCurrent(core: SessionCore, lease: SessionLease): void {
  core.scope.assertCurrent(lease);
  const { revocations, locatedMessages } = core.connection;
  // Located messages are held apart from the two lists published below, so their own revision has
  // to signal the change.
  if (locatedMessages.size > 0) core.locatedRevision += 1;
  const { messages, conversations } = core.current;
  core.publish({
    messages: projectHistoryRows(messages, (message) => revocations.redactNormalized(message)),
    conversations: mapRows(conversations, (row) => redactConversation(core, row)),
  });
}

/**
 * Records that a chat was cleared up to a sequence, with the loaded messages that this covers. Reads that are under
 * way are refused only when there are any: what was never shown can't come back with them.
 */
export function rememberDeletedMessages(
  core: SessionCore,
  conversationId: string,
  throughSequence: number,
): void {
  const { clearedThroughSequence } = core.connection;
  // An absent or zero sequence is not known yet and never counts as covered. With a boundary of
  // 40, sequences 1 to 40 are covered and 41 is not.
  const isCovered = (sequence = 0) => sequence > 0 && sequence <= throughSequence;
  const covered = core.current.messages.filter(
    (message) =>
      message.conversationId === conversationId &&
      message.status === "server-confirmed" &&
      isCovered(message.sequence),
  );
  const row = findSnapshotConversation(core.current.conversations, conversationId);
  // The row's latest message need not be among the loaded ones. If it is, the set of ids absorbs
  // the duplicate.
  if (row?.latestMessage && isCovered(row.latestMessage.sequence)) covered.push(row.latestMessage);
  const deleted = deletedIn(core, conversationId);
  for (const { clientMsgId } of covered) deleted.add(clientMsgId);
  if (covered.length > 0) core.readEpoch += 1;
  const known = clearedThroughSequence.get(conversationId) ?? 0;
  // The boundary only moves forward: with 50 known, a late report of 40 leaves 50.
  clearedThroughSequence.set(conversationId, Math.max(known, throughSequence));
}

/**
 * An own message may have arrived, and its chat been cleared elsewhere, before this device hears of it: what is loaded
 * of it goes with its confirmation. Tells whether there was any.
 */
export function forgetClearedMessages(
  core: SessionCore,
  messages: readonly ChatMessage[],
): boolean {
  // The sender must match as well, so that a loaded message of somebody else under the same id is
  // not taken for this one.
  const cleared = messages.filter(
    (message) =>
      message.status === "server-confirmed" &&
      isWithinClearedHistory(core, message) &&
      findHistoryMessage(core.current.messages, message)?.senderId === message.senderId,
  );
  // The loaded copy may still be unconfirmed, and the boundary check passes over such messages.
  // Recording the id as deleted hides it anyway. Nothing is published here; the result tells the
  // caller whether anything was recorded.
  for (const { conversationId, clientMsgId } of cleared) {
    deletedIn(core, conversationId).add(clientMsgId);
  }
  return cleared.length > 0;
}

/**
 * Gives the stored set itself, created on first use, so what callers add to it is kept.
 */
function deletedIn(core: SessionCore, conversationId: string): Set<string> {
  const { deletedMessages } = core.connection;
  let deleted = deletedMessages.get(conversationId);
  if (!deleted) {
    deleted = new Set();
    deletedMessages.set(conversationId, deleted);
  }
  return deleted;
}

/** Applies cleared chats. The same clearing reported once more changes nothing. */
export function clearDeletedConversations(
  core: SessionCore,
  lease: SessionLease,
  conversationIds: readonly string[],
  clearedThrough: readonly ClearedHistory[],
): void {
  core.historyBatches.flush();
  core.scope.assertCurrent(lease);
  const ids = z.array(ConversationIdSchema).safeParse(conversationIds);
  if (!ids.success) throw malformedDeletion();
  const cleared = new Set(ids.data);
  const boundaries = ClearedHistoriesSchema.safeParse(clearedThrough);
  const named = new Set(boundaries.data?.map((boundary) => boundary.conversationId));
  // Every cleared chat needs exactly one boundary. For chats a and b, the boundaries a and a have
  // the right length but name only one chat, so they are refused. Nothing has been recorded at
  // this point.
  if (
    !boundaries.success ||
    boundaries.data.length !== cleared.size ||
    named.size !== cleared.size ||
    [...named].some((id) => !cleared.has(id))
  ) {
    throw new CoreError("INVALID_RESPONSE", "删除范围尚未确认，请重新加载聊天。");
  }
  const known = core.connection.clearedThroughSequence;
  // The fallback of -1 makes a first boundary of 0 count as news; once 0 is stored, the same
  // report is not. One new boundary is enough to apply the whole batch, as older ones can't lower
  // what is known.
  const isNews = boundaries.data.some(
    ({ conversationId, throughSequence }) => throughSequence > (known.get(conversationId) ?? -1),
  );
  if (!isNews) return;
  for (const { conversationId, throughSequence } of boundaries.data) {
    rememberDeletedMessages(core, conversationId, throughSequence);
  }
  core.publish({
    messages: projectHistoryRows(core.current.messages, (message) =>
      visibleHistoryMessage(core, message),
    ),
    conversations: mapRows(core.current.conversations, (row) => {
      if (!cleared.has(row.id)) return redactConversation(core, row);
      // The row is first emptied, with the old one passed as `previous`. If the old latest message
      // lies after the boundary, say 42 with a boundary of 40, and is still visible,
      // `redactConversation` puts it back together with the old unread count.
      const { latestMessage: _cleared, ...rest } = row;
      // Read from the map, not the notice, because an earlier report may have set a higher
      // boundary.
      const clearedThroughSequence = core.connection.clearedThroughSequence.get(row.id);
      return redactConversation(
        core,
        { ...rest, unreadCount: 0, historyCleared: true, clearedThroughSequence },
        { previous: row },
      );
    }),
    messageDeletionRevision: (core.current.messageDeletionRevision ?? 0) + 1,
  });
}

/**
 * Takes single messages out of view; a repeated notice changes nothing. After a sign-in come notices of all that was
 * ever deleted: reads that are under way are refused only when something leaves the screen.
 */
export function removeDeletedMessages(
  core: SessionCore,
  lease: SessionLease,
  notices: readonly DeletedMessage[],
): void {
  core.historyBatches.flush();
  core.scope.assertCurrent(lease);
  const parsed = DeletedMessagesSchema.safeParse(notices);
  if (!parsed.success) throw malformedDeletion();
  const touched = new Set<string>();
  for (const { conversationId, clientMsgId } of parsed.data) {
    const deleted = deletedIn(core, conversationId);
    // Skips ids known from earlier notices as well as duplicates within this batch.
    if (deleted.has(clientMsgId)) continue;
    deleted.add(clientMsgId);
    touched.add(conversationId);
  }
  if (touched.size === 0) return;
  const { current } = core;
  // Messages of untouched chats pass through as the same objects, so only the named chats are
  // projected again.
  const messages = projectHistoryRows(current.messages, (message) =>
    touched.has(message.conversationId) ? visibleHistoryMessage(core, message) : message,
  );
  const conversations = mapRows(current.conversations, (row) =>
    touched.has(row.id) ? redactConversation(core, row) : row,
  );
  // Comparing the lists by identity is enough, since both projections return the list they were
  // given when no row changes.
  if (messages !== current.messages || conversations !== current.conversations) core.readEpoch += 1;
  core.publish({
    messages,
    conversations,
    messageDeletionRevision: (current.messageDeletionRevision ?? 0) + 1,
  });
}

function malformedDeletion(): CoreError {
  return new CoreError("INVALID_RESPONSE", "删除通知格式不正确。");
}

/** Like `map`, but gives the very same list when no row changes. */
export function mapRows<Row>(rows: readonly Row[], change: (row: Row) => Row): readonly Row[] {
  const next = rows.map(change);
  return next.every((row, position) => row === rows[position]) ? rows : next;
}
