import type { ApiClient, NotificationRelaySessionPort } from "../../../core/api/contract";
import type { NativeRelayLedgerEntry, RelayGrantRequest } from "../../../core/api/relayRecords";
import type { AccountScope } from "../../../core/kernel/accountScope";
import { CoreError } from "../../../core/kernel/CoreError";
import { withDeadline } from "../../../core/kernel/deadline";
import { SerialQueue } from "../../../lib/serialQueue";
import type { NativeRelayView } from "../../ui/page/notificationRelay";
import type { NotificationRelayAuthorization } from "../messages/relayAuthorization";
import {
  type NativeRemotePushProviderLease,
  type NativeRemotePushProviderScope,
  nativeRemotePushProviderScope,
} from "../push/NativeRemotePushProviderScope";
import type { ConfiguredPushProvider, RemovableSubscription } from "../push/remotePushProvider";
import type { NativeFcmHealth } from "./NativeFcmHealth";
import type { NativeRelayClient } from "./relayClient";
import type { NativeRelayPersistence } from "./relayLedger";

/** The longest wait for one answer of the device. */
export const DEVICE_MS = 5000;
/** Owners whose bindings nobody could revoke; with this many there is no new one. */
export const MAX_RETIRED = 8;

export interface RelaySessionOptions {
  readonly central: NativeRelayClient;
  readonly persistence: NativeRelayPersistence;
  readonly provider: ConfiguredPushProvider;
  readonly installationId: (appId: string) => Promise<string>;
  /** Whether the system would show a notification. */
  readonly permission: (signal: AbortSignal) => Promise<boolean>;
  readonly randomUUID: () => string;
  readonly ownerSecret: () => string;
  /** SHA-256 as lower-case hexadecimal digits. */
  readonly hashToken: (text: string) => Promise<string>;
  readonly changed: (view: RelaySessionView) => void;
  readonly now?: (() => number) | undefined;
}

export interface RelaySessionView extends NativeRelayView {
  readonly apnsBadgeConsent?: boolean | undefined;
  /** With it the registered binding's notifications can be looked up. */
  readonly authorization?: NotificationRelayAuthorization | undefined;
}

/** The sign-in whose notifications are to come through the relay. */
export interface RelaySyncInput {
  readonly api: ApiClient;
  readonly scope: AccountScope;
  readonly generation: number;
  readonly enabled: boolean;
  /** The sign-in was restored at launch: the binding of the last run may still serve it. */
  readonly resumeExistingBinding: boolean;
}

/** A binding that the home server was asked for, and has to revoke when it is not kept. */
export interface InstanceDuty {
  readonly revision: number;
  readonly request: RelayGrantRequest;
}

/** A resumed binding stays as it is until the tap that started the app has been looked up with it. */
export interface ResumeInitialization {
  readonly binding: NativeRelayLedgerEntry;
  readonly authorization: NotificationRelayAuthorization;
  readonly initialTap: Promise<void>;
  state: "pending" | "confirmed" | "failed";
}

/** All that belongs to one sign-in. Whatever ends it leaves the next owner nothing but its duties. */
export class RelayOwner {
  readonly input: RelaySyncInput;
  readonly api: NotificationRelaySessionPort;
  readonly abort = new AbortController();

  /** Undefined until it was read. */
  consent: boolean | undefined;
  apnsBadgeConsent: boolean | undefined;
  /** The consent is being withdrawn. */
  withdrawal: Promise<unknown> | undefined;
  /** After a failure nothing starts by itself. */
  isBlocked = false;

  /** Its listener at the provider is in place. */
  isReady = false;
  lease: NativeRemotePushProviderLease | undefined;
  subscription: RemovableSubscription | undefined;
  token: string | undefined;
  tokenRevision = 0;
  /** The token that the binding is known to have. */
  confirmedToken: string | undefined;

  binding: NativeRelayLedgerEntry | undefined;
  readonly instanceDuties = new Map<string, InstanceDuty>();

  /** What still runs on the device or the network, also after its deadline. */
  readonly physical = new Set<Promise<void>>();
  operation: AbortController | undefined;
  /** The running attempt until all of it has ended, and until it has come to its result. */
  work: Promise<void> | undefined;
  logicalWork: Promise<void> | undefined;
  retryRequested = false;

  resumeChecked = false;
  resumeInitialization: ResumeInitialization | undefined;
  timer: ReturnType<typeof setTimeout> | undefined;
  health: NativeFcmHealth | undefined;
  healthBinding: NativeRelayLedgerEntry | undefined;

  constructor(input: RelaySyncInput, api: NotificationRelaySessionPort) {
    this.input = { ...input };
    this.api = api;
  }

  /** Counts a call as running until it has really ended. */
  track<T>(call: Promise<T>): Promise<T> {
    const forget = () => {
      this.physical.delete(ended);
    };
    const ended: Promise<void> = call.then(forget, forget);
    this.physical.add(ended);
    return call;
  }

  async physicallyIdle(): Promise<void> {
    while (this.physical.size > 0) await Promise.all(this.physical);
  }

  stopTimer(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
  }
}

/** What the families of the relay session's operations share. */
export class RelaySessionState {
  readonly options: RelaySessionOptions;
  /** Shared with every other user of the provider. */
  readonly scope: NativeRemotePushProviderScope;
  /** The ledger refuses calls that overlap; those of the session follow one another. */
  readonly #storage = new SerialQueue();

  isForeground = false;
  owner: RelayOwner | undefined;
  /** Ended owners with bindings that the home server has not revoked yet. */
  readonly retired = new Set<RelayOwner>();
  /** The last cleanup: nothing new begins before it has ended. Never rejects. */
  previousCleanup: Promise<boolean> = Promise.resolve(true);
  view: RelaySessionView = { phase: "disabled" };

  constructor(options: RelaySessionOptions) {
    this.options = options;
    this.scope = nativeRemotePushProviderScope(options.provider);
  }

  now = (): number => (this.options.now ?? Date.now)();

  isCurrent(owner: RelayOwner): boolean {
    return this.owner === owner && !owner.abort.signal.aborted;
  }

  isExpired(binding: NativeRelayLedgerEntry): boolean {
    return binding.expiresAtMs <= this.now();
  }

  store<T>(
    operation: (persistence: NativeRelayPersistence) => Promise<T>,
    signal?: AbortSignal,
    timeoutMs = DEVICE_MS,
  ): Promise<T> {
    const inTurn = (inner: AbortSignal) =>
      this.#storage.run(() => {
        // Nobody waits for it any more: what has been given up must not be written later.
        if (inner.aborted) throw new CoreError("REQUEST_CANCELLED", "操作已取消。");
        return operation(this.options.persistence);
      });
    return withDeadline(inTurn, { signal, timeoutMs });
  }

  get isAndroidFcm(): boolean {
    const { platform, provider } = this.options.provider;
    return platform === "android" && provider === "fcm";
  }

  get isApns(): boolean {
    const { platform, provider } = this.options.provider;
    return platform === "ios" && provider === "apns";
  }
}
