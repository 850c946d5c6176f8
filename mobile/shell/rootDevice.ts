import { appState } from "../../platform/appState";
import { digest } from "../../platform/digest";
import { files } from "../../platform/files";
import { whenIdle } from "../../platform/idle";
import { openWindows } from "../../platform/openWindows";
import { otherWindows } from "../../platform/otherWindows";
import { onPageEnd } from "../../platform/pageEnd";
import { secureStore } from "../../platform/secureStore";
import { tabStore } from "../../platform/tabStore";
import { usesBackgroundOnlyNotifications } from "../notifications/notificationMode";
import { absentPushSession } from "../notifications/push/remotePushSession";
import { createStoredRelayCleanup } from "../notifications/storedRelayCleanup";
import { readAppearance, writeAppearance } from "../product/appearanceFile";
import { createNativeSessionResume } from "./account/nativeSessionResume";
import { rememberedPasswords } from "./account/passwordsOnDevice";
import { readNativeRecentServers, writeNativeRecentServers } from "./account/recentServersFile";
import { signOuts } from "./account/signOutsOnDevice";
import { loadAccountPart } from "./accountPart";
import { buildSettings } from "./device/buildSettings";
import { allowsLocalTestServers } from "./device/deviceGates";
import { logLine } from "./device/logLine";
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
    const access = platform === "ios" ? "after-first-unlock" : "unlocked";
    if (secureStore.lasting) await secureStore.set(TICKET_KEY, text, access);
    // A browser may find out only now that it has no room.
    if (secureStore.lasting) return;
    await secureStore.remove(TICKET_KEY);
    throw new Error("This device keeps no secrets");
  },
  remove: () => secureStore.remove(TICKET_KEY),
});

const allowInsecureHttp = allowsLocalTestServers();

const backgroundOnly = usesBackgroundOnlyNotifications(
  "android",
  buildSettings.androidNotificationMode,
);

const loadRelayDevice = async () => (await loadAccountPart()).loadRelayDevice();

const storedRelayCleanup = createStoredRelayCleanup(
  secureStore,
  async () => (await loadRelayDevice()).backgroundRelayCleanup,
);

/** What the root runs on. */
export const rootDevice: RootDevice = {
  allowInsecureHttp,
  backgroundOnly,
  initialServerAddress: buildSettings.initialServerAddress,
  createApi: async (options) => (await loadAccountPart()).createApi(options),
  createSession: async (api, allowInsecureHttp) =>
    (await loadAccountPart()).createSession(api, allowInsecureHttp),
  sessionResume: nativeSessionResume,
  tabStore,
  signOuts: tabStore && signOuts,
  passwords: rememberedPasswords,
  recentServers: {
    read: () => readNativeRecentServers(files, { allowInsecureHttp }),
    write: (servers) => writeNativeRecentServers(files, servers, { allowInsecureHttp }),
  },
  appearance: {
    read: () => readAppearance(files),
    write: (appearance) => writeAppearance(files, appearance),
  },
  pushSession: absentPushSession,
  relayCleanup: backgroundOnly ? storedRelayCleanup : undefined,
  startRelay:
    backgroundOnly || !buildSettings.notificationRelay
      ? undefined
      : async (changed, remotePushProvider) =>
          (await loadRelayDevice()).startRelay(changed, remotePushProvider),
  forgetUnsent: async (userId) => (await loadAccountPart()).forgetUnsent(userId),
  clearChatPreviewFiles: async (scopeKey) =>
    (await loadAccountPart()).clearChatPreviewFiles(scopeKey),
  clearAbandonedPreviews: async () => {
    // The first screen does without that part of the app.
    await new Promise<void>((resolve) => void whenIdle(resolve));
    await (await loadAccountPart()).clearAbandonedPreviews(await openWindows.said());
  },
  clearNotifications: async (scopeKey) => (await loadAccountPart()).clearNotificationsOf(scopeKey),
  otherWindows,
  isOpenElsewhere: openWindows.isSaidElsewhere,
  appState,
  onPageEnd,
  randomUuid,
  log: logLine,
};
