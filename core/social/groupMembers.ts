import { z } from "zod";
import { areDistinct, groupId, pageCursor, timeMs, trimmedText } from "../kernel/fields";
import { isWithinUnicodeLength } from "../kernel/textBounds";
import { ContactUserIdSchema } from "./contacts/contacts";

export const GroupIdSchema = groupId;

/** The end of a mute that never ends: 9999-12-31T23:59:59 UTC. */
export const PERMANENT_GROUP_MUTE_END_MS = 253_402_300_799_000;

export const GroupMemberSchema = z
  .object({
    groupId: GroupIdSchema,
    userId: ContactUserIdSchema,
    /** The member's name in this group. */
    displayName: trimmedText(1, 256),
    avatarUrl: z.string().refine(isWebAddress).optional(),
    role: z.enum(["member", "admin", "owner"]),
    /** Names one membership: whoever leaves and joins again has another. */
    joinedAtMs: timeMs,
    muteUntilMs: timeMs.optional(),
  })
  .strict();
export type GroupMember = z.infer<typeof GroupMemberSchema>;

export function isGroupMemberMuted(muteUntilMs: number | undefined, now: number): boolean {
  if (muteUntilMs === undefined) return false;
  return muteUntilMs === PERMANENT_GROUP_MUTE_END_MS || muteUntilMs >= now;
}

export const GroupMemberPageSchema = z
  .object({ items: z.array(GroupMemberSchema).max(100), nextCursor: pageCursor.optional() })
  .strict();
export type GroupMemberPage = z.infer<typeof GroupMemberPageSchema>;

/** "administrators" are the owner and the administrators. */
export const GroupMemberListFilterSchema = z.enum(["all", "administrators"]);
export type GroupMemberListFilter = z.infer<typeof GroupMemberListFilterSchema>;

/** The service would take "%" and "_" for wildcards. */
const UNSEARCHABLE = /[\p{Cc}%_]/u;

/** Part of a nickname. A blank text is no query. */
export const GroupMemberSearchQuerySchema = z
  .string()
  .trim()
  .refine(
    (text) => text.length <= 256 && isWithinUnicodeLength(text, 128) && !UNSEARCHABLE.test(text),
    { message: "群成员搜索最多128个字符，不能包含通配符、控制字符或无效Unicode。" },
  )
  .transform((text) => (text === "" ? undefined : text));

export const GroupMembersRequestSchema = z
  .object({
    groupId: GroupIdSchema,
    cursor: pageCursor.optional(),
    limit: z.number().int().min(1).max(100),
    filter: GroupMemberListFilterSchema.optional(),
    query: GroupMemberSearchQuerySchema.optional(),
    purpose: z.literal("member-directory").optional(),
  })
  .strict()
  .refine(({ query, filter }) => query === undefined || filter !== "administrators", {
    message: "昵称搜索仅适用于全部成员目录。",
  });
export type GroupMembersRequest = z.infer<typeof GroupMembersRequestSchema>;

/** Asks which of some users are members. */
export const GroupMemberLookupRequestSchema = z
  .object({
    groupId: GroupIdSchema,
    userIds: z
      .array(ContactUserIdSchema)
      .min(1)
      .max(50)
      .refine((ids) => areDistinct(ids, (id) => id), { message: "Duplicate group target" }),
  })
  .strict();
export type GroupMemberLookupRequest = z.infer<typeof GroupMemberLookupRequestSchema>;

export const GroupMemberPresenceSchema = z
  .discriminatedUnion("state", [
    z
      .object({
        userId: ContactUserIdSchema,
        state: z.literal("member"),
        member: GroupMemberSchema,
      })
      .strict(),
    z.object({ userId: ContactUserIdSchema, state: z.literal("not-member") }).strict(),
  ])
  .refine((presence) => presence.state !== "member" || presence.member.userId === presence.userId, {
    message: "Group member identity mismatch",
  });
export type GroupMemberPresence = z.infer<typeof GroupMemberPresenceSchema>;

/** The answers of one lookup, in the order of its ids. */
export const GroupMemberPresenceListSchema = z.array(GroupMemberPresenceSchema).max(50);

function isWebAddress(text: string): boolean {
  try {
    return /^https?:$/.test(new URL(text).protocol);
  } catch {
    return false;
  }
}
