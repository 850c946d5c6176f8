import type { OpenImEvent } from "../../core/openim/library/events";
import type { OpenImMessage, OpenImRevocation } from "../../core/openim/library/records";
import {
  ApplicationHandleResult,
  MessageType,
  SessionType,
} from "../../core/openim/library/values";
import type { Hub } from "../Hub";
import type {
  FriendApplicationRow,
  GroupApplicationRow,
  MessageRow,
  Stored,
} from "../store/records";
import { type Sight, within } from "../store/sight";
import { AnswerBound } from "./answerBound";
import {
  conversationRow,
  directPlace,
  membership,
  type Place,
  placeOf,
  visibleMessages,
} from "./conversations";
import { friendApplicationRecord, friendRecord } from "./friends";
import { groupApplicationRecord, managedApplications } from "./groupApplications";
import { groupRecord } from "./groups";
import { readReceipts } from "./history";
import { deletionRecord, messageRecord } from "./messageRecords";

const MESSAGES_PER_EVENT = 100;
const BYTES_PER_EVENT = 256 * 1024;
const MESSAGES_PER_READING = 10;
const ROWS_PER_EVENT = 100;

/**
 * What a device has to be told that was last connected at `position`. It is read while it is told, some
 * at a time, since a long absence can leave many thousand messages: a part may hold nothing.
 */
export function* missedEvents(hub: Hub, own: string, position: number): Iterable<OpenImEvent[]> {
  const reached = hub.store.order;
  if (position >= reached) return;
  const chats: MissedChat[] = [];
  for (const [id, view] of [...hub.tables.view.of(own)]) {
    yield [];
    const { lastOrder } = hub.store.messages.chat(id);
    if (lastOrder <= position && view.order <= position) continue;
    const place = placeOf(id);
    const sight = visibleMessages(hub, own, place);
    // What was written before somebody joined is no news.
    const { joined = 0 } = membership(hub, own, place) ?? {};
    const firstSeq = hub.store.messages.firstSince(id, Math.max(position, joined - 1));
    chats.push({ place, sight, lastOrder, firstSeq });
  }
  chats.sort((a, b) => a.lastOrder - b.lastOrder);
  // Before what was written there since somebody came back to a group: devices take nothing for one that was left.
  yield missedGroups(hub, own, position);
  for (const chat of chats) yield* missedMessages(hub, own, chat, reached);
  let hasEdits = false;
  for (const chat of chats) {
    for (const events of missedChanges(hub, own, chat, position)) {
      // One event tells of all edits.
      if (events[0] === EDIT) hasEdits = true;
      else yield events;
    }
  }
  if (hasEdits) yield [EDIT];
  const conversationIDs = new Set(chats.map(({ place }) => place.id));
  yield missedContacts(hub, own, position, conversationIDs);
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

interface MissedChat {
  place: Place;
  sight: Sight;
  lastOrder: number;
  /** The first message that the device does not have. */
  firstSeq: number;
}

function* missedMessages(
  hub: Hub,
  own: string,
  { place, sight, firstSeq }: MissedChat,
  reached: number,
): Iterable<OpenImEvent[]> {
  for (let next = firstSeq; ; ) {
    const payload = messagesFrom(hub, own, place, within(sight, { firstSeq: next }), reached);
    const last = payload.at(-1);
    if (!last) return;
    next = last.seq + 1;
    yield [{ name: "OnRecvOfflineNewMessages", payload }];
  }
}

/** What goes into one event. It may lie here until a slow device takes it: no more is read before that. */
function messagesFrom(
  hub: Hub,
  own: string,
  place: Place,
  sight: Sight,
  reached: number,
): OpenImMessage[] {
  const payload: OpenImMessage[] = [];
  const bound = new AnswerBound(MESSAGES_PER_EVENT, BYTES_PER_EVENT);
  for (const row of hub.store.messages.seen(sight, MESSAGES_PER_READING)) {
    // Those that came since are told of later.
    if (bound.isReached || (row.born ?? 0) > reached) break;
    payload.push(messageRecord(hub, own, place, row));
    bound.addMessage(row);
  }
  return payload;
}

/** What happened to messages that the device has. */
function* missedChanges(
  hub: Hub,
  own: string,
  { place, sight, firstSeq }: MissedChat,
  position: number,
): Iterable<OpenImEvent[]> {
  const { messages } = hub.store;
  const lastSeq = firstSeq - 1;
  for (const row of messages.hiddenSince(place.id, own, position)) {
    yield [{ name: "OnMsgDeleted", payload: deletionRecord(place, row) }];
  }
  for (const row of messages.changedSince(within(sight, { lastSeq }), position)) {
    const isRevoked = row.contentType === MessageType.RevokeMessage;
    yield [isRevoked ? { name: "OnNewRecvMessageRevoked", payload: revocationOf(row) } : EDIT];
  }
  if (place.sessionType !== SessionType.Single) return;
  for (const reading of messages.readSince(place.id, own, position)) {
    const known = { ...reading, lastSeq: Math.min(lastSeq, reading.lastSeq) };
    for (const receipt of readReceipts(hub, place, own, known)) {
      yield [{ name: "OnRecvC2CReadReceipt", payload: [receipt] }];
    }
  }
}

const EDIT: OpenImEvent = { name: "OnRecvCustomBusinessMessage", payload: undefined };

function revocationOf(message: MessageRow): OpenImRevocation {
  return JSON.parse((message.element as { detail: string }).detail) as OpenImRevocation;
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

/** Of a request that came once too often the other side is not told. */
function newsOrder(
  { handleResult, telling, order }: Stored<FriendApplicationRow | GroupApplicationRow>,
  isOwn: boolean,
): number {
  const isOpen = handleResult === ApplicationHandleResult.Unprocessed;
  return isOpen && !isOwn && telling ? telling.position : order;
}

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
    if (!row || newsOrder(row, from === own) <= position) continue;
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
    } else if ((member.joined ?? member.order) > position) {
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
    if (!row || newsOrder(row, applicant === own) <= position) continue;
    const name = GROUP_APPLICATION_EVENTS[row.handleResult as HandleResult];
    events.push({ name, payload: groupApplicationRecord(hub, groupID, applicant) });
  }
  return events;
}
