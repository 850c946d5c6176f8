import { withDeadline } from "../../../core/kernel/deadline";
import {
  type NotificationIdentity,
  notificationIdentityKey,
} from "../../../core/notifications/identity";

const WAIT_MS = 1500;

interface Entry {
  readonly key: string;
  readonly result: Promise<NotificationIdentity | undefined>;
  readonly settle: (identity: NotificationIdentity | undefined) => void;
}

/** Remembers the tap that is followed now, for those who ask whether a message is the one that was tapped. */
export class NotificationTapReceipt {
  #entry: Entry | undefined;

  /** False when this very tap is being followed already. */
  begin(key: string): boolean {
    if (this.#entry?.key === key) return false;
    this.clear();
    let settle: Entry["settle"] = () => undefined;
    const result = new Promise<NotificationIdentity | undefined>((resolve) => {
      settle = resolve;
    });
    this.#entry = { key, result, settle };
    return true;
  }

  /** Requests have no message. */
  finish(key: string, identity: NotificationIdentity | undefined): void {
    if (this.#entry?.key === key) this.#entry.settle(identity);
  }

  clear(): void {
    this.#entry?.settle(undefined);
    this.#entry = undefined;
  }

  async matches(identity: NotificationIdentity): Promise<boolean> {
    const entry = this.#entry;
    if (!entry) return false;
    const wait = withDeadline(() => entry.result, { timeoutMs: WAIT_MS });
    const tapped = await wait.catch(() => undefined);
    return (
      this.#entry === entry &&
      tapped !== undefined &&
      notificationIdentityKey(tapped) === notificationIdentityKey(identity)
    );
  }
}
