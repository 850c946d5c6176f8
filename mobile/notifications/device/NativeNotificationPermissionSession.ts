/*
 * Runs the checks, questions and settings visits of one screen and publishes their course as a
 * view. refresh, request and openSettings all pass through #run, which refuses to begin before
 * attach and an enabling sync, or while another operation runs. #operation is the shared state: a
 * result is published only while its own controller is still there. sync with another identity,
 * detach and invalidate take it away, so late answers change nothing.
 */
import { Subscribable } from "../../../lib/subscribable";
import {
  type NativeNotificationPermission,
  notificationPermissionAllowsDelivery,
} from "./permissionRecord";
import { waitForNotificationPermission } from "./permissionWaits";

export interface NativeNotificationPermissionPort {
  readonly read: (signal: AbortSignal) => Promise<NativeNotificationPermission>;
  readonly request: (signal: AbortSignal) => Promise<NativeNotificationPermission>;
  readonly settings: (signal: AbortSignal) => Promise<void>;
}

type Busy = "checking" | "requesting" | "settings";
type Issue = "check-failed" | "request-failed" | "settings-failed" | "unavailable" | "not-allowed";

/** What a screen shows of the permission. */
export interface NativeNotificationPermissionView {
  readonly permission?: NativeNotificationPermission | undefined;
  readonly busy?: Busy | undefined;
  readonly issue?: Issue | undefined;
}

/** The issue to explain; a permission that the system refuses for good is one without any attempt. */
export function notificationPermissionFeedbackIssue({
  issue,
  permission,
}: NativeNotificationPermissionView): Issue | undefined {
  // An issue from the last attempt comes before the one derived from a blocked status.
  return issue ?? (permission?.status === "blocked" ? "not-allowed" : undefined);
}

const EMPTY: NativeNotificationPermissionView = {};
const TIMEOUT_MS = 10_000;
const FAILED = {
  checking: "check-failed",
  requesting: "request-failed",
  settings: "settings-failed",
} as const;

/** The permission on one screen: one operation at a time, and nothing late from another account. */
export class NativeNotificationPermissionSession {
  readonly #port: NativeNotificationPermissionPort;
  readonly #view = new Subscribable(EMPTY);
  readonly getSnapshot = this.#view.getSnapshot;
  readonly subscribe = this.#view.subscribe;
  #identity = "";
  #enabled = false;
  #mounted = false;
  /**
   * Set when the app returns during an operation. It is a flag and not a count, so several returns
   * lead to one further check.
   */
  #refreshPending = false;
  #operation: AbortController | undefined;

  constructor(port: NativeNotificationPermissionPort) {
    this.#port = port;
  }

  /** `identity`: whose permission the screen shows. */
  sync(identity: string, enabled: boolean): void {
    // A repeated call with the same values must not abort what runs or empty the view.
    if (identity === this.#identity && enabled === this.#enabled) return;
    this.invalidate();
    this.#identity = identity;
    this.#enabled = enabled;
    this.#view.publish(EMPTY);
  }

  attach(): void {
    this.#mounted = true;
  }

  detach(): void {
    this.#mounted = false;
    this.invalidate();
    this.#view.publish(EMPTY);
  }

  /** What runs now settles unseen. */
  invalidate(): void {
    this.#operation?.abort();
    // Clearing the field is what silences the operation: its cleanup finds that it isn't current
    // and publishes nothing. The abort alone would still let it end the busy state.
    this.#operation = undefined;
    this.#refreshPending = false;
  }

  readonly refresh = (): Promise<NativeNotificationPermission | undefined> =>
    this.#run("checking", this.#port.read, (permission) => ({
      permission,
      issue: permission.status === "unavailable" ? "unavailable" : undefined,
    }));

  readonly request = (signal?: AbortSignal): Promise<NativeNotificationPermission | undefined> =>
    this.#run(
      "requesting",
      this.#port.request,
      (permission) => ({ permission, issue: refusalOf(permission) }),
      signal,
    );

  readonly openSettings = async (): Promise<void> => {
    await this.#run("settings", this.#port.settings, () => ({}));
  };

  returnedToForeground(): void {
    if (this.#operation) this.#refreshPending = true;
    else void this.refresh();
  }

  async #run<Result>(
    busy: Busy,
    start: (signal: AbortSignal) => Promise<Result>,
    viewOf: (result: Result) => NativeNotificationPermissionView,
    callerSignal?: AbortSignal,
  ): Promise<Result | undefined> {
    // Nothing is queued. The caller gets undefined at once, the same result as for a failed or
    // cancelled run.
    if (!this.#mounted || !this.#enabled || this.#operation || callerSignal?.aborted) {
      return undefined;
    }
    const operation = new AbortController();
    const { signal } = operation;
    const isCurrent = () => this.#operation === operation;
    const cancel = () => operation.abort();
    callerSignal?.addEventListener("abort", cancel, { once: true });
    let timedOut = false;
    const stop = () => {
      // Set before the abort, because the catch below must tell a timeout, which is an issue to
      // show, from a cancellation, which is not.
      timedOut = true;
      operation.abort();
    };
    // A question waits for the person, however long.
    const timer = busy === "requesting" ? undefined : setTimeout(stop, TIMEOUT_MS);
    this.#operation = operation;
    this.#change({ busy, issue: undefined });

    let outcome: NativeNotificationPermissionView = {};
    try {
      // The wait ends on abort even when the port ignores the signal, so a call that never settles
      // can't keep the screen busy.
      const result = await waitForNotificationPermission(start(signal), signal);
      if (!isCurrent() || signal.aborted) return undefined;
      outcome = viewOf(result);
      return result;
    } catch {
      // An error of the port gives an issue, and so does a timeout. When the caller aborts, the
      // outcome stays empty and only the busy state ends.
      if (timedOut || !signal.aborted) outcome = { issue: FAILED[busy] };
      return undefined;
    } finally {
      clearTimeout(timer);
      callerSignal?.removeEventListener("abort", cancel);
      if (isCurrent()) {
        this.#operation = undefined;
        // The issue was cleared at the start, and an empty outcome has no permission key. After a
        // failure the permission shown before therefore stays.
        this.#change({ ...outcome, busy: undefined });
        if (this.#refreshPending) {
          this.#refreshPending = false;
          // This must come after #operation is cleared, or #run would turn the check away.
          void this.refresh();
        }
      }
    }
  }

  #change(change: NativeNotificationPermissionView): void {
    this.#view.publish({ ...this.getSnapshot(), ...change });
  }
}

function refusalOf(permission: NativeNotificationPermission): Issue | undefined {
  // A permission that allows delivery has no issue even when the person could still change it in
  // the settings.
  if (notificationPermissionAllowsDelivery(permission)) return undefined;
  return permission.status === "unavailable" ? "unavailable" : "not-allowed";
}
