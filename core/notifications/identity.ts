/*
 * Builds notification identities from a local account scope or from a pushed payload, and turns
 * them into string keys. Both ways give the same strict shape, so the same message gets the same
 * key whichever way it came. Input that breaks a schema, or whose scope key is not canonical,
 * gives undefined instead of an error.
 */
import { z } from "zod";
import { type AccountScope, isCanonicalAccountScopeKey } from "../kernel/accountScope";
import { countNumber } from "../kernel/fields";
import { MessageReceptionReceiptSchema } from "./MessageReceptionGate";

/** Names the notification of one message, whichever way the message reached the device. */
export const NotificationIdentitySchema = MessageReceptionReceiptSchema.extend({
  /** The session generation of the account. */
  generation: countNumber,
}).strict();

export type NotificationIdentity = z.infer<typeof NotificationIdentitySchema>;

const RemoteMessageSchema = NotificationIdentitySchema.extend({
  schemaVersion: z.literal(1),
  kind: z.literal("velmar-message"),
}).strict();

/** Scope records that were found canonical, with the key they had then. */
const canonicalScopes = new WeakMap<AccountScope, string>();

export function notificationIdentity(
  scope: AccountScope | undefined,
  generation: number,
  conversationId: string,
  clientMsgId: string,
): NotificationIdentity | undefined {
  // Computed anew at each call, so a scope whose key does not agree with its own fields is refused
  // even if it was accepted before.
  if (!scope || scope.scopeKey !== scopeKeyOf(scope)) return undefined;
  const { scopeKey } = scope;
  const identity = NotificationIdentitySchema.safeParse({
    scopeKey,
    generation,
    conversationId,
    clientMsgId,
  }).data;
  // Compares the stored key, not mere presence, so a record whose key has changed since is checked
  // again.
  if (!identity || canonicalScopes.get(scope) === scopeKey) return identity;
  if (!isCanonicalAccountScopeKey(scopeKey)) return undefined;
  canonicalScopes.set(scope, scopeKey);
  return identity;
}

function scopeKeyOf({ serverOrigin, instanceId, userId }: AccountScope): string {
  return JSON.stringify([serverOrigin, instanceId, userId]);
}

export function notificationIdentityKey(identity: NotificationIdentity): string {
  const { scopeKey, generation, conversationId, clientMsgId } = identity;
  // JSON keeps the borders between the parts: "a", "bc" and "ab", "c" give different keys.
  return JSON.stringify([scopeKey, generation, conversationId, clientMsgId]);
}

export function parseNotificationIdentity(value: unknown): NotificationIdentity | undefined {
  const identity = NotificationIdentitySchema.safeParse(value).data;
  return identity && isCanonicalAccountScopeKey(identity.scopeKey) ? identity : undefined;
}

/** The payload of a pushed notification. */
export function parseRemoteMessageNotification(value: unknown): NotificationIdentity | undefined {
  const payload = RemoteMessageSchema.safeParse(value).data;
  if (!payload) return undefined;
  // The strict identity schema would refuse these two fields, so they are taken off first.
  const { schemaVersion: _version, kind: _kind, ...identity } = payload;
  return parseNotificationIdentity(identity);
}
