import { withDeadline } from "../../../core/kernel/deadline";
import { DEVICE_MS, type RelayOwner, type RelaySessionState } from "./RelaySessionState";
import { startAttempt } from "./relayAttempt";
import { cleanupOwner } from "./relayBindingCleanup";
import { publish } from "./relayPublishing";
import { removeNative } from "./relayTokens";

/** Whether the account's messages may be announced through the relay. */
export async function setConsent(state: RelaySessionState, consent: boolean): Promise<void> {
  const { owner } = state;
  if (!owner || !state.isCurrent(owner) || owner.consent === undefined) {
    throw new Error("请先读取当前服务器的本机通知设置。");
  }
  if (consent) return giveConsent(state, owner);
  const withdrawal = withdrawConsent(state, owner);
  owner.withdrawal = withdrawal.catch(() => undefined);
  return withdrawal;
}

async function giveConsent(state: RelaySessionState, owner: RelayOwner): Promise<void> {
  // A withdrawal revokes all bindings, a new one too.
  await owner.withdrawal;
  if (!state.isCurrent(owner)) return;
  owner.consent = true;
  owner.stopTimer();
  owner.apnsBadgeConsent = state.isApns;
  try {
    await saveConsent(state, owner);
  } catch {
    if (!state.isCurrent(owner)) return;
    owner.consent = false;
    owner.apnsBadgeConsent = false;
    publish(state, owner, "disabled");
    throw new Error("本机同意设置未保存，尚未启用转发。");
  }
  const { work } = owner;
  if (work) await withDeadline(() => work, { timeoutMs: DEVICE_MS });
  if (!state.isCurrent(owner)) return;
  owner.isBlocked = false;
  void startAttempt(state, owner, true);
  await owner.logicalWork;
}

async function withdrawConsent(state: RelaySessionState, owner: RelayOwner): Promise<void> {
  owner.consent = false;
  owner.apnsBadgeConsent = false;
  owner.stopTimer();
  owner.retryRequested = false;
  owner.operation?.abort();
  removeNative(state, owner);
  publish(state, owner, "disabled");
  const isSaved = await saveConsent(state, owner).then(
    () => true,
    () => false,
  );
  if (!state.isCurrent(owner)) return;
  // The next attempt begins when this has ended.
  state.previousCleanup = cleanupOwner(state, owner);
  const isClean = await state.previousCleanup;
  publish(state, owner, isClean ? "disabled" : "cleanup-unconfirmed");
  if (!isClean) throw new Error("旧通知转发解绑尚未确认。");
  if (!isSaved) throw new Error("本机同意设置未保存，请重试关闭。");
}

function saveConsent(state: RelaySessionState, owner: RelayOwner): Promise<void> {
  const consent = owner.apnsBadgeConsent ? "apns-badge" : owner.consent === true;
  return state.store((ledger) => ledger.setConsent(owner.input.scope.scopeKey, consent));
}
