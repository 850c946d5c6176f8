import { randomUUID } from "node:crypto";
import { SessionType } from "../../core/openim/library/values";
import type { ServiceConnection } from "../Connections";
import type { Hub } from "../Hub";
import type { MessageRow } from "../store/records";
import { changeView, openView, type Place, participants, unreadCount } from "./conversations";
import { messageRecord } from "./messageRecords";

export interface NewMessage {
  sendID: string;
  contentType: number;
  element: unknown;
  clientMsgID?: string;
  createTime?: number;
  /** The connection that sent it and has the message already. */
  from?: ServiceConnection | undefined;
}

/** Clocks are put back by so much all the time, and nobody should read 10:04 below 10:05. */
const SMALL_STEP_MS = 60_000;

/** Adds a message to a conversation and tells everyone who has a part in it. */
export function addMessage(hub: Hub, place: Place, message: NewMessage): MessageRow {
  const { maxSeq, lastTime } = hub.store.messages.chat(place.id);
  const now = hub.now();
  // Messages stand in the order of their times, whatever the clock does.
  const sendTime = Math.max(now, lastTime);
  const row: MessageRow = {
    clientMsgID: message.clientMsgID ?? randomUUID(),
    sendID: message.sendID,
    senderNickname: nickname(hub, place, message.sendID),
    sendTime,
    ...(sendTime - now > SMALL_STEP_MS && { arrivalTime: now }),
    createTime: message.createTime ?? sendTime,
    seq: maxSeq + 1,
    contentType: message.contentType,
    element: message.element,
  };
  hub.store.messages.add(place.id, row);
  const everyone = participants(hub, place);
  hub.connections.tell(
    everyone,
    "OnRecvNewMessages",
    (userID) => [messageRecord(hub, userID, place, row)],
    message.from,
  );
  for (const userID of everyone) {
    openView(hub, userID, place.id);
    // Counted one by one as they come, messages need not be read again for it.
    if (hub.connections.isOnline(userID)) unreadCount(hub, userID, place);
    hub.connections.tellRow(userID, place.id);
  }
  return row;
}

/** A line of the service itself: somebody joined, a name was changed. */
export function addNotice(
  hub: Hub,
  place: Place,
  contentType: number,
  actor: string,
  detail: Record<string, unknown> = {},
): MessageRow {
  const element = { detail: JSON.stringify({ opUserID: actor, ...detail }) };
  return addMessage(hub, place, { sendID: actor, contentType, element });
}

/** Whoever sends has seen what came before. */
export function readOwn(hub: Hub, own: string, place: Place, seq: number): void {
  const view = hub.tables.view.get(own, place.id);
  if (view && view.readSeq === seq - 1) changeView(hub, own, place.id, { readSeq: seq });
}

export function nickname(hub: Hub, place: Place, userID: string): string {
  const name = hub.account(userID)?.displayName ?? "";
  if (place.sessionType === SessionType.Single) return name;
  return hub.tables.member.get(place.groupID, userID)?.nickname || name;
}
