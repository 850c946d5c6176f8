import type { SessionController } from "../../../core/session/SessionController";
import type { AppStateDoor } from "../../../platform/doors";
import { canRetryFailedChat } from "../../shell/account/accountAccess";
import type { VelmarBackgroundOnline } from "../device/backgroundOnlineModule";
import { BackgroundConnectionRecovery } from "./BackgroundConnectionRecovery";

export interface ConnectionKeeperDevice {
  readonly module: Partial<VelmarBackgroundOnline> | undefined;
  readonly onNetworkEvent: (listener: (event: unknown) => void) => () => void;
  readonly appState: AppStateDoor;
  readonly now?: () => number;
  readonly random?: () => number;
}

/** Brings the connection of one account back: in front always, in the background as long as that is allowed. */
export class ConnectionKeeper {
  readonly #device: ConnectionKeeperDevice;
  readonly #session: SessionController;
  readonly #scopeKey: string;
  readonly #retryFailedChat: () => Promise<void>;
  readonly #recovery: BackgroundConnectionRecovery;
  readonly #removers: (() => void)[];
  #isBackgroundAllowed = false;

  constructor(
    device: ConnectionKeeperDevice,
    session: SessionController,
    scopeKey: string,
    retryFailedChat: () => Promise<void>,
  ) {
    this.#device = device;
    this.#session = session;
    this.#scopeKey = scopeKey;
    this.#retryFailedChat = retryFailedChat;
    this.#recovery = new BackgroundConnectionRecovery(
      () => this.#recover(),
      device.now,
      device.random,
    );
    this.#removers = [
      session.subscribe(() => this.#sync()),
      device.appState.subscribe((active) => {
        this.#sync();
        if (active) this.#recovery.foreground();
      }),
    ];
  }

  dispose(): void {
    for (const remove of this.#removers) remove();
    this.#recovery.dispose();
  }

  /** From now on it goes on out of the person's sight, and follows the network. Gives the end of it. */
  allowBackground(owner: string): () => void {
    const { module, onNetworkEvent } = this.#device;
    this.#isBackgroundAllowed = true;
    this.#sync();
    const unsubscribe = onNetworkEvent((event) => {
      const { owner: about, available } = (event ?? {}) as Record<string, unknown>;
      if (about === owner && typeof available === "boolean") {
        this.#recovery.networkChanged(available);
      }
    });
    attempt(() => module?.watchNetwork?.(owner), "network observer unavailable");
    return () => {
      this.#isBackgroundAllowed = false;
      this.#sync();
      unsubscribe();
      this.#recovery.networkChanged(undefined);
      attempt(() => module?.unwatchNetwork?.(owner), "network observer cleanup unconfirmed");
    };
  }

  #sync(): void {
    const { snapshot } = this.#session;
    const isActive = this.#device.appState.isActive();
    const isHere = snapshot.scope?.scopeKey === this.#scopeKey;
    this.#recovery.sync(
      snapshot.phase,
      isHere && (isActive || this.#isBackgroundAllowed),
      isActive && canRetryFailedChat(snapshot),
    );
  }

  async #recover(): Promise<void> {
    const { snapshot } = this.#session;
    if (snapshot.scope?.scopeKey !== this.#scopeKey) return;
    if (canRetryFailedChat(snapshot)) await this.#retryFailedChat();
    else await this.#session.recoverConnection();
  }
}

function attempt(call: () => Promise<unknown> | undefined, issue: string): void {
  const warn = () => console.warn(`[Pelio Chat] MOBILE-BG-NET: ${issue}`);
  try {
    call()?.catch(warn);
  } catch {
    warn();
  }
}
