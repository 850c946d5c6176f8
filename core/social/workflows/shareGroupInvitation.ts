import {
  CoreError,
  GroupSendNotAllowedError,
  toCoreError,
  toldRefusal,
} from "../../kernel/CoreError";
import type { ConversationSummary } from "../../messages/chats/ConversationSummary";
import { untilBack } from "../../session/comingBack";
import type { SessionController } from "../../session/SessionController";
import {
  type GroupInvitation,
  groupInvitationLink,
  type InvitationShareResult,
} from "../contacts/groupInvitationLink";
import { canReadGroupMembers } from "../groupPermissions";
import { readSettled } from "../groupReadRaces";
import type { GroupDetails } from "../groupRecords";
import { bindSession } from "./sessionBinding";

export type InvitationSendStatus =
  | InvitationShareResult
  /** The chat with the friend could not be opened. */
  | { readonly status: "not-sent"; readonly cause: unknown };

export type InvitedChat = Pick<ConversationSummary, "id" | "recipient">;

type SharingSession = Pick<
  SessionController,
  "snapshot" | "subscribe" | "getGroupDetails" | "sendText"
>;

/** Chats that one invitation may be sent to at once. */
export const MAX_SHARED_CHATS = 50;

/** Sends the invitation into the chats, one after another, and tells how each of them went. */
export async function shareGroupInvitation(
  session: SharingSession,
  invitation: GroupInvitation,
  chats: readonly InvitedChat[],
  onResult?: (result: InvitationShareResult) => void,
): Promise<InvitationShareResult[]> {
  const isCountable = chats.length >= 1 && chats.length <= MAX_SHARED_CHATS;
  if (!isCountable || new Set(chats.map(({ id }) => id)).size !== chats.length) {
    throw new Error("请选择1至50个对话。");
  }
  const { scope, isCurrent } = bindSession(session);
  const assertWanted = () => {
    const isWanted = scope?.instanceId === invitation.instanceId && isCurrent();
    if (!isWanted) throw new Error("操作已取消。");
  };
  assertWanted();
  const group = await readInvitedGroup(session, invitation, assertWanted);
  if (!canReadGroupMembers(group) || group.createdAtMs !== invitation.groupCreatedAtMs) {
    throw new Error("群邀请已失效。");
  }
  const text = groupInvitationLink({ ...invitation, name: group.name });
  const results: InvitationShareResult[] = [];
  for (const chat of chats) {
    await untilBack(session);
    assertWanted();
    const result = await sendInto(session, chat, text);
    assertWanted();
    results.push(result);
    onResult?.(result);
  }
  return results;
}

async function readInvitedGroup(
  session: SharingSession,
  { groupId }: GroupInvitation,
  assertWanted: () => void,
): Promise<GroupDetails> {
  let group: GroupDetails;
  try {
    group = await readSettled(() => session.getGroupDetails(groupId));
  } catch (failure) {
    assertWanted();
    const isSignInEnd =
      failure instanceof CoreError &&
      (failure.code === "AUTH_REQUIRED" || failure.code === "STALE_SESSION");
    if (isSignInEnd) throw failure;
    throw new CoreError(
      "GROUP_INVITATION_READ_FAILED",
      "暂时无法核对群资料，邀请尚未发送。请再点一次发送。",
    );
  }
  assertWanted();
  return group;
}

/** Only a refusal says that nothing arrived. */
async function sendInto(
  session: SharingSession,
  { id: conversationId, recipient }: InvitedChat,
  text: string,
): Promise<InvitationShareResult> {
  try {
    const message = await session.sendText({ conversationId, recipient, text });
    const isConfirmed = message.kind === "text" && message.status === "server-confirmed";
    return { status: isConfirmed ? "confirmed" : "unconfirmed", conversationId };
  } catch (failure) {
    return failure instanceof GroupSendNotAllowedError || toldRefusal(failure)
      ? { status: "rejected", conversationId, error: toCoreError(failure) }
      : { status: "unconfirmed", conversationId };
  }
}
