import { CoreError, toCoreError, toldRefusal } from "../kernel/CoreError";
import type { SessionLease } from "../kernel/SessionScope";
import {
  type ChatMessage,
  normalizeMessage,
  type TextMessage,
  TextMessageSchema,
} from "../messages/chatMessage";
import { sameGroupMentions } from "../messages/mentionRecords";
import { sameRecipient } from "../messages/recipient";
import { messageById } from "./history";
import { mergeScopedMessages } from "./placeMessages";
import type { StoredTextEdit } from "./state/ConnectionState";
import type { SessionCore } from "./state/SessionCore";
import {
  MAX_PENDING_TEXT_EDITS,
  PersistedTextEditSchema,
  TextEditOperationIdSchema,
  type TextEditReceipt,
  type TextEditRequest,
  textEditKey,
} from "./state/textEditJournal";
import { unconfirmedEdit } from "./textEditRestore";

/** Besides what the server refuses, these say for certain that the edit did not take effect. */
const REFUSALS: ReadonlySet<string | undefined> = new Set(["EDIT_REJECTED", "EDIT_NOT_SUBMITTED"]);

/** What is known of the message's latest edit, unless the caller already holds the edited version. */
export function textEditReceipt(
  core: SessionCore,
  message: TextMessage,
): TextEditReceipt | undefined {
  const { lease } = core;
  if (!lease || message.scopeKey !== core.current.scope?.scopeKey) return undefined;
  const edit = core.connection.textEdits.get(textEditKey(message));
  if (!edit || edit.lease !== lease || edit.state === "rejected") return undefined;
  const isSeen = revisionOf(message) > edit.request.expectedRevision;
  if (edit.state === "confirmed" && isSeen) return undefined;
  const { state, running, checking } = edit;
  const baseline = TextMessageSchema.parse(edit.baseline);
  return { baseline, request: { ...edit.request }, state, running, checking };
}

/** Replaces the text of an own message, unless someone edited the version that the user saw. */
export async function editTextMessage(
  core: SessionCore,
  given: TextMessage,
  text: string,
): Promise<TextMessage> {
  const lease = core.requireReady();
  const message = TextMessageSchema.parse(given);
  const { loaded, serverMsgId, sequence } = editableMessage(core, lease, message);
  TextMessageSchema.parse({ ...loaded, text });
  reserveReceipt(core, message);

  const { conversationId, clientMsgId } = loaded;
  const journal = core.options.textEditJournal;
  const request: TextEditRequest = {
    scopeKey: lease.scope.scopeKey,
    conversationId,
    clientMsgId,
    serverMsgId,
    sequence,
    expectedRevision: revisionOf(message),
    text,
    ...(journal && {
      clientOperationId: TextEditOperationIdSchema.parse(journal.createOperationId()),
    }),
  };
  const edit: StoredTextEdit = {
    lease,
    baseline: { ...loaded, text: message.text, editRevision: revisionOf(message) },
    request,
    state: "pending",
    running: true,
    checking: false,
  };
  core.connection.textEdits.set(textEditKey(message), edit);
  core.publish();

  const submission = submitEdit(core, edit, loaded);
  try {
    return await core.wait(lease, submission);
  } catch (failure) {
    if (core.scope.isCurrent(lease) && edit.running && edit.state === "pending") {
      edit.state = "uncertain";
      core.publish();
    }
    throw toCoreError(failure);
  }
}

/** The session's own copy, with what the service needs to find the message. */
function editableMessage(
  core: SessionCore,
  lease: SessionLease,
  message: TextMessage,
): { loaded: TextMessage; serverMsgId: string; sequence: number } {
  const loaded =
    message.scopeKey === lease.scope.scopeKey
      ? messageById(core, message.conversationId, message.clientMsgId, message.sentAtMs)
      : undefined;
  if (
    loaded?.kind === "text" &&
    loaded.status === "server-confirmed" &&
    loaded.senderId === core.ownOpenImUserId &&
    loaded.senderId === message.senderId &&
    loaded.serverMsgId &&
    loaded.sequence &&
    revisionOf(loaded) <= revisionOf(message) + 1
  ) {
    return { loaded, serverMsgId: loaded.serverMsgId, sequence: loaded.sequence };
  }
  throw new CoreError(
    "INVALID_MESSAGE",
    "只能编辑当前账号已确认的自己文字消息，请重新加载后重试。",
  );
}

/** Refuses an edit beside an unsettled one, and makes room for one receipt more. */
function reserveReceipt(core: SessionCore, message: TextMessage): void {
  const { textEdits } = core.connection;
  const earlier = textEdits.get(textEditKey(message));
  if (earlier) {
    if (!isSettled(earlier)) {
      throw new CoreError(
        "INVALID_MESSAGE",
        "上次操作结果尚未确认。已保留原请求，请先核对，避免重复提交。",
      );
    }
    if (earlier.state === "confirmed" && revisionOf(message) <= earlier.request.expectedRevision) {
      throw new CoreError("INVALID_MESSAGE", "尚未确认消息编辑结果，请重新同步。");
    }
    return;
  }
  if (textEdits.size < MAX_PENDING_TEXT_EDITS) return;
  const oldest = [...textEdits].find(([, edit]) => isSettled(edit));
  if (!oldest) throw new CoreError("INVALID_MESSAGE", "请先核对尚未确认的编辑结果。");
  textEdits.delete(oldest[0]);
}

function isSettled({ state, running, checking }: StoredTextEdit): boolean {
  return !running && !checking && (state === "confirmed" || state === "rejected");
}

/** Writes the edit down, sends it, and settles its receipt, also after the caller stopped waiting. */
async function submitEdit(
  core: SessionCore,
  edit: StoredTextEdit,
  loaded: TextMessage,
): Promise<TextMessage> {
  const { lease, baseline, request } = edit;
  const journal = core.options.textEditJournal;
  let submitted = false;
  try {
    if (journal) {
      const record = PersistedTextEditSchema.parse({ version: 1, baseline, request });
      await journal.save(lease.scope, record);
      core.assertReady(lease);
    }
    submitted = true;
    const result = await core.im.editTextMessage(request);
    return await confirmEdit(core, edit, loaded, result);
  } catch (failure) {
    if (core.scope.isCurrent(lease)) {
      edit.state = "uncertain";
      if (!submitted || isRefusal(failure)) await rejectEdit(core, edit);
    }
    throw failure;
  } finally {
    edit.running = false;
    if (core.scope.isCurrent(lease)) core.publish();
  }
}

function isRefusal(failure: unknown): boolean {
  if (!(failure instanceof CoreError)) return false;
  return REFUSALS.has(failure.serverCode) || toldRefusal(failure) !== undefined;
}

/** It did not take effect and never will: the message is free for another edit. */
async function rejectEdit(core: SessionCore, edit: StoredTextEdit): Promise<void> {
  await forgetIntent(core, edit);
  edit.state = "rejected";
}

async function forgetIntent(core: SessionCore, { lease, request }: StoredTextEdit): Promise<void> {
  if (request.clientOperationId === undefined) return;
  await core.options.textEditJournal?.remove(lease.scope, request.clientOperationId);
  core.scope.assertCurrent(lease);
}

async function confirmEdit(
  core: SessionCore,
  edit: StoredTextEdit,
  message: TextMessage,
  result: ChatMessage,
): Promise<TextMessage> {
  const edited = acceptTextEdit(core, edit.lease, message, edit.request, result);
  await forgetIntent(core, edit);
  core.scope.assertCurrent(edit.lease);
  edit.state = "confirmed";
  return edited;
}

/** Only the asked-for text, one revision on and made by this very edit, confirms it. */
function acceptTextEdit(
  core: SessionCore,
  lease: SessionLease,
  message: TextMessage,
  request: TextEditRequest,
  result: ChatMessage,
): TextMessage {
  core.scope.assertCurrent(lease);
  const edited = readAnswer(result);
  if (
    edited.kind !== "text" ||
    edited.status !== "server-confirmed" ||
    edited.scopeKey !== message.scopeKey ||
    edited.conversationId !== message.conversationId ||
    edited.clientMsgId !== message.clientMsgId ||
    edited.serverMsgId !== message.serverMsgId ||
    edited.sequence !== message.sequence ||
    edited.senderId !== message.senderId ||
    !sameRecipient(edited.recipient, message.recipient) ||
    edited.text !== request.text ||
    !sameGroupMentions(edited.mentions, message.mentions) ||
    revisionOf(edited) !== request.expectedRevision + 1 ||
    (request.clientOperationId !== undefined &&
      edited.editOperationId !== request.clientOperationId)
  ) {
    throw unconfirmedEdit();
  }
  mergeScopedMessages(core, lease, [edited], "update");
  return edited;
}

function readAnswer(result: ChatMessage): ChatMessage {
  try {
    return normalizeMessage(result);
  } catch {
    throw unconfirmedEdit();
  }
}

/** Looks whether an edit of unknown outcome took effect; one that never arrived is made now. */
export async function reconcileTextEdit(
  core: SessionCore,
  given: TextMessage,
): Promise<TextMessage> {
  const lease = core.requireReady();
  const message = TextMessageSchema.parse(given);
  const edit = core.connection.textEdits.get(textEditKey(message));
  const { im } = core;
  if (
    message.scopeKey !== lease.scope.scopeKey ||
    !edit ||
    edit.state === "rejected" ||
    edit.baseline.senderId !== core.ownOpenImUserId ||
    !im.reconcileTextEdit
  ) {
    throw new CoreError("INVALID_MESSAGE", "尚未确认消息编辑结果，请重新同步。");
  }
  if (edit.running || edit.checking) {
    throw new CoreError("IM_NOT_READY", "请等待当前操作完成。");
  }
  edit.checking = true;
  core.publish();
  const check = async () => {
    try {
      const result = await im.reconcileTextEdit?.(edit.request);
      return await confirmEdit(core, edit, edit.baseline, result as ChatMessage);
    } catch (failure) {
      if (isRefusal(failure) && core.scope.isCurrent(lease)) await rejectEdit(core, edit);
      throw failure;
    } finally {
      edit.checking = false;
      if (core.scope.isCurrent(lease)) core.publish();
    }
  };
  try {
    return await core.run(lease, check);
  } catch (failure) {
    throw toCoreError(failure);
  }
}

function revisionOf(message: TextMessage): number {
  return message.editRevision ?? 0;
}
