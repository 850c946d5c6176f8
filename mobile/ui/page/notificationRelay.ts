/** How far the forwarding of messages by a relay has come for this sign-in. */
export interface NativeRelayView {
  readonly phase:
    | "loading"
    | "registering"
    | "registered"
    | "waiting-permission"
    | "unconfirmed"
    | "cleanup-unconfirmed"
    | "disabled";
  /** Absent until it was read. */
  readonly consent?: boolean | undefined;
  /** The sign-in that the binding belongs to. */
  readonly authorization?: { readonly scopeKey: string; readonly generation: number } | undefined;
  readonly provider?: "fcm" | "apns" | "jpush" | undefined;
  /** Only for FCM: whether a test message has arrived lately. */
  readonly fcmHealth?:
    | {
        readonly phase: "checking" | "available" | "unavailable";
        readonly verifiedUntilMs?: number | undefined;
      }
    | undefined;
}

/** There only in builds that have a relay. */
export interface NotificationRelay {
  readonly view: NativeRelayView;
  readonly setConsent: (consent: boolean) => Promise<void>;
  readonly retry: () => void;
  readonly keepSignedIn: boolean;
  readonly setKeepSignedIn: (enabled: boolean) => Promise<void>;
}
