import { withDeadline } from "../../../core/kernel/deadline";
import { parseNativeRemotePushToken } from "../push/remotePushProvider";
import { DEVICE_MS, type RelayOwner, type RelaySessionState } from "./RelaySessionState";
import { publish } from "./relayPublishing";

/** Listens for changes of the push token, once for each owner. `onLive` is told of a new one. */
export function installNative(
  state: RelaySessionState,
  owner: RelayOwner,
  onLive: () => void,
): void {
  if (owner.isReady) return;
  const { scope } = state;
  const { provider } = state.options;
  const lease = scope.acquire();
  if (!lease) throw new Error("原生通知提供者仍由旧会话占用。");
  owner.lease = lease;
  if (!scope.retryRemoval(lease)) throw new Error("旧原生通知订阅清理未确认。");
  try {
    owner.subscription = provider.subscribe(
      (raw) => {
        if (receive(state, owner, raw)) onLive();
      },
      () => refuseToken(state, owner),
    );
  } catch (failure) {
    scope.orphan(lease);
    throw failure;
  }
  if (state.isCurrent(owner) && owner.consent) owner.isReady = true;
  else removeNative(state, owner);
}

export function removeNative(state: RelaySessionState, owner: RelayOwner): void {
  const { lease, subscription } = owner;
  owner.isReady = false;
  owner.lease = undefined;
  owner.subscription = undefined;
  if (!lease) return;
  state.scope.retire(lease);
  // A removal that fails stays with the scope, whose next user tries it again.
  if (subscription) state.scope.remove(lease, subscription);
  state.scope.release(lease);
}

/** Asks the device for its token. One that is reported meanwhile is newer. */
export async function readToken(
  state: RelaySessionState,
  owner: RelayOwner,
  signal: AbortSignal,
): Promise<void> {
  const { scope } = state;
  const revision = owner.tokenRevision;
  const read = async (inner: AbortSignal) => {
    const slot = scope.acquireRead();
    if (!slot) throw new Error("原生通知令牌读取尚未结束。");
    try {
      return await state.options.provider.readToken(inner);
    } finally {
      scope.releaseRead(slot);
    }
  };
  const raw = await withDeadline((inner) => owner.track(read(inner)), {
    signal,
    timeoutMs: DEVICE_MS,
  });
  const isWanted = state.isCurrent(owner) && !signal.aborted && state.isForeground;
  if (isWanted && revision === owner.tokenRevision) receive(state, owner, raw);
}

/** Whether the owner has a valid token now. */
function receive(state: RelaySessionState, owner: RelayOwner, raw: unknown): boolean {
  if (!state.isCurrent(owner) || !owner.consent) return false;
  const parsed = parseNativeRemotePushToken(raw, state.options.provider);
  if (!parsed) {
    refuseToken(state, owner);
    return false;
  }
  owner.token = parsed.token;
  owner.tokenRevision += 1;
  return true;
}

/** Nothing may be registered under the last token any more, by the running attempt neither. */
function refuseToken(state: RelaySessionState, owner: RelayOwner): void {
  if (!state.isCurrent(owner) || !owner.consent) return;
  owner.isBlocked = true;
  owner.operation?.abort();
  publish(state, owner, "unconfirmed");
}
