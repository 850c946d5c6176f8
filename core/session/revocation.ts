import { jsonKey } from "../../lib/jsonKey";
import { CoreError, toCoreError } from "../kernel/CoreError";
import { type TextMessage, TextMessageSchema, toRevokedMessage } from "../messages/chatMessage";
import { findHistoryMessage } from "../messages/history/sessionHistory";
import { redactCurrent } from "./state/removals";
import type { SessionCore } from "./state/SessionCore";

/** Withdraws an own text. It shows as revoked once the service has confirmed it. */
export async function revokeMessage(core: SessionCore, given: TextMessage): Promise<void> {
  const lease = core.requireReady();
  const message = TextMessageSchema.parse(given);
  const { scopeKey, conversationId, clientMsgId } = message;
  const stored =
    scopeKey === lease.scope.scopeKey
      ? findHistoryMessage(core.current.messages, message)
      : undefined;
  if (
    stored?.kind !== "text" ||
    stored.status !== "server-confirmed" ||
    stored.senderId !== core.ownOpenImUserId ||
    stored.senderId !== message.senderId
  ) {
    throw new CoreError(
      "INVALID_MESSAGE",
      "只能撤回当前账号已加载且已获服务器确认的自己文字消息。",
    );
  }
  const { pendingRevokes } = core.connection;
  const key = jsonKey(scopeKey, conversationId, clientMsgId);
  const earlier = pendingRevokes.get(key);
  if (earlier) {
    throw new CoreError(
      "INVALID_MESSAGE",
      earlier.uncertain
        ? "上次撤回的结果尚未确认，请等待通讯服务返回。"
        : "正在撤回此消息，请等待当前操作完成。",
    );
  }
  const revoked = toRevokedMessage(stored, { revokerId: stored.senderId });
  const task = (async () => {
    await null;
    core.assertReady(lease);
    const result: unknown = await core.im.revokeMessage({ scopeKey, conversationId, clientMsgId });
    if (result !== undefined) {
      throw new CoreError("INVALID_RESPONSE", "撤回操作的确认格式不正确。");
    }
    core.scope.assertCurrent(lease);
    core.connection.revocations.remember(revoked);
    redactCurrent(core, lease);
  })();
  const entry = { lease, uncertain: false };
  pendingRevokes.set(key, entry);
  const forget = () => {
    if (pendingRevokes.get(key) === entry) pendingRevokes.delete(key);
  };
  task.then(forget, forget);
  try {
    await core.wait(lease, task);
  } catch (failure) {
    if (!(failure instanceof CoreError) || failure.code !== "REQUEST_TIMEOUT") {
      throw toCoreError(failure);
    }
    if (pendingRevokes.get(key) === entry) entry.uncertain = true;
    throw new CoreError("REQUEST_TIMEOUT", "撤回操作超时，结果尚未确认，请等待通讯服务返回。");
  }
}
