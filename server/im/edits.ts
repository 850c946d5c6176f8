import { z } from "zod";
import { MAX_TEXT_LENGTH } from "../../core/kernel/limits";
import { MessageType, SessionType } from "../../core/openim/library/values";
import { badArgument, noPermission, tooMuch } from "../failures";
import type { Hub } from "../Hub";
import { dropMediaOf } from "../home/mediaItems";
import { parseJson } from "../json";
import type { MessageRow } from "../store/records";
import { type Caller, type CallTable, conversationID, text } from "./callTable";
import { discount, ownPlace, type Place, participants } from "./conversations";
import { assertMember } from "./groupMembers";
import { serverMsgID } from "./messageRecords";

const command = z.object({
  schemaVersion: z.literal(1),
  operationId: z.string().min(1).max(256),
  conversationId: text(512),
  clientMsgId: text(256),
  serverMsgId: text(512),
  sequence: z.number().int(),
  expectedRevision: z.number().int().min(0),
  text: z.string().min(1).max(MAX_TEXT_LENGTH),
  groupCreatedAtMs: z.number().int().optional(),
});

/** Carries out an edit command; anything that does not fit the message as it is now is refused. */
export function editMessage(hub: Hub, caller: Caller, place: Place, data: string): void {
  const edit = command.safeParse(parseJson(data)).data;
  if (!edit || edit.conversationId !== place.id) throw badArgument("Edit is not valid");
  const row = hub.store.messages.find(place.id, edit.clientMsgId);
  if (row?.edit?.operationId === edit.operationId) return;
  const group =
    place.sessionType === SessionType.Group ? hub.tables.group.get(place.groupID) : undefined;
  const isFitting =
    row !== undefined &&
    row.sendID === caller.userID &&
    row.seq === edit.sequence &&
    serverMsgID(row) === edit.serverMsgId &&
    (row.edit?.revision ?? 0) === edit.expectedRevision &&
    group?.createTime === edit.groupCreatedAtMs;
  const element = row && withText(row, edit.text);
  if (!isFitting || !element) throw badArgument("Message can't be edited");
  payForRows(hub, caller.userID, place);
  hub.store.messages.change(place.id, {
    ...row,
    element,
    edit: {
      revision: edit.expectedRevision + 1,
      at: hub.now(),
      operationId: edit.operationId,
      text: edit.text,
    },
  });
  const everyone = participants(hub, place);
  hub.connections.tell(everyone, "OnRecvCustomBusinessMessage", undefined);
  tellOfLatest(hub, place, row.seq);
}

export const revokeCalls: CallTable<"revokeMessage"> = {
  revokeMessage: {
    argument: z.object({ conversationID, clientMsgID: text(256) }),
    run(hub, { userID: own }, { conversationID: id, clientMsgID }) {
      const place = ownPlace(hub, own, id);
      if (place.sessionType === SessionType.Group) assertMember(hub, place.groupID, own);
      const row = hub.store.messages.find(id, clientMsgID);
      if (!row || row.contentType >= 1000) {
        if (row?.contentType === MessageType.RevokeMessage) return undefined;
        throw badArgument("Message can't be revoked");
      }
      if (row.sendID !== own) throw noPermission();
      payForRows(hub, own, place);
      const notice = {
        clientMsgID,
        sourceMessageSendID: row.sendID,
        sourceMessageSendTime: row.sendTime,
        seq: row.seq,
        sessionType: place.sessionType,
        revokerID: own,
        revokeTime: hub.now(),
      };
      dropMediaOf(hub, row);
      hub.store.messages.change(id, {
        ...row,
        contentType: MessageType.RevokeMessage,
        element: { detail: JSON.stringify(notice) },
      });
      discount(hub, place, row);
      hub.connections.tell(participants(hub, place), "OnNewRecvMessageRevoked", notice);
      tellOfLatest(hub, place, row.seq);
      tellOfCount(hub, place, row.seq);
      return undefined;
    },
  },
};

/** A change is short, but others get the chat's row anew, with its latest message, which may be long. */
function payForRows(hub: Hub, own: string, place: Place): void {
  const latest = hub.store.messages.get(place.id, hub.store.messages.chat(place.id).maxSeq);
  const bytes = Buffer.byteLength(JSON.stringify(latest?.element ?? ""));
  if (!hub.allowance.take(own, "texts", bytes)) throw tooMuch();
}

/** The chat list shows the latest message, so its row changes with it. */
function tellOfLatest(hub: Hub, place: Place, seq: number): void {
  if (seq !== hub.store.messages.chat(place.id).maxSeq) return;
  for (const userID of participants(hub, place)) hub.connections.tellRow(userID, place.id);
}

/** The chat list counts unread messages, and this one is none any more. */
function tellOfCount(hub: Hub, place: Place, seq: number): void {
  for (const userID of participants(hub, place)) {
    const { readSeq = seq } = hub.tables.view.get(userID, place.id) ?? {};
    if (readSeq < seq) hub.connections.tellRow(userID, place.id);
  }
}

export function withText(row: MessageRow, value: string): unknown {
  const element = row.element as object;
  switch (row.contentType) {
    case MessageType.TextMessage:
      return { ...element, content: value };
    case MessageType.AtTextMessage:
    case MessageType.QuoteMessage:
      return { ...element, text: value };
    default:
      return undefined;
  }
}
