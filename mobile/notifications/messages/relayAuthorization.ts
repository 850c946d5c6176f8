import { isUuid } from "../../../core/kernel/fields";
import {
  type NotificationIdentity,
  notificationIdentityKey,
  parseRemoteMessageNotification,
} from "../../../core/notifications/identity";
import { isRecord, type ListedNotification } from "./notificationTarget";

/** Lets the notifications that a relay has pushed be looked up, for one sign-in. */
export interface NotificationRelayAuthorization {
  readonly scopeKey: string;
  readonly generation: number;
  /** The tap that started the app has been handled; `false` when that failed. */
  readonly initialResponseHandled?: (confirmed?: boolean) => void;
  /** The name that the relay's own notification of a message has. */
  readonly localFcmIdentifier?: (target: NotificationIdentity) => Promise<string | undefined>;
  /** What was pushed for a notification that the system has shown by itself. */
  readonly presentedFcmEnvelope?: (identifier: string) => unknown;
  /** What a pushed envelope stands for. */
  readonly authorize: (envelope: unknown, mode?: "presented-read") => Promise<unknown>;
}

export function isNativeRemoteNotification(notification: unknown): boolean {
  const request = isRecord(notification) ? notification["request"] : undefined;
  const trigger = isRecord(request) ? request["trigger"] : undefined;
  return isRecord(trigger) && trigger["type"] === "push";
}

const MAX_LISTED = 200;
const MAX_LOOKUPS = 12;

/** Whether the system shows a message already because a relay has pushed it. What can't be told is taken for no. */
export async function hasPresentedAndroidFcmNotification({
  target,
  authorization,
  presented,
  isCurrent,
}: {
  readonly target: NotificationIdentity;
  readonly authorization: NotificationRelayAuthorization | undefined;
  readonly presented: () => Promise<readonly ListedNotification[]>;
  readonly isCurrent: () => boolean;
}): Promise<boolean> {
  const { presentedFcmEnvelope, localFcmIdentifier } = authorization ?? {};
  const isHere =
    authorization?.scopeKey === target.scopeKey && authorization.generation === target.generation;
  if (!presentedFcmEnvelope || !isHere) return false;
  try {
    const expected = await localFcmIdentifier?.(target);
    if (!isCurrent() || (localFcmIdentifier && !expected)) return false;
    const listed = (await presented()).slice(0, MAX_LISTED);
    if (expected) {
      const named = [expected, foreignIdentifier(expected)];
      return isCurrent() && listed.some(({ identifier }) => named.includes(identifier));
    }
    let lookups = 0;
    for (const { identifier } of listed) {
      const envelope = presentedFcmEnvelope(identifier);
      if (!envelope) continue;
      lookups += 1;
      if (!isCurrent() || lookups > MAX_LOOKUPS) return false;
      const message = parseRemoteMessageNotification(await authorization.authorize(envelope));
      if (!isCurrent()) return false;
      if (message && notificationIdentityKey(message) === notificationIdentityKey(target)) {
        return true;
      }
    }
  } catch {
    // Two notifications of one message are better than none.
  }
  return false;
}

/** How the system lists a notification with this tag that it did not get from the app itself. */
function foreignIdentifier(tag: string): string {
  return `${FOREIGN}?tag=${encodeURIComponent(tag)}&id=0`;
}

const FOREIGN = "expo-notifications://foreign_notifications";
const PRESENTED = /^\?tag=velmar-relay%3A([0-9a-f-]{36})&id=0$/;

/** The event of a notification that a relay pushed and Android showed by itself. */
export function androidPresentedFcmEventId(identifier: string): string | undefined {
  if (!identifier.startsWith(FOREIGN)) return undefined;
  const eventId = PRESENTED.exec(identifier.slice(FOREIGN.length))?.[1];
  return isUuid(eventId) ? eventId : undefined;
}
