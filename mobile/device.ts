import {
  type ApiFetch,
  createApiClient,
  createSyncTiming,
  type OpenImLibrary,
  SessionController,
} from "../core";
import { apiFetch } from "../platform/apiFetch";
import { appState } from "../platform/appState";
import { digest } from "../platform/digest";
import { exclusively } from "../platform/exclusive";
import { files } from "../platform/files";
import { nativeModule } from "../platform/nativeModule";
import { createOpenImLibrary } from "../platform/openim/createOpenImLibrary";
import { webSocketTransport } from "../platform/openim/webSocketTransport";
import { privateTexts } from "../platform/privateTexts";
import { secureStore } from "../platform/secureStore";
import { disposeSelection } from "./chat/media/photoSelection";
import { createNativeHistoryWorker, type VelmarHistoryWorker } from "./im/historyWorker";
import { NativeImClient } from "./im/NativeImClient";
import { BackgroundRelayCleanup } from "./notifications/BackgroundRelayCleanup";
import {
  NativeRemotePushSession,
  unconfiguredNativeRemotePushProvider,
} from "./notifications/NativeRemotePushSession";
import { usesBackgroundOnlyNotifications } from "./notifications/notificationMode";
import { createNativeRelayPersistence } from "./notifications/relayLedger";
import { readAppearance, writeAppearance } from "./product/appearanceFile";
import type { ChatMemorySurroundings } from "./product/chatMemory";
import { LocalContacts } from "./product/LocalContacts";
import { buildSettings } from "./shell/buildSettings";
import { mobileMonotonicClock } from "./shell/clock";
import { allowsLocalTestServers } from "./shell/deviceGates";
import { createNativeGroupJoinJournal } from "./shell/groupJoinJournal";
import type { RootSurroundings } from "./shell/RootCore";
import { readNativeRecentServers, writeNativeRecentServers } from "./shell/recentServers";
import { createRememberedPasswords } from "./shell/rememberedPassword";
import { createNativeSessionResume } from "./shell/sessionResume";
import { createNativeTextEditJournal } from "./shell/textEditJournal";
import { uploadNativeMedia } from "./shell/uploadNativeMedia";

/** The instances that need the device. Everything else gets what it needs as an argument. */

const { sha256Hex, randomUuid } = digest;

const androidSyncTiming = createSyncTiming(buildSettings.syncTraceTag, (record) =>
  console.info("[Velmar sync timing]", JSON.stringify(record)),
);

let library: OpenImLibrary | undefined;
/** The app's one messaging client. Its library is made at the first sign-in. */
export const nativeImClient = new NativeImClient(
  () => {
    library ??= createOpenImLibrary({
      transport: webSocketTransport(),
      store: privateTexts,
      newId: randomUuid,
    });
    return Promise.resolve(library);
  },
  { files, sha256Hex, randomUuid, appState, fetch: apiFetch, syncTiming: androidSyncTiming },
);

export const localContacts = new LocalContacts({ files, sha256Hex });

const log = (line: string) => console.warn(`[Pelio Chat] ${line}`);

/** What the chats of a signed-in account run on. */
export const productSurroundings: ChatMemorySurroundings = {
  appState,
  disposeSelection,
  log,
};

const journals = { storage: secureStore, sha256Hex, randomUuid, exclusively };
export const nativeTextEditJournal = createNativeTextEditJournal(journals);
export const nativeGroupJoinJournal = createNativeGroupJoinJournal(journals);

const TICKET_KEY = "velmar.session.notification-resume.v1";
export const nativeSessionResume = createNativeSessionResume({
  get: () => secureStore.get(TICKET_KEY),
  async set(text, platform) {
    if (!secureStore.lasting) throw new Error("This device keeps no secrets");
    await secureStore.set(TICKET_KEY, text, platform === "ios" ? "after-first-unlock" : "unlocked");
  },
  remove: () => secureStore.remove(TICKET_KEY),
});

const passwords = createRememberedPasswords(secureStore, sha256Hex);
export const { readRememberedPassword, saveRememberedPassword, forgetRememberedPassword } =
  passwords;

const allowInsecureHttp = allowsLocalTestServers();

/** What the root runs on. */
export const rootSurroundings: RootSurroundings = {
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
  createSession: (api, allowInsecureHttp) =>
    new SessionController(nativeImClient, {
      allowInsecureHttp,
      readGroupHistoryWindow: api.getGroupHistoryWindow,
      historyWorker: createNativeHistoryWorker(
        nativeModule<VelmarHistoryWorker>("VelmarHistoryWorker"),
      ),
      monotonicNow: mobileMonotonicClock(),
      captureMetrics: api.captureClientMetricsReporter,
      textEditJournal: nativeTextEditJournal,
      groupJoinJournal: nativeGroupJoinJournal,
    }),
  sessionResume: nativeSessionResume,
  passwords,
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
  appState,
  randomUuid,
  log,
};
