import { CoreError } from "../../core/kernel/CoreError";
import type { ChatMessage } from "../../core/messages/chatMessage";
import type { ImRecipient } from "../../core/messages/recipient";
import type { OpenImMessage } from "../../core/openim/library/records";
import { MESSAGE_EDIT_EXTENSION } from "../../core/openim/library/values";
import {
  confirmedTextEdit,
  editRejected,
  messageEditCommand,
  textEditRefusal,
} from "../../core/openim/messageEdits";
import { refusedOutcome } from "../../core/openim/wireChecks";
import type { TextEditRequest } from "../../core/session/state/textEditJournal";
import { getGroupDetails } from "./groups/groups";
import { findRawMessage } from "./messages";
import type { AdapterCore } from "./state/AdapterCore";

/** Asks the home server to change an own text, and resolves once its record shows the change. */
export async function editTextMessage(
  core: AdapterCore,
  request: TextEditRequest,
): Promise<ChatMessage> {
  const { generation } = core.requireSession();
  // What can't be looked up now can't be edited now.
  const held = await findEditable(core, request).catch(() => undefined);
  core.assertCurrent(generation);
  if (held?.status !== "server-confirmed") {
    throw new CoreError("INVALID_MESSAGE", "消息暂不可编辑，请重新同步。", {
      serverCode: "EDIT_NOT_SUBMITTED",
    });
  }
  if (core.known.editOperations.has(JSON.stringify(request)))
    return reconcileTextEdit(core, request);
  const operationId = request.clientOperationId ?? core.device.randomUuid();
  await sendEdit(core, request, operationId, held.recipient);
  const record = await readBack(core, held);
  if (!confirmedTextEdit(record, request, operationId)) {
    throw new Error("编辑结果尚未确认，请重新同步。");
  }
  return settled(core, request, record);
}

/**
 * Looks whether an edit of unknown outcome took effect. One that never arrived goes out once more, under the
 * operation id that it had: the home server carries out each operation once.
 */
export async function reconcileTextEdit(
  core: AdapterCore,
  request: TextEditRequest,
): Promise<ChatMessage> {
  const { generation } = core.requireSession();
  const operationId =
    request.clientOperationId ?? core.known.editOperations.get(JSON.stringify(request));
  const held = await findEditable(core, request);
  core.assertCurrent(generation);
  const text = "尚未确认消息编辑结果，请重新同步。";
  if (!operationId || !held) throw new CoreError("INVALID_MESSAGE", text);
  let record = await readBack(core, held);
  if (record && (record.editRevision ?? 0) === request.expectedRevision) {
    await sendEdit(core, request, operationId, held.recipient);
    record = await readBack(core, held);
  }
  if (confirmedTextEdit(record, request, operationId)) return settled(core, request, record);
  // Another edit has taken the place that this one was made for: it can't take effect any more.
  if ((record?.editRevision ?? 0) > request.expectedRevision) throw editRejected();
  throw new CoreError("INVALID_RESPONSE", text);
}

function settled(core: AdapterCore, request: TextEditRequest, record: ChatMessage): ChatMessage {
  core.known.editOperations.delete(JSON.stringify(request));
  return record;
}

async function sendEdit(
  core: AdapterCore,
  request: TextEditRequest,
  operationId: string,
  recipient: ImRecipient,
): Promise<void> {
  const { sdk, generation } = core.requireSession();
  const message = await createCommand(core, request, operationId, recipient);
  core.assertCurrent(generation);
  const entry = JSON.stringify(request);
  core.known.editOperations.set(entry, operationId);
  try {
    const answer = await core.nativeMutation(() =>
      sdk.sendMessageNotOss({
        recvID: recipient.kind === "user" ? recipient.id : "",
        groupID: recipient.kind === "group" ? recipient.id : "",
        message,
        isOnlineOnly: true,
      }),
    );
    if (refusedOutcome(answer)) throw answer;
  } catch (failure) {
    const refusal = textEditRefusal(failure);
    if (!refusal) throw failure;
    core.known.editOperations.delete(entry);
    throw refusal;
  }
  core.assertCurrent(generation);
}

/** The own text that the request names. One that the adapter does not hold is looked up. */
async function findEditable(
  core: AdapterCore,
  request: TextEditRequest,
): Promise<ChatMessage | undefined> {
  const { conversationId, clientMsgId, scopeKey } = request;
  if (!core.messageMutations || scopeKey !== core.scope?.scopeKey) return undefined;
  const message =
    core.authority?.projection.get(conversationId, clientMsgId) ??
    core.known.messageState.get(conversationId, clientMsgId) ??
    (await findRawMessage(core, conversationId, clientMsgId)).message;
  const isOwn =
    message.kind === "text" &&
    message.senderId === core.imUserId &&
    message.serverMsgId === request.serverMsgId &&
    message.sequence === request.sequence;
  return isOwn ? message : undefined;
}

async function createCommand(
  core: AdapterCore,
  request: TextEditRequest,
  operationId: string,
  recipient: ImRecipient,
): Promise<OpenImMessage> {
  const { sdk, generation } = core.requireSession();
  try {
    const group =
      recipient.kind === "group" ? await getGroupDetails(core, recipient.id) : undefined;
    core.assertCurrent(generation);
    return await core.nativeCall(() =>
      sdk.createCustomMessage({
        extension: MESSAGE_EDIT_EXTENSION,
        description: "",
        data: messageEditCommand(request, operationId, group?.createdAtMs),
      }),
    );
  } catch {
    throw new CoreError("IM_FAILURE", "通讯操作失败，请重试。", {
      serverCode: "EDIT_NOT_SUBMITTED",
    });
  }
}

/** The message as the home server knows it now; undefined when it does not know it. */
async function readBack(core: AdapterCore, held: ChatMessage): Promise<ChatMessage | undefined> {
  const { generation, authority } = core;
  const [record] = (await authority?.refresh([held])) ?? [];
  core.assertCurrent(generation);
  return record;
}
