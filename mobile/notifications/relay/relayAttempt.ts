import { withDeadline } from "../../../core/kernel/deadline";
import { DEVICE_MS, type RelayOwner, type RelaySessionState } from "./RelaySessionState";
import { cleanupInstance, cleanupOwner, drain } from "./relayBindingCleanup";
import { enroll } from "./relayEnrolment";
import { publish } from "./relayPublishing";
import { resumeBinding } from "./relayResume";
import { createRelayAuthorization } from "./relaySessionAuthorization";
import { installNative, readToken, removeNative } from "./relayTokens";

/** A binding is renewed this long before it expires. */
const RENEWAL_MS = 60_000;
const MIN_TIMER_MS = 1000;
/** A longer timer would fire at once. */
const MAX_TIMER_MS = 2 ** 31 - 1;

/**
 * Brings an owner to a registered binding, as far as that is wanted now. There is one attempt at a time: whoever
 * asks for another one meanwhile gets the running one. Never rejects; the view tells what has become of it.
 */
export function startAttempt(
  state: RelaySessionState,
  owner: RelayOwner,
  readsToken: boolean,
): Promise<void> | undefined {
  if (owner.work || !state.isCurrent(owner)) return owner.work;
  const operation = new AbortController();
  const cancel = () => operation.abort();
  owner.abort.signal.addEventListener("abort", cancel);
  owner.operation = operation;
  const { tokenRevision } = owner;

  owner.logicalWork = run(state, owner, operation.signal, readsToken).catch(() =>
    fail(state, owner, operation.signal),
  );
  owner.work = owner.logicalWork
    .then(() => Promise.all([owner.physicallyIdle(), state.options.central.settled()]))
    .then(() => {
      owner.abort.signal.removeEventListener("abort", cancel);
      owner.work = undefined;
      owner.logicalWork = undefined;
      owner.operation = undefined;
      followUp(state, owner, tokenRevision);
    });
  return owner.work;
}

function fail(state: RelaySessionState, owner: RelayOwner, signal: AbortSignal): void {
  if (!owner.isReady) removeNative(state, owner);
  if (!state.isCurrent(owner) || signal.aborted) return;
  owner.isBlocked = true;
  // The ledger keeps it for the next cleanup.
  owner.binding = undefined;
  publish(state, owner, "unconfirmed");
}

/** What was asked for while the attempt ran. `tokenRevision` is that of its beginning. */
function followUp(state: RelaySessionState, owner: RelayOwner, tokenRevision: number): void {
  if (!state.isCurrent(owner) || !state.isForeground) return;
  if (owner.retryRequested) {
    owner.retryRequested = false;
    owner.isBlocked = false;
    void startAttempt(state, owner, true);
    return;
  }
  // Only for a new token: an attempt that had to leave the old one unconfirmed would otherwise follow itself for ever.
  const hasNewToken = owner.token !== owner.confirmedToken && owner.tokenRevision !== tokenRevision;
  if (!owner.isBlocked && owner.binding && hasNewToken) void startAttempt(state, owner, false);
}

async function run(
  state: RelaySessionState,
  owner: RelayOwner,
  signal: AbortSignal,
  readsToken: boolean,
): Promise<void> {
  const isWanted = () => state.isCurrent(owner) && !signal.aborted;
  const isInFront = () => isWanted() && state.isForeground;

  await state.previousCleanup;
  if (!isWanted()) return;
  if (owner.consent === undefined) {
    const { scopeKey } = owner.input.scope;
    const consent = await state.store((ledger) => ledger.consent(scopeKey), signal);
    if (!isWanted()) return;
    owner.consent = consent !== false;
    owner.apnsBadgeConsent = consent === "apns-badge" && state.isApns;
  }
  if (!owner.consent || !owner.input.enabled) {
    publish(state, owner, "disabled");
    return;
  }
  if (!state.isForeground || owner.isBlocked) return;

  if (owner.input.resumeExistingBinding && !owner.resumeChecked) {
    await resumeBinding(state, owner, signal);
    if (!isInFront()) return;
  }
  const isClean = await cleanUp(state, owner, isWanted);
  if (!isInFront()) return;
  if (!isClean) {
    owner.isBlocked = true;
    publish(state, owner, "cleanup-unconfirmed");
    return;
  }

  const { permission } = state.options;
  const isAllowed = await withDeadline(permission, { signal, timeoutMs: DEVICE_MS });
  if (!isInFront()) return;
  if (!isAllowed) {
    publish(state, owner, "waiting-permission");
    return;
  }

  installNative(state, owner, () => {
    const isIdle = owner.isReady && state.isForeground && !owner.isBlocked;
    if (isIdle) void startAttempt(state, owner, false);
  });
  if (readsToken) await readToken(state, owner, signal);
  if (!isInFront() || owner.token === undefined) return;
  await recogniseToken(state, owner, signal);
  if (!isInFront()) return;
  await register(state, owner, owner.token, signal);
}

/** Only the owner's present binding is left afterwards. */
async function cleanUp(
  state: RelaySessionState,
  owner: RelayOwner,
  isWanted: () => boolean,
): Promise<boolean> {
  for (const retired of [...state.retired]) {
    if (!(await cleanupOwner(state, retired, owner.binding)) || !isWanted()) return false;
  }
  if (owner.binding && state.isExpired(owner.binding)) owner.binding = undefined;
  if (!(await cleanupInstance(owner, owner.binding)) || !isWanted()) return false;
  return drain(state, owner.binding);
}

/** A resumed binding was confirmed with a token that only its digest is known of. */
async function recogniseToken(
  state: RelaySessionState,
  owner: RelayOwner,
  signal: AbortSignal,
): Promise<void> {
  const { binding, token } = owner;
  if (!binding?.confirmedTokenHash || owner.confirmedToken !== undefined || !token) return;
  const hash = () => state.options.hashToken(token);
  const digest = await withDeadline(hash, { signal, timeoutMs: DEVICE_MS });
  const isSame = owner.binding === binding && owner.token === token;
  if (isSame && digest === binding.confirmedTokenHash) owner.confirmedToken = token;
}

async function register(
  state: RelaySessionState,
  owner: RelayOwner,
  token: string,
  signal: AbortSignal,
): Promise<void> {
  const { binding } = owner;
  const isGood =
    binding && token === owner.confirmedToken && binding.expiresAtMs - state.now() > RENEWAL_MS;
  if (!isGood && !(await enroll(state, owner, token, signal))) return;
  if (!owner.binding) return;
  publish(state, owner, "registered", createRelayAuthorization(state, owner, owner.binding));
  armTimer(state, owner);
}

function armTimer(state: RelaySessionState, owner: RelayOwner): void {
  owner.stopTimer();
  const canRenew = () => state.isCurrent(owner) && state.isForeground && !owner.isBlocked;
  if (!owner.binding || !canRenew()) return;
  const untilRenewal = owner.binding.expiresAtMs - state.now() - RENEWAL_MS;
  owner.timer = setTimeout(
    () => {
      if (canRenew()) void startAttempt(state, owner, false);
    },
    Math.min(Math.max(MIN_TIMER_MS, untilRenewal), MAX_TIMER_MS),
  );
}
