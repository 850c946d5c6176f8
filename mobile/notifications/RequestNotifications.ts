import { localize } from "../../core/i18n/localize";
import { translate } from "../../core/i18n/localizedText";
import { resolveAccountLanguage } from "../../core/kernel/languages";
import type { SessionController } from "../../core/session/SessionController";
import type { GroupApplicationLookup } from "../../core/social/groupApplicationRecords";
import { isFriendRequestFrom } from "../../core/social/workflows/requestBadge";
import { jsonKey } from "../../lib/jsonKey";
import type { NewNotification, NotificationRequest } from "../../platform/notificationsDoor";
import type { ApplicationReceipt } from "../im/state/MessageReceptionSource";
import type {
  MessageNotificationsDevice,
  MessageNotificationsInput,
} from "./MessageNotificationsInput";
import {
  clearOtherNotifications,
  type SystemNotificationPort,
  scheduleCurrentNativeNotification,
} from "./messages/clearNotifications";
import { isRecord } from "./messages/notificationTarget";

const MAX_SEEN = 128;
const KINDS = {
  "friend-requests": "velmar-friend-request",
  "group-requests": "velmar-group-request",
} as const;

export function isRequestNotification(data: unknown): data is Readonly<Record<string, unknown>> {
  return isRecord(data) && (Object.values(KINDS) as unknown[]).includes(data["kind"]);
}

/** Takes down the notifications of friend requests that have been answered or deleted, on whatever device. */
export function clearAnsweredRequests(
  system: SystemNotificationPort,
  scopeKey: string,
  /** The keys of all that still wait. */
  waiting: readonly string[],
): Promise<void> {
  return clearOtherNotifications(system, scopeKey, ({ kind, applicantId }) => {
    if (kind !== KINDS["friend-requests"]) return false;
    const isOfRequest = (key: string) =>
      typeof applicantId !== "string" || isFriendRequestFrom(key, applicantId);
    return !waiting.some(isOfRequest);
  });
}

/** The same for requests to join a group: each that was told of is looked up. */
export async function clearAnsweredGroupRequests(
  system: SystemNotificationPort,
  session: Pick<SessionController, "getGroupApplication">,
  scopeKey: string,
): Promise<void> {
  const shown = new Map<string, GroupApplicationLookup>();
  for (const { data } of await system.presented()) {
    const request = isRecord(data) && data["scopeKey"] === scopeKey && groupRequestOf(data);
    if (request) shown.set(keyOf(request), request);
  }
  const answered = new Set<string>();
  for (const [key, request] of shown) {
    // One that can't be looked up may still wait, but not for somebody who no longer leads the group.
    const application = await session
      .getGroupApplication(request)
      .catch((failure) => (failure.code === "INVALID_GROUP" ? null : undefined));
    if (application !== undefined && application?.status !== "pending") answered.add(key);
  }
  if (answered.size === 0) return;
  await clearOtherNotifications(system, scopeKey, (data) => {
    const request = groupRequestOf(data);
    return request !== undefined && answered.has(keyOf(request));
  });
}

const keyOf = ({ groupId, applicantUserId }: GroupApplicationLookup) =>
  jsonKey(groupId, applicantUserId);

function groupRequestOf({
  kind,
  groupId,
  applicantId,
}: Readonly<Record<string, unknown>>): GroupApplicationLookup | undefined {
  const isKnown =
    kind === KINDS["group-requests"] &&
    typeof groupId === "string" &&
    typeof applicantId === "string";
  return isKnown ? { groupId, applicantUserId: applicantId } : undefined;
}

/** Tells of new friend requests and of new requests to join a group, and leads to them. */
export class RequestNotifications {
  readonly #device: MessageNotificationsDevice;
  /** None when the signed-in app is gone. */
  readonly #input: () => MessageNotificationsInput | undefined;
  #lastOpened: string | undefined;

  constructor(
    device: MessageNotificationsDevice,
    input: () => MessageNotificationsInput | undefined,
  ) {
    this.#device = device;
    this.#input = input;
  }

  /** Follows the requests of the present sign-in; gives the end of it. */
  follow(): (() => void) | undefined {
    const input = this.#input();
    const { scope, generation } = input?.snapshot ?? {};
    if (!input || !scope) return undefined;
    const seen = new Set<string>();
    /** The present state, while it is still the sign-in that began this. */
    const current = () => {
      const latest = this.#input();
      const { snapshot } = input.session;
      const isCurrent =
        latest?.session === input.session &&
        snapshot.scope?.scopeKey === scope.scopeKey &&
        snapshot.generation === generation &&
        latest.preferences?.notifications.enabled === true;
      return isCurrent ? latest : undefined;
    };
    return input.messageReceptions.subscribeApplications?.((receipt) => {
      const latest = current();
      if (!latest || input.session.snapshot.phase !== "ready") return;
      if (receipt.scopeKey !== scope.scopeKey || this.#isLookedAt(receipt, latest)) return;
      const key = jsonKey(inboxKey(receipt.target), receipt.applicantId, receipt.requestedAtMs);
      if (seen.has(key)) return;
      seen.add(key);
      const [oldest] = seen;
      if (seen.size > MAX_SEEN && oldest !== undefined) seen.delete(oldest);
      // A request that nobody could be told of may be told of later.
      this.#show(receipt, key, generation ?? 0, current).catch(() => seen.delete(key));
    });
  }

  /** Whether one that arrives now is shown, and heard. */
  present(data: Readonly<Record<string, unknown>>) {
    const input = this.#input();
    const { enabled = false, sound = false } = input?.preferences?.notifications ?? {};
    const isCurrent = data["generation"] === input?.session.snapshot.generation;
    const allowed = enabled && !!input && isCurrent && isOfAccount(data, input);
    return { allowed, sound: allowed && sound };
  }

  /** A tap leads to the requests once; true when it did. */
  open({ identifier, content: { data } }: NotificationRequest): boolean {
    const input = this.#input();
    if (!input || !isRequestNotification(data)) return false;
    if (!identifier || identifier === this.#lastOpened) return false;
    if (input.session.snapshot.phase !== "ready" || !isOfAccount(data, input)) return false;

    const { kind, groupId } = data;
    if (kind === KINDS["friend-requests"]) input.onFriendRequests();
    else if (typeof groupId === "string") input.onGroupRequests(groupId);
    else return false;
    this.#lastOpened = identifier;
    return true;
  }

  #isLookedAt({ target }: ApplicationReceipt, { activeApplication }: MessageNotificationsInput) {
    const isSame = activeApplication && inboxKey(activeApplication) === inboxKey(target);
    return isSame && this.#device.appState.isActive();
  }

  async #show(
    { target, scopeKey, applicantId }: ApplicationReceipt,
    key: string,
    generation: number,
    current: () => MessageNotificationsInput | undefined,
  ): Promise<void> {
    const sound = current()?.preferences?.notifications.sound === true;
    const channelId = await this.#device.ensureChannel(sound);
    const preferences = current()?.preferences;
    if (!preferences) return;
    const language = resolveAccountLanguage(preferences.language, this.#device.locales());
    const { notifications, system, openWindows } = this.#device;
    if ((await openWindows.said()).has(jsonKey(scopeKey, inboxKey(target)))) return;
    const notification: NewNotification = {
      subject: jsonKey(scopeKey, key),
      title: "Pelio Chat",
      body:
        target.kind === "friend-requests"
          ? translate("收到一条新的好友申请", language)
          : localize("收到一条新的入群申请", "New group join request", language),
      sound,
      channelId,
      data: {
        scopeKey,
        generation,
        kind: KINDS[target.kind],
        applicantId,
        ...(target.kind === "group-requests" && { groupId: target.groupId }),
      },
    };
    await scheduleCurrentNativeNotification(
      () => notifications.schedule(notification),
      () => current() !== undefined,
      system.dismiss,
    );
  }
}

/** Names the page that shows the requests. */
export function inboxKey(target: ApplicationReceipt["target"]): string {
  return jsonKey(target.kind, target.kind === "group-requests" ? target.groupId : null);
}

function isOfAccount(
  { scopeKey }: Readonly<Record<string, unknown>>,
  { session }: MessageNotificationsInput,
): boolean {
  return scopeKey === session.snapshot.scope?.scopeKey;
}
