import { type ApiFetch, createApiClient } from "../../core";
import { apiFetch } from "../../platform/apiFetch";
import { appState } from "../../platform/appState";
import { digest } from "../../platform/digest";
import { files } from "../../platform/files";
import { secureStore } from "../../platform/secureStore";
import { clearChatPreviewFiles } from "../chat/media/privateFiles";
import { BackgroundRelayCleanup } from "../notifications/BackgroundRelayCleanup";
import {
  NativeRemotePushSession,
  unconfiguredNativeRemotePushProvider,
} from "../notifications/NativeRemotePushSession";
import { usesBackgroundOnlyNotifications } from "../notifications/notificationMode";
import { createNativeRelayPersistence } from "../notifications/relayLedger";
import { createSession, forgetUnsentTexts } from "../product/accountDevice";
import { readAppearance, writeAppearance } from "../product/appearanceFile";
import { createNativeSessionResume } from "./account/nativeSessionResume";
import { rememberedPasswords } from "./account/passwordsOnDevice";
import { readNativeRecentServers, writeNativeRecentServers } from "./account/recentServersFile";
import { buildSettings } from "./device/buildSettings";
import { allowsLocalTestServers } from "./device/deviceGates";
import { logLine } from "./device/logLine";
import { uploadNativeMedia } from "./device/uploadNativeMedia";
import type { RootDevice } from "./RootCore";

/**
 * The instances that need the device; accountDevice.ts has those of a signed-in account. Everything
 * else gets what it needs as an argument.
 */

const { randomUuid } = digest;

const TICKET_KEY = "velmar.session.notification-resume.v1";
export const nativeSessionResume = createNativeSessionResume({
  get: () => secureStore.get(TICKET_KEY),
  async set(text, platform) {
    if (!secureStore.lasting) throw new Error("This device keeps no secrets");
    await secureStore.set(TICKET_KEY, text, platform === "ios" ? "after-first-unlock" : "unlocked");
  },
  remove: () => secureStore.remove(TICKET_KEY),
});

const allowInsecureHttp = allowsLocalTestServers();

/** What the root runs on. */
export const rootDevice: RootDevice = {
  allowInsecureHttp,
  backgroundOnly: usesBackgroundOnlyNotifications("android", buildSettings.androidNotificationMode),
  initialServerAddress: buildSettings.initialServerAddress,
  createApi: (options) =>
    createApiClient({
      ...options,
      // The app's own name for itself: a sign-in kept on the device belongs to it.
      platform: "android",
      fetch: apiFetch as ApiFetch,
      uploadTransport: uploadNativeMedia,
    }),
  createSession: (api, allowInsecureHttp) => createSession(api, allowInsecureHttp),
  sessionResume: nativeSessionResume,
  passwords: rememberedPasswords,
  recentServers: {
    read: () => readNativeRecentServers(files, { allowInsecureHttp }),
    write: (servers) => writeNativeRecentServers(files, servers, { allowInsecureHttp }),
  },
  appearance: {
    read: () => readAppearance(files),
    write: (appearance) => writeAppearance(files, appearance),
  },
  pushSession: new NativeRemotePushSession(unconfiguredNativeRemotePushProvider("android")),
  relayCleanup: new BackgroundRelayCleanup(createNativeRelayPersistence(secureStore)),
  forgetUnsentTexts,
  clearChatPreviewFiles,
  appState,
  randomUuid,
  log: logLine,
};
