import type { Appearance } from "../../core/kernel/appearance";
import type { RecentServer } from "../../core/kernel/recentServers";
import type { User } from "../../core/kernel/signInRecords";
import type { SessionSnapshot } from "../../core/session/state/SessionSnapshot";
import type { WindowNews } from "../../platform/otherWindowsDoor";
import type { RelayParts } from "../notifications/relay/relayParts";
import type { SelectedServer } from "../ui/page/contracts";
import * as authentication from "./authenticate";
import * as credentials from "./credentials";
import * as discovery from "./discovery";
import { SignInWatch } from "./expiredSignIn";
import { followKeptSignIn, updateKeepSignedIn } from "./keepSignedIn";
import * as launch from "./launchRestore";
import { followSignOut, logout, releaseSelectedServer } from "./logout";
import { PushTargetFollower, updateRemotePushEnabled } from "./pushTarget";
import { RootCore, type RootDevice } from "./RootCore";
import type { RootState } from "./RootState";
import * as relay from "./relay";
import { endWithPage, followTab } from "./tabSignIn";

/** Everything around the signed-in app: choosing a server, signing in, staying signed in, leaving. */
export class RootOperations {
  readonly #core: RootCore;
  readonly #filler: credentials.PasswordFiller;
  readonly #pushTarget: PushTargetFollower;
  readonly #relayTarget: relay.RelayTargetFollower;
  readonly #signIn: SignInWatch;
  #appearanceWrites = 0;
  #following = false;

  constructor(device: RootDevice) {
    this.#core = new RootCore(device);
    this.#filler = new credentials.PasswordFiller(this.#core);
    this.#pushTarget = new PushTargetFollower(this.#core);
    this.#relayTarget = new relay.RelayTargetFollower(this.#core);
    this.#signIn = new SignInWatch(this.#core);
  }

  readonly getSnapshot = (): RootState => this.#core.state;
  readonly subscribe = (listener: () => void): (() => void) => this.#core.subscribe(listener);

  /** Begins the work of the root; returns the operation that ends it. */
  mount(): () => void {
    const core = this.#core;
    const { appState, pushSession, relayCleanup } = core.device;
    const unfollow = core.subscribe(() => this.#followSoon());
    pushSession.setForeground(appState.isActive());
    const unlisten = appState.subscribe((active) => {
      pushSession.setForeground(active);
      core.relay?.session.setForeground(active);
      if (active) this.#signIn.doubt();
      if (active && !core.state.busy) void relayCleanup?.retry();
    });
    const unwatch = core.device.onPageEnd(() => endWithPage(core));
    const unhear = core.device.otherWindows.subscribe((news) => this.#hear(news));
    void this.#readAppearance();
    core.recentServers.attach();
    void core.recentServers.load();
    void launch.restoreSavedLogin(core);
    return () => {
      unfollow();
      unlisten();
      unwatch();
      unhear();
      core.recentServers.detach();
      core.supersede();
      if (core.state.selected) releaseSelectedServer(core, core.state.selected);
    };
  }

  // The server picker

  setAddress = (address: string): void => this.#core.change({ address });
  setAllowLocalHttp = (allowLocalHttp: boolean): void => this.#core.change({ allowLocalHttp });
  canUseServerPicker = (): boolean => this.#core.canUseServerPicker();
  discover = (): Promise<void> => discovery.discover(this.#core);
  confirmPendingServer = (): Promise<void> => discovery.confirmPendingServer(this.#core);
  cancelPendingServer = (): void => discovery.cancelPendingServer(this.#core);
  chooseRecentServer = (server: RecentServer): void =>
    discovery.chooseRecentServer(this.#core, server);
  removeRecentServer = (server: RecentServer): Promise<void> =>
    discovery.removeRecentServer(this.#core, server);
  retrySaveOfServers = (): void => this.#core.recentServers.retrySave();
  retrySavedLogin = (): Promise<void> => launch.retrySavedLogin(this.#core);
  backToServerPicker = (selected: SelectedServer): void =>
    discovery.backToServerPicker(this.#core, selected);
  backOnSignIn = (): void => discovery.backOnSignIn(this.#core);

  // The sign-in form

  editUsername = (text: string): void => credentials.editUsername(this.#core, text);
  editPassword = (text: string): void => credentials.editPassword(this.#core, text);
  editDisplayName = (displayName: string): void => this.#core.changeForm({ displayName });
  switchMode = (): void => credentials.switchMode(this.#core);
  setRememberAccount = (remember: boolean): Promise<void> =>
    credentials.setRememberAccount(this.#core, remember);
  setRememberPassword = (remember: boolean): Promise<void> =>
    credentials.setRememberPassword(this.#core, remember);
  authenticate = (): Promise<void> => authentication.authenticate(this.#core);
  acceptPolicy = (revision: number): void => authentication.acceptPolicy(this.#core, revision);
  closePolicyReview = (): void => this.#core.change({ policyReview: undefined });
  showError = (error: string): void => this.#core.change({ error });

  // Signed in

  logout = (): Promise<void> => logout(this.#core);
  /** It is read again at every return: the same one must not draw the app anew, nor one that comes late sign in. */
  updateUser = (user: User): void => {
    const known = this.#core.state.user;
    if (user.id !== known?.id || JSON.stringify(user) === JSON.stringify(known)) return;
    this.#core.change({ user });
  };
  updateKeepSignedIn = (enabled: boolean): Promise<void> => updateKeepSignedIn(this.#core, enabled);
  /** Present once it is set up, in builds that have a notification relay. */
  get relay(): RelayParts | undefined {
    return this.#core.relay;
  }
  setRelayConsent = (login: relay.RelayLogin, consent: boolean): Promise<void> =>
    relay.setRelayConsent(this.#core, login, consent);
  reauthenticateForNotification = (): Promise<void> =>
    relay.reauthenticateForNotification(this.#core);
  showNotice = (notice: string): void => this.#core.change({ notice });
  updateRemotePushEnabled = (enabled: boolean | undefined): void =>
    updateRemotePushEnabled(this.#core, enabled);
  retryChat = (selected: SelectedServer, user: User, snapshot: SessionSnapshot): Promise<void> =>
    launch.retryChat(this.#core, selected, user, snapshot);

  /** Shown once it is stored. */
  savePreferences = async (appearance: Appearance): Promise<void> => {
    this.#appearanceWrites += 1;
    const { appearance: file, otherWindows } = this.#core.device;
    await file.write(appearance);
    this.#core.change({ appearance });
    otherWindows.tell({ kind: "appearance" });
  };

  async #readAppearance(): Promise<void> {
    const writes = this.#appearanceWrites;
    try {
      const appearance = await this.#core.device.appearance.read();
      if (writes === this.#appearanceWrites) this.#core.change({ appearance });
    } catch {
      const notice = "本机外观偏好读取失败，已使用默认外观。可在设置中重新保存。";
      this.#core.change({ notice });
    }
  }

  /** Each window writes what the device keeps as a whole: it has to know what the others have written. */
  #hear(news: WindowNews): void {
    const core = this.#core;
    if (news.kind === "appearance") void this.#readAppearance();
    if (news.kind === "recent-servers") void core.recentServers.reload();
    if (news.kind === "kept-sign-in") void followKeptSignIn(core);
    if (news.kind === "signed-out") followSignOut(core, news.scopeKey);
  }

  /** After the running step, so that no operation sees another one begin in its middle. */
  #followSoon(): void {
    if (this.#following) return;
    this.#following = true;
    queueMicrotask(() => {
      this.#following = false;
      this.#follow();
    });
  }

  #follow(): void {
    this.#filler.follow();
    this.#pushTarget.follow();
    this.#relayTarget.follow();
    this.#signIn.follow();
    followTab(this.#core);
  }
}
