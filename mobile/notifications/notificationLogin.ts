import { CoreError } from "../../core";
import type { NotificationChat } from "../ui/page/contracts";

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
