import { jsonKey } from "../../lib/jsonKey";
import { CoreError, toCoreError } from "../kernel/CoreError";
import { withDeadline } from "../kernel/deadline";
import type { SessionLease } from "../kernel/SessionScope";
import { type ChatMessage, normalizeMessage, type RevokedMessage } from "../messages/chatMessage";
import type { ConversationSummary } from "../messages/chats/ConversationSummary";
import {
  conversationIndex,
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
import type { ImRecipient } from "../messages/recipient";
import type { SessionCore } from "./state/SessionCore";
import { projectStoredMessages, redactConversation, validateImageScope } from "./state/visibility";

const PLAN_TIMEOUT_MS = 1000;

/**
 * The way into the loaded history. Returns undefined when the messages were applied at once, else a
 * promise that settles with them. `isHistoryPage`: a page of older history that a caller awaits; it
 * comes checked, and fails where a live batch would go on without the group whose window is missing.
 */
export function receiveBatch(
  core: SessionCore,
  lease: SessionLease,
  messages: readonly ChatMessage[],
  isHistoryPage = false,
): Promise<void> | undefined {
  if (isHistoryPage) {
    const wait = prepareGroupHistory(core, lease, messages);
    if (wait) return wait.then(() => receiveBatch(core, lease, messages, true));
  } else if (!messages.every(({ recipient }) => core.groupHistory.isKnown(recipient))) {
    return receiveReadable(core, lease, messages);
  }
  return placeBatch(core, lease, messages, isHistoryPage);
}

/**
 * Reads the history windows that the items' groups still lack, and applies what was held back for
 * them. Returns undefined when no window has to be waited for.
 */
export function prepareGroupHistory(
  core: SessionCore,
  lease: SessionLease,
  items: readonly { readonly recipient: ImRecipient }[],
): Promise<void> | undefined {
  const wait = core.groupHistory.prepare(items, lease.signal);
  if (!wait) return undefined;
  return wait
    .finally(() => core.scope.isCurrent(lease) && releaseHeldMessages(core, lease))
    .then(() => {
      core.scope.assertCurrent(lease);
      clearWindowError(core);
    });
}

/** Applies what can be judged now; messages of a group without a window wait for it. */
async function receiveReadable(
  core: SessionCore,
  lease: SessionLease,
  messages: readonly ChatMessage[],
): Promise<void> {
  const checked = checkMessages(core, lease, messages.map(normalizeMessage));
  const readable: ChatMessage[] = [];
  const groups = new Set<string>();
  for (const message of checked) {
    if (core.groupHistory.isKnown(message.recipient)) {
      readable.push(message);
    } else {
      holdMessage(core, message);
      groups.add(message.recipient.id);
    }
  }
  readHeldWindows(core, lease, groups);
  if (readable.length > 0) await placeBatch(core, lease, readable, false);
}

function holdMessage(core: SessionCore, message: ChatMessage): void {
  const { heldMessages } = core.connection;
  const { id } = message.recipient;
  const held = heldMessages.get(id);
  if (held) held.push(message);
  else heldMessages.set(id, [message]);
}

/**
 * Takes in a message that this account is sending. Until the window of its group has been read its confirmation
 * waits, and must not count as missing.
 */
export function mergeOwnMessage(
  core: SessionCore,
  lease: SessionLease,
  message: ChatMessage,
): void {
  const isKnown = core.groupHistory.isKnown(message.recipient);
  if (isKnown || message.status !== "server-confirmed") {
    mergeScopedMessages(core, lease, [message]);
  } else {
    core.scope.assertCurrent(lease);
    holdMessage(core, message);
  }
  const canRead = core.current.phase === "ready";
  if (!isKnown && canRead) readHeldWindows(core, lease, [message.recipient.id]);
}

/** The latest state of a message that waits for its group's window. */
export function findHeldMessage(core: SessionCore, message: ChatMessage): ChatMessage | undefined {
  const held = core.connection.heldMessages.get(message.recipient.id);
  return held?.findLast(({ clientMsgId }) => clientMsgId === message.clientMsgId);
}

/** After a reconnect: asks again for the windows that messages still wait for. */
export function retryHeldMessages(core: SessionCore, lease: SessionLease): void {
  readHeldWindows(core, lease, core.connection.heldMessages.keys());
}

/** Each group waits for its own window only. */
function readHeldWindows(core: SessionCore, lease: SessionLease, groupIds: Iterable<string>): void {
  for (const id of groupIds) {
    const wait = prepareGroupHistory(core, lease, [{ recipient: { kind: "group", id } }]);
    wait?.catch((failure: unknown) => reportUnreadWindow(core, lease, failure));
  }
}

/** The session goes on without the group whose window cannot be read, and says so. */
export function reportUnreadWindow(core: SessionCore, lease: SessionLease, failure: unknown): void {
  if (!core.scope.isCurrent(lease)) return;
  const error = toCoreError(failure);
  // A reading that a reconnect or a new membership has outdated: another one takes its place.
  if (error.code === "STALE_SESSION") return;
  core.connection.unreadWindowError = error;
  core.publish({ backgroundReadError: error });
}

export function clearWindowError(core: SessionCore): void {
  const { heldMessages, unreadWindowError } = core.connection;
  if (!unreadWindowError || heldMessages.size > 0) return;
  core.connection.unreadWindowError = undefined;
  if (core.current.backgroundReadError !== unreadWindowError) return;
  core.publish({ backgroundReadError: undefined });
}

async function releaseHeldMessages(core: SessionCore, lease: SessionLease): Promise<void> {
  const { heldMessages } = core.connection;
  const released: ChatMessage[] = [];
  for (const [id, messages] of heldMessages) {
    if (!core.groupHistory.isKnown({ kind: "group", id })) continue;
    heldMessages.delete(id);
    released.push(...messages);
  }
  if (released.length > 0) await placeBatch(core, lease, released, false);
}

function placeBatch(
  core: SessionCore,
  lease: SessionLease,
  messages: readonly ChatMessage[],
  isHistoryPage: boolean,
): Promise<void> | undefined {
  const worker = core.options.historyWorker;
  if (!worker) {
    mergeScopedMessages(core, lease, messages, isHistoryPage);
    return undefined;
  }
  const epoch = core.readEpoch;
  let planned: readonly ChatMessage[] | undefined;
  return core.historyBatches.add(
    () => {
      core.scope.assertCurrent(lease);
      const loaded = core.current.messages;
      if (messages.length === 0 || !isCanonicalHistory(loaded)) return undefined;
      planned = loaded;
      return withDeadline(() => worker.plan(loaded, messages), {
        timeoutMs: PLAN_TIMEOUT_MS,
        signal: lease.signal,
      });
    },
    (plan) => {
      core.scope.assertCurrent(lease);
      if (isHistoryPage && core.readEpoch !== epoch) {
        throw new CoreError("IM_NOT_READY", "连接状态已变化，请重新加载历史。");
      }
      // A plan fits only the very list that it was made for.
      const usable = planned === core.current.messages ? plan : undefined;
      applyScopedMessages(core, lease, messages, isHistoryPage, usable);
    },
  );
}

/** Applies messages at once, after everything that arrived before them. */
export function mergeScopedMessages(
  core: SessionCore,
  lease: SessionLease,
  messages: readonly ChatMessage[],
  isHistoryPage = false,
): void {
  core.historyBatches.flush();
  applyScopedMessages(core, lease, messages, isHistoryPage);
}

function applyScopedMessages(
  core: SessionCore,
  lease: SessionLease,
  messages: readonly ChatMessage[],
  isHistoryPage: boolean,
  plan?: HistoryPlacement,
): void {
  core.scope.assertCurrent(lease);
  const batch = checkMessages(
    core,
    lease,
    isHistoryPage ? messages : messages.map(normalizeMessage),
  );
  const locatedRevision = core.locatedRevision;
  const revoked = batch.filter((message) => message.kind === "revoked");
  if (revoked.length > 0) rememberRevoked(core, revoked);

  const rest = isHistoryPage ? batch : mergeLocatedMessages(core, batch);
  const projected = projectStoredMessages(core, rest);
  let merged = mergeIntoHistory(
    core,
    projected,
    plan && keepsRows(batch, projected) ? plan : undefined,
  );
  if (revoked.length > 0) merged = projectStoredMessages(core, merged);

  const conversations = reviewRows(core, batch, merged, revoked.length > 0);
  if (
    merged !== core.current.messages ||
    conversations !== core.current.conversations ||
    revoked.length > 0 ||
    core.locatedRevision !== locatedRevision
  ) {
    core.publish({ messages: merged, conversations });
  }
}

function checkMessages(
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
  for (const [key, notice] of ambiguousRevocations) {
    const message = revoked.find((candidate) => revocationMatchesMessage(notice, candidate));
    if (!message) continue;
    revocations.add({ ...notice, conversationId: message.conversationId });
    ambiguousRevocations.delete(key);
  }
  if (locatedMessages.size > 0) core.locatedRevision += 1;
  for (const message of revoked) revocations.remember(message);
}

/** Updates messages that were read outside the loaded history; gives the others. */
function mergeLocatedMessages(
  core: SessionCore,
  batch: readonly ChatMessage[],
): readonly ChatMessage[] {
  const { locatedMessages } = core.connection;
  if (locatedMessages.size === 0) return batch;
  return batch.filter((message) => {
    const key = jsonKey(message.conversationId, message.clientMsgId);
    const located = locatedMessages.get(key);
    if (!located || findHistoryMessage(core.current.messages, message)) return true;
    const [merged = message] = mergeNormalizedMessages([located], [message]);
    locatedMessages.set(key, merged);
    core.locatedRevision += 1;
    return false;
  });
}

/** Nothing was hidden, merged away or moved, so a plan made for the batch still holds. */
function keepsRows(batch: readonly ChatMessage[], projected: readonly ChatMessage[]): boolean {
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
  const updated = mergeKnownHistoryRows(loaded, batch);
  if (!updated) return mergeSessionHistory(loaded, batch);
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
    if (message.kind === "text" && (message.editRevision ?? 0) > 0) {
      editedChats.add(message.conversationId);
    }
  }
  if (!hasRevoked && editedChats.size === 0) return conversations;

  const edits = indexEditedTexts(merged);
  const index = conversationIndex(conversations);
  const positions = hasRevoked
    ? conversations.keys()
    : [...editedChats].flatMap((id) => index.get(id) ?? []);
  const next = [...conversations];
  const changed: number[] = [];
  for (const position of positions) {
    const row = conversations[position];
    const redacted = row && redactConversation(core, row, { edits, previous: row });
    if (!redacted || redacted === row) continue;
    next[position] = redacted;
    changed.push(position);
  }
  const [only] = changed;
  if (only === undefined) return conversations;
  if (changed.length === 1) rememberSingleConversation(conversations, next, only);
  return next;
}
