import type { AccountPreferences } from "../../../core/api/accountRecords";
import type { ChatMessage } from "../../../core/messages/chatMessage";
import type { NativeNotificationTarget } from "./notificationTarget";

/** Keeps the app at work in the background while a notification is prepared. */
export interface NativeNotificationWork {
  /** The notification that is shown under this name takes the work over. */
  readonly identifier: string;
  readonly bindIdentifier: (identifier: string) => void;
  /** `accepted`: a notification took it over, which ends it. */
  readonly finish: (accepted: boolean) => void;
}

/** What showing messages as notifications needs of the device. `isCurrent` is asked again after every wait. */
export interface NativeMessageNotificationPort {
  readonly now: () => number;
  readonly beginWork?: (ownerId: string, signal: AbortSignal) => NativeNotificationWork | undefined;
  readonly permission: (signal: AbortSignal) => Promise<boolean>;
  /** Whether a pushed notification shows this message already. */
  readonly alreadyPresented?: (
    target: NativeNotificationTarget,
    isCurrent: () => boolean,
  ) => Promise<boolean>;
  /** Gives the identifier of the notification; none when it showed nothing. */
  readonly schedule: (
    target: NativeNotificationTarget,
    message: ChatMessage,
    preferences: AccountPreferences,
    isCurrent: () => boolean,
    work: NativeNotificationWork | undefined,
  ) => Promise<string | undefined>;
  /** Only for a lifecycle that is given no cleanup of its own. */
  readonly discard?: (identifier: string) => Promise<void>;
}
