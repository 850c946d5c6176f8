/*
 * Puts together the app's side of the relay from one set of session options. The push provider
 * decides the shape: with any provider but jpush the system shows the notifications, so taps are
 * read from it and clicks count as handled outside the connection. With jpush there is no tap
 * reader.
 */
import type { NotificationsDoor } from "../../../platform/notificationsDoor";
import { NativeRelaySession } from "./NativeRelaySession";
import { NotificationTaps } from "./NotificationTaps";
import { createPushedMessages } from "./pushedMessages";
import type { RelaySessionOptions } from "./RelaySessionState";
import { connectRemoteNotifications, type RelayNotifications } from "./RemoteNotifications";
import type { RelayConsent } from "./relayLedger";

/** What the app has of its notification relay, made once. */
export interface RelayParts {
  readonly session: NativeRelaySession;
  /** Where the system shows what is pushed, and tells of taps. */
  readonly taps: NotificationTaps | undefined;
  readonly notifications: Omit<RelayNotifications, "authorization">;
  /**
   * Reads through the shared persistence, so it rejects while another ledger operation is running.
   */
  readonly consent: (scopeKey: string) => Promise<RelayConsent>;
}

export function createRelayParts(
  options: RelaySessionOptions,
  notifications: Pick<NotificationsDoor, "onTap" | "lastTap" | "clearLastTap">,
): RelayParts {
  const { provider, persistence, now = Date.now } = options;
  // Handed on inside a new object below, so the function is not called as a method of its
  // provider.
  const { subscribeRemoteNotifications } = provider;
  const isShownBySystem = provider.provider !== "jpush";
  return {
    session: new NativeRelaySession(options),
    taps: isShownBySystem ? new NotificationTaps(notifications) : undefined,
    notifications: {
      source: subscribeRemoteNotifications && { subscribeRemoteNotifications },
      clicksHandledExternally: isShownBySystem,
      connect: connectRemoteNotifications,
      pushedMessages: createPushedMessages(now),
    },
    consent: (scopeKey) => persistence.consent(scopeKey),
  };
}
