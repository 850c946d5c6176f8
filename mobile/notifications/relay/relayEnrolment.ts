import {
  type NativeRelayLedgerEntry,
  RelayConfirmationSchema,
  type RelayGrant,
  type RelayGrantRequest,
  RelayGrantSchema,
} from "../../../core/api/relayRecords";
import { CoreError } from "../../../core/kernel/CoreError";
import { withDeadline } from "../../../core/kernel/deadline";
import { DEVICE_MS, type RelayOwner, type RelaySessionState } from "./RelaySessionState";
import { callHomeServer } from "./relayHomeServer";
import { isSameBinding } from "./relayLedger";
import { publish } from "./relayPublishing";

/**
 * Makes a binding, or renews the one that has not expired: the home server grants it, the relay gets it with the push
 * token, the home server confirms it. True when the owner has it; false when the attempt is not wanted any more.
 * From the first save on the ledger knows what has to be revoked should a later step fail.
 */
export async function enroll(
  state: RelaySessionState,
  owner: RelayOwner,
  token: string,
  signal: AbortSignal,
): Promise<boolean> {
  const { central, provider, installationId, hashToken } = state.options;
  const { scope } = owner.input;
  const isWanted = () => state.isCurrent(owner) && !signal.aborted && owner.consent === true;
  const device = (answer: () => Promise<string>) =>
    withDeadline(answer, { signal, timeoutMs: DEVICE_MS });

  publish(state, owner, "registering");
  owner.stopTimer();
  const previous = owner.binding;
  owner.binding = undefined;
  const renewed = previous && !state.isExpired(previous) ? previous : undefined;
  const bindingId = renewed?.bindingId ?? state.options.randomUUID();
  const ownerSecret = renewed?.ownerSecret ?? state.options.ownerSecret();
  const expectedRevision = renewed?.revision ?? 0;
  const installation = await device(() => installationId(provider.appId));
  if (!isWanted()) return false;

  const { appId, environment } = provider;
  const request: RelayGrantRequest = {
    bindingId,
    expectedRevision,
    installationId: installation,
    appId,
    provider: provider.provider,
    environment,
    ...(state.isAndroidFcm && { notificationIdentityProtocol: 1 }),
    ...(owner.apnsBadgeConsent && { apnsBadge: true }),
  };
  const revision = expectedRevision + 1;
  owner.instanceDuties.set(bindingId, { revision, request });
  const grant = await askForGrant(owner, request, signal, isWanted);
  if (!grant || !isWanted()) return false;
  if (grant.revision !== revision || grant.expiresAtMs <= state.now()) {
    throw new Error("通知转发授权版本未确认。");
  }

  const { expiresAtMs, notificationIdentityProtocol } = grant;
  const entry: NativeRelayLedgerEntry = {
    relayOrigin: central.configuration.relayOrigin,
    instanceId: scope.instanceId,
    bindingId,
    revision,
    ownerSecret,
    grant: grant.grant,
    expiresAtMs,
    appId,
    provider: provider.provider,
    environment,
    installationId: installation,
    ...(notificationIdentityProtocol && { notificationIdentityProtocol }),
  };
  const isEntry = (reply: Pick<NativeRelayLedgerEntry, "bindingId" | "revision" | "expiresAtMs">) =>
    isSameBinding(reply, entry) && reply.expiresAtMs === expiresAtMs;
  await state.store((ledger) => ledger.save(entry), signal);
  // A test of deliveries may just be ending, and the relay takes one request at a time.
  await withDeadline(() => central.settled(), { signal, timeoutMs: DEVICE_MS });
  if (!isWanted() || !state.isForeground) return false;
  const { serverOrigin } = scope;
  const binding = { grant: entry.grant, token, ownerSecret, serverOrigin };
  const receipt = await central.bind(binding, signal);
  if (!isEntry(receipt)) throw new Error("通知转发回执归属未确认。");
  if (!isWanted() || !state.isForeground) return false;

  const reply = await callHomeServer(owner, "confirm", { receipt: receipt.receipt }, signal);
  if (!isWanted()) return false;
  if (!isEntry(RelayConfirmationSchema.parse(reply))) {
    throw new Error("服务器通知确认归属未核对。");
  }

  const confirmedTokenHash = await device(() => hashToken(token));
  if (!isWanted()) return false;
  const confirmed = { ...entry, confirmedTokenHash };
  await state.store((ledger) => ledger.save(confirmed), signal);
  if (!isWanted()) return false;
  owner.binding = confirmed;
  owner.confirmedToken = token;
  if (!previous || isSameBinding(previous, confirmed)) return true;
  return replace(state, owner, previous, signal);
}

/** A home server that does not know the number on the icon is asked again without it. */
async function askForGrant(
  owner: RelayOwner,
  request: RelayGrantRequest,
  signal: AbortSignal,
  isWanted: () => boolean,
): Promise<RelayGrant | undefined> {
  try {
    return RelayGrantSchema.parse(await callHomeServer(owner, "grant", request, signal));
  } catch (failure) {
    const isRefused =
      failure instanceof CoreError &&
      failure.status === 400 &&
      failure.serverCode === "VALIDATION_ERROR";
    if (!request.apnsBadge || !isRefused) throw failure;
    if (!isWanted()) return undefined;
    const { apnsBadge: _refused, ...plain } = request;
    return RelayGrantSchema.parse(await callHomeServer(owner, "grant", plain, signal));
  }
}

/** Revokes what the new binding has replaced. */
async function replace(
  state: RelaySessionState,
  owner: RelayOwner,
  previous: NativeRelayLedgerEntry,
  signal: AbortSignal,
): Promise<boolean> {
  const isRevoked = await state.options.central.revoke(previous, signal);
  if (isRevoked) {
    await state.store((ledger) => ledger.remove(previous), signal);
  } else if (state.isCurrent(owner) && !signal.aborted) {
    owner.isBlocked = true;
    publish(state, owner, "cleanup-unconfirmed");
  }
  return isRevoked && state.isCurrent(owner) && !signal.aborted;
}
