import type { ApiClient, NotificationRelaySessionPort } from "../../../core/api/contract";
import {
  MAX_RETIRED,
  RelayOwner,
  type RelaySessionOptions,
  RelaySessionState,
  type RelaySessionView,
  type RelaySyncInput,
} from "./RelaySessionState";
import { startAttempt } from "./relayAttempt";
import { cleanupOwner, retryCleanup } from "./relayBindingCleanup";
import { setConsent } from "./relayConsent";
import { disposeHealth, publish } from "./relayPublishing";
import { removeNative } from "./relayTokens";

/** Keeps the signed-in account bound to this device at the notification relay, and no other one. */
export class NativeRelaySession {
  readonly #state: RelaySessionState;

  constructor(options: RelaySessionOptions) {
    this.#state = new RelaySessionState(options);
  }

  get view(): RelaySessionView {
    return this.#state.view;
  }

  /** Follows the signed-in account; without an input nobody is signed in. */
  sync(input: RelaySyncInput | undefined): void {
    const state = this.#state;
    if (input && state.owner && isSameSignIn(state.owner.input, input)) return;
    void this.stop();
    if (!input) return;
    if (state.retired.size >= MAX_RETIRED) {
      publish(state, undefined, "cleanup-unconfirmed");
      return;
    }
    const port = capturePort(input.api);
    if (!port) {
      publish(state, undefined, "unconfirmed");
      return;
    }
    const owner = new RelayOwner(input, port);
    state.owner = owner;
    publish(state, owner, "loading");
    void startAttempt(state, owner, true);
  }

  setForeground(isForeground: boolean): void {
    const state = this.#state;
    if (state.isForeground === isForeground) return;
    state.isForeground = isForeground;
    const { owner } = state;
    owner?.health?.setForeground(isForeground);
    if (isForeground) {
      this.retry();
    } else if (owner) {
      owner.retryRequested = false;
      owner.stopTimer();
      owner.operation?.abort();
    }
  }

  /** Tries again after a failure. */
  retry = (): void => {
    const { owner, isForeground } = this.#state;
    if (!owner || !isForeground) return;
    if (owner.work) {
      owner.retryRequested = true;
      return;
    }
    owner.isBlocked = false;
    void startAttempt(this.#state, owner, true);
  };

  setConsent = (consent: boolean): Promise<void> => setConsent(this.#state, consent);

  /** Ends the owner and revokes its bindings; true when that is confirmed. */
  stop(): Promise<boolean> {
    const state = this.#state;
    const owner = this.#dismissOwner();
    if (!owner) return state.previousCleanup;
    if (owner.instanceDuties.size > 0) state.retired.add(owner);
    // Two cleanups at once would refuse each other's requests.
    state.previousCleanup = state.previousCleanup.then(() => cleanupOwner(state, owner));
    return state.previousCleanup;
  }

  /** Leaves the binding registered, for the next launch to resume. False, and nothing is done, when it can't be. */
  detachForResume(api: ApiClient): boolean {
    const state = this.#state;
    const { owner, view } = state;
    const canResume =
      owner?.input.api === api &&
      view.phase === "registered" &&
      !owner.isBlocked &&
      owner.consent === true &&
      owner.input.enabled &&
      owner.binding?.confirmedTokenHash !== undefined &&
      !state.isExpired(owner.binding);
    if (!canResume) return false;
    state.isForeground = false;
    this.#dismissOwner();
    return true;
  }

  /** Gives what to call once the server has ended the present sign-in, and its grants with it. */
  captureSessionRevocationConsumer(): () => void {
    const { owner } = this.#state;
    return () => owner?.instanceDuties.clear();
  }

  /** Revokes what earlier owners have left; true when nothing is. */
  retryCleanup(): Promise<boolean> {
    return retryCleanup(this.#state);
  }

  #dismissOwner(): RelayOwner | undefined {
    const state = this.#state;
    const { owner } = state;
    state.owner = undefined;
    if (owner) {
      disposeHealth(owner);
      owner.abort.abort();
      owner.stopTimer();
      removeNative(state, owner);
    }
    if (owner || state.view.phase !== "disabled") publish(state, undefined, "disabled");
    return owner;
  }
}

function isSameSignIn(one: RelaySyncInput, other: RelaySyncInput): boolean {
  return (
    one.api === other.api &&
    one.scope.scopeKey === other.scope.scopeKey &&
    one.generation === other.generation &&
    one.enabled === other.enabled
  );
}

function capturePort(api: ApiClient): NotificationRelaySessionPort | undefined {
  try {
    return api.captureNotificationRelaySession();
  } catch {
    // The sign-in has just ended.
    return undefined;
  }
}
