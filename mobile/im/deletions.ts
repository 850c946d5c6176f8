import { sameRecipient } from "../../core/messages/recipient";
import { ImDeleteMessageSchema, parseOpenImDeletion } from "../../core/openim/conversationRecords";
import type { ClearedHistory, MessageKey } from "../../core/session/state/ImClient";
import { readConversationClearBoundaries } from "./clearBoundaries";
import { loadedRecipient, resolveConversation } from "./conversations";
import { findRawMessage } from "./messages";
import type { AdapterCore } from "./state/AdapterCore";
import { requestService } from "./state/serviceRequest";

/** Deletes for this account, on all of its devices, and for nobody else. */
const DELETE_FOR_SELF = { isSyncSelf: true, isSyncOther: false };

export async function deleteConversation(
  core: AdapterCore,
  conversationId: string,
): Promise<ClearedHistory> {
  const { imUserId, generation } = core.requireSession();
  if (!core.admissionSession || conversationId === "") throw new Error("请先加载当前账号的会话。");
  const recipient = loadedRecipient(core, conversationId);
  const clearedBefore = core.known.clearedThroughSequences.get(conversationId);
  const request = requestService(core, {
    path: "/msg/clear_conversation_msg",
    body: {
      userID: imUserId,
      conversationIDs: [conversationId],
      deleteSyncOpt: DELETE_FOR_SELF,
    },
    signal: core.conversationActionsAbort.signal,
  });
  // The answer may be lost, and the chat be cleared all the same.
  const failure = await failureOf(request);
  core.assertCurrent(generation);
  const [boundary] = await readConversationClearBoundaries(
    core,
    [{ conversationId, recipient }],
    true,
  );
  const isCleared =
    boundary && (!failure || boundary.throughSequence > (clearedBefore ?? Infinity));
  if (!isCleared) throw failure ?? new Error("操作结果尚未确认，请恢复连接后重新检查。");
  core.assertCurrent(generation);
  core.emit({
    type: "conversations-deleted",
    conversationIds: [conversationId],
    clearedThrough: [boundary],
  });
  return boundary;
}

export async function deleteMessage(
  core: AdapterCore,
  input: MessageKey & { sequence: number },
): Promise<void> {
  const { scopeKey, conversationId, clientMsgId, sequence } = ImDeleteMessageSchema.parse(input);
  const { scope, imUserId, generation } = core.requireSession();
  const isOwn =
    core.admissionSession &&
    scopeKey === scope.scopeKey &&
    core.known.recipients.has(conversationId);
  if (!isOwn) throw new Error("消息不属于当前实例账号或会话。");

  const { message } = await findRawMessage(core, conversationId, clientMsgId);
  core.assertCurrent(generation);
  if (message.status !== "server-confirmed" || message.sequence !== sequence) {
    throw new Error("原消息已变化，请重新同步后删除。");
  }
  const request = requestService(core, {
    path: "/msg/delete_msgs",
    body: {
      userID: imUserId,
      conversationID: conversationId,
      seqs: [sequence],
      deleteSyncOpt: DELETE_FOR_SELF,
    },
    signal: core.conversationActionsAbort.signal,
  });
  const failure = await failureOf(request);
  core.assertCurrent(generation);
  if (failure && !(await isGone(core, conversationId, clientMsgId))) throw failure;
  core.assertCurrent(generation);
  forgetMessage(core, conversationId, clientMsgId);
  core.emit({ type: "messages-deleted", messages: [{ conversationId, clientMsgId, sequence }] });
}

async function failureOf(request: Promise<unknown>): Promise<unknown> {
  try {
    await request;
    return undefined;
  } catch (failure) {
    return failure;
  }
}

/** Looks for a message that was there a moment ago. */
async function isGone(
  core: AdapterCore,
  conversationId: string,
  clientMsgId: string,
): Promise<boolean> {
  const { sdk } = core.requireSession();
  const lookups = [{ conversationID: conversationId, clientMsgIDList: [clientMsgId] }];
  const found = await core.nativeCall(() => sdk.findMessageList(lookups)).catch(() => undefined);
  return found?.totalCount === 0;
}

/** Own messages that the service never confirmed lie on this device alone. */
export async function discardMessages(
  core: AdapterCore,
  conversationId: string,
  clientMsgIds?: readonly string[],
): Promise<void> {
  const { sdk, generation } = core.requireSession();
  const ids = clientMsgIds && { clientMsgIDList: [...clientMsgIds] };
  await core.nativeCall(() => sdk.discardMessages({ conversationID: conversationId, ...ids }));
  core.assertCurrent(generation);
  for (const id of clientMsgIds ?? []) core.known.rawMessages.delete(id);
}

/** A deletion that another device of the account, or the service, made. */
export async function receiveDeletedMessage(
  core: AdapterCore,
  value: unknown,
  generation: number,
): Promise<void> {
  core.assertCurrent(generation);
  const notice = parseOpenImDeletion(value, core.imUserId ?? "");
  const { clientMsgId, recipient, sequence } = notice;
  const conversationId = await resolveConversation(core, recipient);
  core.assertCurrent(generation);
  if (notice.conversationId !== undefined && notice.conversationId !== conversationId) {
    throw new Error("删除通知的会话身份不一致。");
  }
  const known = core.known.recipients.get(conversationId);
  if (known && !sameRecipient(known, recipient)) throw new Error("删除通知不属于原始会话。");
  core.known.recipients.set(conversationId, recipient);
  forgetMessage(core, conversationId, clientMsgId);
  core.emit({
    type: "messages-deleted",
    messages: [{ conversationId, clientMsgId, ...(sequence !== undefined && { sequence }) }],
  });
}

function forgetMessage(core: AdapterCore, conversationId: string, clientMsgId: string): void {
  core.known.rawMessages.delete(clientMsgId);
  core.known.messageState.quoteUnavailable(conversationId, clientMsgId);
  core.authority?.projection.forget(conversationId, clientMsgId);
}
