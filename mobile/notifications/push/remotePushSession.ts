import type {
  ApiClient,
  SessionRevocationCapture,
  SessionRevocationProof,
} from "../../../core/api/contract";
import type { AccountScope } from "../../../core/kernel/accountScope";
import type { NativeRemotePushCleanupResult } from "./NativeRemotePushCleanupScope";

export interface NativeRemotePushSyncInput {
  readonly api: ApiClient;
  readonly scope: AccountScope;
  /** Of the chat session. */
  readonly generation: number;
  /** The account wants notifications. */
  readonly enabled: boolean;
}

/** The registration of this device at the home server. */
export interface RemotePushSession {
  /** Takes over the account that should be registered, or none. */
  sync(input: NativeRemotePushSyncInput | undefined): void;
  setForeground(active: boolean): void;
  /** Ends the registration. Never rejects. */
  stop(): Promise<NativeRemotePushCleanupResult>;
  /** For a sign-out: settles the registration once its sign-in is proved to have ended on the server. */
  captureSessionRevocationConsumer(): (proof: SessionRevocationProof) => boolean;
  /** For a sign-out: lets later retries end the sign-in on the server. */
  armSessionRevocation(capture: SessionRevocationCapture): boolean;
}

/** Of builds without a push service of their own: nothing is registered, and nothing can be left. */
export const absentPushSession: RemotePushSession = {
  sync: () => undefined,
  setForeground: () => undefined,
  stop: async () => ({ confirmed: true }),
  captureSessionRevocationConsumer: () => () => false,
  armSessionRevocation: () => false,
};
