/*
 * Defines the shapes of contacts, friend lookups, friend applications and peer relationships, and
 * infers their static types from the same schemas. The object schemas are strict, so an unknown
 * key fails the parse instead of being dropped. The contact schema is the building block: lookup
 * results, pages and both sides of an application reuse it, so a change to it reaches them too.
 */
import { z } from "zod";
import {
  areDistinct,
  boundedText,
  idText,
  isAbsoluteUrl,
  pageCursor,
  timeMs,
  trimmedText,
} from "../../kernel/fields";

/** The most user ids in one friend lookup. */
export const MAX_FRIEND_LOOKUP = 50;

/** The id of contacts, group members, applicants and mention targets. */
export const ContactUserIdSchema = idText;

/**
 * A name of nothing but blanks fails, because its length counts after trimming. The address needs
 * both tests: the pattern admits http and https in either case, and the helper then judges the
 * whole text.
 */
export const ContactSchema = z
  .object({
    userId: ContactUserIdSchema,
    displayName: trimmedText(1, 256),
    /** The account's private name for the contact. */
    remark: trimmedText(0, 256).optional(),
    avatarUrl: z
      .string()
      .max(8192)
      .refine((text) => /^https?:\/\//i.test(text) && isAbsoluteUrl(text))
      .optional(),
  })
  .strict();
export type Contact = z.infer<typeof ContactSchema>;

/** White space, control characters, quotes and the backslash would change what the service looks for. */
const UNSAFE_LOOKUP_ID = /[\s\p{Cc}'"\\]/u;

/** An id that came from elsewhere than the server, and is to lead to an account. */
export const LookupUserIdSchema = ContactUserIdSchema.refine((id) => !UNSAFE_LOOKUP_ID.test(id), {
  message: "Invalid friend lookup ID",
});

/**
 * An empty list passes. Ids are compared exactly as given, so "a" and "A" count as two.
 */
export const FriendLookupInputSchema = z
  .array(LookupUserIdSchema)
  .max(MAX_FRIEND_LOOKUP)
  .refine((ids) => areDistinct(ids, (id) => id), { message: "Duplicate friend lookup ID" });

/**
 * Contacts are told apart by user id alone: two records with one id are refused even if their
 * names differ.
 */
export const FriendLookupResultSchema = z
  .array(ContactSchema)
  .max(MAX_FRIEND_LOOKUP)
  .refine((contacts) => areDistinct(contacts, (contact) => contact.userId), {
    message: "Duplicate friend lookup result",
  });

export const ContactPageSchema = z
  .object({ items: z.array(ContactSchema).max(100), nextCursor: pageCursor.optional() })
  .strict();
export type ContactPage = z.infer<typeof ContactPageSchema>;

export const FriendApplicationSchema = z
  .object({
    from: ContactSchema,
    to: ContactSchema,
    createdAtMs: timeMs,
    status: z.enum(["pending", "accepted", "rejected"]),
    message: boundedText(0, 1024).optional(),
  })
  .strict();
export type FriendApplication = z.infer<typeof FriendApplicationSchema>;

export const FriendApplicationPageSchema = z
  .object({ items: z.array(FriendApplicationSchema).max(100), nextCursor: pageCursor.optional() })
  .strict();
export type FriendApplicationPage = z.infer<typeof FriendApplicationPageSchema>;

/**
 * The upper limit of 100 equals the most items an application page accepts; raise both together,
 * or a full page would fail its parse.
 */
export const FriendApplicationsRequestSchema = z
  .object({
    direction: z.enum(["incoming", "outgoing"]),
    cursor: pageCursor.optional(),
    limit: z.number().int().min(1).max(100),
  })
  .strict();
export type FriendApplicationsRequest = z.infer<typeof FriendApplicationsRequestSchema>;

/**
 * The message must be present but may be empty, whereas in an answer it may be left out.
 */
export const RequestFriendInputSchema = z
  .object({ userId: ContactUserIdSchema, message: boundedText(0, 1024) })
  .strict();
export type RequestFriendInput = z.infer<typeof RequestFriendInputSchema>;

/**
 * The decision is "accept" or "reject", while an application's status reads "accepted" or
 * "rejected"; the two are not interchangeable.
 */
export const RespondFriendApplicationInputSchema = z
  .object({
    fromUserId: ContactUserIdSchema,
    decision: z.enum(["accept", "reject"]),
    message: boundedText(0, 1024).optional(),
  })
  .strict();
export type RespondFriendApplicationInput = z.infer<typeof RespondFriendApplicationInputSchema>;

export const PeerRelationshipSchema = z
  .object({ isFriend: z.boolean(), isBlocked: z.boolean() })
  .strict();
export type PeerRelationship = z.infer<typeof PeerRelationshipSchema>;

export type PeerRelationshipChange = "delete" | "block" | "unblock";

/** Whether a relationship read after a change shows that change. */
export function matchesPeerRelationshipChange(
  change: PeerRelationshipChange,
  relationship: PeerRelationship,
): boolean {
  // Each change looks at one flag and ignores the other. After "delete", a peer with isFriend
  // false and isBlocked true matches; after "unblock", isBlocked must be false, whether or not the
  // peer is a friend.
  return change === "delete"
    ? !relationship.isFriend
    : relationship.isBlocked === (change === "block");
}
