import type {
  AccountScope,
  ApiClient,
  SessionRevocationCapture,
  SessionRevocationProof,
} from "../../core";

/** A push service of the device. This app has none: messages come over its own connection. */
export interface NativeRemotePushProvider {
  readonly availability: "unconfigured" | "unsupported";
}

export function unconfiguredNativeRemotePushProvider(platform: string): NativeRemotePushProvider {
  const isPhone = platform === "android" || platform === "ios";
  return { availability: isPhone ? "unconfigured" : "unsupported" };
}

export interface NativeRemotePushSyncInput {
  readonly api: ApiClient;
  readonly scope: AccountScope;
  readonly generation: number;
  readonly enabled: boolean;
}

/** The registration of this device at a push service. Without a provider nothing is registered or released. */
export class NativeRemotePushSession {
  readonly provider: NativeRemotePushProvider;

  constructor(provider: NativeRemotePushProvider) {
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
