import {
  ApplicationHandleResult,
  GroupMemberRole,
  MessageType,
  type OpenImConversation,
  type OpenImEvent,
  type OpenImMessage,
  type OpenImRevocation,
} from "../../core/index";
import type { Hub } from "../Hub";
import type { MessageRow, Stored } from "../store/records";
import { conversationRow, placeOf, visibility } from "./conversations";
import { friendApplicationRecord, friendRecord } from "./friends";
import { groupApplicationRecord } from "./groupApplications";
import { groupRecord } from "./groups";
import { messageRecord } from "./messageRecords";

const MESSAGES_PER_EVENT = 100;

/** What a device has to be told that was last connected at `position`, read from the state. */
export function missedEvents(hub: Hub, own: string, position: number): OpenImEvent[] {
  if (position >= hub.store.order) return [];
  const { messages, revocations, conversations } = missedInChats(hub, own, position);
  const events: OpenImEvent[] = [];
  for (let start = 0; start < messages.length; start += MESSAGES_PER_EVENT) {
    events.push({
      name: "OnRecvOfflineNewMessages",
      payload: messages.slice(start, start + MESSAGES_PER_EVENT),
    });
  }
  for (const payload of revocations) events.push({ name: "OnNewRecvMessageRevoked", payload });
  events.push(...missedFriends(hub, own, position), ...missedGroups(hub, own, position));
  if (conversations.length > 0) {
    events.push({ name: "OnConversationChanged", payload: conversations });
  }
  return events;
}

function missedInChats(hub: Hub, own: string, position: number) {
  const found: { order: number; message: OpenImMessage }[] = [];
  const revocations: OpenImRevocation[] = [];
  const conversations: OpenImConversation[] = [];
  for (const [id, view] of hub.tables.view.of(own)) {
    const log = hub.store.messages.of(id);
    const hasNews = log !== undefined && log.lastOrder > position;
    if (!hasNews && view.order <= position) continue;
    const row = conversationRow(hub, own, id);
    if (row) conversations.push(row);
    if (!hasNews) continue;
    const place = placeOf(id);
    const isVisible = visibility(hub, own, place);
    for (const message of log.rows) {
      if (message.order <= position || !isVisible(message)) continue;
      const born = message.born ?? message.order;
      if (born > position) {
        found.push({ order: born, message: messageRecord(hub, own, place, message) });
      } else if (message.contentType === MessageType.RevokeMessage) {
        revocations.push(revocationOf(message));
      }
    }
  }
  found.sort((a, b) => a.order - b.order);
  return { messages: found.map(({ message }) => message), revocations, conversations };
}

function revocationOf(message: Stored<MessageRow>): OpenImRevocation {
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
