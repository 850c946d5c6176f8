import { localize } from "../../../core/i18n/localize";
import type { SessionController } from "../../../core/session/SessionController";
import type { SessionPhase, SessionSnapshot } from "../../../core/session/state/SessionSnapshot";
import { InputSteps } from "../../../lib/InputSteps";
import { Subscribable } from "../../../lib/subscribable";
import type { BackgroundOnline } from "../../ui/page/contracts";
import type { VelmarBackgroundOnline } from "../device/backgroundOnlineModule";
import { type BackgroundOnlinePort, BackgroundOnlineSession } from "./BackgroundOnlineSession";
import { ConnectionKeeper, type ConnectionKeeperDevice } from "./ConnectionKeeper";

export interface BackgroundOnlineInput {
  readonly session: SessionController;
  readonly snapshot: SessionSnapshot;
  readonly notificationsEnabled: boolean;
  /** The service speaks Chinese and English only. */
  readonly english: boolean;
  readonly onError: (issue: string) => void;
  readonly retryFailedChat: (() => Promise<void>) | undefined;
}

export interface BackgroundOnlineDevice extends ConnectionKeeperDevice {
  /** Reads afresh whether notifications may be shown; a person who was never asked is asked now. */
  readonly isDeliveryAllowed: (signal: AbortSignal) => Promise<boolean>;
  /** The build has no push service: the connection is held in the background too. */
  readonly backgroundOnly: boolean;
  readonly randomUuid: () => string;
}

const CONNECTED: ReadonlySet<SessionPhase> = new Set([
  "ready",
  "connecting",
  "syncing",
  "reconnecting",
]);

/** Keeps the messaging connection of the signed-in account, in the background as far as the device lets it. */
export class BackgroundOnlineControl {
  readonly #device: BackgroundOnlineDevice;
  readonly #port: BackgroundOnlinePort | undefined;
  readonly #serviceSteps = new InputSteps();
  readonly #connectionSteps = new InputSteps();
  readonly #state: Subscribable<BackgroundOnline>;
  #input: BackgroundOnlineInput | undefined;
  #service: BackgroundOnlineSession | undefined;
  #keeper: ConnectionKeeper | undefined;

  constructor(device: BackgroundOnlineDevice) {
    this.#device = device;
    this.#port = servicePort(device.module);
    this.#state = new Subscribable<BackgroundOnline>({
      available: this.#port !== undefined,
      enabled: false,
      setEnabled: (enabled, signal) => this.#setEnabled(enabled, signal),
    });
  }

  readonly getSnapshot = (): BackgroundOnline => this.#state.getSnapshot();
  readonly subscribe = (listener: () => void): (() => void) => this.#state.subscribe(listener);

  update(input: BackgroundOnlineInput): void {
    this.#input = input;
    const { session, snapshot, notificationsEnabled, english } = input;
    const { scope, generation, phase } = snapshot;
    const scopeKey = scope?.scopeKey;
    const login = [session, scopeKey, generation];
    this.#serviceSteps.update([
      { inputs: login, run: () => this.#openService(session) },
      {
        inputs: [...login, notificationsEnabled, phase, english],
        run: () => this.#startByItself(),
      },
    ]);
    this.#publish();
    const service = this.#service?.enabled ? this.#service : undefined;
    const isHeld = this.#device.backgroundOnly && notificationsEnabled;
    this.#connectionSteps.update([
      { inputs: [session, scopeKey], run: () => this.#keepConnection(session, scopeKey) },
      {
        inputs: [session, scopeKey, service, isHeld],
        run: () => (isHeld && service ? this.#keeper?.allowBackground(service.owner) : undefined),
      },
    ]);
  }

  stop(): void {
    this.#connectionSteps.stop();
    this.#serviceSteps.stop();
    this.#input = undefined;
  }

  #publish(): void {
    const state = this.getSnapshot();
    const enabled = this.#service?.enabled ?? false;
    if (enabled !== state.enabled) this.#state.publish({ ...state, enabled });
  }

  #openService(session: SessionController): (() => void) | undefined {
    if (!this.#port) return undefined;
    const service = new BackgroundOnlineSession(
      this.#device.randomUuid(),
      this.#port,
      () => this.#mayRun(),
      () => this.#input && this.update(this.#input),
    );
    this.#service = service;
    const unsubscribe = this.#followPhase(session, service);
    return () => {
      unsubscribe();
      this.#service = undefined;
      service.dispose().catch(() => {
        console.warn("[Pelio Chat] MOBILE-BG-04: background cleanup unconfirmed");
      });
    };
  }

  /** Keeps what the service's notification says true, and stops the service with the session. */
  #followPhase(session: SessionController, service: BackgroundOnlineSession): () => void {
    const { generation, scope } = session.snapshot;
    let lastPhase = session.snapshot.phase;
    return session.subscribe(({ phase, ...live }) => {
      const isSame =
        phase === lastPhase &&
        live.generation === generation &&
        live.scope?.scopeKey === scope?.scopeKey;
      lastPhase = phase;
      if (!isSame) service.refresh(this.#texts().body).catch(() => this.#report());
    });
  }

  /**
   * Begins with every change that may let the service run, and whenever the person comes back to the app. Android
   * allows it for some seconds after they have left: later it refuses, and the next visit tries again.
   */
  #startByItself(): (() => void) | undefined {
    const service = this.#service;
    if (!service) return undefined;
    const abort = new AbortController();
    const { signal } = abort;
    const { appState } = this.#device;
    let isRunning = false;
    let isDueAgain = false;
    const run = async () => {
      isDueAgain = isRunning;
      if (isRunning) return;
      isRunning = true;
      const hasFailed = await this.#start(service, signal).then(
        () => false,
        () => true,
      );
      isRunning = false;
      if (signal.aborted) return;
      if (isDueAgain) void run();
      else if (hasFailed && appState.isActive()) this.#report();
    };
    void run();
    const unsubscribe = appState.subscribe((active) => {
      if (active) void run();
    });
    return () => {
      abort.abort();
      unsubscribe();
    };
  }

  async #start(service: BackgroundOnlineSession, signal: AbortSignal): Promise<void> {
    // It takes its first text for what it says while there is a connection, which may just have gone.
    const { title, body } = this.#texts("ready");
    await service.rename(title, body);
    await service.refresh(this.#texts().body, true);
    const { snapshot, notificationsEnabled } = this.#input ?? {};
    const isWanted = notificationsEnabled && snapshot?.phase === "ready" && !service.enabled;
    if (!isWanted || signal.aborted) return;
    if (!(await this.#device.isDeliveryAllowed(signal)) || signal.aborted) return;
    await service.enable(title, body, signal);
    await service.refresh(this.#texts().body);
  }

  #keepConnection(session: SessionController, scopeKey: string | undefined) {
    if (scopeKey === undefined) return undefined;
    const retryFailedChat = async () => this.#input?.retryFailedChat?.();
    const keeper = new ConnectionKeeper(this.#device, session, scopeKey, retryFailedChat);
    this.#keeper = keeper;
    return () => {
      this.#keeper = undefined;
      keeper.dispose();
    };
  }

  async #setEnabled(enabled: boolean, signal?: AbortSignal): Promise<void> {
    const service = this.#service;
    if (!service) throw new Error("请安装包含后台在线功能的新版本。（MOBILE-BG-05）");
    if (!enabled) {
      if (this.#input?.notificationsEnabled) {
        throw new Error("请先关闭允许通知，再停止后台在线。");
      }
      return service.disable();
    }
    // The app need not be in front yet: the system's question may have covered it just now.
    if (this.#input?.session.snapshot.phase !== "ready") {
      throw new Error("请等待连接恢复后，在应用内开启后台在线。（MOBILE-BG-06）");
    }
    const { title, body } = this.#texts();
    try {
      await service.enable(title, body, signal);
    } catch {
      throw new Error(
        "后台在线未能开启，请检查系统通知权限和后台在线通知类别后重试。（MOBILE-BG-07）",
      );
    }
  }

  /** The service may run for the sign-in that the person sees, while it has a connection or waits for one. */
  #mayRun(): boolean {
    const { session, snapshot, notificationsEnabled } = this.#input ?? {};
    const live = session?.snapshot;
    return (
      notificationsEnabled === true &&
      live?.scope !== undefined &&
      live.scope.scopeKey === snapshot?.scope?.scopeKey &&
      live.generation === snapshot.generation &&
      CONNECTED.has(live.phase)
    );
  }

  #texts(phase = this.#input?.session.snapshot.phase) {
    const isReady = phase === "ready";
    return {
      title: this.#localize("栎聊后台在线", "Pelio Chat background online"),
      body: isReady
        ? this.#localize(
            "栎聊正在后台接收消息",
            "Pelio Chat is receiving messages in the background",
          )
        : this.#localize(
            "连接恢复中，暂时无法接收新消息",
            "Connection interrupted; waiting to receive messages",
          ),
    };
  }

  #report(): void {
    this.#input?.onError(
      this.#localize(
        "后台在线状态未能确认，请在通知与声音中检查。（MOBILE-BG-03）",
        "Background status could not be confirmed. Check Notifications & Sounds. (MOBILE-BG-03)",
      ),
    );
  }

  #localize(zh: string, en: string): string {
    return localize(zh, en, this.#input?.english ? "en" : "zh-CN");
  }
}

/** None when the build lacks a call that the service needs. */
function servicePort(
  module: Partial<VelmarBackgroundOnline> = {},
): BackgroundOnlinePort | undefined {
  if (!module.start || !module.stop || !module.isRunning || !module.update) return undefined;
  const service = module as VelmarBackgroundOnline;
  return {
    start: async (...request) => booleanResult(await service.start(...request)),
    stop: (owner) => service.stop(owner),
    isRunning: async (owner) => booleanResult(await service.isRunning(owner)),
    update: async (...request) => booleanResult(await service.update(...request)),
  };
}

function booleanResult(answer: unknown): boolean {
  if (typeof answer === "boolean") return answer;
  throw new Error("无法确认后台在线状态。（MOBILE-BG-02）");
}
