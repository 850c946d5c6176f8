import {
  type NativeRelayLedgerEntry,
  RelayRevocationSchema,
  RelayStatusSchema,
} from "../../../core/api/relayRecords";
import { withDeadline } from "../../../core/kernel/deadline";
import {
  DEVICE_MS,
  type InstanceDuty,
  type RelayOwner,
  type RelaySessionState,
} from "./RelaySessionState";
import { endBinding } from "./relayClient";
import { callHomeServer, isRelayNotFound } from "./relayHomeServer";
import { isSameBinding } from "./relayLedger";

const CLEANUP_MS = 8000;

/** Nothing here fails: false leaves what was not revoked in place, for the next cleanup. */

/** Revokes all that an ended owner has. `kept` is the binding that a later owner has taken over. */
export async function cleanupOwner(
  state: RelaySessionState,
  owner: RelayOwner,
  kept?: NativeRelayLedgerEntry,
): Promise<boolean> {
  owner.binding = undefined;
  const { work } = owner;
  // What is still running may fail the cleanup, which is then repeated.
  if (work) await withDeadline(() => work, { timeoutMs: DEVICE_MS }).catch(() => undefined);
  if (kept) owner.instanceDuties.delete(kept.bindingId);
  const isRevoked = await cleanupInstance(owner);
  const isDrained = await drain(state, kept);
  if (isRevoked && isDrained) state.retired.delete(owner);
  return isRevoked && isDrained;
}

/** Revokes the owner's bindings at its home server. */
export async function cleanupInstance(
  owner: RelayOwner,
  kept?: NativeRelayLedgerEntry,
): Promise<boolean> {
  if (owner.api.isExpired()) {
    // Nothing can be revoked with a sign-in that is gone. Its grants end with it, or at their time.
    owner.instanceDuties.clear();
    return true;
  }
  const revokeAll = async (signal: AbortSignal) => {
    for (const [bindingId, duty] of [...owner.instanceDuties]) {
      if (signal.aborted) return false;
      if (kept && isSameBinding(kept, { bindingId, revision: duty.revision })) continue;
      const isRevoked = await revokeDuty(owner, bindingId, duty, signal).catch(unlessForgotten);
      if (!isRevoked) return false;
      if (owner.instanceDuties.get(bindingId) === duty) owner.instanceDuties.delete(bindingId);
    }
    return true;
  };
  return withDeadline(revokeAll, { timeoutMs: CLEANUP_MS }).catch(() => false);
}

async function revokeDuty(
  owner: RelayOwner,
  bindingId: string,
  { revision, request }: InstanceDuty,
  signal: AbortSignal,
): Promise<boolean> {
  const revoke = async (body: object) =>
    RelayRevocationSchema.parse(await callHomeServer(owner, "revoke", body, signal));

  if (request.expectedRevision === 0) {
    // The grant may be on its way still, or its answer lost.
    await revoke({ bindingId, revision, cancelGrant: request });
    return true;
  }
  const status = RelayStatusSchema.parse(
    await callHomeServer(owner, "status", { bindingId }, signal),
  );
  if (status.bindingId !== bindingId || status.revision > revision) return false;
  if (status.state !== "revoked") await revoke({ bindingId, revision: status.revision });
  return true;
}

/** One that has expired may be forgotten there: it would else stand in the way for ever. */
function unlessForgotten(failure: unknown): true {
  if (isRelayNotFound(failure)) return true;
  throw failure;
}

/** Revokes the device's bindings at the relay, and ends a listener that could not be removed. */
export async function drain(
  state: RelaySessionState,
  kept?: NativeRelayLedgerEntry,
): Promise<boolean> {
  const revokeAll = async (signal: AbortSignal) => {
    // A test of deliveries may just be ending, and the relay takes one request at a time.
    await state.options.central.settled();
    for (const entry of await state.store((ledger) => ledger.entries(), signal, CLEANUP_MS)) {
      if (kept && isSameBinding(kept, entry)) continue;
      if (signal.aborted) return false;
      if (!(await endBinding(state.options.central, entry, signal, state.now()))) return false;
      await state.store((ledger) => ledger.remove(entry), signal, CLEANUP_MS);
    }
    return state.scope.subscriptionCleanupConfirmed || retryRemoval(state);
  };
  return withDeadline(revokeAll, { timeoutMs: CLEANUP_MS }).catch(() => false);
}

function retryRemoval({ scope }: RelaySessionState): boolean {
  const lease = scope.acquire();
  if (!lease) return false;
  const isRemoved = scope.retryRemoval(lease);
  scope.release(lease);
  return isRemoved;
}

/** Without an owner: whatever earlier ones have left. */
export function retryCleanup(state: RelaySessionState): Promise<boolean> {
  if (state.owner) return Promise.resolve(false);
  const earlier = state.previousCleanup;
  const cleanAll = async () => {
    // Two cleanups at once would refuse each other's requests.
    await earlier;
    for (const owner of [...state.retired]) {
      if (!(await cleanupOwner(state, owner))) return false;
    }
    return drain(state);
  };
  state.previousCleanup = cleanAll();
  return state.previousCleanup;
}
