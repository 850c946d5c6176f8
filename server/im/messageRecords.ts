import { elementField } from "../../core/openim/library/elements";
import type { OpenImMessage, OpenImMessageDeletion } from "../../core/openim/library/records";
import { MessageStatus, MessageType, SessionType } from "../../core/openim/library/values";
import type { Hub } from "../Hub";
import type { MessageRow } from "../store/records";
import type { Place } from "./conversations";

/** A message as the library of one account shows it. */
export function messageRecord(hub: Hub, own: string, place: Place, row: MessageRow): OpenImMessage {
  const record: OpenImMessage = {
    clientMsgID: row.clientMsgID,
    serverMsgID: serverMsgID(row),
    sendID: row.sendID,
    recvID: receiver(place, row.sendID),
    groupID: place.sessionType === SessionType.Group ? place.groupID : "",
    sessionType: place.sessionType,
    senderNickname: row.senderNickname,
    senderFaceUrl: "",
    sendTime: row.sendTime,
    arrivalTime: row.arrivalTime,
    createTime: row.createTime,
    seq: row.seq,
    status: MessageStatus.Succeed,
    isRead: isRead(hub, own, place, row),
    contentType: row.contentType,
    attachedInfo: attachedInfo(hub, row),
  };
  const field = elementField(row.contentType);
  return field ? { ...record, [field]: row.element } : record;
}

/** Tells an account's devices that it deleted a message for itself. */
export function deletionRecord(place: Place, row: MessageRow): OpenImMessageDeletion {
  return {
    clientMsgID: row.clientMsgID,
    sendID: row.sendID,
    recvID: receiver(place, row.sendID),
    groupID: place.sessionType === SessionType.Group ? place.groupID : "",
    sessionType: place.sessionType,
    seq: row.seq,
    conversationID: place.id,
  };
}

/** Names the message for good; an edit or a revocation keeps it. */
export function serverMsgID({ clientMsgID, seq }: MessageRow): string {
  return `${seq}.${clientMsgID}`;
}

export function receiver(place: Place, sender: string): string {
  if (place.sessionType === SessionType.Group) return "";
  return place.users[0] === sender ? place.users[1] : place.users[0];
}

export function isRead(hub: Hub, own: string, place: Place, row: MessageRow): boolean {
  if (place.sessionType === SessionType.Single) return row.readAt !== undefined;
  return row.sendID === own || row.seq <= (hub.tables.view.get(own, place.id)?.readSeq ?? 0);
}

/** What the server knows of a message beyond its content, as text inside the record. */
export function attachedInfo(hub: Hub, row: MessageRow, withText = true): string {
  if (hub.switches.withoutMeta) return "{}";
  const { edit, readAt } = row;
  return JSON.stringify({
    velmarMessageMeta: {
      schemaVersion: 1,
      editRevision: edit?.revision ?? 0,
      editedAtMs: edit?.at,
      firstReadAtMs: readAt,
      lastOperationId: edit?.operationId,
      text: withText && row.contentType !== MessageType.RevokeMessage ? edit?.text : undefined,
    },
  });
}
