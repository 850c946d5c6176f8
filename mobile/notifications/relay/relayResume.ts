import {
  type NativeRelayLedgerEntry,
  type RelayStatus,
  RelayStatusSchema,
} from "../../../core/api/relayRecords";
import { withDeadline } from "../../../core/kernel/deadline";
import {
  DEVICE_MS,
  type RelayOwner,
  type RelaySessionState,
  type ResumeInitialization,
} from "./RelaySessionState";
import { callHomeServer, isRelayNotFound } from "./relayHomeServer";
import { isSameBinding } from "./relayLedger";
import { publish } from "./relayPublishing";
import { createRelayAuthorization } from "./relaySessionAuthorization";

const INITIAL_TAP_MS = 6000;

/**
 * Picks up the binding that the last run of the app has left registered, and keeps it as it is until the tap that
 * started the app has been looked up with it.
 */
export async function resumeBinding(
  state: RelaySessionState,
  owner: RelayOwner,
  signal: AbortSignal,
): Promise<void> {
  const isWanted = () => state.isCurrent(owner) && !signal.aborted;
  const looked = new Set<string>();
  const entries = await ownEntries(state, owner, signal);
  for (const { bindingId } of entries) {
    if (!isWanted()) return;
    if (looked.has(bindingId)) continue;
    looked.add(bindingId);
    const status = await readStatus(owner, bindingId, signal);
    if (!status) continue;
    if (status.bindingId !== bindingId) throw new Error("原通知绑定归属未确认。");
    const candidate = entries.find((entry) => isSameBinding(entry, status));
    if (!candidate) throw new Error("原通知绑定版本未确认。");
    recordDuty(state, owner, candidate);
    if (status.state !== "registered" || status.expiresAtMs <= state.now()) continue;
    if (status.expiresAtMs !== candidate.expiresAtMs) throw new Error("原通知绑定期限未确认。");
    if (!isWanted()) return;

    const resumed = initializationOf(state, owner, candidate);
    publish(state, owner, "registered", resumed.authorization);
    await withDeadline(() => resumed.initialTap, { signal, timeoutMs: INITIAL_TAP_MS });
    await owner.physicallyIdle();
    break;
  }
  owner.resumeChecked = true;
}

/** Those made for this server and this very installation, the newest first. */
async function ownEntries(
  state: RelaySessionState,
  owner: RelayOwner,
  signal: AbortSignal,
): Promise<readonly NativeRelayLedgerEntry[]> {
  const { central, provider, installationId } = state.options;
  const readId = () => installationId(provider.appId);
  const installation = await withDeadline(readId, { signal, timeoutMs: DEVICE_MS });
  const entries = await state.store((ledger) => ledger.entries(), signal);
  return entries
    .filter(
      (entry) =>
        entry.instanceId === owner.input.scope.instanceId &&
        entry.relayOrigin === central.configuration.relayOrigin &&
        entry.appId === provider.appId &&
        entry.provider === provider.provider &&
        entry.environment === provider.environment &&
        entry.installationId === installation,
    )
    .sort((one, other) => other.revision - one.revision);
}

/** Undefined when the home server does not know the binding. */
async function readStatus(
  owner: RelayOwner,
  bindingId: string,
  signal: AbortSignal,
): Promise<RelayStatus | undefined> {
  try {
    return RelayStatusSchema.parse(await callHomeServer(owner, "status", { bindingId }, signal));
  } catch (failure) {
    if (isRelayNotFound(failure)) return undefined;
    throw failure;
  }
}

/** From now on this owner answers for the binding, kept or not. */
function recordDuty(
  state: RelaySessionState,
  owner: RelayOwner,
  { bindingId, revision, installationId = "" }: NativeRelayLedgerEntry,
): void {
  const { appId, provider, environment } = state.options.provider;
  owner.instanceDuties.set(bindingId, {
    revision,
    request: {
      bindingId,
      expectedRevision: revision - 1,
      installationId,
      appId,
      provider,
      environment,
    },
  });
}

/** An attempt that was broken off goes on with the same one: the tap may have been handled meanwhile. */
function initializationOf(
  state: RelaySessionState,
  owner: RelayOwner,
  candidate: NativeRelayLedgerEntry,
): ResumeInitialization {
  const known = owner.resumeInitialization;
  const isSame =
    known &&
    known.state !== "failed" &&
    owner.binding === known.binding &&
    isSameBinding(known.binding, candidate) &&
    known.binding.ownerSecret === candidate.ownerSecret &&
    known.binding.grant === candidate.grant &&
    known.binding.expiresAtMs === candidate.expiresAtMs;
  if (isSame) return known;

  owner.binding = candidate;
  let settle: (isConfirmed: boolean) => void = () => undefined;
  const initialTap = new Promise<void>((resolve, reject) => {
    settle = (isConfirmed) =>
      isConfirmed ? resolve() : reject(new Error("原通知点击初始化未确认。"));
  });
  // Nobody may be waiting when it fails; the next attempt looks at the state.
  initialTap.catch(() => undefined);
  const authorization = createRelayAuthorization(state, owner, candidate, (confirmed) => {
    if (made.state !== "pending") return;
    made.state = confirmed === false ? "failed" : "confirmed";
    settle(confirmed !== false);
  });
  const made: ResumeInitialization = {
    binding: candidate,
    authorization,
    initialTap,
    state: "pending",
  };
  owner.resumeInitialization = made;
  return made;
}
