import {
  type NotificationIdentity,
  parseNotificationIdentity,
} from "../../../core/notifications/identity";

/** What a message notification carries: the message it is about, and the owner that showed it. */
export interface NativeNotificationTarget extends NotificationIdentity {
  readonly ownerId?: string;
}

/** A notification as the system lists it. */
export interface ListedNotification {
  readonly identifier: string;
  readonly data: unknown;
  /** It was pushed, not made by the app. */
  readonly remote?: boolean;
}

const MAX_CLEANUP_IDS = 200;

export function isRecord(value: unknown): value is Readonly<Record<string, unknown>> {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

/** None for notifications of requests, and for those of anybody else. */
export function parseNativeNotificationTarget(data: unknown): NativeNotificationTarget | undefined {
  if (!isRecord(data)) return undefined;
  const { ownerId, preview, ...rest } = data;
  if (preview !== undefined && typeof preview !== "boolean") return undefined;
  const identity = parseNotificationIdentity(rest);
  if (!identity || ownerId === undefined) return identity;
  const isOwner = typeof ownerId === "string" && ownerId.length >= 1 && ownerId.length <= 128;
  return isOwner ? { ...identity, ownerId } : undefined;
}

/** Which notifications of an account, or of all accounts, a cleanup may take down; at most 200. */
export function nativeNotificationCleanupIds(
  notifications: readonly ListedNotification[],
  scopeKey: string | undefined,
  removable: (target: NativeNotificationTarget) => boolean,
): string[] {
  const ids = new Set<string>();
  for (const { identifier, data } of notifications) {
    if (ids.size === MAX_CLEANUP_IDS) break;
    const target = parseNativeNotificationTarget(data);
    const isOfAccount = scopeKey === undefined || target?.scopeKey === scopeKey;
    if (target && isOfAccount && removable(target)) ids.add(identifier);
  }
  return [...ids];
}
