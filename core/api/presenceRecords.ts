/*
 * Declares the zod schemas for presence lookups, notification targets, browser push subscriptions
 * and the operator's view of policy, accounts and groups. Each object declared here is strict, so
 * an unknown key makes a whole record fail instead of being dropped. Several small field schemas
 * are shared between records, which means that changing one bound moves it in more than one place.
 * Where a type is exported, it is inferred from its schema, so the two cannot drift apart.
 */
import { z } from "zod";
import {
  boundedText,
  countNumber,
  groupId,
  idText,
  isAbsoluteUrl,
  trimmedText,
  uuid,
} from "../kernel/fields";
import { MAX_CHAT_FOLDERS } from "../kernel/limits";
import {
  DEFAULT_USERNAME_RULE,
  DisplayNameSchema,
  GeneratedRegisterInputSchema,
  UsernameRuleSchema,
  UsernameSchema,
} from "../kernel/signInRecords";
import { ManagedGroupIdSchema, ManagedUserIdSchema } from "./safetyRecords";

/**
 * A query names 1 to 50 users, matching the 50 items that a result may hold. An empty list is
 * refused, and duplicates are not looked for.
 */
export const PresenceQuerySchema = z
  .object({ userIds: z.array(ManagedUserIdSchema).min(1).max(50) })
  .strict();

/**
 * The status picks the variant. Only "offline" has lastSeenAtMs, and there the key must be present
 * even when its value is null, so { status: "offline" } without it fails, as does "online" with a
 * time.
 */
export const UserPresenceSchema = z.discriminatedUnion("status", [
  z.object({ userId: ManagedUserIdSchema, status: z.literal("online") }).strict(),
  /** The account does not share when it was last online. */
  z.object({ userId: ManagedUserIdSchema, status: z.literal("recently") }).strict(),
  z
    .object({
      userId: ManagedUserIdSchema,
      status: z.literal("offline"),
      lastSeenAtMs: countNumber.nullable(),
    })
    .strict(),
]);
export type UserPresence = z.infer<typeof UserPresenceSchema>;

export const PresenceResultSchema = z
  .object({
    /** False when the server shows no presence at all; the items then mean nothing. */
    enabled: z.boolean(),
    items: z.array(UserPresenceSchema).max(50),
  })
  .strict();
export type PresenceResult = z.infer<typeof PresenceResultSchema>;

/** Where the notification of a friend or join request leads. */
export const BrowserApplicationTargetSchema = z.discriminatedUnion("kind", [
  z.object({ kind: z.literal("friend-requests") }).strict(),
  z.object({ kind: z.literal("group-requests"), groupId }).strict(),
]);
export type BrowserApplicationTarget = z.infer<typeof BrowserApplicationTargetSchema>;

/** An uncompressed P-256 public key in unpadded base64url. */
export const WebPushPublicKeySchema = z.string().regex(/^B[A-Za-z0-9_-]{86}$/);

/**
 * The lengths follow from base64url without padding: the 65 bytes of an uncompressed point take 87
 * characters, the first of them "B" because the leading byte is 4, and the 16 bytes of auth take
 * 22.
 */
export const WebPushSubscriptionSchema = z
  .object({
    endpoint: z.string().max(3000).refine(isAbsoluteUrl),
    keys: z
      .object({ p256dh: WebPushPublicKeySchema, auth: z.string().regex(/^[A-Za-z0-9_-]{22}$/) })
      .strict(),
  })
  .strict();
export type WebPushSubscription = z.infer<typeof WebPushSubscriptionSchema>;

// Records of the operator's console. The app neither sends nor reads them.

const managedUsers = z.array(ManagedUserIdSchema).max(1000);
/**
 * Shared by the stored policy, which adds a default, and by the update, which makes the field
 * optional.
 */
const folderLimit = z.number().int().min(1).max(MAX_CHAT_FOLDERS);
/**
 * The lower bound is 0, so an empty name passes; the ownerId of a group uses the same rule.
 */
const nameText = boundedText(0, 256);

/**
 * Four fields have defaults: usernameRule, createGroupAttemptsPerMinute, maxChatFolders and
 * allowPermanentMemberMute. A policy without them still parses and comes out complete; leaving out
 * one of the others is an error.
 */
export const ServerPolicySchema = z
  .object({
    registrationOpen: z.boolean(),
    presenceEnabled: z.boolean(),
    usernameRule: UsernameRuleSchema.default(DEFAULT_USERNAME_RULE),
    allowMemberDirectContact: z.boolean(),
    directContactAllowlist: managedUsers,
    allowCreateGroups: z.boolean(),
    createGroupAllowlist: managedUsers,
    createGroupAttemptsPerMinute: z.number().int().min(1).max(60).default(10),
    maxChatFolders: folderLimit.default(MAX_CHAT_FOLDERS),
    allowPermanentMemberMute: z.boolean().default(true),
    registrationBlockedNetworks: z.array(boundedText(2, 64)).max(1000),
    registrationBlockedCountries: z.array(z.string().regex(/^[A-Z]{2}$/)).max(250),
  })
  .strict();

export const ServerPolicySnapshotSchema = z
  .object({ revision: countNumber, policy: ServerPolicySchema })
  .strict();

/**
 * Two of the defaulted fields are replaced by optional ones, so an update that omits
 * maxChatFolders parses to a policy without it, where ServerPolicySchema would fill in the
 * maximum. The usernameRule and createGroupAttemptsPerMinute fields keep their defaults and are
 * filled in here too.
 */
export const ServerPolicyUpdateSchema = z
  .object({
    revision: countNumber,
    policy: ServerPolicySchema.extend({
      maxChatFolders: folderLimit.optional(),
      allowPermanentMemberMute: z.boolean().optional(),
    }),
  })
  .strict();

export const AdminAccountStateSchema = z.enum(["active", "suspended", "deleted"]);

/**
 * The names are plain strings, held to neither UsernameSchema nor DisplayNameSchema, so a record
 * parses whatever its names contain. The key lastSeenAtMs is required but may be null.
 */
export const AdminUserSchema = z
  .object({
    id: uuid,
    username: z.string(),
    displayName: z.string(),
    openImUserId: ManagedUserIdSchema,
    state: AdminAccountStateSchema,
    provisioningState: z.enum(["pending", "ready"]),
    createdAtMs: countNumber,
    lastSeenAtMs: countNumber.nullable(),
  })
  .strict();

export const AdminUserPageSchema = z
  .object({ items: z.array(AdminUserSchema).max(50), nextCursor: z.string().optional() })
  .strict();

export const AdminCreateUserSchema = GeneratedRegisterInputSchema;

export const AdminUserStateInputSchema = z
  .object({
    userId: ManagedUserIdSchema,
    state: AdminAccountStateSchema,
    reason: trimmedText(1, 200),
  })
  .strict();

export const AdminGroupSchema = z
  .object({
    id: groupId,
    name: nameText,
    ownerId: nameText,
    memberCount: countNumber,
    adminCount: countNumber.optional(),
    status: z.enum(["active", "muted", "dismissed", "banned"]),
    createdAtMs: countNumber,
  })
  .strict();

/**
 * The username may be missing, but one that is present must satisfy UsernameSchema, or the whole
 * page of members fails with it.
 */
export const AdminGroupMemberSchema = z
  .object({
    userId: idText,
    displayName: nameText,
    username: UsernameSchema.optional(),
    groupNickname: nameText.optional(),
    role: z.enum(["owner", "admin", "member"]),
    joinedAtMs: countNumber,
  })
  .strict();

/**
 * Unlike the page of users, this one has no cursor: it reports a total and whether more members
 * follow.
 */
export const AdminGroupMembersPageSchema = z
  .object({
    items: z.array(AdminGroupMemberSchema).max(50),
    total: countNumber,
    hasMore: z.boolean(),
  })
  .strict();

export const AdminGroupMemberChangeSchema = z
  .object({
    groupId: ManagedGroupIdSchema,
    groupCreatedAtMs: countNumber,
    userId: ManagedUserIdSchema,
    operation: z.enum(["add", "remove", "promote", "demote"]),
  })
  .strict();

/**
 * numberFormat is either left out or exactly "short"; null or another word is refused.
 */
export const AdminCreateGroupSchema = z
  .object({
    requestId: uuid,
    name: DisplayNameSchema,
    ownerId: ManagedUserIdSchema,
    numberFormat: z.literal("short").optional(),
  })
  .strict();
