import {
  ApplicationHandleResult,
  GroupMemberRole,
  MessageType,
  type OpenImEvent,
  type OpenImRevocation,
} from "../../core/index";
import type { Hub } from "../Hub";
import type { MessageRow } from "../store/records";
import { conversationRow, type Place, placeOf, visibility } from "./conversations";
import { friendApplicationRecord, friendRecord } from "./friends";
import { groupApplicationRecord } from "./groupApplications";
import { groupRecord } from "./groups";
import { messageRecord } from "./messageRecords";

const MESSAGES_PER_EVENT = 100;

/**
 * What a device has to be told that was last connected at `position`, read from the state and
 * handed out in pieces: a long absence can leave many thousand messages.
 */
export function* missedEvents(hub: Hub, own: string, position: number): Iterable<OpenImEvent[]> {
  if (position >= hub.store.order) return;
  const { messages, changes, conversationIDs } = missedInChats(hub, own, position);
  for (let start = 0; start < messages.length; start += MESSAGES_PER_EVENT) {
    const payload = messages
      .slice(start, start + MESSAGES_PER_EVENT)
      .map(({ place, row }) => messageRecord(hub, own, place, row));
    yield [{ name: "OnRecvOfflineNewMessages", payload }];
  }
  yield [...changes, ...missedFriends(hub, own, position), ...missedGroups(hub, own, position)];
  const rows = conversationIDs.flatMap((id) => conversationRow(hub, own, id) ?? []);
  if (rows.length > 0) yield [{ name: "OnConversationChanged", payload: rows }];
}

interface MissedMessage {
  order: number;
  place: Place;
  row: MessageRow;
}

function missedInChats(hub: Hub, own: string, position: number) {
  const messages: MissedMessage[] = [];
  const changes: OpenImEvent[] = [];
  const conversationIDs: string[] = [];
  let hasEdits = false;
  for (const [id, view] of hub.tables.view.of(own)) {
    const log = hub.store.messages.of(id);
    const hasNews = log !== undefined && log.lastOrder > position;
    if (hasNews || view.order > position) conversationIDs.push(id);
    if (!hasNews) continue;
    const place = placeOf(id);
    const isVisible = visibility(hub, own, place);
    for (const row of log.rows) {
      if (row.order <= position || !isVisible(row)) continue;
      const order = row.born ?? row.order;
      if (order > position) messages.push({ order, place, row });
      else if (row.contentType !== MessageType.RevokeMessage) hasEdits = true;
      else changes.push({ name: "OnNewRecvMessageRevoked", payload: revocationOf(row) });
    }
  }
  if (hasEdits) changes.push({ name: "OnRecvCustomBusinessMessage", payload: undefined });
  messages.sort((a, b) => a.order - b.order);
  return { messages, changes, conversationIDs };
}

function revocationOf(message: MessageRow): OpenImRevocation {
  return JSON.parse((message.element as { detail: string }).detail) as OpenImRevocation;
}

function missedFriends(hub: Hub, own: string, position: number): OpenImEvent[] {
  const events: OpenImEvent[] = [];
  for (const from of hub.tables.friendApplication.firstsOf(own)) {
    const row = hub.tables.friendApplication.get(from, own);
    if (!row || row.order <= position) continue;
    if (row.handleResult !== ApplicationHandleResult.Unprocessed) continue;
    const payload = friendApplicationRecord(hub, from, own);
    events.push({ name: "OnFriendApplicationAdded", payload });
  }
  for (const [id, friend] of hub.tables.friend.of(own)) {
    if (friend.order <= position) continue;
    events.push({ name: "OnFriendAdded", payload: friendRecord(hub, own, id) });
  }
  return events;
}

function missedGroups(hub: Hub, own: string, position: number): OpenImEvent[] {
  const events: OpenImEvent[] = [];
  for (const groupID of hub.tables.member.firstsOf(own)) {
    const member = hub.tables.member.get(groupID, own);
    const group = hub.tables.group.get(groupID);
    if (!member || !group) continue;
    const payload = groupRecord(hub, groupID);
    if (member.order > position) {
      const name = member.leftSeq === undefined ? "OnJoinedGroupAdded" : "OnJoinedGroupDeleted";
      events.push({ name, payload });
    } else if (group.order > position) {
      events.push({ name: "OnGroupInfoChanged", payload });
    }
    if (member.leftSeq !== undefined || member.roleLevel <= GroupMemberRole.Normal) continue;
    for (const [applicant, application] of hub.tables.groupApplication.of(groupID)) {
      if (application.order <= position) continue;
      if (application.handleResult !== ApplicationHandleResult.Unprocessed) continue;
      const added = groupApplicationRecord(hub, groupID, applicant);
      events.push({ name: "OnGroupApplicationAdded", payload: added });
    }
  }
  return events;
}
