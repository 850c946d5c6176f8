import { z } from "zod";
import { userId } from "../kernel/fields";
import { isWithinUnicodeLength } from "../kernel/textBounds";

/** The user id by which the messaging service denotes everyone. */
export const MENTION_ALL_USER_ID = "AtAllTag";

const CONTROL_CHARACTER = /\p{Cc}/u;

export const mentionDisplayName = z
  .string()
  .trim()
  .min(1)
  .max(256)
  .refine((name) => isWithinUnicodeLength(name, 256) && !CONTROL_CHARACTER.test(name));

export const GroupMentionSchema = z.discriminatedUnion("kind", [
  z
    .object({
      kind: z.literal("user"),
      userId: userId.refine((id) => id !== MENTION_ALL_USER_ID),
      displayName: mentionDisplayName,
    })
    .strict(),
  z.object({ kind: z.literal("all") }).strict(),
]);
export type GroupMention = z.infer<typeof GroupMentionSchema>;

export const GroupMentionsSchema = z
  .array(GroupMentionSchema)
  .min(1)
  .max(10)
  .refine((mentions) => new Set(mentions.map(mentionKey)).size === mentions.length, {
    message: "重复的提及对象。",
  });
export type GroupMentions = z.infer<typeof GroupMentionsSchema>;

export function mentionKey(mention: GroupMention): string {
  return mention.kind === "all" ? "all" : `user:${mention.userId}`;
}

export function sameGroupMentions(
  a: readonly GroupMention[] | undefined,
  b: readonly GroupMention[] | undefined,
): boolean {
  if (a === b) return true;
  if (!a?.length || !b?.length) return !a?.length && !b?.length;
  return (
    a.length === b.length &&
    a.every((mention, index) => sameMention(mention, b[index] as GroupMention))
  );
}

function sameMention(a: GroupMention, b: GroupMention): boolean {
  if (a.kind === "all" || b.kind === "all") return a.kind === b.kind;
  return a.userId === b.userId && a.displayName === b.displayName;
}
