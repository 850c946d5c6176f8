import type { RelayConfiguration } from "../../../core/api/relayRecords";
import { pushTokens } from "../../../platform/pushTokens";
import { buildSettings } from "../../shell/device/buildSettings";
import { prepareNativeMessageChannels } from "../device/notificationDevice";
import { createJPushBridge, type JPushClient } from "./jpushBridge";
import { createJPushNativeRemotePushProvider } from "./jpushProvider";
import type { ConfiguredPushProvider } from "./remotePushProvider";
import { createAndroidPushPort, createSystemRemotePushProvider } from "./systemPushProvider";

/** A build for JPush installs its client and names it here; no other build carries it. */
const jpushClient: JPushClient | undefined = undefined;

/** The push service that the build's settings name; none when they don't fit, or where the device has none. */
export function createBuildPushProvider({
  appId,
  environment,
}: Pick<RelayConfiguration, "appId" | "environment">): ConfiguredPushProvider | undefined {
  const { androidNotificationMode, notificationRelayProvider, jpush } = buildSettings;
  if (androidNotificationMode === "background") return undefined;
  const build = { platform: "android", appId, environment } as const;
  try {
    if (notificationRelayProvider === "jpush") {
      if (!jpush || !jpushClient) return undefined;
      const bridge = createJPushBridge(jpushClient, prepareNativeMessageChannels);
      return createJPushNativeRemotePushProvider({ ...build, ...jpush }, bridge);
    }
    if (!pushTokens) return undefined;
    const port = createAndroidPushPort(pushTokens, prepareNativeMessageChannels);
    return createSystemRemotePushProvider(build, port);
  } catch {
    // The build then runs without a relay.
    return undefined;
  }
}
