/*
 * Connects the events of a push source to one bridge at a time and carries taps over from one
 * binding to the next. Received notifications go straight to the bridge, while taps are first
 * recorded in a state that belongs to the source and outlives its bindings. A lease on the scope
 * guards the subscription: binding fails while another binding holds it or an earlier listener
 * can't be removed. So a caller has to unbind before it binds the same source again.
 */
import type { RelayEnvelope } from "../../../core/api/relayRecords";
import { jsonKey } from "../../../lib/jsonKey";
import { DEFAULT_TAP } from "../../../platform/notificationsDoor";
import {
  type NativeRemotePushProviderLease,
  NativeRemotePushProviderScope,
} from "../push/NativeRemotePushProviderScope";
import type {
  NativeRemoteNotificationEvent,
  RemoteNotificationSource,
} from "../push/remotePushProvider";
import { envelopeOf, type NativeRemoteNotificationBridge } from "./remoteNotificationBridge";

const MAX_OPENS = 16;
const OPEN_MS = 60_000;

/** A tap that waits for somebody who can follow it. */
interface Open {
  readonly key: string;
  readonly envelope: RelayEnvelope;
  readonly expiresAtMs: number;
  /**
   * Accepted taps stay in the map until they expire, so that a repeated event finds them and is
   * not followed again.
   */
  isAccepted: boolean;
  work?: Promise<void> | undefined;
  lastBinding?: Binding;
}

/** What outlives the bindings of one source. */
class SourceState {
  readonly scope = new NativeRemotePushProviderScope();
  readonly #opens = new Map<string, Open>();
  /** Who gets the taps now. */
  binding: Binding | undefined;

  /**
   * Reading also clears out what has expired: a tap recorded at 0 is gone at exactly 60000. The
   * result is a copy, so the map may change while a caller loops over it.
   */
  get opens(): readonly Open[] {
    const now = Date.now();
    for (const { key, expiresAtMs } of [...this.#opens.values()]) {
      if (expiresAtMs <= now) this.#opens.delete(key);
    }
    return [...this.#opens.values()];
  }

  record(envelope: RelayEnvelope): Open {
    const key = jsonKey(envelope.bindingId, envelope.revision, envelope.eventId);
    const known = this.opens.find((open) => open.key === key);
    if (known) return known;
    const [oldest] = this.#opens.keys();
    // A Map keeps the order of insertion, so its first key is the oldest tap. A seventeenth tap
    // pushes that one out.
    if (this.#opens.size >= MAX_OPENS && oldest !== undefined) this.#opens.delete(oldest);
    const open = { key, envelope, expiresAtMs: Date.now() + OPEN_MS, isAccepted: false };
    this.#opens.set(key, open);
    return open;
  }
}

/**
 * Kept taps are found again only through the same source object, and the state can be collected
 * together with it.
 */
const states = new WeakMap<RemoteNotificationSource, SourceState>();

/** Ends the binding. */
export type UnbindRemoteNotifications = (() => void) & {
  /** Resolves when the source has started and what former bindings were opening is decided. */
  readonly ready: Promise<void>;
};

/**
 * Hands a push service's own events to a bridge. Taps are kept for a minute: one that no binding could follow goes
 * to the next, and one that led somewhere is never followed again.
 */
export function bindNativeRemoteNotificationSource(
  source: RemoteNotificationSource,
  bridge: Pick<NativeRemoteNotificationBridge, "present" | "open">,
  isCurrent: () => boolean,
  onUnconfirmed: () => void,
): UnbindRemoteNotifications {
  const state = states.get(source) ?? new SourceState();
  states.set(source, state);
  const { scope } = state;
  const lease = scope.acquire();
  if (!lease) return unavailable(onUnconfirmed);
  // A listener left over from before would hear the same events beside the new one, so it has to
  // go first.
  if (!scope.retryRemoval(lease)) {
    scope.release(lease);
    return unavailable(onUnconfirmed);
  }

  const binding = new Binding(state, bridge, isCurrent);
  state.binding = binding;
  let subscription: ReturnType<RemoteNotificationSource["subscribeRemoteNotifications"]>;
  try {
    subscription = source.subscribeRemoteNotifications((event) => binding.receive(event));
  } catch {
    // Should the source have kept the listener in spite of the error, an ended binding ignores its
    // events.
    binding.end();
    scope.orphan(lease);
    scope.release(lease);
    return unavailable(onUnconfirmed);
  }
  // Gathered before the loop below starts work of its own. Taps that this binding began during the
  // subscription are left out too, since ready stands for former bindings only.
  const others = state.opens.flatMap(({ work, lastBinding }) =>
    work && lastBinding !== binding ? [work] : [],
  );
  // A tap that is still being opened is skipped here; when that work ends without success, it
  // offers the tap to the binding of that moment.
  for (const open of state.opens) binding.follow(open);

  const unbind = () => {
    binding.end();
    endSubscription(scope, lease, subscription, onUnconfirmed);
  };
  const ready = subscription.ready.then(async () => {
    await Promise.all(others);
  });
  return Object.assign(unbind, { ready: observed(ready) });
}

function endSubscription(
  scope: NativeRemotePushProviderScope,
  lease: NativeRemotePushProviderLease,
  subscription: { readonly remove: () => void },
  onUnconfirmed: () => void,
): void {
  // An unbind that comes after the lease has passed on must not touch the listener of a successor.
  if (scope.lease !== lease) return;
  scope.retire(lease);
  if (!scope.remove(lease, subscription)) onUnconfirmed();
  scope.release(lease);
}

function unavailable(onUnconfirmed: () => void): UnbindRemoteNotifications {
  onUnconfirmed();
  const ready = Promise.reject(new Error("原生通知订阅尚未确认。"));
  return Object.assign(() => undefined, { ready: observed(ready) });
}

/** Nobody has to look at the promise for its failure to be all right. */
function observed(promise: Promise<void>): Promise<void> {
  promise.catch(() => undefined);
  return promise;
}

class Binding {
  readonly #state: SourceState;
  readonly #bridge: Pick<NativeRemoteNotificationBridge, "present" | "open">;
  readonly #isCurrent: () => boolean;
  /**
   * Kept for each binding: a tap that led nowhere is not repeated on the same bridge, but a new
   * binding may try it.
   */
  readonly #tried = new WeakSet<Open>();
  #isAlive = true;

  constructor(
    state: SourceState,
    bridge: Pick<NativeRemoteNotificationBridge, "present" | "open">,
    isCurrent: () => boolean,
  ) {
    this.#state = state;
    this.#bridge = bridge;
    this.#isCurrent = isCurrent;
  }

  end(): void {
    this.#isAlive = false;
    // An older binding that ends late must not clear its successor.
    if (this.#state.binding === this) this.#state.binding = undefined;
  }

  receive({ type, notification, nativeDisplayed }: NativeRemoteNotificationEvent): void {
    if (!this.#isAlive) return;
    if (type === "received") {
      // The bridge answers every failure itself.
      if (this.#isCurrent()) void this.#bridge.present(notification, nativeDisplayed === true);
      return;
    }
    const envelope = envelopeOf(notification);
    // Recorded even when the binding is no longer current; follow then declines, and the tap waits
    // for the next one.
    if (envelope) this.follow(this.#state.record(envelope));
  }

  /** Tries a tap once. */
  follow(open: Open): void {
    const isWaiting = this.#state.opens.includes(open) && !open.isAccepted && !open.work;
    if (!this.#isAlive || !this.#isCurrent() || !isWaiting || this.#tried.has(open)) return;
    this.#tried.add(open);
    open.lastBinding = this;
    // Only the envelope was kept, so the tap is rebuilt in the shape that the bridge reads.
    const request = { trigger: { type: "push" }, content: { data: open.envelope } };
    const tap = { actionIdentifier: DEFAULT_TAP, notification: { request } };
    open.work = this.#bridge
      .open(tap)
      .catch(() => false)
      .then((isAccepted) => {
        open.isAccepted = isAccepted;
        // Has to be cleared before the next line, because follow passes over a tap with work under
        // way.
        open.work = undefined;
        // A newer binding may have come meanwhile.
        this.#state.binding?.follow(open);
      });
  }
}
