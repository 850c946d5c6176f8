import { z } from "zod";
import { areDistinct, boundedText, newName, timeMs, uuid } from "../kernel/fields";
import { MAX_ANNOUNCEMENT_LENGTH } from "../kernel/limits";
import { isWithinUnicodeLength } from "../kernel/textBounds";
import { ContactUserIdSchema } from "./contacts/contacts";
import { GroupIdSchema } from "./groupMembers";
import { GroupAvatarPointerSchema } from "./groupPhotoPointer";
import { GroupJoinRuleSchema } from "./groupRecords";

/** The most receipts of group operations and exits that one sign-in keeps. */
export const MAX_GROUP_MUTATION_RECEIPTS = 1024;

/** Every operation has an id of its own that its retries share. */
const operation = { groupId: GroupIdSchema, clientOperationId: uuid };

/** One membership, so that the operation never acts on a later one of the same user. */
const target = { ...operation, userId: ContactUserIdSchema, joinedAtMs: timeMs };

const reason = boundedText(0, 1024).optional();

export const UpdateGroupInfoInputSchema = z
  .object({
    ...operation,
    groupCreatedAtMs: timeMs.optional(),
    name: newName(128).optional(),
    announcement: boundedText(0, MAX_ANNOUNCEMENT_LENGTH)
      .transform(normalizeGroupAnnouncement)
      .optional(),
    joinRule: GroupJoinRuleSchema.optional(),
    /** Null removes the photo. */
    avatar: GroupAvatarPointerSchema.nullable().optional(),
    disableGroupFriendRequests: z.boolean().optional(),
    hideMemberList: z.boolean().optional(),
  })
  .strict()
  .refine(
    (patch) =>
      patch.name !== undefined ||
      patch.announcement !== undefined ||
      patch.joinRule !== undefined ||
      patch.avatar !== undefined ||
      patch.disableGroupFriendRequests !== undefined ||
      patch.hideMemberList !== undefined,
    { message: "Empty group patch" },
  );
export type UpdateGroupInfoInput = z.infer<typeof UpdateGroupInfoInputSchema>;

export const InviteGroupMembersInputSchema = z
  .object({
    ...operation,
    userIds: z
      .array(ContactUserIdSchema)
      .min(1)
      .max(50)
      .refine((ids) => areDistinct(ids, (id) => id), { message: "Duplicate group target" }),
    reason,
  })
  .strict();
export type InviteGroupMembersInput = z.infer<typeof InviteGroupMembersInputSchema>;

export const RemoveGroupMemberInputSchema = z.object({ ...target, reason }).strict();
export type RemoveGroupMemberInput = z.infer<typeof RemoveGroupMemberInputSchema>;

export const MAX_MUTE_SECONDS = 30 * 24 * 60 * 60;

export const SetGroupMemberMuteInputSchema = z
  .object({
    ...target,
    /** 0 lifts the mute. */
    mutedSeconds: z.union([z.number().int().min(0).max(MAX_MUTE_SECONDS), z.literal("permanent")]),
  })
  .strict();
export type SetGroupMemberMuteInput = z.infer<typeof SetGroupMemberMuteInputSchema>;

export const SetGroupMuteInputSchema = z
  .object({ ...operation, muted: z.boolean(), groupCreatedAtMs: timeMs.optional() })
  .strict();
export type SetGroupMuteInput = z.infer<typeof SetGroupMuteInputSchema>;

export const SetGroupMemberRoleInputSchema = z
  .object({ ...target, role: z.enum(["member", "admin"]) })
  .strict();
export type SetGroupMemberRoleInput = z.infer<typeof SetGroupMemberRoleInputSchema>;

export const SetGroupMemberNicknameInputSchema = z
  .object({
    ...target,
    groupCreatedAtMs: timeMs.optional(),
    nickname: newName(128).refine(
      (text) => isWithinUnicodeLength(text, 128) && !/\p{Cc}/u.test(text),
    ),
  })
  .strict();
export type SetGroupMemberNicknameInput = z.infer<typeof SetGroupMemberNicknameInputSchema>;

export const TransferGroupOwnerInputSchema = z
  .object({ ...target, groupCreatedAtMs: timeMs })
  .strict();
export type TransferGroupOwnerInput = z.infer<typeof TransferGroupOwnerInputSchema>;

/** Asks how an earlier operation ended. */
export const ReconcileGroupMutationInputSchema = z.object(operation).strict();
export type ReconcileGroupMutationInput = z.infer<typeof ReconcileGroupMutationInputSchema>;

/** A change that a member makes in a group. */
export type GroupManagementRequest =
  | { readonly kind: "update-info"; readonly input: UpdateGroupInfoInput }
  | { readonly kind: "invite"; readonly input: InviteGroupMembersInput }
  | { readonly kind: "remove-member"; readonly input: RemoveGroupMemberInput }
  | { readonly kind: "member-mute"; readonly input: SetGroupMemberMuteInput }
  | { readonly kind: "group-mute"; readonly input: SetGroupMuteInput }
  | { readonly kind: "member-role"; readonly input: SetGroupMemberRoleInput }
  | { readonly kind: "member-nickname"; readonly input: SetGroupMemberNicknameInput }
  | { readonly kind: "transfer-owner"; readonly input: TransferGroupOwnerInput };

/** The users that an operation touches, whose membership is read along with the group. */
export function groupMutationTargetIds(request: GroupManagementRequest): string[] {
  switch (request.kind) {
    case "update-info":
    case "group-mute":
      return [];
    case "invite":
      return [...request.input.userIds];
    default:
      return [request.input.userId];
  }
}

/**
 * Removes the white space that the service removes from an announcement. It differs from trimming: U+0085
 * goes, U+FEFF stays.
 */
export function normalizeGroupAnnouncement(text: string): string {
  let end = text.length;
  while (end > 0 && /\p{White_Space}/u.test(text.charAt(end - 1))) end -= 1;
  return text.slice(0, end).replace(/^\p{White_Space}+/u, "");
}
