import type {
  AccountScope,
  ApiClient,
  SessionRevocationCapture,
  SessionRevocationProof,
} from "../../core";
import type { AbsentPushProvider } from "./push/remotePushProvider";

export interface NativeRemotePushSyncInput {
  readonly api: ApiClient;
  readonly scope: AccountScope;
  readonly generation: number;
  readonly enabled: boolean;
}

/** The registration of this device at a push service. Without a provider nothing is registered or released. */
export class NativeRemotePushSession {
  readonly provider: AbsentPushProvider;

  constructor(provider: AbsentPushProvider) {
    this.provider = provider;
  }

  sync(_input: NativeRemotePushSyncInput | undefined): void {}

  setForeground(_active: boolean): void {}

  async stop(): Promise<{ readonly confirmed: boolean }> {
    return { confirmed: true };
  }

  /** The revocation of a server session settles a device that could not be released; none can be pending. */
  captureSessionRevocationConsumer(): (proof: SessionRevocationProof) => boolean {
    return () => false;
  }

  armSessionRevocation(_capture: SessionRevocationCapture): boolean {
    return false;
  }
}
