import { randomUUID } from "node:crypto";
import {
  type MessagePin,
  type PinConversation,
  PinConversationSchema,
  type PinMessageReference,
  RemoveMessagePinSchema,
  SetMessagePinSchema,
} from "../../core/messages/pinRecords";
import { MessageType, SessionType } from "../../core/openim/library/values";
import { HomeError } from "../failures";
import type { Hub } from "../Hub";
import {
  directPlace,
  groupPlace,
  membership,
  type Place,
  peerOf,
  visibility,
} from "../im/conversations";
import { isManager, memberOf } from "../im/groupMembers";
import { serverMsgID } from "../im/messageRecords";
import type { MessageRow, PinRow, Stored } from "../store/records";
import { type AccountRequest, accountRoute, type Route, readBody } from "./route";

const MAX_PINS = 100;
const MAX_PREVIEW = 256;

export const pinRoutes: Route[] = [
  accountRoute("POST", "/v1/message-pins/list", async (request) => {
    const { hub, account } = request;
    const place = pinPlace(request, await readBody(request, PinConversationSchema));
    const isVisible = visibility(hub, account.userID, place);
    const items = shownPins(hub, account.userID, place).map(([id, { order: _, ...pin }]) => {
      const message = hub.store.messages.get(place.id, pin.sequence);
      const available = message !== undefined && isPinnable(message) && isVisible(message);
      // Each app says in its own language what media are.
      const hasWords = available && message.contentType !== MessageType.CustomMessage;
      return { ...pin, id, available, preview: hasWords ? preview(message) : "" };
    });
    return { items: items satisfies MessagePin[], canManageShared: mayShare(request, place) };
  }),
  accountRoute("POST", "/v1/message-pins/set", async (request) => {
    const { hub, account } = request;
    const { message, visibility: kind, ...chat } = await readBody(request, SetMessagePinSchema);
    const place = pinPlace(request, chat);
    if (kind === "shared" && !mayShare(request, place)) throw new HomeError(403, "GROUP_FORBIDDEN");
    const row = namedMessage(hub, place, message);
    const isSeen = row && isPinnable(row) && visibility(hub, account.userID, place)(row);
    if (!isSeen) throw new HomeError(409, "VALIDATION_ERROR");
    const pins = pinsOf(hub, account.userID, place, kind);
    if (pins.some(([, pin]) => pin.sequence === message.sequence)) return { ok: true };
    if (pins.length >= MAX_PINS) throw new HomeError(409, "VALIDATION_ERROR");
    hub.store.put("pin", place.id, randomUUID(), {
      ...message,
      visibility: kind,
      pinnedBy: account.userID,
      pinnedAtMs: hub.now(),
    });
    return { ok: true };
  }),
  accountRoute("POST", "/v1/message-pins/remove", async (request) => {
    const { hub, account } = request;
    const { id, ...chat } = await readBody(request, RemoveMessagePinSchema);
    const place = pinPlace(request, chat);
    const pin = shownPins(hub, account.userID, place).find(([key]) => key === id.toLowerCase());
    if (!pin) return { ok: true };
    if (pin[1].visibility === "shared" && !mayShare(request, place)) {
      throw new HomeError(403, "GROUP_FORBIDDEN");
    }
    hub.store.drop("pin", place.id, id.toLowerCase());
    return { ok: true };
  }),
];

export function namedMessage(
  hub: Hub,
  place: Place,
  { sequence, clientMsgId, serverMsgId }: PinMessageReference,
): Stored<MessageRow> | undefined {
  const row = hub.store.messages.get(place.id, sequence);
  return row?.clientMsgID === clientMsgId && serverMsgID(row) === serverMsgId ? row : undefined;
}

/** The chat that is named, for somebody who has a part in it, or had one. */
export function namedPlace(
  { hub, account }: AccountRequest,
  { conversationId, recipient }: PinConversation,
): Place {
  const isGroup = recipient.kind === "group";
  const place = isGroup ? groupPlace(recipient.id) : directPlace(account.userID, recipient.id);
  const isPart = isGroup ? membership(hub, account.userID, place) : hub.account(recipient.id);
  if (place.id !== conversationId || !isPart) throw new HomeError(403, "GROUP_FORBIDDEN");
  return place;
}

function pinPlace(request: AccountRequest, chat: PinConversation): Place {
  const place = namedPlace(request, chat);
  const hasLeft = membership(request.hub, request.account.userID, place)?.leftSeq !== undefined;
  if (hasLeft) throw new HomeError(403, "GROUP_FORBIDDEN");
  return place;
}

/** Newest first, and no more than a client takes. The account's own stay, however many others pin. */
function shownPins(hub: Hub, own: string, place: Place) {
  const pins = [...pinsOf(hub, own, place, "personal"), ...pinsOf(hub, own, place, "shared")];
  return pins.slice(0, MAX_PINS).sort(newestFirst);
}

function pinsOf(hub: Hub, own: string, place: Place, kind: PinRow["visibility"]): Pin[] {
  return [...hub.tables.pin.of(place.id)]
    .filter(([, pin]) => pin.visibility === kind && (kind === "shared" || pin.pinnedBy === own))
    .sort(newestFirst);
}

type Pin = [id: string, pin: Stored<PinRow>];

function newestFirst([, a]: Pin, [, b]: Pin): number {
  return b.pinnedAtMs - a.pinnedAtMs;
}

function mayShare({ hub, account }: AccountRequest, place: Place): boolean {
  const own = account.userID;
  return place.sessionType === SessionType.Single
    ? hub.tables.block.get(peerOf(place, own), own) === undefined
    : isManager(memberOf(hub, place.groupID, own));
}

function isPinnable({ contentType }: MessageRow): boolean {
  return contentType < 1000;
}

export function preview({ contentType, element }: MessageRow): string {
  const { content, text, description } = element as Record<string, string | undefined>;
  const words = contentType === MessageType.CustomMessage ? description : (content ?? text);
  // Cut between whole characters.
  return (words ?? "").slice(0, MAX_PREVIEW).replace(/[\ud800-\udbff]$/, "");
}
