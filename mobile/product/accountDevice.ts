import type { ApiClient } from "../../core/api/contract";
import type { OpenImLibrary } from "../../core/openim/library/library";
import { createSyncTiming } from "../../core/openim/syncTiming";
import { SessionController } from "../../core/session/SessionController";
import { apiFetch } from "../../platform/apiFetch";
import { appState } from "../../platform/appState";
import { askBeforeClosing } from "../../platform/closing";
import { onDeviceEvent } from "../../platform/deviceEvents";
import { digest } from "../../platform/digest";
import { exclusively } from "../../platform/exclusive";
import { files } from "../../platform/files";
import { nativeModule } from "../../platform/nativeModule";
import { network } from "../../platform/network";
import { createOpenImLibrary } from "../../platform/openim/createOpenImLibrary";
import { deviceFolder } from "../../platform/openim/DeviceRecords";
import { webSocketTransport } from "../../platform/openim/webSocketTransport";
import { otherWindows } from "../../platform/otherWindows";
import { privateTexts } from "../../platform/privateTexts";
import { secureStore } from "../../platform/secureStore";
import { disposeSelection } from "../chat/media/nativeMedia";
import { NativeImClient } from "../im/NativeImClient";
import { createNativeHistoryWorker, type VelmarHistoryWorker } from "../im/nativeHistoryWorker";
import { ALARM_EVENT } from "../notifications/device/backgroundOnlineModule";
import { createNativeGroupJoinJournal } from "../shell/account/nativeGroupJoinJournal";
import { createNativeTextEditJournal } from "../shell/account/nativeTextEditJournal";
import { buildSettings } from "../shell/device/buildSettings";
import { mobileMonotonicClock } from "../shell/device/clock";
import { logLine } from "../shell/device/logLine";
import { ChatMemories } from "./ChatMemories";
import { LocalContacts } from "./LocalContacts";

/** The instances that need the device and an account. The first sign-in makes them. */

const { sha256Hex, randomUuid } = digest;

const androidSyncTiming = createSyncTiming(buildSettings.syncTraceTag, (record) =>
  console.info("[Velmar sync timing]", JSON.stringify(record)),
);

let library: OpenImLibrary | undefined;
/** The app's one messaging client. */
export const nativeImClient = new NativeImClient(
  () => {
    library ??= createOpenImLibrary({
      transport: webSocketTransport(),
      store: privateTexts,
      newId: randomUuid,
    });
    return Promise.resolve(library);
  },
  {
    files,
    sha256Hex,
    randomUuid,
    appState,
    network,
    onAlarm: (listener) => onDeviceEvent(ALARM_EVENT, listener),
    fetch: apiFetch,
    syncTiming: androidSyncTiming,
  },
);

export const localContacts = new LocalContacts({ files, sha256Hex, otherWindows });

export const chatMemories = new ChatMemories({ appState, disposeSelection, log: logLine });
askBeforeClosing(() => chatMemories.hasUnsentMedia);

/** Removes what an account has never sent. `userId` is that of the messaging service, while somebody is signed in. */
export async function forgetUnsent(userId: string | undefined): Promise<void> {
  chatMemories.forget();
  if (userId !== undefined) await privateTexts.clear(deviceFolder(userId));
}

const journals = { storage: secureStore, sha256Hex, randomUuid, exclusively };
const textEditJournal = createNativeTextEditJournal(journals);
const groupJoinJournal = createNativeGroupJoinJournal(journals);

export const createSession = (api: ApiClient, allowInsecureHttp: boolean): SessionController =>
  new SessionController(nativeImClient, {
    allowInsecureHttp,
    readGroupHistoryWindow: api.getGroupHistoryWindow,
    historyWorker: createNativeHistoryWorker(
      nativeModule<VelmarHistoryWorker>("VelmarHistoryWorker"),
    ),
    monotonicNow: mobileMonotonicClock(),
    captureMetrics: api.captureClientMetricsReporter,
    textEditJournal,
    groupJoinJournal,
  });
