/*
 * Fits the general journal to text edits by supplying its limits, validation and the way to find
 * account, target and operation in a request, then adds a source of operation ids.
 */
import {
  MAX_PENDING_TEXT_EDITS,
  PersistedTextEditSchema,
  type TextEditJournal,
} from "../../../core/session/state/textEditJournal";
import { jsonKey } from "../../../lib/jsonKey";
import { createNativeJournal, type JournalDevice } from "./nativeJournal";

/** Message edits whose outcome is unknown. */
export function createNativeTextEditJournal(device: JournalDevice): TextEditJournal {
  const journal = createNativeJournal(
    {
      prefix: "velmar.text-edits.v1.",
      limit: MAX_PENDING_TEXT_EDITS,
      maxChunks: 512,
      failure: "尚未确认消息编辑结果，请重新同步。",
      parse: (value) => PersistedTextEditSchema.parse(value),
      accountOf: ({ request }) => request.scopeKey,
      // Conversation and message id together, so edits of two messages in one conversation can be
      // pending side by side.
      targetOf: ({ request }) => jsonKey(request.conversationId, request.clientMsgId),
      operationOf: ({ request }) => request.clientOperationId,
    },
    device,
  );
  return { ...journal, createOperationId: device.randomUuid };
}
