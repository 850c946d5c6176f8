import { CoreError, GroupSendNotAllowedError } from "../kernel/CoreError";
import type { SessionLease } from "../kernel/SessionScope";
import type { PrivateAttachmentReference } from "../messages/attachments";
import { createReplyReference } from "../messages/chatMessage";
import type { PrivateImageReference } from "../messages/images";
import { type GroupMentions, GroupMentionsSchema } from "../messages/mentionRecords";
import { type ImRecipient, sameRecipient } from "../messages/recipient";
import { type ReplyReference, sameReplyReference } from "../messages/replyReference";
import { canSendGroupText } from "../social/groupPermissions";
import { readSettled } from "../social/groupReadRaces";
import type { GroupDetails } from "../social/groupRecords";
import { getGroupDetails, lookupGroupMembers } from "./groups/groupReads";
import { messageById } from "./history";
import type { SessionCore } from "./state/SessionCore";

/** The quote as the loaded message makes it now; refused when the message is gone or differs. */
export function validatedReply(
  core: SessionCore,
  lease: SessionLease,
  conversationId: string,
  recipient: ImRecipient,
  reply: ReplyReference | undefined,
): ReplyReference | undefined {
  if (!reply) return undefined;
  if (reply.scopeKey !== lease.scope.scopeKey || reply.conversationId !== conversationId) {
    throw invalid("只能引用当前实例账号与同一会话的消息。");
  }
  if (reply.state !== "available") {
    throw invalid("引用的原消息已撤回或暂不可用，请取消引用后重试。");
  }
  const quoted = messageById(core, conversationId, reply.clientMsgId, reply.sentAtMs);
  if (quoted?.kind !== "text" || quoted.status !== "server-confirmed") {
    throw invalid("引用的原消息尚未加载或已撤回，请取消引用后重试。");
  }
  if (!sameRecipient(quoted.recipient, recipient)) {
    throw invalid("引用原消息的会话对象与发送目标不一致。");
  }
  const rebuilt = createReplyReference(quoted);
  if (!sameReplyReference(rebuilt, reply)) throw invalid("引用内容与当前原消息不一致。");
  return rebuilt;
}

export async function assertGroupWritable(
  core: SessionCore,
  lease: SessionLease,
  recipient: ImRecipient,
): Promise<void> {
  if (recipient.kind === "group") await writableGroup(core, lease, recipient.id);
}

async function writableGroup(
  core: SessionCore,
  lease: SessionLease,
  groupId: string,
): Promise<GroupDetails> {
  const details = await readSettled(() => getGroupDetails(core, groupId));
  core.assertReady(lease);
  if (!canSendGroupText(details, Date.now())) throw new GroupSendNotAllowedError();
  return details;
}

export async function assertMentionsWritable(
  core: SessionCore,
  lease: SessionLease,
  recipient: ImRecipient,
  given: GroupMentions | undefined,
): Promise<void> {
  if (!given) return;
  if (!core.connection.groupMentionsSupported || recipient.kind !== "group") {
    throw new CoreError("INVALID_GROUP", "当前服务器尚未启用群提及消息。");
  }
  const mentions = GroupMentionsSchema.parse(given);
  const { selfMember } = await writableGroup(core, lease, recipient.id);
  const mayMentionAll = selfMember?.role === "owner" || selfMember?.role === "admin";
  if (mentions.some(({ kind }) => kind === "all") && !mayMentionAll) {
    throw new CoreError("INVALID_GROUP", "只有群主或管理员可以提及所有人。");
  }
  const userIds = mentions.flatMap((mention) => (mention.kind === "user" ? mention.userId : []));
  if (userIds.length === 0) return;
  const members = await readSettled(() =>
    lookupGroupMembers(core, { groupId: recipient.id, userIds }),
  );
  core.assertReady(lease);
  if (members.length !== userIds.length || members.some(({ state }) => state !== "member")) {
    throw new CoreError("INVALID_GROUP", "选中成员已不在群中，请重新选择。");
  }
}

/** Media of a group belongs to one generation of it. */
export async function assertGroupMediaWritable(
  core: SessionCore,
  lease: SessionLease,
  reference: PrivateImageReference | PrivateAttachmentReference,
): Promise<void> {
  if (reference.schemaVersion === 1) return;
  if (!core.connection.groupMediaSupported) {
    throw new CoreError("IM_NOT_READY", "此服务器尚未开放群媒体。");
  }
  const details = await readSettled(() => getGroupDetails(core, reference.groupId));
  core.assertReady(lease);
  const isTarget = details.createdAtMs === reference.groupCreatedAtMs;
  if (!isTarget || !canSendGroupText(details, Date.now())) {
    throw new CoreError("INVALID_GROUP", "群媒体目标已变化或当前不能在此群发言，请刷新群资料。");
  }
}

function invalid(message: string): CoreError {
  return new CoreError("INVALID_MESSAGE", message);
}
