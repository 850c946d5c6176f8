import { CoreError, toldRefusal } from "../kernel/CoreError";
import type { ChatMessage, TextMessage } from "../messages/chatMessage";
import type { TextEditRequest } from "../session/state/textEditJournal";
import { isWireRecord } from "./wireChecks";

/** What the home server is asked to do. `groupCreatedAtMs` binds the edit of a group text to its group. */
export function messageEditCommand(
  request: TextEditRequest,
  operationId: string,
  groupCreatedAtMs?: number,
): string {
  const { conversationId, clientMsgId, serverMsgId, sequence, expectedRevision, text } = request;
  return JSON.stringify({
    schemaVersion: 1,
    operationId,
    conversationId,
    clientMsgId,
    serverMsgId,
    sequence,
    expectedRevision,
    text,
    groupCreatedAtMs,
  });
}

/** Whether the record shows this very edit, and no later one. */
export function confirmedTextEdit(
  record: ChatMessage | undefined,
  request: TextEditRequest,
  operationId: string,
): record is TextMessage {
  return (
    record?.kind === "text" &&
    record.scopeKey === request.scopeKey &&
    record.conversationId === request.conversationId &&
    record.clientMsgId === request.clientMsgId &&
    record.serverMsgId === request.serverMsgId &&
    record.sequence === request.sequence &&
    record.editRevision === request.expectedRevision + 1 &&
    record.editOperationId === operationId &&
    record.text === request.text
  );
}

const REFUSALS: readonly number[] = [1001, 1002, 1201, 1202, 1203, 1204];

/** The definite refusal that a failed edit tells of; undefined when its outcome is unknown. */
export function textEditRefusal(failure: unknown): CoreError | undefined {
  const refusal = toldRefusal(failure);
  if (refusal || !isWireRecord(failure)) return refusal;
  const code = "errCode" in failure ? failure.errCode : failure.code;
  const isRefused = REFUSALS.some((refused) => code === refused || code === String(refused));
  return isRefused ? editRejected() : undefined;
}

export function editRejected(): CoreError {
  return new CoreError("INVALID_MESSAGE", "原消息已不可编辑或尚未加载，请返回聊天核对。", {
    serverCode: "EDIT_REJECTED",
  });
}
