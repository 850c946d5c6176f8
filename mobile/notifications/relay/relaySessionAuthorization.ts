/*
 * Turns the envelope of a push, which carries only ids, into the message or request behind it by
 * asking the home server. What it returns is tied to one owner and one ledger entry. The
 * asynchronous lookups test that pair before they start and again after waiting, so an answer that
 * comes once the binding was replaced, blocked or expired gives undefined.
 */
import {
  locatorSchema,
  type NativeRelayLedgerEntry,
  RelayEnvelopeSchema,
} from "../../../core/api/relayRecords";
import type { NotificationIdentity } from "../../../core/notifications/identity";
import {
  notificationSlotEventId,
  notificationSlotInput,
} from "../../../core/notifications/notificationSlot";
import {
  androidPresentedFcmEventId,
  type NotificationRelayAuthorization,
} from "../messages/relayAuthorization";
import type { RelayOwner, RelaySessionState } from "./RelaySessionState";
import { callHomeServer, isRelayNotFound } from "./relayHomeServer";
import { isSameBinding } from "./relayLedger";

/** Looks up what was pushed for one binding, for as long as the binding serves its owner. */
export function createRelayAuthorization(
  state: RelaySessionState,
  owner: RelayOwner,
  binding: NativeRelayLedgerEntry,
  initialResponseHandled?: (confirmed?: boolean) => void,
): NotificationRelayAuthorization {
  const { scopeKey } = owner.input.scope;
  const { generation } = owner.input;
  const { bindingId, revision, instanceId } = binding;
  // Compares the binding by identity: an equal ledger entry put in its place ends this
  // authorization too. The owner changes over time, so the test has to be called anew after each
  // await.
  const isValid = () =>
    state.isCurrent(owner) &&
    owner.consent === true &&
    owner.binding === binding &&
    !owner.isBlocked &&
    !state.isExpired(binding);

  const localFcmIdentifier = async (target: NotificationIdentity) => {
    const isOurs = () =>
      isValid() && target.scopeKey === scopeKey && target.generation === generation;
    if (!isOurs()) return undefined;
    const { conversationId, clientMsgId } = target;
    const slot = notificationSlotInput(
      instanceId,
      bindingId,
      revision,
      conversationId,
      clientMsgId,
    );
    const digest = await state.options.hashToken(slot);
    // Hashing is awaited, so the owner may have lost the binding since the first test.
    return isOurs() ? `velmar-relay:${notificationSlotEventId(digest)}` : undefined;
  };

  const presentedFcmEnvelope = (identifier: string) => {
    const eventId = androidPresentedFcmEventId(identifier);
    return eventId && { schemaVersion: 1, kind: "velmar-relay", bindingId, revision, eventId };
  };

  const authorize = async (given: unknown, mode?: "presented-read") => {
    const envelope = RelayEnvelopeSchema.safeParse(given).data;
    if (!envelope || !isValid() || !isSameBinding(envelope, binding)) return undefined;
    const event = { bindingId, revision, eventId: envelope.eventId };
    const ask = (operation: "resolve" | "resolve-presented") =>
      callHomeServer(owner, operation, event, owner.abort.signal);
    // A second question is asked for a not-found answer only, and only for a presented read on
    // Android. Other failures reject, as does a reply that does not fit the locator schema.
    const reply = await ask("resolve").catch((failure: unknown) => {
      const mayBePresented = mode === "presented-read" && state.isAndroidFcm && isValid();
      if (!mayBePresented || !isRelayNotFound(failure)) throw failure;
      return ask("resolve-presented");
    });
    if (!isValid()) return undefined;
    const locator = locatorSchema.parse(reply);
    const account = { schemaVersion: 1, scopeKey, generation };
    // A locator with a kind is nested under target; one without has its fields spread beside the
    // account.
    return "kind" in locator
      ? { ...account, kind: "velmar-application", target: locator }
      : { ...account, kind: "velmar-message", ...locator };
  };

  return {
    scopeKey,
    generation,
    authorize,
    ...(initialResponseHandled && { initialResponseHandled }),
    ...(state.isAndroidFcm && { presentedFcmEnvelope }),
    ...(state.isAndroidFcm && binding.notificationIdentityProtocol === 1 && { localFcmIdentifier }),
  };
}
