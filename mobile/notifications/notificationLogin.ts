import { type BrowserApplicationTarget, CoreError } from "../../core";

/** Whether a failure says that the person has to sign in again. */
export function notificationNeedsLogin(error: unknown): boolean {
  if (!(error instanceof CoreError)) return false;
  const { code, status } = error;
  return (
    code === "AUTH_REQUIRED" ||
    code === "STALE_SESSION" ||
    (code === "HTTP_ERROR" && status === 401)
  );
}

/** Where a tapped notification leads, found out for one sign-in: to a chat or to requests. */
export interface NotificationChat {
  /** Names the tap. */
  readonly key: string;
  readonly scopeKey: string;
  readonly generation: number;
  readonly conversationId?: string;
  readonly inbox?: BrowserApplicationTarget;
  /** The notification came from this device, not from a relay. */
  readonly local: boolean;
}

export interface NotificationLogin {
  readonly chat?: NotificationChat | undefined;
  /** A tap waits until the account is signed in. */
  readonly pending: boolean;
}

const NO_TAP: NotificationLogin = { pending: false };

/** Only notifications of a relay can be tapped before their account is signed in. This build has none. */
export function useNotificationLogin(): NotificationLogin {
  return NO_TAP;
}
