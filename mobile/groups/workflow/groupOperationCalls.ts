import type { SessionController } from "../../../core/session/SessionController";
import type { GroupOperationRequest } from "../../../core/social/groupAdmission";

/** What the group workflow needs of the session. */
export type GroupWorkflowPort = Pick<
  SessionController,
  | "snapshot"
  | "getGroupMutationState"
  | "getGroupExitState"
  | "getPendingGroupJoins"
  | "reconcileGroupMutation"
  | "forgetGroupJoin"
  | "updateGroupInfo"
  | "inviteGroupMembers"
  | "removeGroupMember"
  | "setGroupMemberMute"
  | "setGroupMute"
  | "setGroupMemberRole"
  | "setGroupMemberNickname"
  | "transferGroupOwner"
  | "requestJoinGroup"
  | "respondGroupApplication"
>;

/** Every kind of operation is one call of the session. */
export function submitGroupOperation(
  port: GroupWorkflowPort,
  request: GroupOperationRequest,
): Promise<void> {
  switch (request.kind) {
    case "update-info":
      return port.updateGroupInfo(request.input);
    case "invite":
      return port.inviteGroupMembers(request.input);
    case "remove-member":
      return port.removeGroupMember(request.input);
    case "member-mute":
      return port.setGroupMemberMute(request.input);
    case "group-mute":
      return port.setGroupMute(request.input);
    case "member-role":
      return port.setGroupMemberRole(request.input);
    case "member-nickname":
      return port.setGroupMemberNickname(request.input);
    case "transfer-owner":
      return port.transferGroupOwner(request.input);
    case "join":
      return port.requestJoinGroup(request.input);
    case "respond-application":
      return port.respondGroupApplication(request.input);
  }
}
