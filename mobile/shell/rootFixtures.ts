import { createHash, randomUUID } from "node:crypto";
import { createApiClient } from "../../core/api/apiClient";
import type { ApiFetch } from "../../core/api/http";
import { SessionController } from "../../core/session/SessionController";
import type { TestService } from "../../e2e/testService";
import type { AppStateDoor, FilesDoor, SecureStoreDoor } from "../../platform/doors";
import type { TabStoreDoor } from "../../platform/tabStoreDoor";
import { NativeImClient } from "../im/NativeImClient";
import { absentPushSession } from "../notifications/push/remotePushSession";
import { BackgroundRelayCleanup } from "../notifications/relay/BackgroundRelayCleanup";
import { createNativeRelayPersistence } from "../notifications/relay/relayLedger";
import { readAppearance, writeAppearance } from "../product/appearanceFile";
import { createNativeGroupJoinJournal } from "./account/nativeGroupJoinJournal";
import { createNativeSessionResume } from "./account/nativeSessionResume";
import { createNativeTextEditJournal } from "./account/nativeTextEditJournal";
import { readNativeRecentServers, writeNativeRecentServers } from "./account/recentServersFile";
import { createRememberedPasswords } from "./account/rememberedPassword";
import { createSignOuts } from "./account/signOuts";
import type { RootDevice } from "./RootCore";
import { RootOperations } from "./RootOperations";
import type { RootState } from "./RootState";

export const sha256Hex = async (text: string) => createHash("sha256").update(text).digest("hex");

/** A phone's storage: outlives the program that runs on it. */
export class TestDevice {
  readonly texts = new Map<string, string>();
  readonly secrets = new Map<string, string>();
  /** Secrets can neither be written nor removed. */
  locked = false;

  readonly files: FilesDoor = {
    documentDirectory: "file:///documents/",
    info: async (path) => {
      const text = this.texts.get(path);
      return text === undefined ? undefined : { size: text.length, isDirectory: false };
    },
    readText: async (path) => this.texts.get(path),
    writeText: async (path, text) => void this.texts.set(path, text),
    makeDirectory: async () => undefined,
    move: async (from, to) => void this.texts.set(to, this.texts.get(from) ?? ""),
    remove: async (path) => void this.texts.delete(path),
  };

  readonly secureStore: SecureStoreDoor = {
    lasting: true,
    get: async (key) => this.secrets.get(key) ?? null,
    set: async (key, text) => {
      if (this.locked) throw new Error("Locked");
      this.secrets.set(key, text);
    },
    remove: async (key) => {
      if (!this.locked) this.secrets.delete(key);
    },
  };

  readonly #foreground = new Set<(active: boolean) => void>();
  readonly appState: AppStateDoor = {
    isActive: () => true,
    subscribe: (listener) => {
      this.#foreground.add(listener);
      return () => this.#foreground.delete(listener);
    },
  };

  /** A person looks at the app again. */
  comesBack(): void {
    for (const listener of [...this.#foreground]) listener(true);
  }

  get keptKeys(): string[] {
    return [...this.secrets.keys()];
  }
}

/** What a browser's tab keeps from one page to the next. */
export class TestTab implements TabStoreDoor {
  readonly texts = new Map<string, string>();
  read = async (name: string) => this.texts.get(name);
  write = async (name: string, text: string) => void this.texts.set(name, text);
  remove = (name: string) => void this.texts.delete(name);
  clear = () => this.texts.clear();
}

export interface RunningRoot {
  root: RootOperations;
  im: NativeImClient;
  log: string[];
  readonly state: RootState;
  /** Resolves with the state once it shows what was asked for. */
  until(show: (state: RootState) => unknown): Promise<RootState>;
  /** Ends the program as a phone does: at once. */
  close(): void;
}

/** The root as the app runs it, against a server in the same process. */
export function startRoot(
  service: Pick<TestService, "fetch" | "library">,
  device = new TestDevice(),
  change: Partial<RootDevice> = {},
): RunningRoot {
  const { files, secureStore } = device;
  const library = service.library();
  const im = new NativeImClient(async () => library, {
    files,
    sha256Hex,
    randomUuid: randomUUID,
    fetch: service.fetch,
  });
  const journals = { storage: secureStore, sha256Hex, randomUuid: randomUUID };
  const ticket = "ticket";
  const log: string[] = [];
  const root = new RootOperations({
    allowInsecureHttp: true,
    backgroundOnly: true,
    initialServerAddress: "http://localhost:4620",
    createApi: async (options) =>
      createApiClient({ ...options, platform: "android", fetch: service.fetch as ApiFetch }),
    createSession: async (api, allowInsecureHttp) =>
      new SessionController(im, {
        allowInsecureHttp,
        readGroupHistoryWindow: api.getGroupHistoryWindow,
        textEditJournal: createNativeTextEditJournal(journals),
        groupJoinJournal: createNativeGroupJoinJournal(journals),
      }),
    sessionResume: createNativeSessionResume({
      get: () => secureStore.get(ticket),
      set: (text) => secureStore.set(ticket, text),
      remove: () => secureStore.remove(ticket),
    }),
    tabStore: undefined,
    signOuts: createSignOuts(files, randomUUID),
    passwords: createRememberedPasswords(secureStore, sha256Hex),
    recentServers: {
      read: () => readNativeRecentServers(files, { allowInsecureHttp: true }),
      write: (servers) => writeNativeRecentServers(files, servers, { allowInsecureHttp: true }),
    },
    appearance: {
      read: () => readAppearance(files),
      write: (appearance) => writeAppearance(files, appearance),
    },
    pushSession: absentPushSession,
    relayCleanup: new BackgroundRelayCleanup(
      createNativeRelayPersistence({ ...secureStore, digest: sha256Hex }),
    ),
    forgetUnsent: async () => undefined,
    clearChatPreviewFiles: async () => undefined,
    clearAbandonedPreviews: async () => undefined,
    clearNotifications: async () => undefined,
    otherWindows: { tell: () => undefined, subscribe: () => () => undefined },
    isOpenElsewhere: async () => false,
    appState: device.appState,
    onPageEnd: () => () => undefined,
    randomUuid: randomUUID,
    log: (line) => log.push(line),
    ...change,
  });
  const close = root.mount();
  return {
    root,
    im,
    log,
    get state() {
      return root.getSnapshot();
    },
    until: (show) => until(root, show),
    close,
  };
}

function until(root: RootOperations, show: (state: RootState) => unknown): Promise<RootState> {
  return new Promise((resolve, reject) => {
    const look = () => {
      const state = root.getSnapshot();
      if (!show(state)) return;
      clearTimeout(timer);
      stop();
      resolve(state);
    };
    const stop = root.subscribe(look);
    const timer = setTimeout(() => {
      stop();
      const { busy, form, error, notice, failure, snapshot } = root.getSnapshot();
      const phase = snapshot?.phase;
      const shown = { busy, phase, form, error, notice, failure: String(failure?.cause) };
      reject(new Error(`Never shown: ${JSON.stringify(shown)}`));
    }, 4000);
    look();
  });
}
