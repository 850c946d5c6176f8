import type { NativeRelayView } from "../../ui/page/notificationRelay";
import type { RemovableSubscription } from "../push/remotePushProvider";

export type FcmHealthView = NonNullable<NativeRelayView["fcmHealth"]>;

/** Finds out whether pushes for one binding arrive. */
export interface FcmHealth {
  readonly view: FcmHealthView;
  setForeground(active: boolean): void;
  dispose(): void;
}

export interface FcmHealthOptions {
  readonly bindingId: string;
  readonly revision: number;
  readonly expiresAtMs: number;
  readonly randomUUID: () => string;
  readonly now: () => number;
  readonly request: (probeId: string, signal: AbortSignal) => Promise<void>;
  readonly subscribe: (listener: (notification: unknown) => void) => RemovableSubscription;
  readonly current: () => boolean;
  readonly changed: (view: FcmHealthView) => void;
}
