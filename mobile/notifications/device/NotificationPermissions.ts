import { SerialQueue } from "../../../lib/serialQueue";
import {
  type NativeNotificationPermission,
  normalizeNativeNotificationPermission,
  notificationPermissionAction,
  notificationPermissionAllowsDelivery,
  UNAVAILABLE_PERMISSION,
} from "./permissionRecord";
import {
  checkNotificationPermissionSignal,
  waitForNotificationPermission,
} from "./permissionWaits";

export interface PermissionDevice {
  readonly permission: () => Promise<unknown>;
  readonly requestPermission: () => Promise<unknown>;
  readonly ensureChannel: () => Promise<unknown>;
  readonly isInBackground: () => boolean;
  /** What the app's own native side answers at once: 1 for allowed, 0 for not allowed. */
  readonly deliveryPermission: () => unknown;
}

/** Reads and requests of the permission, one after another for the whole app. */
export class NotificationPermissions {
  readonly #device: PermissionDevice;
  readonly #queue = new SerialQueue();
  #sharedRead: Promise<NativeNotificationPermission> | undefined;

  constructor(device: PermissionDevice) {
    this.#device = device;
  }

  /** Those who ask while a read runs get its answer. */
  readonly notificationPermission = async (
    signal?: AbortSignal,
  ): Promise<NativeNotificationPermission> => {
    checkNotificationPermissionSignal(signal);
    if (!this.#sharedRead) {
      const read = this.#queue.run(() => this.#read());
      const forget = () => {
        this.#sharedRead = undefined;
      };
      this.#sharedRead = read;
      read.then(forget, forget);
    }
    return waitForNotificationPermission(this.#sharedRead, signal);
  };

  /** A read of its own, which knows the outcome of everything asked before it. */
  readonly refreshNotificationPermission = async (
    signal?: AbortSignal,
  ): Promise<NativeNotificationPermission> => {
    checkNotificationPermissionSignal(signal);
    const read = this.#queue.run(() => {
      checkNotificationPermissionSignal(signal);
      return this.#read();
    });
    return waitForNotificationPermission(read, signal);
  };

  /** Asks the person, where the system still lets the app ask. */
  readonly requestNotificationPermission = async (
    signal?: AbortSignal,
  ): Promise<NativeNotificationPermission> => {
    checkNotificationPermissionSignal(signal);
    return waitForNotificationPermission(
      this.#queue.run(() => this.#request(signal)),
      signal,
    );
  };

  /** Whether a notification may be shown now. */
  readonly notificationDeliveryAllowed = async (signal?: AbortSignal): Promise<boolean> => {
    checkNotificationPermissionSignal(signal);
    const isInBackground = this.#device.isInBackground();
    const isIdle = this.#queue.pending === 0;
    if (isInBackground && isIdle) {
      const answer = this.#answerAtOnce();
      checkNotificationPermissionSignal(signal);
      if (answer === 1 || answer === 0) return answer === 1;
    }
    const read =
      isInBackground && !isIdle ? this.refreshNotificationPermission : this.notificationPermission;
    return notificationPermissionAllowsDelivery(await read(signal));
  };

  async #request(signal: AbortSignal | undefined): Promise<NativeNotificationPermission> {
    checkNotificationPermissionSignal(signal);
    const current = await this.#read();
    checkNotificationPermissionSignal(signal);
    const action = notificationPermissionAction(current);
    const isRefused = action === "settings" && !notificationPermissionAllowsDelivery(current);
    if (current.status === "unavailable" || isRefused) return current;

    // Android asks only for an app that has a channel.
    await this.#device.ensureChannel();
    checkNotificationPermissionSignal(signal);
    if (action !== "request") return current;
    const answer = await normalized(this.#device.requestPermission);
    checkNotificationPermissionSignal(signal);
    return answer;
  }

  #read(): Promise<NativeNotificationPermission> {
    return normalized(this.#device.permission);
  }

  #answerAtOnce(): unknown {
    try {
      return this.#device.deliveryPermission();
    } catch {
      // The system itself is asked then.
      return undefined;
    }
  }
}

async function normalized(ask: () => Promise<unknown>): Promise<NativeNotificationPermission> {
  try {
    return normalizeNativeNotificationPermission(await ask(), "android");
  } catch (failure) {
    if ((failure as { code?: unknown } | null)?.code === "ERR_UNAVAILABLE") {
      return UNAVAILABLE_PERMISSION;
    }
    throw failure;
  }
}
