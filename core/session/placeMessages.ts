/*
 * Applies batches of messages to the loaded history and publishes the result. With a history
 * worker, `placeBatch` queues a batch, asks for a plan and applies it in its turn; without one, or
 * through `mergeScopedMessages`, it is applied at once. Both ways end in `applyScopedMessages`,
 * which checks the batch, records revocations, sorts out messages kept outside the history, merges
 * the rest and reviews the chat rows. Lists are compared by identity throughout, so a step that
 * changes nothing has to return the list it was given.
 */
import { CoreError } from "../kernel/CoreError";
import { withDeadline } from "../kernel/deadline";
import type { SessionLease } from "../kernel/SessionScope";
import { type ChatMessage, normalizeMessage, type RevokedMessage } from "../messages/chatMessage";
import type { ConversationSummary } from "../messages/chats/ConversationSummary";
import {
  conversationIndex,
  findSnapshotConversation,
  rememberSingleConversation,
} from "../messages/chats/snapshotConversations";
import { indexEditedTexts } from "../messages/history/editedTexts";
import type { HistoryPlacement } from "../messages/history/HistoryWorker";
import { mergeNormalizedMessages } from "../messages/history/historyOrder";
import {
  applyHistoryPlacement,
  findHistoryMessage,
  isCanonicalHistory,
  mergeKnownHistoryRows,
  mergeSessionHistory,
} from "../messages/history/sessionHistory";
import { revocationMatchesMessage } from "../messages/MessageRevocationRegistry";
import { locatedMessageKey } from "./locatedMessages";
import { sendKey } from "./state/ConnectionState";
import { forgetClearedMessages } from "./state/removals";
import type { SessionCore } from "./state/SessionCore";
import { projectStoredMessages, redactConversation, validateImageScope } from "./state/visibility";

/**
 * A plan only saves work. After this time the batch is merged without one.
 */
const PLAN_TIMEOUT_MS = 1000;

/**
 * Where messages come from. "page": older history that a caller awaits; it comes checked. "update": messages as they
 * are now. One that is not loaded stays so: in the history it would stand alone, without what was written around it.
 */
export type BatchKind = "live" | "page" | "update";

/** Puts messages into their places in the loaded history: at once, or as a worker has planned it. */
export function placeBatch(
  core: SessionCore,
  lease: SessionLease,
  messages: readonly ChatMessage[],
  kind: BatchKind,
): Promise<void> | undefined {
  const worker = core.options.historyWorker;
  // Without a worker there is nothing to wait for, and callers see the messages in the snapshot as
  // soon as this returns.
  if (!worker) {
    mergeScopedMessages(core, lease, messages, kind);
    return undefined;
  }
  // Taken when the batch arrives, not when its turn comes, so a change of connection while it is
  // queued is noticed too.
  const epoch = core.readEpoch;
  let planned: readonly ChatMessage[] | undefined;
  return core.historyBatches.add(
    () => {
      core.scope.assertCurrent(lease);
      const loaded = core.current.messages;
      // An empty batch or a history that is not canonical gets no plan; the ordinary merge handles
      // it.
      if (messages.length === 0 || !isCanonicalHistory(loaded)) return undefined;
      planned = loaded;
      return withDeadline(() => worker.plan(loaded, messages), {
        timeoutMs: PLAN_TIMEOUT_MS,
        signal: lease.signal,
      });
    },
    (plan) => {
      // The account may have changed while the worker was planning, so the lease is checked again
      // before anything is written.
      core.scope.assertCurrent(lease);
      // A page belongs to the connection it was read on, and its caller can load it again. Live
      // messages and updates are kept, as nobody would ask for them again here.
      if (kind === "page" && core.readEpoch !== epoch) {
        throw new CoreError("IM_NOT_READY", "连接状态已变化，请重新加载历史。");
      }
      // A plan fits only the very list that it was made for.
      const usable = planned === core.current.messages ? plan : undefined;
      applyScopedMessages(core, lease, messages, kind, usable);
    },
  );
}

/** Applies messages at once, after everything that arrived before them. */
export function mergeScopedMessages(
  core: SessionCore,
  lease: SessionLease,
  messages: readonly ChatMessage[],
  kind: BatchKind = "live",
): void {
  // Batches still waiting for a plan are applied first. Without this, an own message sent after m1
  // and m2 could be merged while those two are still queued.
  core.historyBatches.flush();
  applyScopedMessages(core, lease, messages, kind);
}

function applyScopedMessages(
  core: SessionCore,
  lease: SessionLease,
  messages: readonly ChatMessage[],
  kind: BatchKind,
  plan?: HistoryPlacement,
): void {
  core.scope.assertCurrent(lease);
  // The whole batch is checked before the first change, so one foreign message keeps all of them
  // out. A page is not normalized again.
  const batch = checkMessages(
    core,
    lease,
    kind === "page" ? messages : messages.map(normalizeMessage),
  );
  // Changes to located messages do not show in `merged`; comparing this number at the end reveals
  // them.
  const locatedRevision = core.locatedRevision;
  const revoked = batch.filter((message) => message.kind === "revoked");
  // Has to come before the projection below, which would otherwise show a message that this same
  // batch revokes.
  if (revoked.length > 0) rememberRevoked(core, revoked);

  // A page may carry an outdated state of own unsent messages. Other batches may update messages
  // that are kept outside the history, and those are taken out here.
  let rest = kind === "page" ? withKnownUnsent(core, batch) : mergeLocatedMessages(core, batch);
  if (kind === "update") rest = rest.filter((message) => isShown(core, message));
  const isCleared = forgetClearedMessages(core, rest);
  const projected = projectStoredMessages(core, rest);
  let merged = mergeIntoHistory(
    core,
    projected,
    plan && keepsRows(batch, projected) ? plan : undefined,
  );
  // The batch can also affect rows that were loaded before, such as quotes of a message now
  // revoked, so the whole list is projected again.
  if (revoked.length > 0 || isCleared) merged = projectStoredMessages(core, merged);

  const conversations = reviewRows(core, batch, merged, revoked.length > 0);
  // A batch that repeats what is known publishes nothing, and the snapshot object stays the same.
  if (
    merged !== core.current.messages ||
    conversations !== core.current.conversations ||
    revoked.length > 0 ||
    core.locatedRevision !== locatedRevision
  ) {
    core.publish({ messages: merged, conversations });
  }
}

/**
 * Throws at the first message of another account and otherwise returns the same list.
 */
export function checkMessages(
  core: SessionCore,
  lease: SessionLease,
  messages: readonly ChatMessage[],
): readonly ChatMessage[] {
  for (const message of messages) {
    if (message.scopeKey !== lease.scope.scopeKey) {
      throw new CoreError("STALE_SESSION", "消息不属于当前实例账号。");
    }
    validateImageScope(core, lease, message);
  }
  return messages;
}

function rememberRevoked(core: SessionCore, revoked: readonly RevokedMessage[]): void {
  const { ambiguousRevocations, revocations, locatedMessages } = core.connection;
  // These notices fitted more than one chat. A revoked message names its chat, so the matching
  // notice can be completed with it and need not wait any longer.
  for (const [key, notice] of ambiguousRevocations) {
    const message = revoked.find((candidate) => revocationMatchesMessage(notice, candidate));
    if (!message) continue;
    revocations.add({ ...notice, conversationId: message.conversationId });
    ambiguousRevocations.delete(key);
  }
  if (locatedMessages.size > 0) core.locatedRevision += 1;
  for (const message of revoked) revocations.remember(message);
}

/**
 * What becomes of an own message that the service has not confirmed is known here, and not where the page was read.
 * One that is not loaded is on its way only while it is being sent.
 */
function withKnownUnsent(
  { current, connection }: SessionCore,
  page: readonly ChatMessage[],
): readonly ChatMessage[] {
  // An empty array drops the message from the page.
  return page.flatMap((message) => {
    if (message.status === "server-confirmed") return message;
    // The loaded copy knows better whether the message is being sent or has failed, so the page's
    // copy must not replace it.
    if (findHistoryMessage(current.messages, message)) return [];
    const sending = connection.pendingSends.get(sendKey(message));
    // A send whose result is uncertain counts as failed, just like one that is no longer pending.
    return { ...message, status: sending && !sending.uncertain ? "sending" : "failed" };
  });
}

/** Updates messages that were read outside the loaded history; gives the others. */
function mergeLocatedMessages(
  core: SessionCore,
  batch: readonly ChatMessage[],
): readonly ChatMessage[] {
  const { locatedMessages } = core.connection;
  if (locatedMessages.size === 0) return batch;
  return batch.filter((message) => {
    const key = locatedMessageKey(message);
    const located = locatedMessages.get(key);
    // A message that is also in the loaded history is updated there, not here.
    if (!located || findHistoryMessage(core.current.messages, message)) return true;
    const [merged = message] = mergeNormalizedMessages([located], [message]);
    // Setting an existing key keeps its place in the map, so an update does not make the message
    // count as recently read when old ones are dropped.
    locatedMessages.set(key, merged);
    core.locatedRevision += 1;
    return false;
  });
}

/** Loaded, or the latest message that the list of chats shows. */
function isShown({ current }: SessionCore, message: ChatMessage): boolean {
  if (findHistoryMessage(current.messages, message)) return true;
  const row = findSnapshotConversation(current.conversations, message.conversationId);
  // Without a row the left side is undefined and never equals an id, so the message counts as not
  // shown.
  return row?.latestMessage?.clientMsgId === message.clientMsgId;
}

/** Nothing was hidden, merged away or moved, so a plan made for the batch still holds. */
function keepsRows(batch: readonly ChatMessage[], projected: readonly ChatMessage[]): boolean {
  // Only identity, order and time matter for a plan; the content may differ. If one of three
  // messages is hidden, the lengths 3 and 2 differ and the plan is not used.
  return (
    batch.length === projected.length &&
    batch.every((message, position) => {
      const row = projected[position];
      return (
        row?.scopeKey === message.scopeKey &&
        row.conversationId === message.conversationId &&
        row.clientMsgId === message.clientMsgId &&
        row.serverMsgId === message.serverMsgId &&
        row.sentAtMs === message.sentAtMs
      );
    })
  );
}

function mergeIntoHistory(
  core: SessionCore,
  batch: readonly ChatMessage[],
  plan: HistoryPlacement | undefined,
): readonly ChatMessage[] {
  const loaded = core.current.messages;
  if (plan) return applyHistoryPlacement(loaded, batch, plan);
  // Gives a list when the batch only touches rows that are already loaded; otherwise the full
  // merge is needed.
  const updated = mergeKnownHistoryRows(loaded, batch);
  if (!updated) return mergeSessionHistory(loaded, batch);
  // Plans are tied to one exact list, so a worker that supports it is told which list follows the
  // old one.
  core.options.historyWorker?.reuse?.(loaded, updated);
  return updated;
}

/** Chat rows whose latest message was revoked or edited by the batch. */
function reviewRows(
  core: SessionCore,
  batch: readonly ChatMessage[],
  merged: readonly ChatMessage[],
  hasRevoked: boolean,
): readonly ConversationSummary[] {
  const { conversations } = core.current;
  const editedChats = new Set<string>();
  for (const message of batch) {
    // A text without `editRevision` counts as never edited.
    if (message.kind === "text" && (message.editRevision ?? 0) > 0) {
      editedChats.add(message.conversationId);
    }
  }
  if (!hasRevoked && editedChats.size === 0) return conversations;

  const edits = indexEditedTexts(merged);
  const index = conversationIndex(conversations);
  // After a revocation each row is reviewed; after edits only the rows of the edited chats, and a
  // chat that is not in the list is skipped.
  const positions = hasRevoked
    ? conversations.keys()
    : [...editedChats].flatMap((id) => index.get(id) ?? []);
  const next = [...conversations];
  const changed: number[] = [];
  for (const position of positions) {
    const row = conversations[position];
    const redacted = row && redactConversation(core, row, { edits, previous: row });
    // An unchanged row comes back as the same object and is not counted as a change.
    if (!redacted || redacted === row) continue;
    next[position] = redacted;
    changed.push(position);
  }
  const [only] = changed;
  // Compared with undefined because position 0 is a valid change. With no change the old list is
  // returned, so that the caller sees nothing to publish.
  if (only === undefined) return conversations;
  // When exactly one row differs, both lists and its position are passed on.
  if (changed.length === 1) rememberSingleConversation(conversations, next, only);
  return next;
}
