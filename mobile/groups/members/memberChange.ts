import type { GroupOperationRequest } from "../../../core/social/groupAdmission";
import type { GroupMember } from "../../../core/social/groupMembers";
import {
  canMuteGroupMember,
  canRemoveGroupMember,
  canSetGroupMemberRole,
  canTransferGroupOwner,
} from "../../../core/social/groupPermissions";
import type { GroupDetails } from "../../../core/social/groupRecords";
import type { MuteDuration } from "./muteDurations";

type Texts = readonly [chinese: string, english: string];

/** What a manager wants with a member. Muting for 0 seconds lifts a mute. */
export type MemberIntent =
  | { readonly kind: "remove" }
  | { readonly kind: "mute"; readonly duration: MuteDuration }
  | { readonly kind: "role"; readonly role: "admin" | "member" }
  | { readonly kind: "transfer" };

type MemberRequest = Extract<
  GroupOperationRequest,
  { readonly kind: "remove-member" | "member-mute" | "member-role" | "transfer-owner" }
>;

export interface MemberChange {
  readonly request: MemberRequest;
  readonly title: Texts;
  readonly message: Texts;
}

/** The change as it is sent and asked for; nothing when the account may not make it. */
export function memberChange(
  intent: MemberIntent,
  details: GroupDetails,
  member: GroupMember,
  clientOperationId: string,
): MemberChange | undefined {
  const { groupId, userId, joinedAtMs } = member;
  const input = { groupId, userId, joinedAtMs, clientOperationId };
  switch (intent.kind) {
    case "remove":
      if (!canRemoveGroupMember(details, member)) return undefined;
      return { request: { kind: "remove-member", input }, ...REMOVE };
    case "mute":
      if (!canMuteGroupMember(details, member)) return undefined;
      return {
        request: { kind: "member-mute", input: { ...input, mutedSeconds: intent.duration } },
        ...(intent.duration === 0 ? UNMUTE : MUTE),
      };
    case "role":
      if (!canSetGroupMemberRole(details, member)) return undefined;
      return {
        request: { kind: "member-role", input: { ...input, role: intent.role } },
        ...(intent.role === "admin" ? PROMOTE : DEMOTE),
      };
    case "transfer": {
      if (!canTransferGroupOwner(details, member)) return undefined;
      const groupCreatedAtMs = details.createdAtMs;
      return {
        request: { kind: "transfer-owner", input: { ...input, groupCreatedAtMs } },
        ...HAND_OVER,
      };
    }
  }
}

type ChangeTexts = Pick<MemberChange, "title" | "message">;

export const REMOVE: ChangeTexts = {
  title: ["移出群聊", "Remove from Group"],
  message: [
    "该成员将无法继续在此群发送消息。",
    "This member will no longer be able to send messages in this group.",
  ],
};

export const UNMUTE: ChangeTexts = {
  title: ["解除成员禁言", "Unmute Member"],
  message: [
    "解除个人禁言后，仍需遵守全员禁言规则。",
    "Group-wide restrictions still apply after personal mute is removed.",
  ],
};

/** Asked for by the choice of its duration. */
const MUTE: ChangeTexts = { title: ["禁言成员", "Mute Member"], message: ["", ""] };

export const PROMOTE: ChangeTexts = {
  title: ["设为管理员", "Promote to Admin"],
  message: [
    "管理员可以编辑群资料、邀请好友并管理普通成员。",
    "Admins can edit group info, invite friends and manage regular members.",
  ],
};

export const DEMOTE: ChangeTexts = {
  title: ["取消管理员", "Remove Admin Role"],
  message: [
    "该成员将失去管理员的群管理权限。",
    "This member will lose admin management permissions.",
  ],
};

/** `value0` is the name of the group. */
export const HAND_OVER: ChangeTexts = {
  title: ["转让群主", "Transfer Ownership"],
  message: [
    "确认将「{value0}」的群主身份转让给此成员？你将失去群主权限，后续可用操作以实际身份为准。你无法单方面撤销转让。",
    "Transfer ownership of “{value0}” to this member? You will lose owner permissions. Your available actions will follow your actual role. You cannot reverse this on your own.",
  ],
};
