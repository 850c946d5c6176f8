import type { ApiClient, SessionRevocationCapture } from "../../core/api/contract";
import type { Appearance } from "../../core/kernel/appearance";
import { withDeadline } from "../../core/kernel/deadline";
import type { RecentServer } from "../../core/kernel/recentServers";
import type { SessionController } from "../../core/session/SessionController";
import { Subscribable } from "../../lib/subscribable";
import type { AppStateDoor } from "../../platform/doors";
import type { OtherWindowsDoor } from "../../platform/otherWindowsDoor";
import type { TabStoreDoor } from "../../platform/tabStoreDoor";
import type { NativeRemotePushProvider } from "../notifications/push/remotePushProvider";
import type { RemotePushSession } from "../notifications/push/remotePushSession";
import type { RelaySessionView } from "../notifications/relay/RelaySessionState";
import type { RelayParts } from "../notifications/relay/relayParts";
import type { RelayCleanup } from "../notifications/storedRelayCleanup";
import type { NativeSessionResume, SavedAccount } from "./account/nativeSessionResume";
import { RecentServerHistory, type RecentServerStorage } from "./account/RecentServerHistory";
import { nativeServerPickerAvailable } from "./account/recentServersFile";
import type { RememberedPasswords } from "./account/rememberedPassword";
import type { SignOuts } from "./account/signOuts";
import type { SavedLoginOwner } from "./loginCleanup";
import { initialState, NO_MESSAGES, type RootState, type SignInForm } from "./RootState";
import type { PageSignIn } from "./tabSignIn";

/** The longest wait for the device's storage of secrets: one that hangs must not stop the whole app. */
export const SAVED_LOGIN_MS = 5000;

/** What the root needs of the rest of the program and of the device. */
export interface RootDevice {
  /** This build may speak plain http to servers on this machine or its network. */
  readonly allowInsecureHttp: boolean;
  /** Messages come over the app's own connection: a person may keep the device signed in for them. */
  readonly backgroundOnly: boolean;
  readonly initialServerAddress: string;
  readonly createApi: (options: {
    readonly serverOrigin: string;
    readonly allowInsecureHttp: boolean;
    readonly onAccountSessionExpired: (capture: SessionRevocationCapture) => void;
  }) => Promise<ApiClient>;
  readonly createSession: (
    api: ApiClient,
    allowInsecureHttp: boolean,
  ) => Promise<SessionController>;
  readonly sessionResume: NativeSessionResume;
  /** Only browsers have tabs. */
  readonly tabStore: TabStoreDoor | undefined;
  readonly signOuts: SignOuts | undefined;
  readonly passwords: RememberedPasswords;
  readonly recentServers: RecentServerStorage;
  readonly appearance: {
    readonly read: () => Promise<Appearance>;
    readonly write: (appearance: Appearance) => Promise<void>;
  };
  readonly pushSession: RemotePushSession;
  /** Only where no relay is in use: it revokes all that there is. */
  readonly relayCleanup?: RelayCleanup | undefined;
  /** What the package hands in, for builds whose push service is not the system's. */
  readonly remotePushProvider?: NativeRemotePushProvider | undefined;
  /** Only builds with a notification relay have it; its code is fetched now. */
  readonly startRelay?:
    | ((
        changed: (view: RelaySessionView) => void,
        remotePushProvider: NativeRemotePushProvider | undefined,
      ) => Promise<RelayParts | undefined>)
    | undefined;
  /** `userId` is that of the messaging service, while somebody is signed in. */
  readonly forgetUnsent: (userId: string | undefined) => Promise<void>;
  /** Deletes the pictures of an account's chats from this device. */
  readonly clearChatPreviewFiles: (scopeKey: string) => Promise<void>;
  /** The same for all accounts that no window of the app is signed in to. */
  readonly clearAbandonedPreviews: () => Promise<void>;
  /** Takes down everything that the system shows about an account. */
  readonly clearNotifications: (scopeKey: string) => Promise<void>;
  readonly otherWindows: OtherWindowsDoor;
  /** Another window is signed in to the account. */
  readonly isOpenElsewhere: (scopeKey: string) => Promise<boolean>;
  readonly appState: AppStateDoor;
  readonly onPageEnd: (listener: () => void) => () => void;
  readonly randomUuid: () => string;
  /** A line for whoever looks into a fault; nobody has to act on it. */
  readonly log: (line: string) => void;
}

/** One thing that the root does. The next one aborts it, and whatever it still answers changes nothing. */
export interface RootOperation {
  readonly signal: AbortSignal;
}

/** The state that all operations of the root share, and the rules for running one. */
export class RootCore {
  readonly device: RootDevice;
  readonly recentServers: RecentServerHistory;
  readonly #state: Subscribable<RootState>;
  readonly subscribe: (listener: () => void) => () => void;
  #operation = new AbortController();

  savedLogin: SavedLoginOwner | undefined;
  pageSignIn: PageSignIn | undefined;
  /** The account whose saved sign-in is being restored, or waits for that. */
  restoringScopeKey: string | undefined;
  /** Its sign-in was restored at launch: the relay binding of the last run may still serve it. */
  resumedApi: ApiClient | undefined;
  relay: RelayParts | undefined;
  #relayStart: Promise<RelayParts | undefined> | undefined;
  acceptedPolicy: { api: ApiClient; formId: string; revision: number } | undefined;
  /** Raised by every edit of what a remembered password would fill in. */
  credentialEdits = 0;
  autoFilledUsername: string | undefined;

  constructor(device: RootDevice) {
    this.device = device;
    this.#state = new Subscribable(initialState(device.initialServerAddress));
    this.subscribe = this.#state.subscribe;
    this.recentServers = new RecentServerHistory(
      device.recentServers,
      () => this.change({ recentServers: this.recentServers.view }),
      () => device.otherWindows.tell({ kind: "recent-servers" }),
    );
  }

  get state(): RootState {
    return this.#state.getSnapshot();
  }

  change(change: Partial<RootState>): void {
    const { state } = this;
    const names = Object.keys(change) as (keyof RootState)[];
    if (names.some((name) => change[name] !== state[name])) {
      this.#state.publish({ ...state, ...change });
    }
  }

  changeForm(change: Partial<SignInForm>): void {
    const { form, formId } = this.state;
    const next = { ...form, ...change };
    const isSame = (["username", "password", "displayName"] as const).every(
      (field) => form[field] === next[field],
    );
    this.change({ form: next, formId: isSame ? formId : undefined });
  }

  beginOperation(): RootOperation {
    const operation = this.supersede();
    this.change({ busy: true, ...NO_MESSAGES });
    return operation;
  }

  /** Ends the current operation in favour of one that does nothing yet. */
  supersede(): RootOperation {
    this.#operation.abort();
    this.#operation = new AbortController();
    return this.#operation;
  }

  isCurrent = (operation: RootOperation): boolean =>
    operation === this.#operation && !operation.signal.aborted;

  /** Does nothing while another operation runs. What supersedes an operation answers for the busy flag. */
  async run(work: (operation: RootOperation) => Promise<void>): Promise<void> {
    if (this.state.busy) return;
    const operation = this.beginOperation();
    try {
      await work(operation);
    } catch (cause) {
      if (this.isCurrent(operation)) this.change({ failure: { cause } });
    }
    if (this.isCurrent(operation)) this.change({ busy: false });
  }

  /** The notification relay, in builds that have one. */
  startRelay(): Promise<RelayParts | undefined> {
    this.#relayStart ??= this.#fetchRelay();
    return this.#relayStart;
  }

  async #fetchRelay(): Promise<RelayParts | undefined> {
    const { startRelay, remotePushProvider, appState, log } = this.device;
    try {
      this.relay = await startRelay?.(
        (relayView) => this.change({ relayView }),
        remotePushProvider,
      );
    } catch {
      log("The notification relay could not be set up.");
    }
    this.relay?.session.setForeground(appState.isActive());
    if (this.relay) this.change({ relayView: this.relay.session.view });
    return this.relay;
  }

  /** Only what this window has saved or restored; of the given account also what another one has. */
  clearSavedLogin = async (signal?: AbortSignal, account?: SavedAccount): Promise<void> => {
    this.savedLogin = undefined;
    this.resumedApi = undefined;
    const { sessionResume, otherWindows } = this.device;
    const clear = () => sessionResume.clear(account);
    await withDeadline(clear, { signal, timeoutMs: SAVED_LOGIN_MS });
    otherWindows.tell({ kind: "kept-sign-in" });
  };

  /** Whether a person may choose, remove or look for servers now. */
  canUseServerPicker(): boolean {
    const { selected, user, busy, snapshot } = this.state;
    return nativeServerPickerAvailable({
      hasSelectedServer: selected !== undefined,
      hasUser: user !== undefined,
      busy,
      phase: snapshot?.phase,
    });
  }

  createApi(serverOrigin: string, allowInsecureHttp: boolean): Promise<ApiClient> {
    return this.device.createApi({
      serverOrigin,
      allowInsecureHttp,
      onAccountSessionExpired: (expiredSession) => this.change({ expiredSession }),
    });
  }

  /** The sign-in form as it opens for the selected server. */
  openedForm(): Partial<SignInForm> {
    const username = this.selectedRecentServer?.rememberedUsername;
    return {
      registering: false,
      username: username ?? "",
      password: "",
      rememberAccount: username !== undefined,
    };
  }

  /** The recent entry of the selected server. */
  get selectedRecentServer(): RecentServer | undefined {
    const { selected, recentServers } = this.state;
    return (
      selected &&
      recentServers.servers.find(
        (server) =>
          server.serverOrigin === selected.api.serverOrigin &&
          server.instanceId === selected.instance.instanceId.toLowerCase(),
      )
    );
  }
}
