import type { AppStateDoor } from "../../../platform/doors";
import type { NativeNotificationWork } from "./messageNotificationPort";

/** What some builds add to the system's scheduler of notifications. Every call may throw. */
export interface NotificationWorkScheduler {
  readonly beginVelmarNotificationWork?: (identifier: string) => void;
  readonly finishVelmarNotificationWork?: (identifier: string) => void;
  /** True when the work goes on under the new name. */
  readonly handoffVelmarNotificationWork?: (identifier: string, next: string) => unknown;
}

let works = 0;

/** Gives the function that keeps the app at work while it prepares a notification out of the person's sight. */
export function createNotificationWork(
  activity: Pick<AppStateDoor, "isActive">,
  findScheduler: () => NotificationWorkScheduler | undefined,
) {
  return function beginNativeNotificationWork(
    ownerId: string,
    signal: AbortSignal,
  ): NativeNotificationWork | undefined {
    if (signal.aborted || activity.isActive()) return undefined;
    const scheduler = attempt(findScheduler);
    const { beginVelmarNotificationWork: begin, finishVelmarNotificationWork: finish } =
      scheduler ?? {};
    if (!begin || !finish) return undefined;

    works += 1;
    let identifier = `velmar:delivery:${ownerId}:${works}`;
    let isOpen = true;
    const release = () => {
      if (!isOpen) return;
      isOpen = false;
      attempt(() => finish(identifier));
    };
    try {
      begin(identifier);
    } catch {
      // The notification is shown without it.
      release();
      return undefined;
    }
    signal.addEventListener("abort", release, { once: true });
    if (signal.aborted) release();

    return {
      get identifier() {
        return identifier;
      },
      bindIdentifier(next) {
        if (!isOpen || signal.aborted || next === identifier) return;
        const isHandedOver = attempt(() =>
          scheduler?.handoffVelmarNotificationWork?.(identifier, next),
        );
        if (isHandedOver === true) identifier = next;
      },
      finish(accepted) {
        signal.removeEventListener("abort", release);
        if (!accepted || signal.aborted) release();
      },
    };
  };
}

/** The work only helps: a notification must not fail for it. */
function attempt<Result>(call: () => Result): Result | undefined {
  try {
    return call();
  } catch {
    return undefined;
  }
}
