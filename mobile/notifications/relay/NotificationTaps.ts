import type { ApiClient } from "../../../core/api/contract";
import type { RelayEnvelope, RelayLocator } from "../../../core/api/relayRecords";
import type { NotificationIdentity } from "../../../core/notifications/identity";
import type { SessionSnapshot } from "../../../core/session/state/SessionSnapshot";
import { InputSteps } from "../../../lib/InputSteps";
import { Subscribable } from "../../../lib/subscribable";
import type { NotificationsDoor } from "../../../platform/notificationsDoor";
import type { NotificationChat } from "../../ui/page/contracts";
import { NotificationTapReceipt } from "./NotificationTapReceipt";
import { notificationNeedsLogin } from "./notificationNeedsLogin";
import {
  canResolveNotificationLogin,
  NOT_FOLLOWED,
  notificationLoginTarget,
  resolveNotificationLoginTarget,
  tapKey,
} from "./tapTarget";

const MAX_HANDLED = 16;

export interface NotificationTapsInput {
  /** The build has a relay whose notifications the system itself shows. */
  readonly enabled: boolean;
  readonly api: Pick<ApiClient, "serverOrigin" | "captureNotificationRelaySession"> | undefined;
  readonly snapshot: Pick<SessionSnapshot, "phase" | "scope" | "generation"> | undefined;
  readonly signedIn: boolean;
  /** The root is doing something else. */
  readonly busy: boolean;
  /** Leads the person to the sign-in form. */
  readonly reauthenticate: () => Promise<void>;
  readonly issue: (text: string) => void;
}

export interface NotificationTapView {
  /** Where the last tap leads. */
  readonly chat?: NotificationChat | undefined;
  /** A tap waits until the account is signed in. */
  readonly pending: boolean;
}

/** A tap with the account and the server that it was made for, as far as there were any. */
interface CapturedTap {
  readonly target: RelayEnvelope;
  readonly scopeKey: string | undefined;
  readonly serverOrigin: string | undefined;
}

/**
 * Follows taps on what a relay has pushed, also the one that started the app. A tap waits until the person is signed
 * in; then the home server says what it stands for, and the signed-in app opens it.
 */
export class NotificationTaps {
  readonly #notifications: Pick<NotificationsDoor, "onTap" | "lastTap" | "clearLastTap">;
  readonly #view = new Subscribable<NotificationTapView>({ pending: false });
  readonly #receipt = new NotificationTapReceipt();
  readonly #steps = new InputSteps();
  readonly #handled = new Set<string>();
  #input: NotificationTapsInput | undefined;
  #captured: CapturedTap | undefined;
  #chat: NotificationChat | undefined;
  /** The system goes on to name the tap that could not be followed as the last one. */
  #lastFailed: string | undefined;

  readonly getSnapshot = this.#view.getSnapshot;
  readonly subscribe = this.#view.subscribe;

  constructor(notifications: Pick<NotificationsDoor, "onTap" | "lastTap" | "clearLastTap">) {
    this.#notifications = notifications;
  }

  update(input: NotificationTapsInput): void {
    this.#input = input;
    const { enabled, api, snapshot, signedIn, busy } = input;
    const isReady = canResolveNotificationLogin(snapshot?.phase, false);
    const login = [snapshot?.generation, snapshot?.scope?.scopeKey];
    this.#steps.update([
      { inputs: [enabled], run: () => (enabled ? this.#listen() : undefined) },
      {
        inputs: [this.#captured, api, signedIn, busy, isReady, ...login],
        run: () => this.#resolve(),
      },
    ]);
  }

  stop(): void {
    this.#input = undefined;
    this.#steps.stop();
  }

  /** Forgets the tap. */
  readonly clear = (): void => {
    this.#receipt.clear();
    if (this.#captured) this.#lastFailed = tapKey(this.#captured.target);
    this.#change({ captured: undefined, chat: undefined });
    this.#clearLastTap();
  };

  /** Whether the person has tapped the notification of this message. */
  readonly matchesTappedMessage = async (identity: NotificationIdentity): Promise<boolean> => {
    if (!this.#input?.enabled) return false;
    const tap = await this.#notifications.lastTap().catch(() => undefined);
    this.#capture(tap, false);
    return this.#receipt.matches(identity);
  };

  #listen(): () => void {
    let isListening = true;
    const unsubscribe = this.#notifications.onTap((tap) => this.#capture(tap, true));
    this.#notifications.lastTap().then(
      (tap) => isListening && this.#capture(tap, false),
      () => {
        if (isListening) {
          this.#input?.issue("通知点击读取未确认，请重新打开对应聊天。（MOBILE-PUSH-03）");
        }
      },
    );
    return () => {
      isListening = false;
      unsubscribe();
      this.#receipt.clear();
    };
  }

  #capture(response: unknown, isNew: boolean): void {
    const target = notificationLoginTarget(response);
    if (!target) return;
    const key = tapKey(target);
    if (this.#handled.has(key) || (!isNew && key === this.#lastFailed)) return;
    if (!this.#receipt.begin(key)) return;
    this.#lastFailed = undefined;
    const { snapshot, api } = this.#input ?? {};
    const scopeKey = snapshot?.scope?.scopeKey;
    const captured = { target, scopeKey, serverOrigin: api?.serverOrigin };
    this.#change({ captured, chat: undefined });
  }

  #resolve(): (() => void) | undefined {
    const tap = this.#captured;
    const { api, snapshot, signedIn, busy } = this.#input ?? {};
    const isReady = canResolveNotificationLogin(snapshot?.phase, false);
    if (!tap || !api || !signedIn || busy || !isReady || !snapshot?.scope) {
      return undefined;
    }
    const { scopeKey } = snapshot.scope;
    const isElsewhere =
      (tap.scopeKey ?? scopeKey) !== scopeKey ||
      (tap.serverOrigin ?? api.serverOrigin) !== api.serverOrigin;
    if (isElsewhere) {
      // Not within the step: what follows begins the next one.
      queueMicrotask(() => this.#refuse(tap));
      return undefined;
    }
    const abort = new AbortController();
    const { generation } = snapshot;
    resolveNotificationLoginTarget(api, tap.target, abort.signal).then(
      (locator) => {
        if (!abort.signal.aborted) this.#finish(tap, locator, { scopeKey, generation });
      },
      (failure: unknown) => {
        if (!abort.signal.aborted) this.#fail(tap, failure);
      },
    );
    return () => abort.abort();
  }

  #refuse(tap: CapturedTap): void {
    if (this.#captured !== tap) return;
    this.clear();
    this.#input?.issue("通知属于另一个账号或服务器，请在原账号中打开。");
  }

  #finish(
    { target }: CapturedTap,
    locator: RelayLocator,
    login: { readonly scopeKey: string; readonly generation: number },
  ): void {
    const key = tapKey(target);
    const isMessage = "conversationId" in locator;
    this.#receipt.finish(key, isMessage ? { ...login, ...locator } : undefined);
    this.#handled.add(key);
    const [oldest] = this.#handled;
    if (this.#handled.size > MAX_HANDLED && oldest !== undefined) this.#handled.delete(oldest);
    const place = isMessage ? { conversationId: locator.conversationId } : { inbox: locator };
    this.#change({ captured: undefined, chat: { key, ...login, ...place, local: false } });
    void this.#forgetAtSystem(key);
  }

  #fail({ target }: CapturedTap, failure: unknown): void {
    if (notificationNeedsLogin(failure)) {
      // The tap stays, and is followed after the new sign-in. The root tells of its own failures.
      this.#input?.reauthenticate().catch(() => undefined);
      return;
    }
    // Followed later, it would lead away from what the person does by then.
    this.#lastFailed = tapKey(target);
    this.#receipt.clear();
    this.#change({ captured: undefined });
    this.#input?.issue(NOT_FOLLOWED);
  }

  async #forgetAtSystem(key: string): Promise<void> {
    const last = await this.#notifications.lastTap().catch(() => undefined);
    const target = notificationLoginTarget(last);
    if (target && tapKey(target) === key) this.#clearLastTap();
  }

  #clearLastTap(): void {
    // Whoever reads it again finds a tap that is known.
    this.#notifications.clearLastTap().catch(() => undefined);
  }

  #change(change: {
    readonly captured?: CapturedTap | undefined;
    readonly chat?: NotificationChat | undefined;
  }): void {
    if ("captured" in change) this.#captured = change.captured;
    if ("chat" in change) this.#chat = change.chat;
    this.#view.publish({
      ...(this.#chat && { chat: this.#chat }),
      pending: this.#captured !== undefined,
    });
    if (this.#input) this.update(this.#input);
  }
}
