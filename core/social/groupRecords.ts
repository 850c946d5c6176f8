import { z } from "zod";
import { boundedText, countNumber, pageCursor, timeMs, trimmedText } from "../kernel/fields";
import { MAX_ANNOUNCEMENT_LENGTH } from "../kernel/limits";
import { ContactUserIdSchema } from "./contacts/contacts";
import { GroupIdSchema, GroupMemberSchema } from "./groupMembers";
import { GroupAvatarPointerSchema } from "./groupPhotoPointer";

/**
 * "approval-required": join requests need an approval, people whom members invite join at once.
 * "all-approval-required": invitations by ordinary members need one too.
 * "direct": whoever knows the group's id joins at once.
 */
export const GroupJoinRuleSchema = z.enum(["approval-required", "all-approval-required", "direct"]);
export type GroupJoinRule = z.infer<typeof GroupJoinRuleSchema>;

const summaryFields = {
  id: GroupIdSchema,
  name: trimmedText(1, 256),
  announcement: boundedText(0, MAX_ANNOUNCEMENT_LENGTH),
  /** Only a dismissed group may have none. */
  ownerUserId: ContactUserIdSchema.optional(),
  memberCount: countNumber,
  /** Names the generation of the group: a later group with the same id has another. */
  createdAtMs: timeMs,
  /** "muted": only owner and administrators write. "banned": disabled, members can only leave. */
  status: z.enum(["active", "muted", "banned", "dismissed"]),
  avatar: GroupAvatarPointerSchema.optional(),
};

type SummaryRecord = z.infer<z.ZodObject<typeof summaryFields>>;

function checkSummary(group: SummaryRecord, context: z.RefinementCtx): void {
  if (group.avatar && group.avatar.groupCreatedAtMs !== group.createdAtMs) {
    context.addIssue({
      code: "custom",
      path: ["avatar"],
      message: "Avatar belongs to a different group generation",
    });
  }
  if (group.status !== "dismissed" && group.ownerUserId === undefined) {
    context.addIssue({ code: "custom", message: "Active group requires an actual owner" });
  }
}

export const GroupSummarySchema = z.object(summaryFields).strict().superRefine(checkSummary);
export type GroupSummary = z.infer<typeof GroupSummarySchema>;

const detailFields = {
  ...summaryFields,
  disableGroupFriendRequests: z.boolean().optional(),
  /** Ordinary members then see the owner and the administrators only. */
  hideMemberList: z.boolean().optional(),
  joinRule: GroupJoinRuleSchema.optional(),
  membership: z.enum(["joined", "not-joined"]),
  /** The account's own record. */
  selfMember: GroupMemberSchema.nullable(),
};

type DetailsRecord = z.infer<z.ZodObject<typeof detailFields>>;

/** A group as the signed-in account sees it. */
export const GroupDetailsSchema = z
  .object(detailFields)
  .strict()
  .superRefine(checkSummary)
  .refine(hasSoundMembership, { message: "Invalid current group membership" });
export type GroupDetails = z.infer<typeof GroupDetailsSchema>;

function hasSoundMembership(group: DetailsRecord): boolean {
  const { selfMember, membership, status } = group;
  if (!selfMember) return membership === "not-joined";
  return (
    membership === "joined" &&
    status !== "dismissed" &&
    selfMember.groupId === group.id &&
    (selfMember.role === "owner") === (selfMember.userId === group.ownerUserId)
  );
}

export const GroupPageRequestSchema = z
  .object({ cursor: pageCursor.optional(), limit: z.number().int().min(1).max(100) })
  .strict();
export type GroupPageRequest = z.infer<typeof GroupPageRequestSchema>;

export const GroupPageSchema = z
  .object({ items: z.array(GroupSummarySchema).max(100), nextCursor: pageCursor.optional() })
  .strict();
export type GroupPage = z.infer<typeof GroupPageSchema>;
