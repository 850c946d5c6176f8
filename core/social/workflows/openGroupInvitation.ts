import { CoreError } from "../../kernel/CoreError";
import type { ConversationSummary } from "../../messages/chats/ConversationSummary";
import type { SessionController } from "../../session/SessionController";
import type { GroupInvitation } from "../contacts/groupInvitationLink";
import { readSettled } from "../groupReadRaces";
import type { GroupDetails } from "../groupRecords";
import { bindSession } from "./sessionBinding";

export type GroupInvitationOpenResult =
  | { readonly kind: "chat"; readonly conversation: ConversationSummary }
  /** Not a member: the page that asks to join should follow. */
  | { readonly kind: "application"; readonly groupId: string };

type OpeningSession = Pick<
  SessionController,
  "snapshot" | "getGroupDetails" | "getGroupMutationState" | "requestJoinGroup" | "openConversation"
>;

/** Leads from a tapped invitation to the group's chat, joining first where anyone may join. */
export async function openGroupInvitation(
  session: OpeningSession,
  invitation: GroupInvitation,
  clientOperationId: string,
  isCurrent: () => boolean,
): Promise<GroupInvitationOpenResult> {
  const { groupId } = invitation;
  const binding = bindSession(session);
  if (binding.scope?.instanceId !== invitation.instanceId) {
    throw new Error("邀请属于其他服务器，请先切换服务器。");
  }
  const isWanted = () => isCurrent() && binding.isCurrent();
  const assertWanted = () => {
    if (!isWanted()) throw new Error("操作已取消。");
  };
  const read = async (): Promise<GroupDetails> => {
    assertWanted();
    const group = await readSettled(() => session.getGroupDetails(groupId));
    assertWanted();
    const isGone = group.status === "dismissed" || group.status === "banned";
    if (isGone || group.createdAtMs !== invitation.groupCreatedAtMs) {
      throw new Error("群邀请已失效。");
    }
    return group;
  };

  /** It locks the group until its outcome has been checked, which people do on the page that asks to join. */
  const hasEarlierJoin = () => {
    const last = session.getGroupMutationState(groupId);
    return (
      last.state !== "idle" &&
      last.state !== "confirmed" &&
      last.kind === "join" &&
      last.clientOperationId !== clientOperationId
    );
  };

  let group = await read();
  if (group.membership !== "joined" && group.joinRule === "direct") {
    const groupCreatedAtMs = group.createdAtMs;
    const request = { groupId, groupCreatedAtMs, clientOperationId, message: "" };
    try {
      await session.requestJoinGroup(request, isWanted);
    } catch (failure) {
      assertWanted();
      const hasNewRule = failure instanceof CoreError && failure.code === "GROUP_JOIN_RULE_CHANGED";
      if (!hasNewRule && !hasEarlierJoin()) throw failure;
      return { kind: "application", groupId };
    }
    group = await read();
  }
  if (group.membership !== "joined") return { kind: "application", groupId };
  const recipient = { kind: "group", id: groupId } as const;
  const conversation = await session.openConversation(recipient, { isCurrent: isWanted });
  assertWanted();
  return { kind: "chat", conversation };
}
