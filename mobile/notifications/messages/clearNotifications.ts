import { type CleanupPass, cleanupOperation } from "./CleanupPass";
import {
  isRecord,
  type ListedNotification,
  type NativeNotificationTarget,
  nativeNotificationCleanupIds,
} from "./notificationTarget";
import { androidPresentedFcmEventId } from "./relayAuthorization";

/** The notifications of the app, as the system lists and removes them. */
export interface SystemNotificationPort {
  readonly presented: () => Promise<readonly ListedNotification[]>;
  readonly scheduled: () => Promise<readonly ListedNotification[]>;
  readonly dismiss: (identifier: string) => Promise<void>;
  readonly cancel: (identifier: string) => Promise<void>;
  /** Another window shows the account too, and still needs what this one has told. */
  readonly isOpenElsewhere?: (scopeKey: string) => Promise<boolean>;
}

/** Picks from a part of a list what has to go. */
type Choice = (listed: readonly ListedNotification[]) => string[];

const CHUNK = 16;

/** Takes down the message notifications of an account that the rule accepts; rejects when some may be left. */
export function clearMatchingNativeNotifications(
  port: SystemNotificationPort,
  scopeKey: string,
  removable: (target: NativeNotificationTarget) => boolean,
): Promise<void> {
  return clear(port, (listed) => nativeNotificationCleanupIds(listed, scopeKey, removable));
}

/**
 * Takes down all that was ever shown for the accounts that the rule accepts, of messages and of requests. What was
 * pushed names no account: it belongs to the one that leaves the phone.
 */
export function clearAccountNotifications(
  port: SystemNotificationPort,
  isOver: (scopeKey: string | undefined) => boolean,
): Promise<void> {
  const isDue = ({ identifier, data, remote }: ListedNotification) => {
    if (remote || androidPresentedFcmEventId(identifier) !== undefined) return isOver(undefined);
    const scopeKey = isRecord(data) ? data["scopeKey"] : undefined;
    return typeof scopeKey === "string" && isOver(scopeKey);
  };
  return clear(port, (listed) => listed.filter(isDue).map(({ identifier }) => identifier));
}

/** Takes down what the rule accepts, of an account's notifications that are not about messages. */
export function clearOtherNotifications(
  port: SystemNotificationPort,
  scopeKey: string,
  isOver: (data: Readonly<Record<string, unknown>>) => boolean,
): Promise<void> {
  const isDue = ({ data }: ListedNotification) =>
    isRecord(data) && data["scopeKey"] === scopeKey && isOver(data);
  return clear(port, (listed) => listed.filter(isDue).map(({ identifier }) => identifier));
}

/** The same for all that one owner has shown, in every account, while they are still to go. */
export function clearOwnedNativeNotifications(
  port: SystemNotificationPort,
  ownerId: string,
  stillNeeded: () => boolean = () => true,
): Promise<void> {
  const isOwned = (target: NativeNotificationTarget) => target.ownerId === ownerId && stillNeeded();
  return clear(port, (listed) => nativeNotificationCleanupIds(listed, undefined, isOwned));
}

/** Shows a notification for as long as it is wanted; one that became stale on its way is taken back. */
export async function scheduleCurrentNativeNotification(
  make: () => Promise<string | undefined>,
  isCurrent: () => boolean,
  discard: (identifier: string) => Promise<void>,
): Promise<string | undefined> {
  const identifier = isCurrent() ? await make() : undefined;
  if (identifier === undefined || isCurrent()) return identifier;
  await discard(identifier);
  return undefined;
}

function clear(port: SystemNotificationPort, choose: Choice): Promise<void> {
  return cleanupOperation(port, async (pass) => {
    const [presented, scheduled] = await Promise.all([
      pass.call(port.presented),
      pass.call(port.scheduled),
    ]);
    await removeFrom(pass, presented, choose, port.dismiss);
    await removeFrom(pass, scheduled, choose, port.cancel);
  }).logical;
}

async function removeFrom(
  pass: CleanupPass,
  listed: readonly ListedNotification[],
  choose: Choice,
  remove: (identifier: string) => Promise<void>,
): Promise<void> {
  const handled = new Set<string>();
  for (let start = 0; start < listed.length; start += CHUNK) {
    pass.check();
    const chunk = listed.slice(start, start + CHUNK);
    const chosen = choose(chunk).filter((identifier) => !handled.has(identifier));
    for (const identifier of chosen) handled.add(identifier);
    // Chosen again when its turn comes: the session may have changed while the call waited.
    const removal = (identifier: string) =>
      pass.call(async () => {
        if (choose(chunk).includes(identifier)) await remove(identifier);
      });
    await Promise.all(chosen.map(removal));
  }
}
