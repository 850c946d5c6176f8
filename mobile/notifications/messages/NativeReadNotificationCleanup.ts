import type { NotificationIdentity } from "../../../core/notifications/identity";
import type { SessionSnapshot } from "../../../core/session/state/SessionSnapshot";
import type { SystemNotificationPort } from "./clearNotifications";
import { notificationMessageIsRead } from "./notificationMessageIsRead";
import { type ListedNotification, parseNativeNotificationTarget } from "./notificationTarget";

export interface ReadNotificationPort extends SystemNotificationPort {
  /** None when nobody is signed in any more. */
  readonly snapshot: () => SessionSnapshot | undefined;
  /** The own id at the messaging service. */
  readonly userId: () => string;
  /** Only with a relay; another object for another binding. */
  readonly pushed?: () => PushedMessages | undefined;
  /** A pass failed; the next change of the lists begins another. */
  readonly issue: () => void;
  readonly now?: () => number;
}

/** Tells which message a pushed notification is about. */
export interface PushedMessages {
  /** Undefined at once for a notification that no relay has pushed. */
  messageOf(
    listed: ListedNotification,
    isRead: (message: NotificationIdentity) => boolean,
    isCurrent: () => boolean,
  ): Promise<NotificationIdentity | undefined> | undefined;
}

const PAUSE_MS = 200;
const MAX_LISTED = 200;

/** Takes down the notifications of messages that were read, wherever that was. */
export class NativeReadNotificationCleanup {
  readonly #port: ReadNotificationPort;
  readonly #now: () => number;
  /** Another pass was asked for. */
  #pending = false;
  #running: Promise<void> | undefined;
  #lastCheck = Number.NEGATIVE_INFINITY;
  #scheduledCheck: ReturnType<typeof setTimeout> | undefined;

  constructor(port: ReadNotificationPort) {
    this.#port = port;
    this.#now = port.now ?? Date.now;
  }

  /** Looks now, or once more when it is looking already. */
  reconcile(): Promise<void> {
    this.#cancelCheck();
    this.#lastCheck = this.#now();
    this.#pending = true;
    this.#running ??= this.#run();
    return this.#running;
  }

  /** Looks soon: lists that change all the time are looked at a few times a second. */
  onListChange(): void {
    const elapsed = this.#now() - this.#lastCheck;
    if (elapsed < 0 || elapsed >= PAUSE_MS) {
      void this.reconcile();
      return;
    }
    this.#scheduledCheck ??= setTimeout(() => void this.reconcile(), PAUSE_MS - elapsed);
  }

  flushScheduled(): void {
    if (this.#scheduledCheck !== undefined) void this.reconcile();
  }

  resetSchedule(): void {
    this.#cancelCheck();
    this.#lastCheck = Number.NEGATIVE_INFINITY;
  }

  async #run(): Promise<void> {
    while (this.#pending) {
      this.#pending = false;
      try {
        await this.#pass();
      } catch {
        this.#port.issue();
      }
    }
    this.#running = undefined;
  }

  async #pass(): Promise<void> {
    const { presented, scheduled, dismiss, cancel, isOpenElsewhere } = this.#port;
    const begun = this.#readySnapshot();
    if (!begun) return;
    const pushed = this.#port.pushed?.();
    const current = () => {
      const snapshot = this.#readySnapshot();
      const isSame =
        snapshot?.scope?.scopeKey === begun.scope?.scopeKey &&
        snapshot?.generation === begun.generation &&
        this.#port.pushed?.() === pushed;
      return isSame ? snapshot : undefined;
    };
    const isRead = (message: NotificationIdentity | undefined, isAlone = false) => {
      const snapshot = current();
      if (!snapshot || !message) return false;
      return notificationMessageIsRead({ snapshot, userId: this.#port.userId() }, message, isAlone);
    };
    const { generation, scope } = begun;
    // What an earlier start of the app has shown goes as well.
    const ownMessage = ({ data, remote }: ListedNotification) => {
      const target = remote ? undefined : parseNativeNotificationTarget(data);
      return target && { ...target, generation };
    };

    const isAlone = !(await isOpenElsewhere?.(scope?.scopeKey ?? ""));
    for (const notification of (await presented()).slice(0, MAX_LISTED)) {
      if (!current()) return;
      const lookup = pushed?.messageOf(notification, isRead, () => current() !== undefined);
      const message = lookup ? await lookup : ownMessage(notification);
      if (isRead(message, isAlone && !lookup)) await dismiss(notification.identifier);
    }
    if (!current()) return;
    for (const notification of (await scheduled()).slice(0, MAX_LISTED)) {
      if (isRead(ownMessage(notification))) await cancel(notification.identifier);
    }
  }

  #readySnapshot(): SessionSnapshot | undefined {
    const snapshot = this.#port.snapshot();
    return snapshot?.phase === "ready" && snapshot.scope ? snapshot : undefined;
  }

  #cancelCheck(): void {
    clearTimeout(this.#scheduledCheck);
    this.#scheduledCheck = undefined;
  }
}
