import { apiFetch } from "../../../platform/apiFetch";
import { digest } from "../../../platform/digest";
import { files } from "../../../platform/files";
import { notifications } from "../../../platform/notifications";
import { randomBytes } from "../../../platform/randomBytes";
import { secureStore } from "../../../platform/secureStore";
import { buildSettings } from "../../shell/device/buildSettings";
import { notificationDeliveryAllowed } from "../device/notificationDevice";
import { createBuildPushProvider } from "../push/buildPushProvider";
import { createPushInstallation } from "../push/pushInstallation";
import type { NativeRemotePushProvider } from "../push/remotePushProvider";
import { BackgroundRelayCleanup } from "./BackgroundRelayCleanup";
import type { RelaySessionOptions } from "./RelaySessionState";
import {
  createNativeRelayClient,
  parseNativeRelayConfiguration,
  type RelayTransport,
} from "./relayClient";
import { createNativeRelayPersistence } from "./relayLedger";
import { createRelayParts, type RelayParts } from "./relayParts";
import { createRelayOwnerSecret } from "./relaySecrets";

/** What relays need of this device, one instance of each. Fetched by builds and devices that have a relay alone. */

/** SHA-256 as lower-case hexadecimal digits. */
export const hashNativeRelayToken = digest.sha256Hex;

export const createNativeRelayOwnerSecret = () => createRelayOwnerSecret(randomBytes);

/** Shared by the whole app: it refuses operations that overlap. */
export const nativeRelayPersistence = createNativeRelayPersistence({
  get: secureStore.get,
  async set(key, text) {
    if (!secureStore.lasting) throw new Error("This device keeps no secrets");
    await secureStore.set(key, text);
  },
  remove: secureStore.remove,
  digest: hashNativeRelayToken,
});

export const nativePushInstallationId = createPushInstallation(files, digest.randomUuid);

const configuration = parseNativeRelayConfiguration(buildSettings.notificationRelay);

/** Absent in builds that name no relay. */
export const nativeRelayClient =
  configuration && createNativeRelayClient(configuration, apiFetch as RelayTransport);

export const backgroundRelayCleanup = new BackgroundRelayCleanup(
  nativeRelayPersistence,
  nativeRelayClient,
);

/** Undefined where the build or the device has no push service. The package may hand in one of its own. */
export function startRelay(
  changed: RelaySessionOptions["changed"],
  remotePushProvider: NativeRemotePushProvider | undefined,
): RelayParts | undefined {
  const provider = configuration && createBuildPushProvider(configuration, remotePushProvider);
  if (!nativeRelayClient || !provider) return undefined;
  const options: RelaySessionOptions = {
    central: nativeRelayClient,
    persistence: nativeRelayPersistence,
    provider,
    installationId: nativePushInstallationId,
    permission: notificationDeliveryAllowed,
    randomUUID: digest.randomUuid,
    ownerSecret: createNativeRelayOwnerSecret,
    hashToken: hashNativeRelayToken,
    changed,
  };
  return createRelayParts(options, notifications);
}
