import type { OpenImEvent } from "../../core/openim/library/events";
import type { OpenImRevocation } from "../../core/openim/library/records";
import {
  ApplicationHandleResult,
  MessageType,
  SessionType,
} from "../../core/openim/library/values";
import type { Hub } from "../Hub";
import type { MessageLog } from "../store/MessageTable";
import type { MemberRow, MessageRow, Stored, ViewRow } from "../store/records";
import {
  conversationRow,
  directPlace,
  groupPlace,
  type Place,
  peerOf,
  placeOf,
  visibility,
} from "./conversations";
import { friendApplicationRecord, friendRecord } from "./friends";
import { groupApplicationRecord, managedApplications } from "./groupApplications";
import { groupRecord } from "./groups";
import { readReceipts } from "./history";
import { deletionRecord, messageRecord } from "./messageRecords";

const MESSAGES_PER_EVENT = 100;
const ROWS_PER_EVENT = 100;

/**
 * What a device has to be told that was last connected at `position`, read from the state and
 * handed out in pieces: a long absence can leave many thousand messages.
 */
export function* missedEvents(hub: Hub, own: string, position: number): Iterable<OpenImEvent[]> {
  if (position >= hub.store.order) return;
  const missed = missedInChats(hub, own, position);
  const { messages, changes, conversationIDs } = missed;
  for (let start = 0; start < messages.length; start += MESSAGES_PER_EVENT) {
    const payload = messages
      .slice(start, start + MESSAGES_PER_EVENT)
      .map(({ place, row }) => messageRecord(hub, own, place, row));
    yield [{ name: "OnRecvOfflineNewMessages", payload }];
  }
  const contacts = missedContacts(hub, own, position, conversationIDs);
  yield [...changes, ...contacts, ...missedGroups(hub, own, position)];
  const ids = [...conversationIDs];
  for (let start = 0; start < ids.length; start += ROWS_PER_EVENT) {
    yield* missedRows(hub, own, position, ids.slice(start, start + ROWS_PER_EVENT));
  }
}

function* missedRows(
  hub: Hub,
  own: string,
  position: number,
  ids: readonly string[],
): Iterable<OpenImEvent[]> {
  const rows = ids.flatMap((id) => conversationRow(hub, own, id) ?? []);
  // A cleared chat is told of as it was then, empty, and after that as it is now: a later message must not hide
  // the clearing.
  const cleared = rows.filter(({ conversationID }) =>
    wasCleared(hub, own, conversationID, position),
  );
  if (cleared.length > 0) {
    const payload = cleared.map((row) => ({ ...row, latestMsg: "", unreadCount: 0 }));
    yield [{ name: "OnConversationChanged", payload }];
  }
  if (rows.length > 0) yield [{ name: "OnConversationChanged", payload: rows }];
}

/** When a chat was cleared is not kept: one that the device knows of costs it nothing. */
function wasCleared(hub: Hub, own: string, id: string, position: number): boolean {
  const view = hub.tables.view.get(own, id);
  return view !== undefined && view.minSeq > 0 && view.order > position;
}

interface MissedInChats {
  messages: { order: number; place: Place; row: MessageRow }[];
  /** What happened to messages that the device has. */
  changes: OpenImEvent[];
  conversationIDs: Set<string>;
}

function missedInChats(hub: Hub, own: string, position: number): MissedInChats {
  const missed: MissedInChats = { messages: [], changes: [], conversationIDs: new Set() };
  let hasEdits = false;
  for (const [id, view] of hub.tables.view.of(own)) {
    const log = hub.store.messages.of(id);
    const hasNews = log !== undefined && log.lastOrder > position;
    if (!hasNews && view.order <= position) continue;
    missed.conversationIDs.add(id);
    const place = placeOf(id);
    if (view.order > position) missed.changes.push(...deletions(place, log, view));
    if (!hasNews) continue;
    const isVisible = visibility(hub, own, place);
    const rows = log.rows.filter(isVisible);
    const known = rows.filter(({ born, order }) => (born ?? order) <= position);
    for (const row of rows) {
      const order = row.born ?? row.order;
      if (order > position) missed.messages.push({ order, place, row });
    }
    const changed = known.filter(({ order }) => order > position);
    const revoked = changed.filter(({ contentType }) => contentType === MessageType.RevokeMessage);
    hasEdits ||= revoked.length < changed.length;
    for (const row of revoked) {
      missed.changes.push({ name: "OnNewRecvMessageRevoked", payload: revocationOf(row) });
    }
    missed.changes.push(...readings(own, place, known, position));
  }
  if (hasEdits) missed.changes.push({ name: "OnRecvCustomBusinessMessage", payload: undefined });
  missed.messages.sort((a, b) => a.order - b.order);
  return missed;
}

function revocationOf(message: MessageRow): OpenImRevocation {
  return JSON.parse((message.element as { detail: string }).detail) as OpenImRevocation;
}

/** When each message was deleted is not kept: those that the device knows of cost it nothing. */
function deletions(place: Place, log: MessageLog | undefined, { deleted }: ViewRow): OpenImEvent[] {
  return deleted.flatMap((seq) => {
    const row = log?.rows[seq - 1];
    return row ? { name: "OnMsgDeleted", payload: deletionRecord(place, row) } : [];
  });
}

/** What the peer of a direct chat has read since. */
function readings(
  own: string,
  place: Place,
  known: readonly Stored<MessageRow>[],
  position: number,
): OpenImEvent[] {
  if (place.sessionType !== SessionType.Single) return [];
  const byTime = new Map<number, MessageRow[]>();
  for (const row of known) {
    if (row.sendID !== own || row.readAt === undefined || (row.readOrder ?? 0) <= position)
      continue;
    const read = byTime.get(row.readAt);
    if (read) read.push(row);
    else byTime.set(row.readAt, [row]);
  }
  return [...byTime].map(([readTime, read]) => ({
    name: "OnRecvC2CReadReceipt",
    payload: readReceipts(peerOf(place, own), read, readTime),
  }));
}

const FRIEND_APPLICATION_EVENTS = {
  [ApplicationHandleResult.Unprocessed]: "OnFriendApplicationAdded",
  [ApplicationHandleResult.Agree]: "OnFriendApplicationAccepted",
  [ApplicationHandleResult.Reject]: "OnFriendApplicationRejected",
} as const;

const GROUP_APPLICATION_EVENTS = {
  [ApplicationHandleResult.Unprocessed]: "OnGroupApplicationAdded",
  [ApplicationHandleResult.Agree]: "OnGroupApplicationAccepted",
  [ApplicationHandleResult.Reject]: "OnGroupApplicationRejected",
} as const;

type HandleResult = keyof typeof GROUP_APPLICATION_EVENTS;

/** Adds the chats of people who go by another name now. */
function missedContacts(
  hub: Hub,
  own: string,
  position: number,
  conversationIDs: Set<string>,
): OpenImEvent[] {
  const events: OpenImEvent[] = [];
  const applications = [
    ...[...hub.tables.friendApplication.firstsOf(own)].map((from) => [from, own] as const),
    ...[...hub.tables.friendApplication.of(own).keys()].map((to) => [own, to] as const),
  ];
  for (const [from, to] of applications) {
    const row = hub.tables.friendApplication.get(from, to);
    if (!row || row.order <= position) continue;
    const name = FRIEND_APPLICATION_EVENTS[row.handleResult as HandleResult];
    events.push({ name, payload: friendApplicationRecord(hub, from, to) });
  }
  for (const [id, { name, order }] of hub.tables.contactNews.of(own)) {
    if (order <= position) continue;
    events.push({ name, payload: friendRecord(hub, own, id) });
    conversationIDs.add(directPlace(own, id).id);
  }
  return events;
}

/** Whether the membership itself is news, and not only its name, role or mute. */
function hasJoinedSince(hub: Hub, id: string, { joinTime }: MemberRow, position: number): boolean {
  // The same change that takes somebody in says so in the chat, in a notice.
  const welcome = hub.store.messages
    .rows(groupPlace(id).id)
    .find(({ contentType, sendTime }) => contentType >= 1000 && sendTime >= joinTime);
  return !welcome || (welcome.born ?? welcome.order) > position;
}

function missedGroups(hub: Hub, own: string, position: number): OpenImEvent[] {
  const events: OpenImEvent[] = [];
  const isNews = ({ order }: { order: number }) => order > position;
  for (const groupID of hub.tables.member.firstsOf(own)) {
    const member = hub.tables.member.get(groupID, own);
    const group = hub.tables.group.get(groupID);
    if (!member || !group) continue;
    const payload = groupRecord(hub, groupID);
    if (isNews(member) && member.leftSeq !== undefined) {
      events.push({ name: "OnJoinedGroupDeleted", payload });
    } else if (isNews(member) && hasJoinedSince(hub, groupID, member, position)) {
      events.push({ name: "OnJoinedGroupAdded", payload });
    } else if (isNews(group) || [...hub.tables.member.of(groupID).values()].some(isNews)) {
      events.push({ name: "OnGroupInfoChanged", payload });
    }
  }
  const applications = [
    ...managedApplications(hub, own),
    ...[...hub.tables.groupApplication.firstsOf(own)].map((id) => [id, own] as const),
  ];
  for (const [groupID, applicant] of applications) {
    const row = hub.tables.groupApplication.get(groupID, applicant);
    if (!row || !isNews(row)) continue;
    const name = GROUP_APPLICATION_EVENTS[row.handleResult as HandleResult];
    events.push({ name, payload: groupApplicationRecord(hub, groupID, applicant) });
  }
  return events;
}
