import { z } from "zod";
import type { OpenImSource } from "../../core/openim/library/calls";
import {
  directConversationID,
  groupConversationID,
} from "../../core/openim/library/conversationIds";
import type { OpenImConversation } from "../../core/openim/library/records";
import { SessionType } from "../../core/openim/library/values";
import { noPermission, notFound, tooMuch } from "../failures";
import type { Hub } from "../Hub";
import type { MemberRow, MessageRow, Stored, ViewRow } from "../store/records";
import { type Sight, within } from "../store/sight";
import { AnswerBound } from "./answerBound";
import { type CallTable, conversationID, page, text } from "./callTable";
import { messageRecord } from "./messageRecords";

/** A conversation as its id names it. */
export type Place =
  | { id: string; sessionType: typeof SessionType.Single; users: [string, string] }
  | { id: string; sessionType: typeof SessionType.Group; groupID: string };

export function directPlace(a: string, b: string): Place {
  const users: [string, string] = a < b ? [a, b] : [b, a];
  return { id: directConversationID(a, b), sessionType: SessionType.Single, users };
}

export function groupPlace(groupID: string): Place {
  return { id: groupConversationID(groupID), sessionType: SessionType.Group, groupID };
}

export function placeOf(id: string): Place {
  if (id.startsWith("group_")) return groupPlace(id.slice("group_".length));
  const [kind, a, b] = id.split("_");
  if (kind === "direct" && a && b) return directPlace(a, b);
  throw notFound();
}

/** The place, for someone who has a part in it. */
export function ownPlace(hub: Hub, own: string, id: string): Place {
  const place = placeOf(id);
  const isPart =
    place.sessionType === SessionType.Group
      ? hub.tables.member.get(place.groupID, own) !== undefined
      : place.users.includes(own);
  if (!isPart || place.id !== id) throw noPermission();
  return place;
}

export function peerOf(place: Place, own: string): string {
  if (place.sessionType === SessionType.Group) return place.groupID;
  return place.users[0] === own ? place.users[1] : place.users[0];
}

/** Everyone who has a part in it now. */
export function participants(hub: Hub, place: Place): string[] {
  if (place.sessionType === SessionType.Single) return [...new Set(place.users)];
  return [...hub.tables.member.of(place.groupID)]
    .filter(([, member]) => member.leftSeq === undefined)
    .map(([id]) => id);
}

const NEW_VIEW: ViewRow = {
  isPinned: false,
  recvMsgOpt: 0,
  readSeq: 0,
  minSeq: 0,
};

export function membership(hub: Hub, own: string, place: Place): Stored<MemberRow> | undefined {
  return place.sessionType === SessionType.Group
    ? hub.tables.member.get(place.groupID, own)
    : undefined;
}

/** The last sequence that an account may know of. */
export function lastSeq(hub: Hub, own: string, place: Place): number {
  return membership(hub, own, place)?.leftSeq ?? hub.store.messages.chat(place.id).maxSeq;
}

export function changeView(hub: Hub, own: string, id: string, change: Partial<ViewRow>): void {
  const view = hub.tables.view.get(own, id) ?? NEW_VIEW;
  hub.store.put("view", own, id, { ...view, ...change });
}

/** Makes the conversation appear in the account's list. */
export function openView(hub: Hub, own: string, id: string): void {
  if (hub.tables.view.get(own, id)) return;
  changeView(hub, own, id, {});
  hub.connections.tellRow(own, id, true);
}

/** The messages that an account may read, also those that it deleted for itself. */
export function readableMessages(hub: Hub, own: string, place: Place): Sight {
  const member = membership(hub, own, place);
  const lastSeq = member?.leftSeq;
  return {
    conversationID: place.id,
    account: "",
    firstSeq: member?.sinceSeq ?? 0,
    sinceMs: member?.sinceMs,
    lastSeq,
    // Whoever has left reads what was there then, not what others have made of it since.
    lastOrder: lastSeq === undefined ? undefined : member?.order,
  };
}

/** The messages that an account sees. */
export function visibleMessages(hub: Hub, own: string, place: Place): Sight {
  const firstSeq = hub.tables.view.get(own, place.id)?.minSeq ?? 0;
  return { ...within(readableMessages(hub, own, place), { firstSeq }), account: own };
}

/** Whether an account may see a message of a conversation. */
export function visibility(hub: Hub, own: string, place: Place): (message: MessageRow) => boolean {
  const sight = visibleMessages(hub, own, place);
  return ({ seq }) => hub.store.messages.isSeen(sight, seq);
}

/** Counts on from where the last count ended. */
export function unreadCount(hub: Hub, own: string, place: Place): number {
  const view = hub.tables.view.get(own, place.id);
  if (!view) return 0;
  const { unread, maxSeq } = hub.store.messages.chat(place.id);
  const member = membership(hub, own, place);
  let known = unread.get(view);
  // Whoever comes back to a group sees other messages, and whoever has left it fewer with each change.
  if (!known || known.joined !== member?.joined || member?.leftSeq !== undefined) {
    known = { through: view.readSeq, count: 0, joined: member?.joined };
    unread.set(view, known);
  }
  if (known.through < maxSeq) {
    const news = within(visibleMessages(hub, own, place), { firstSeq: known.through + 1 });
    known.count += hub.store.messages.countOfOthers(news);
    known.through = maxSeq;
  }
  return known.count;
}

/** A message that was taken back counts no more for those who have not read it. */
export function discount(hub: Hub, place: Place, row: MessageRow): void {
  const { unread } = hub.store.messages.chat(place.id);
  for (const own of participants(hub, place)) {
    const view = hub.tables.view.get(own, place.id);
    const known = view && unread.get(view);
    const isCounted = known && row.seq > view.readSeq && row.seq <= known.through;
    if (isCounted && row.sendID !== own && visibility(hub, own, place)(row)) known.count -= 1;
  }
}

export function conversationRow(hub: Hub, own: string, id: string): OpenImConversation | undefined {
  const view = hub.tables.view.get(own, id);
  if (!view) return undefined;
  const place = placeOf(id);
  const peer = peerOf(place, own);
  const isGroup = place.sessionType === SessionType.Group;
  const group = isGroup ? hub.tables.group.get(peer) : undefined;
  const latest = hub.store.messages.latest(visibleMessages(hub, own, place));
  return {
    conversationID: id,
    conversationType: place.sessionType,
    userID: isGroup ? "" : peer,
    groupID: isGroup ? peer : "",
    showName: isGroup ? (group?.groupName ?? "") : (hub.account(peer)?.displayName ?? ""),
    faceURL: group?.faceURL ?? "",
    unreadCount: unreadCount(hub, own, place),
    isPinned: view.isPinned,
    isNotInGroup: isGroup && hub.tables.member.get(peer, own)?.leftSeq !== undefined,
    recvMsgOpt: view.recvMsgOpt,
    latestMsg: latest ? JSON.stringify(messageRecord(hub, own, place, latest)) : "",
    latestMsgSendTime: latest?.sendTime ?? 0,
  };
}

/** The account's conversation ids: pinned ones first, then by their last message. */
function sortedConversations(hub: Hub, own: string): string[] {
  const keyed = [...hub.tables.view.of(own)].map(([id, { isPinned }]) => ({
    id,
    isPinned,
    time: hub.store.messages.chat(id).lastTime,
  }));
  keyed.sort((a, b) => Number(b.isPinned) - Number(a.isPinned) || b.time - a.time);
  return keyed.map(({ id }) => id);
}

const MAX_SHORT_MESSAGE = 4096;

/** All rows. Once they fill an answer, the others come without their latest message if that is long. */
function rows(hub: Hub, own: string, ids: readonly string[]): OpenImConversation[] {
  const bound = new AnswerBound();
  return ids.flatMap((id) => {
    const row = conversationRow(hub, own, id);
    if (!row) return [];
    const { latestMsg = "", ...rest } = row;
    // Not with an empty one: apps take that for a cleared chat, and hide it.
    if (latestMsg.length > MAX_SHORT_MESSAGE && bound.isReached) return rest;
    bound.add(latestMsg);
    return row;
  });
}

const source = z.object({
  sourceID: z.string().min(1).max(256),
  sessionType: z.union([z.literal(SessionType.Single), z.literal(SessionType.Group)]),
});

function sourcePlace(hub: Hub, own: string, { sourceID, sessionType }: OpenImSource): Place {
  if (sessionType === SessionType.Group) return groupPlace(sourceID);
  if (!hub.account(sourceID)) throw notFound("UserIDNotFoundError");
  return directPlace(own, sourceID);
}

export const conversationCalls: CallTable<
  | "getConversationListSplit"
  | "getMultipleConversation"
  | "getOneConversation"
  | "getConversationIDBySessionType"
  | "searchConversation"
  | "setConversation"
> = {
  getConversationListSplit: {
    argument: page,
    run: (hub, { userID: own }, { offset, count }) =>
      rows(hub, own, sortedConversations(hub, own).slice(offset, offset + count)),
  },
  getMultipleConversation: {
    argument: z.array(conversationID).max(1000),
    run: (hub, { userID: own }, ids) => rows(hub, own, [...new Set(ids)]),
  },
  getOneConversation: {
    argument: source,
    run(hub, { userID: own }, argument) {
      const place = ownPlace(hub, own, sourcePlace(hub, own, argument).id);
      const isKnown = hub.tables.view.get(own, place.id) !== undefined;
      if (!isKnown && !hub.allowance.take(own, "records", 0)) throw tooMuch();
      openView(hub, own, place.id);
      const row = conversationRow(hub, own, place.id);
      if (!row) throw notFound();
      return row;
    },
  },
  getConversationIDBySessionType: {
    argument: source,
    run: (hub, { userID: own }, argument) => sourcePlace(hub, own, argument).id,
  },
  searchConversation: {
    argument: text(256),
    run(hub, { userID: own }, query) {
      const needle = query.trim().toLowerCase();
      return sortedConversations(hub, own)
        .filter((id) => titleOf(hub, own, id).toLowerCase().includes(needle))
        .map((id) => ({ conversationID: id }));
    },
  },
  setConversation: {
    argument: z.object({
      conversationID,
      isPinned: z.boolean().optional(),
      recvMsgOpt: z.number().int().min(0).max(2).optional(),
    }),
    run(hub, { userID: own }, { conversationID: id, ...change }) {
      if (!hub.tables.view.get(own, id)) throw notFound();
      changeView(hub, own, id, change);
      hub.connections.tellRow(own, id);
      return undefined;
    },
  },
};

function titleOf(hub: Hub, own: string, id: string): string {
  const place = placeOf(id);
  const peer = peerOf(place, own);
  return place.sessionType === SessionType.Group
    ? (hub.tables.group.get(peer)?.groupName ?? "")
    : (hub.account(peer)?.displayName ?? "");
}
