/*
 * Decides which push provider a build runs with. `createBuildPushProvider` takes the provider
 * handed in by the caller if it fits the build, and otherwise builds the system one for Android.
 * `createBuildJPushProvider` makes a configured provider from a JPush client and the build
 * settings. Both paths pass on `prepareNativeMessageChannels`, so the provider underneath can set
 * up notification channels itself.
 */
import type { RelayConfiguration } from "../../../core/api/relayRecords";
import { pushTokens } from "../../../platform/pushTokens";
import { buildSettings } from "../../shell/device/buildSettings";
import { prepareNativeMessageChannels } from "../device/notificationDevice";
import { createJPushBridge, type JPushClient } from "./jpushBridge";
import { createJPushNativeRemotePushProvider } from "./jpushProvider";
import type { ConfiguredPushProvider, NativeRemotePushProvider } from "./remotePushProvider";
import { createAndroidPushPort, createSystemRemotePushProvider } from "./systemPushProvider";

type Build = Pick<RelayConfiguration, "appId" | "environment">;

/** The provider that the package hands in for this very build, or the system's own; none where the device has none. */
export function createBuildPushProvider(
  { appId, environment }: Build,
  given: NativeRemotePushProvider | undefined,
): ConfiguredPushProvider | undefined {
  // A provider configured for another app id or environment counts as if none had been given, and
  // control goes on to the checks below.
  if (
    given?.availability === "configured" &&
    given.appId === appId &&
    given.environment === environment
  ) {
    return given;
  }
  if (buildSettings.notificationRelayProvider !== "native") {
    throw new Error("The package hands in no push provider for this build.");
  }
  if (!pushTokens) return undefined;
  const port = createAndroidPushPort(pushTokens, prepareNativeMessageChannels);
  return createSystemRemotePushProvider({ platform: "android", appId, environment }, port);
}

/** What a package with the JPush client hands to the app. */
export function createBuildJPushProvider(client: JPushClient): ConfiguredPushProvider {
  const { jpush, notificationRelay: relay } = buildSettings;
  if (!relay || !jpush) throw new Error("This build was made without the settings of JPush.");
  const { appId, environment } = relay;
  // This throws a RangeError when the settings have the wrong form or the client lacks a call the
  // bridge needs.
  return createJPushNativeRemotePushProvider(
    { platform: "android", appId, environment, ...jpush },
    createJPushBridge(client, prepareNativeMessageChannels),
  );
}
