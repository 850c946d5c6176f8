import { z } from "zod";
import { jsonKey } from "../../lib/jsonKey";
import { CoreError, toCoreError } from "../kernel/CoreError";
import type { SessionLease } from "../kernel/SessionScope";
import { type ChatMessage, normalizeMessage } from "../messages/chatMessage";
import {
  ConversationIdSchema,
  type ConversationSummary,
} from "../messages/chats/ConversationSummary";
import { findSnapshotConversation } from "../messages/chats/snapshotConversations";
import { type ImRecipient, ImRecipientSchema, sameRecipient } from "../messages/recipient";
import { mergeReadConversations } from "./conversationMerge";
import { messageById } from "./history";
import type { ConversationOptionsInput, ConversationsRequest } from "./state/ImClient";
import { clearDeletedConversations, removeDeletedMessages } from "./state/removals";
import { repeatOvertaken } from "./state/repeatOvertaken";
import { connectionChanged, type SessionCore } from "./state/SessionCore";
import { type SessionPage, SessionPageRequestSchema } from "./state/SessionSnapshot";

const ConversationsRequestSchema = SessionPageRequestSchema.extend({
  query: z.string().trim().max(64).optional(),
});

export async function listConversations(
  core: SessionCore,
  request: ConversationsRequest,
): Promise<SessionPage<ConversationSummary>> {
  const lease = core.requireReady();
  const input = ConversationsRequestSchema.parse(request);
  const page = await core.runRead(lease, (assertCurrent) =>
    core.im.listConversations(input, assertCurrent),
  );
  return { ...page, items: await mergeReadConversations(core, lease, page.items) };
}

/** A chat that is not in the list yet is read; undefined for an unknown one. */
export async function loadConversationById(
  core: SessionCore,
  conversationId: string,
): Promise<ConversationSummary | undefined> {
  const lease = core.requireReady();
  const id = ConversationIdSchema.parse(conversationId);
  const known = findSnapshotConversation(core.current.conversations, id);
  if (known) return known;
  const row = await repeatOvertaken(
    () => core.current.phase === "ready",
    () => {
      const reading = core.runRead(lease, () => core.im.loadConversationById?.(id));
      return orListed(core, reading, (listed) => listed.id === id);
    },
  );
  if (!row) return undefined;
  if (row.id !== id) throw new CoreError("INVALID_RESPONSE", "返回的会话与请求不一致。");
  const [listed] = await mergeReadConversations(core, lease, [row]);
  return listed;
}

/** The chat with a user or group, created by the service when there is none. */
export async function openConversation(
  core: SessionCore,
  recipient: ImRecipient,
  options: { isCurrent?: (() => boolean) | undefined } = {},
): Promise<ConversationSummary> {
  const lease = core.requireReady();
  const target = ImRecipientSchema.parse(recipient);
  return repeatOvertaken(
    () => core.current.phase === "ready",
    () => readOpened(core, lease, target, options),
  );
}

async function readOpened(
  core: SessionCore,
  lease: SessionLease,
  target: ImRecipient,
  options: { isCurrent?: (() => boolean) | undefined },
): Promise<ConversationSummary> {
  const epoch = core.readEpoch;
  const isCurrent = () => {
    if (!core.scope.isCurrent(lease)) return false;
    if (core.readEpoch !== epoch || core.current.phase !== "ready") throw connectionChanged();
    return options.isCurrent?.() ?? true;
  };
  const read = core.conversationReads.enqueue(
    () => core.im.openConversation(target, isCurrent),
    isCurrent,
  );
  try {
    const reading = core.runRead(lease, () => read.result);
    const row = await orListed(core, reading, (listed) => sameRecipient(listed.recipient, target));
    if (!isCurrent()) throw new CoreError("REQUEST_CANCELLED", "会话资料查询已取消。");
    if (!sameRecipient(row.recipient, target)) {
      throw new CoreError("INVALID_RESPONSE", "返回的会话与请求对象不一致。");
    }
    const [listed] = await mergeReadConversations(core, lease, [row]);
    // Only the chats of groups that the account has left stay out of the list.
    if (!listed) throw new CoreError("INVALID_GROUP", "你已不在此群。");
    return listed;
  } finally {
    read.cancelQueued();
  }
}

/** In a busy chat each reading is overtaken by a newer row: that one is as good. */
async function orListed<Row>(
  core: SessionCore,
  reading: Promise<Row>,
  isRow: (listed: ConversationSummary) => boolean,
): Promise<Row | ConversationSummary> {
  try {
    return await reading;
  } catch (failure) {
    const isOvertaken = failure instanceof CoreError && failure.code === "IM_NOT_READY";
    const listed = isOvertaken && core.current.conversations.find(isRow);
    if (!listed) throw failure;
    return listed;
  }
}

/** The new unread count arrives with the conversation's next report. */
export async function markConversationRead(
  core: SessionCore,
  conversationId: string,
): Promise<void> {
  // While the line is away the call waits for it, and marks what this device knew.
  const lease = (core.current.phase === "reconnecting" && core.lease) || core.requireReady();
  const id = ConversationIdSchema.parse(conversationId);
  const row = findSnapshotConversation(core.current.conversations, id);
  if (!row) {
    throw new CoreError("INVALID_MESSAGE", "只能更新当前账号中已加载会话的未读状态。");
  }
  const { pendingReads } = core.connection;
  // A call that is on its way marks nothing that has come since.
  const key = jsonKey(id, row.latestMessage?.clientMsgId ?? "");
  let pending = pendingReads.get(key);
  if (pending?.lease !== lease) {
    const started = { lease, task: (async () => core.im.markConversationRead(id))() };
    pendingReads.set(key, started);
    forgetWhenSettled(pendingReads, key, started);
    pending = started;
  }
  const { task } = pending;
  try {
    await core.wait(lease, task);
  } catch (failure) {
    throw toCoreError(failure);
  }
}

const ConversationOptionsSchema = z
  .object({
    conversationId: ConversationIdSchema,
    isPinned: z.boolean().optional(),
    notificationsMuted: z.boolean().optional(),
  })
  .strict()
  .refine((input) => input.isPinned !== undefined || input.notificationsMuted !== undefined);

export async function setConversationOptions(
  core: SessionCore,
  input: ConversationOptionsInput,
): Promise<ConversationSummary> {
  const lease = core.requireReady();
  const options = ConversationOptionsSchema.parse(input);
  const listed = requireListed(core, options.conversationId);
  return conversationAction(core, lease, listed.id, async () => {
    const row = await core.im.setConversationOptions(options);
    core.scope.assertCurrent(lease);
    const applied = (asked: boolean | undefined, is = false) => asked === undefined || asked === is;
    if (
      row.id !== listed.id ||
      !sameRecipient(row.recipient, listed.recipient) ||
      !applied(options.isPinned, row.isPinned) ||
      !applied(options.notificationsMuted, row.notificationsMuted)
    ) {
      throw new CoreError("INVALID_RESPONSE", "聊天设置尚未确认，请重新加载核对。");
    }
    return row;
  });
}

/** Clears the chat's history for this account. */
export async function deleteConversation(core: SessionCore, conversationId: string): Promise<void> {
  const lease = core.requireReady();
  const { id } = requireListed(core, ConversationIdSchema.parse(conversationId));
  const shown = () => core.current.messages.filter((message) => message.conversationId === id);
  if (shown().some(({ status }) => status === "pending" || status === "sending")) {
    throw new CoreError("IM_NOT_READY", "请等待此聊天发送完成后再删除。");
  }
  const before = new Set(shown().map(({ clientMsgId }) => clientMsgId));
  await conversationAction(core, lease, id, async () => {
    const cleared = await core.im.deleteConversation(id);
    core.scope.assertCurrent(lease);
    clearDeletedConversations(core, lease, [id], [cleared]);
    // What was refused before goes with it, also what is not loaded here; what was written meanwhile stays.
    const left = shown().filter(({ status }) => status !== "server-confirmed");
    const refused = left.filter((row) => row.status === "failed" && before.has(row.clientMsgId));
    const isAll = refused.length === left.length;
    const ids = isAll ? undefined : refused.map(({ clientMsgId }) => clientMsgId);
    await core.im.discardMessages?.(id, ids);
    core.scope.assertCurrent(lease);
    removeDeletedMessages(core, lease, refused);
  });
}

export async function deleteMessage(core: SessionCore, message: ChatMessage): Promise<void> {
  const lease = core.requireReady();
  const { scopeKey, conversationId, clientMsgId, sentAtMs } = normalizeMessage(message);
  const stored = messageById(core, conversationId, clientMsgId, sentAtMs);
  if (scopeKey === lease.scope.scopeKey && stored?.status === "failed") {
    await conversationAction(core, lease, conversationId, async () => {
      await core.im.discardMessages?.(conversationId, [clientMsgId]);
      core.scope.assertCurrent(lease);
      removeDeletedMessages(core, lease, [{ conversationId, clientMsgId }]);
      // Where only the answer was lost, others have it: then it shows again, as sent.
      core.connection.deletedMessages.get(conversationId)?.delete(clientMsgId);
    });
    return;
  }
  const sequence = stored?.sequence;
  if (
    scopeKey !== lease.scope.scopeKey ||
    !sequence ||
    stored.status !== "server-confirmed" ||
    stored.kind === "system" ||
    stored.kind === "revoked"
  ) {
    throw new CoreError("INVALID_MESSAGE", "只能删除当前聊天中已确认的消息。");
  }
  await conversationAction(core, lease, conversationId, async () => {
    await core.im.deleteMessage({ scopeKey, conversationId, clientMsgId, sequence });
    core.scope.assertCurrent(lease);
    removeDeletedMessages(core, lease, [{ conversationId, clientMsgId }]);
  });
}

function requireListed(core: SessionCore, id: string): ConversationSummary {
  const row = findSnapshotConversation(core.current.conversations, id);
  if (!row) throw new CoreError("INVALID_MESSAGE", "请先加载当前账号的聊天。");
  return row;
}

/**
 * One change after another for each chat, also while the caller of the last one no longer waits. Whatever fails may
 * have been done all the same: people are told to look before they try again.
 */
async function conversationAction<Result>(
  core: SessionCore,
  lease: SessionLease,
  id: string,
  action: () => Promise<Result>,
): Promise<Result> {
  const actions = core.connection.pendingConversationActions;
  for (let earlier = actions.get(id); earlier; earlier = actions.get(id)) {
    const { task } = earlier;
    await core.run(lease, () => task.catch(() => {}));
  }
  const start = async () => {
    await null;
    core.scope.assertCurrent(lease);
    return action();
  };
  const pending = { lease, task: start() };
  actions.set(id, pending);
  forgetWhenSettled(actions, id, pending);
  try {
    return await core.wait(lease, pending.task);
  } catch (failure) {
    throw toCoreError(failure);
  }
}

function forgetWhenSettled<Entry extends { readonly task: Promise<unknown> }>(
  entries: Map<string, Entry>,
  key: string,
  entry: Entry,
): void {
  const forget = () => {
    if (entries.get(key) === entry) entries.delete(key);
  };
  entry.task.then(forget, forget);
}

export async function changeDirectTyping(
  core: SessionCore,
  conversationId: string,
  peerUserId: string,
  typing: boolean,
): Promise<void> {
  const lease = core.requireReady();
  assertDirectPeer(core, conversationId, peerUserId);
  if (!core.im.changeDirectTyping) throw new CoreError("IM_NOT_READY", "输入状态暂不可用。");
  await core.im.changeDirectTyping(conversationId, peerUserId, typing);
  core.scope.assertCurrent(lease);
}

export async function getDirectTyping(
  core: SessionCore,
  conversationId: string,
  peerUserId: string,
): Promise<boolean> {
  const lease = core.requireReady();
  assertDirectPeer(core, conversationId, peerUserId);
  const typing = await core.im.getDirectTyping?.(conversationId, peerUserId);
  core.scope.assertCurrent(lease);
  return typing ?? false;
}

function assertDirectPeer(core: SessionCore, conversationId: string, peerUserId: string): void {
  const row = findSnapshotConversation(core.current.conversations, conversationId);
  const isPeer = row?.recipient.kind === "user" && row.recipient.id === peerUserId;
  if (!isPeer || peerUserId === core.ownOpenImUserId) {
    throw new CoreError("IM_NOT_READY", "当前单聊已变化。");
  }
}
