import { randomUUID } from "node:crypto";
import { MAX_PUSH_DEVICES_PER_ACCOUNT } from "../../core/api/pushRecords";
import {
  type RelayBindingName,
  RelayConfirmRequestSchema,
  type RelayEvent,
  RelayEventSchema,
  type RelayGrantRequest,
  RelayGrantRequestSchema,
  type RelayLocator,
  RelayRevocationRequestSchema,
  RelayStatusRequestSchema,
} from "../../core/api/relayRecords";
import {
  notificationSlotEventId,
  notificationSlotInput,
} from "../../core/notifications/notificationSlot";
import { FairQueue } from "../FairQueue";
import { HomeError } from "../failures";
import { ownPlace, visibleMessages } from "../im/conversations";
import { managedApplications } from "../im/groupApplications";
import { sha256 } from "../secrets";
import type { RelayBindingRow, Stored } from "../store/records";
import { within } from "../store/sight";
import { slicedWork } from "../Turns";
import { type AccountRequest, accountRoute, type Route, readBody } from "./route";

const LIFE_MS = 86_400_000;
/** Of each chat: nobody taps a notification of an older message. */
const NEWEST = 200;

/**
 * The home server's part in waking devices through a notification relay. This server belongs to no relay and sends
 * nothing by itself. Grants are not sealed: whoever holds one is taken for the relay that bound it, and hands it
 * back as its receipt. An event has the name that the relay gives the notification, so none has to be kept.
 */
export const pushRelayRoutes: Route[] = [
  accountRoute("POST", "/v1/push-relay/grant", async (request) =>
    grant(request, await readBody(request, RelayGrantRequestSchema)),
  ),
  accountRoute("POST", "/v1/push-relay/confirm", async (request) => {
    const { receipt } = await readBody(request, RelayConfirmRequestSchema);
    const known = [...bindingsOf(request)].find(([, row]) => row.grant === receipt);
    if (!known || !isLive(request, known[1])) throw notFound();
    const [bindingId, row] = known;
    change(request, bindingId, row, { state: "registered" });
    const { revision, expiresAtMs } = row;
    return { bindingId, revision, state: "registered", expiresAtMs };
  }),
  accountRoute("POST", "/v1/push-relay/status", async (request) => {
    const { bindingId } = await readBody(request, RelayStatusRequestSchema);
    const { revision, state, expiresAtMs } = ownBinding(request, bindingId);
    return { bindingId, revision, state, expiresAtMs };
  }),
  accountRoute("POST", "/v1/push-relay/revoke", async (request) => {
    const { bindingId, revision, cancelGrant } = await readBody(
      request,
      RelayRevocationRequestSchema,
    );
    const row = bindingsOf(request).get(bindingId);
    if (row ? row.revision !== revision : !cancelGrant) throw notFound();
    if (row) change(request, bindingId, row, { state: "revoked" });
    // The request for the grant may still be on its way: it then finds a binding that has ended.
    else put(request, bindingId, { ...newBinding(request, revision), state: "revoked" });
    return { revoked: true, relay: "pending" };
  }),
  accountRoute("POST", "/v1/push-relay/resolve", async (request) => {
    const event = await readBody(request, RelayEventSchema);
    if (!isLive(request, ownBinding(request, event.bindingId))) throw notFound();
    return locate(request, event, { unread: true });
  }),
  accountRoute("POST", "/v1/push-relay/resolve-presented", async (request) => {
    const event = await readBody(request, RelayEventSchema);
    if (!isLive(request, ownBinding(request, event.bindingId))) throw notFound();
    return locate(request, event, { unread: false });
  }),
  // After a new sign-in a person still opens what was pushed for the one before.
  accountRoute("POST", "/v1/push-relay/recover", async (request) => {
    const event = await readBody(request, RelayEventSchema);
    if (!bindingsOf(request).has(event.bindingId)) throw notFound();
    return locate(request, event, { unread: false });
  }),
];

function grant(request: AccountRequest, input: RelayGrantRequest) {
  const { bindingId, expectedRevision, notificationIdentityProtocol } = input;
  const now = request.hub.now();
  for (const [id, row] of [...bindingsOf(request)]) {
    if (row.expiresAtMs <= now) request.hub.store.drop("relayBinding", request.account.userID, id);
  }
  const row = bindingsOf(request).get(bindingId);
  const isCurrent = (row?.revision ?? 0) === expectedRevision && (!row || isLive(request, row));
  if (!isCurrent) throw new HomeError(409, "PUSH_RELAY_CONFLICT");
  const binding = newBinding(request, expectedRevision + 1);
  put(request, bindingId, binding);
  const { revision, expiresAtMs } = binding;
  return {
    grant: binding.grant,
    revision,
    expiresAtMs,
    ...(notificationIdentityProtocol && { notificationIdentityProtocol }),
  };
}

function newBinding({ hub, session }: AccountRequest, revision: number): RelayBindingRow {
  const expiresAtMs = hub.now() + LIFE_MS;
  const grant = `${randomUUID()}.${revision}.${expiresAtMs}`;
  return { sessionId: session.id, revision, state: "pending", expiresAtMs, grant };
}

const bindingsOf = ({ hub, account }: AccountRequest) => hub.tables.relayBinding.of(account.userID);

/** Where an account has too many, the one that ends first makes room. */
function put(request: AccountRequest, bindingId: string, row: RelayBindingRow): void {
  const { hub, account } = request;
  const others = [...bindingsOf(request)]
    .filter(([id]) => id !== bindingId)
    .sort(([, a], [, b]) => b.expiresAtMs - a.expiresAtMs);
  for (const [id] of others.slice(MAX_PUSH_DEVICES_PER_ACCOUNT - 1)) {
    hub.store.drop("relayBinding", account.userID, id);
  }
  hub.store.put("relayBinding", account.userID, bindingId, row);
}

function change(
  request: AccountRequest,
  bindingId: string,
  row: RelayBindingRow,
  { state }: Pick<RelayBindingRow, "state">,
): void {
  put(request, bindingId, { ...row, state });
}

/** Of this very sign-in. */
function ownBinding(request: AccountRequest, bindingId: string): Stored<RelayBindingRow> {
  const row = bindingsOf(request).get(bindingId);
  if (row?.sessionId !== request.session.id) throw notFound();
  return row;
}

function isLive({ hub, session }: AccountRequest, row: RelayBindingRow): boolean {
  return row.sessionId === session.id && row.state !== "revoked" && row.expiresAtMs > hub.now();
}

function notFound(): HomeError {
  return new HomeError(404, "PUSH_RELAY_NOT_FOUND");
}

const searches = new FairQueue({ each: 1 });

function locate(
  request: AccountRequest,
  event: RelayEvent,
  which: { readonly unread: boolean },
): Promise<RelayLocator> {
  return searches.run(request.account.userID, () => search(request, event, which));
}

/** Finds what has the event's name among all that the account may be told of. Others are served meanwhile. */
async function search(
  { hub, account }: AccountRequest,
  { eventId, ...binding }: RelayEvent,
  { unread }: { readonly unread: boolean },
): Promise<RelayLocator> {
  const own = account.userID;
  const pause = slicedWork();
  const isNamed = (place: string, id: string) =>
    relayEventId(hub.shownInstanceId, binding, place, id) === eventId;

  const chats = [];
  for (const [id, view] of [...hub.tables.view.of(own)]) {
    await pause();
    const { maxSeq, lastTime } = hub.store.messages.chat(id);
    const firstSeq = Math.max(maxSeq - NEWEST + 1, unread ? view.readSeq + 1 : 0);
    chats.push({ id, firstSeq, lastTime });
  }
  chats.sort((a, b) => b.lastTime - a.lastTime);
  for (const { id: conversationId, firstSeq } of chats) {
    await pause();
    const sight = within(visibleMessages(hub, own, ownPlace(hub, own, conversationId)), {
      firstSeq,
    });
    for (const { sendID, clientMsgID: clientMsgId } of hub.store.messages.seenBack(sight)) {
      if (sendID !== own && isNamed(conversationId, clientMsgId)) {
        return { conversationId, clientMsgId };
      }
    }
  }
  for (const applicant of hub.tables.friendApplication.firstsOf(own)) {
    if (isNamed("friend-requests", applicant)) return { kind: "friend-requests" };
  }
  for (const [groupId, applicant] of managedApplications(hub, own)) {
    if (isNamed(`group-requests ${groupId}`, applicant)) return { kind: "group-requests", groupId };
  }
  throw notFound();
}

/** The event of a message in a chat, or of somebody's request. */
export function relayEventId(
  instanceId: string,
  { bindingId, revision }: RelayBindingName,
  place: string,
  id: string,
): string {
  return notificationSlotEventId(
    sha256(notificationSlotInput(instanceId, bindingId, revision, place, id)),
  );
}
