/*
 * Turns the progress of a relay owner into the view handed to the app, and ties the FCM delivery
 * test to the registered phase. Publishing first starts or ends that test, then stores and
 * announces the view. Later test results replace only the health part of the view last announced.
 */
import type { NotificationRelayAuthorization } from "../messages/relayAuthorization";
import { NativeFcmHealth } from "./NativeFcmHealth";
import type { RelayOwner, RelaySessionState, RelaySessionView } from "./RelaySessionState";
import { isSameBinding } from "./relayLedger";

/** Tells how far an owner has come. What an ended owner still has to say is dropped. */
export function publish(
  state: RelaySessionState,
  owner: RelayOwner | undefined,
  phase: RelaySessionView["phase"],
  authorization?: NotificationRelayAuthorization,
): void {
  if (owner && !state.isCurrent(owner)) return;
  if (owner && phase !== "registered") disposeHealth(owner);
  if (owner && phase === "registered" && state.isAndroidFcm) watchHealth(state, owner);
  // Shown as long as no test exists, for instance when the provider offers no probe subscription.
  const unverified = { phase: "unavailable", reason: "unverified" } as const;
  announce(state, {
    phase,
    consent: owner?.consent,
    apnsBadgeConsent: owner?.apnsBadgeConsent,
    authorization,
    provider: state.options.provider.provider,
    fcmHealth:
      owner && phase === "registered" && state.isAndroidFcm
        ? (owner.health?.view ?? unverified)
        : undefined,
  });
  // Comes after the announcement, because results of the test are dropped until the stored view
  // says registered.
  if (phase === "registered") owner?.health?.setForeground(state.isForeground);
}

/**
 * Clears the fields before disposing, so whatever the disposal sets off finds no test on the
 * owner.
 */
export function disposeHealth(owner: RelayOwner): void {
  const { health } = owner;
  owner.health = undefined;
  owner.healthBinding = undefined;
  health?.dispose();
}

function announce(state: RelaySessionState, view: RelaySessionView): void {
  state.view = view;
  state.options.changed(view);
}

/** Tests whether pushes arrive for the owner's binding. */
function watchHealth(state: RelaySessionState, owner: RelayOwner): void {
  const { binding, healthBinding } = owner;
  // Publishing registered again for the same binding and revision keeps the running test; a change
  // from revision 1 to 2 starts a new one.
  if (!binding || (healthBinding && isSameBinding(binding, healthBinding))) return;
  disposeHealth(owner);
  owner.healthBinding = binding;
  const { central, provider, randomUUID } = state.options;
  const { subscribeHealthProbe } = provider;
  if (!subscribeHealthProbe) return;
  // Compares the owner's present binding with the one captured here, so a late result for a
  // replaced binding is ignored.
  const isWatched = () =>
    state.isCurrent(owner) && !!owner.binding && isSameBinding(owner.binding, binding);
  owner.health = new NativeFcmHealth({
    bindingId: binding.bindingId,
    revision: binding.revision,
    expiresAtMs: binding.expiresAtMs,
    randomUUID,
    now: state.now,
    request: (probeId, signal) => central.probe(binding, probeId, signal),
    subscribe: subscribeHealthProbe,
    current: () => isWatched() && owner.consent === true && !owner.isBlocked && owner.input.enabled,
    changed: (fcmHealth) => {
      if (!isWatched() || state.view.phase !== "registered") return;
      announce(state, { ...state.view, fcmHealth });
    },
  });
}
