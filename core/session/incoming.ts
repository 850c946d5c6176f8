import { toCoreError } from "../kernel/CoreError";
import type { SessionLease } from "../kernel/SessionScope";
import { type ChatMessage, normalizeMessage } from "../messages/chatMessage";
import type { ImRecipient } from "../messages/recipient";
import { type BatchKind, checkMessages, mergeScopedMessages, placeBatch } from "./placeMessages";
import type { SessionCore } from "./state/SessionCore";

const FIRST_RETRY_MS = 1000;
const LONGEST_RETRY_MS = 60_000;

/**
 * The way into the loaded history. Returns undefined when the messages were applied at once, else a
 * promise that settles with them. A page fails where others go on without the group whose window is missing.
 */
export function receiveBatch(
  core: SessionCore,
  lease: SessionLease,
  messages: readonly ChatMessage[],
  kind: BatchKind = "live",
): Promise<void> | undefined {
  if (kind === "page") {
    const wait = prepareGroupHistory(core, lease, messages);
    if (wait) return wait.then(() => receiveBatch(core, lease, messages, kind));
  } else if (!messages.every(({ recipient }) => core.groupHistory.isKnown(recipient))) {
    return receiveReadable(core, lease, messages, kind);
  }
  return placeBatch(core, lease, messages, kind);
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
  kind: BatchKind,
): Promise<void> {
  const checked = checkMessages(core, lease, messages.map(normalizeMessage));
  const readable: ChatMessage[] = [];
  const groups = new Set<string>();
  for (const message of checked) {
    if (core.groupHistory.isKnown(message.recipient)) {
      readable.push(message);
    } else if (kind === "live" || findHeldMessage(core, message)) {
      holdMessage(core, message);
      groups.add(message.recipient.id);
    }
  }
  readHeldWindows(core, lease, groups);
  if (readable.length > 0) await placeBatch(core, lease, readable, kind);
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
    wait?.catch((failure: unknown) => {
      reportUnreadWindow(core, lease, failure);
      retryLater(core, lease);
    });
  }
}

/** Messages wait no longer than it takes: a connection that holds would never ask again by itself. */
function retryLater(core: SessionCore, lease: SessionLease): void {
  const { connection } = core;
  if (!core.scope.isCurrent(lease) || connection.heldTimer || connection.heldMessages.size === 0) {
    return;
  }
  const { heldRetryMs = FIRST_RETRY_MS } = connection;
  connection.heldTimer = setTimeout(() => {
    connection.heldTimer = undefined;
    connection.heldRetryMs = Math.min(heldRetryMs * 2, LONGEST_RETRY_MS);
    // After a lost connection they are asked for anyway.
    if (core.current.phase === "ready") retryHeldMessages(core, lease);
  }, heldRetryMs);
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
  if (heldMessages.size === 0) core.connection.heldRetryMs = undefined;
  if (released.length > 0) await placeBatch(core, lease, released, "live");
}
