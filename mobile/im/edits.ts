import {
  type ChatMessage,
  CoreError,
  confirmedTextEdit,
  type ImRecipient,
  MESSAGE_EDIT_EXTENSION,
  type MessageAuthoritySession,
  messageEditCommand,
  type OpenImMessage,
  refusedOutcome,
  type TextEditRequest,
  textEditRefusal,
} from "../../core";
import { getGroupDetails } from "./groups/groups";
import type { AdapterCore } from "./state/AdapterCore";

/** Asks the home server to change an own text, and resolves once its record shows the change. */
export async function editTextMessage(
  core: AdapterCore,
  request: TextEditRequest,
): Promise<ChatMessage> {
  const { sdk, generation } = core.requireSession();
  const { authority } = core;
  const held = editable(core, authority, request);
  if (!authority || held?.status !== "server-confirmed") {
    throw new CoreError("INVALID_MESSAGE", "消息暂不可编辑，请重新同步。", {
      serverCode: "EDIT_NOT_SUBMITTED",
    });
  }
  const entry = JSON.stringify(request);
  if (core.editOperations.has(entry)) return reconcileTextEdit(core, request);

  const operationId = request.clientOperationId ?? core.device.randomUuid();
  const message = await createCommand(core, request, operationId, held.recipient);
  core.assertCurrent(generation);
  core.editOperations.set(entry, operationId);
  const { recipient } = held;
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
    core.editOperations.delete(entry);
    throw refusal;
  }
  core.assertCurrent(generation);
  const record = await readBack(core, authority, held, request, operationId);
  if (!record) throw new Error("编辑结果尚未确认，请重新同步。");
  return record;
}

/** Looks whether an edit of unknown outcome took effect. Sends nothing. */
export async function reconcileTextEdit(
  core: AdapterCore,
  request: TextEditRequest,
): Promise<ChatMessage> {
  core.requireSession();
  const { authority } = core;
  const operationId = request.clientOperationId ?? core.editOperations.get(JSON.stringify(request));
  const held = editable(core, authority, request);
  const text = "尚未确认消息编辑结果，请重新同步。";
  if (!operationId || !authority || !held) throw new CoreError("INVALID_MESSAGE", text);
  const record = await readBack(core, authority, held, request, operationId);
  if (!record) throw new CoreError("INVALID_RESPONSE", text);
  return record;
}

/** The own text that the request names, as the authority holds it. */
function editable(
  core: AdapterCore,
  authority: MessageAuthoritySession | undefined,
  request: TextEditRequest,
): ChatMessage | undefined {
  const held = authority?.projection.get(request.conversationId, request.clientMsgId);
  const isOwn =
    core.messageMutations &&
    request.scopeKey === core.scope?.scopeKey &&
    held?.kind === "text" &&
    held.senderId === core.imUserId &&
    held.serverMsgId === request.serverMsgId &&
    held.sequence === request.sequence;
  return isOwn ? held : undefined;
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

async function readBack(
  core: AdapterCore,
  authority: MessageAuthoritySession,
  held: ChatMessage,
  request: TextEditRequest,
  operationId: string,
): Promise<ChatMessage | undefined> {
  const { generation } = core;
  await authority.refresh([held]);
  core.assertCurrent(generation);
  const record = authority.projection.get(request.conversationId, request.clientMsgId);
  if (!confirmedTextEdit(record, request, operationId)) return undefined;
  core.editOperations.delete(JSON.stringify(request));
  return record;
}
