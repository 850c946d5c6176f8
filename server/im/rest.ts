import { z } from "zod";
import { MessageStatus, OpenImErrorCode, SessionType } from "../../core/openim/library/values";
import { matchesGroupMemberQuery } from "../../core/social/groupMemberPages";
import { badArgument, notFound, ServiceError, tooMuch } from "../failures";
import type { Hub } from "../Hub";
import { sessionOfImToken } from "../home/sessions";
import { parseJson } from "../json";
import type { MessageRow } from "../store/records";
import { type Range, within } from "../store/sight";
import { soon } from "../Turns";
import { AnswerBound } from "./answerBound";
import { conversationID, groupID, text, userID } from "./callTable";
import {
  changeView,
  lastSeq,
  ownPlace,
  type Place,
  peerOf,
  readableMessages,
  visibility,
} from "./conversations";
import { groupApplicationRecord } from "./groupApplications";
import { muteMember } from "./groupChanges";
import { canManage, matchesNickname, memberOf, readableMembers } from "./groupMembers";
import { shownGroups } from "./groups";
import { attachedInfo, deletionRecord, isRead, receiver, serverMsgID } from "./messageRecords";
import { failure } from "./service";

const BODY_LIMIT = 256 * 1024;
const MAX_PULL_ROWS = 1000;
const deleteSyncOpt = z.object({ isSyncSelf: z.boolean(), isSyncOther: z.boolean() });
const sequence = z.number().int().min(1);

type RestCall = (hub: Hub, own: string, body: unknown) => unknown;

/** A call that checks what it is asked for before it runs. */
function call<Body>(
  schema: z.ZodType<Body, z.ZodTypeDef, unknown>,
  run: (hub: Hub, own: string, body: Body) => unknown,
): RestCall {
  return (hub, own, body) => {
    const checked = schema.safeParse(body);
    if (!checked.success) throw badArgument(checked.error.issues[0]?.message);
    return run(hub, own, checked.data);
  };
}

const CALLS: Record<string, RestCall> = {
  "/msg/get_conversations_has_read_and_max_seq": call(
    z.object({ userID, conversationIDs: z.array(conversationID).min(1).max(100) }),
    (hub, own, { conversationIDs }) => ({
      seqs: Object.fromEntries(
        conversationIDs.map((id) => [id, { maxSeq: lastSeq(hub, own, ownPlace(hub, own, id)) }]),
      ),
    }),
  ),
  "/msg/pull_msg_by_seq": call(
    z.object({
      userID,
      seqRanges: z
        .array(z.object({ conversationID, begin: sequence, end: sequence, num: sequence }))
        .max(MAX_PULL_ROWS),
    }),
    (hub, own, { seqRanges }) => ({ msgs: pull(hub, own, seqRanges) }),
  ),
  "/msg/clear_conversation_msg": call(
    z.object({ userID, conversationIDs: z.array(conversationID).max(100), deleteSyncOpt }),
    (hub, own, { conversationIDs }) => {
      for (const id of conversationIDs) {
        const maxSeq = lastSeq(hub, own, ownPlace(hub, own, id));
        changeView(hub, own, id, { minSeq: maxSeq + 1, readSeq: maxSeq });
        hub.store.messages.forgetHidden(id, own);
        hub.connections.tellRow(own, id);
      }
    },
  ),
  "/conversation/get_conversations": call(
    z.object({ ownerUserID: userID, conversationIDs: z.array(conversationID).max(100) }),
    (hub, own, { conversationIDs }) => ({
      conversations: conversationIDs.flatMap((id) => {
        const view = hub.tables.view.get(own, id);
        if (!view) return [];
        const place = ownPlace(hub, own, id);
        const isGroup = place.sessionType === SessionType.Group;
        return {
          ownerUserID: own,
          conversationID: id,
          conversationType: place.sessionType,
          userID: isGroup ? "" : peerOf(place, own),
          groupID: isGroup ? place.groupID : "",
          minSeq: view.minSeq,
        };
      }),
    }),
  ),
  "/msg/delete_msgs": call(
    z.object({ userID, conversationID, seqs: z.array(sequence).min(1).max(100), deleteSyncOpt }),
    (hub, own, { conversationID: id, seqs }) => {
      const place = ownPlace(hub, own, id);
      const readable = readableMessages(hub, own, place);
      const rows = seqs.flatMap((seq) => {
        const isReadable = hub.store.messages.isSeen(readable, seq);
        return (isReadable && hub.store.messages.get(id, seq)) || [];
      });
      if (rows.length < seqs.length) throw notFound();
      hub.store.messages.hide(id, own, seqs);
      changeView(hub, own, id, {});
      for (const row of rows) {
        hub.connections.tell([own], "OnMsgDeleted", deletionRecord(place, row));
      }
      hub.connections.tellRow(own, id);
    },
  ),
  "/group/get_groups_info": call(
    z.object({ groupIDs: z.array(groupID).min(1).max(100) }),
    (hub, own, { groupIDs }) => ({ groupInfos: shownGroups(hub, own, groupIDs) }),
  ),
  "/group/get_group_member_list": call(
    z.object({
      groupID,
      keyword: text(256),
      anyCase: z.boolean().optional(),
      pagination: z.object({
        pageNumber: sequence,
        showNumber: z.number().int().min(1).max(1000),
      }),
    }),
    (hub, own, { groupID: id, keyword, anyCase, pagination }) => {
      const { pageNumber, showNumber } = pagination;
      const found = readableMembers(hub, id, own).filter(
        (member) =>
          matchesNickname(member, keyword) ||
          // Apps of earlier versions refuse the whole answer then.
          (anyCase && matchesGroupMemberQuery({ displayName: member.nickname }, keyword)),
      );
      const start = (pageNumber - 1) * showNumber;
      return { total: found.length, members: found.slice(start, start + showNumber) };
    },
  ),
  "/group/get_specified_user_group_request_info": call(
    z.object({ groupID, userID }),
    (hub, own, { groupID: id, userID: applicant }) => {
      if (applicant !== own && !canManage(hub, id, own)) throw notFound();
      const hasOne = hub.tables.groupApplication.get(id, applicant) !== undefined;
      const groupRequests = hasOne ? [groupRequest(hub, id, applicant)] : [];
      return { total: groupRequests.length, groupRequests };
    },
  ),
  "/group/velmar_mute_member_permanently": call(
    z.object({ groupID, userID }),
    (hub, own, { groupID: id, userID: target }) => {
      if (hub.switches.capabilities.allowPermanentMemberMute === false) {
        throw new ServiceError(OpenImErrorCode.PermanentMuteOff, "PermanentMuteDisabled");
      }
      // Each leaves a line in the chat.
      if (!hub.allowance.take(own, "texts", 0)) throw tooMuch();
      muteMember(hub, own, id, target);
    },
  ),
};

/** Answers one request to the messaging service's plain HTTP side. */
export async function answerRest(
  hub: Hub,
  path: string,
  headers: Headers,
  readText: (limit: number) => Promise<string>,
): Promise<Response> {
  const found = Object.hasOwn(CALLS, path) ? CALLS[path] : undefined;
  if (!found) return new Response(null, { status: 404 });
  try {
    // The body may take long to arrive, and the device be signed out by then.
    const body = parseJson(await readText(BODY_LIMIT));
    const session = sessionOfImToken(hub, headers.get("token") ?? "");
    if (!session || session.expiresAt <= hub.now()) {
      throw new ServiceError(OpenImErrorCode.TokenInvalid, "TokenInvalidError");
    }
    const data = found(hub, session.userID, body);
    hub.save();
    // The events of the change go another way: they leave first.
    await new Promise(soon);
    return Response.json({ errCode: 0, errMsg: "", errDlt: "", data: data ?? null });
  } catch (error) {
    hub.takeBack();
    const { code, message } = failure(error);
    return Response.json({ errCode: code, errMsg: message, errDlt: "" });
  }
}

interface SeqRange {
  conversationID: string;
  begin: number;
  end: number;
}

interface PulledChat {
  Msgs: unknown[];
  isEnd: boolean;
  endSeq: number;
}

/** An answer that is full says up to where it goes. */
function pull(hub: Hub, own: string, ranges: readonly SeqRange[]): Record<string, PulledChat> {
  const bound = new AnswerBound(MAX_PULL_ROWS);
  const chats: Record<string, PulledChat> = {};
  for (const [id, asked] of rangesByChat(ranges)) {
    chats[id] = pullChat(hub, own, ownPlace(hub, own, id), asked, bound);
  }
  return chats;
}

/** In order and joined where they meet: what is asked for many times is read once. */
function rangesByChat(ranges: readonly SeqRange[]): Map<string, Range[]> {
  const chats = new Map<string, Range[]>();
  for (const { conversationID, begin, end } of [...ranges].sort((a, b) => a.begin - b.begin)) {
    const chat = chats.get(conversationID) ?? [];
    chats.set(conversationID, chat);
    const last = chat.at(-1);
    if (last && begin <= last.lastSeq + 1) last.lastSeq = Math.max(last.lastSeq, end);
    else chat.push({ firstSeq: begin, lastSeq: end });
  }
  return chats;
}

function pullChat(
  hub: Hub,
  own: string,
  place: Place,
  ranges: readonly Range[],
  bound: AnswerBound,
): PulledChat {
  const readable = readableMessages(hub, own, place);
  const firstSeq = hub.tables.view.get(own, place.id)?.minSeq;
  const isVisible = visibility(hub, own, place);
  const Msgs: unknown[] = [];
  for (const range of hasLeft(hub, own, place) ? [] : ranges) {
    if (bound.isReached) return { Msgs, isEnd: false, endSeq: range.firstSeq - 1 };
    for (const row of hub.store.messages.seen(within(within(readable, { firstSeq }), range))) {
      if (bound.isReached) return { Msgs, isEnd: false, endSeq: row.seq - 1 };
      const pulled = pulledRow(hub, own, place, row, !isVisible(row));
      bound.add(pulled.content ?? "", pulled.attachedInfo);
      Msgs.push(pulled);
    }
  }
  return { Msgs, isEnd: true, endSeq: ranges.at(-1)?.lastSeq ?? 0 };
}

/** Their apps go on asking, and get nothing. */
function hasLeft(hub: Hub, own: string, place: Place): boolean {
  return place.sessionType === SessionType.Group && !memberOf(hub, place.groupID, own);
}

/** A deleted message keeps its place, and nothing of what it said. */
function pulledRow(hub: Hub, own: string, place: Place, row: MessageRow, isDeleted: boolean) {
  return {
    sendID: row.sendID,
    recvID: receiver(place, row.sendID),
    groupID: place.sessionType === SessionType.Group ? place.groupID : "",
    clientMsgID: row.clientMsgID,
    serverMsgID: serverMsgID(row),
    senderNickname: row.senderNickname,
    sessionType: place.sessionType,
    contentType: row.contentType,
    seq: row.seq,
    sendTime: row.sendTime,
    arrivalTime: row.arrivalTime,
    createTime: row.createTime,
    status: isDeleted ? MessageStatus.Deleted : MessageStatus.Succeed,
    isRead: isRead(hub, own, place, row),
    attachedInfo: attachedInfo(hub, row, !isDeleted),
    content: isDeleted ? undefined : Buffer.from(JSON.stringify(row.element)).toString("base64"),
  };
}

function groupRequest(hub: Hub, id: string, applicant: string) {
  const application = groupApplicationRecord(hub, id, applicant);
  return {
    userInfo: { userID: applicant, nickname: application.nickname, faceURL: "" },
    groupInfo: { groupID: id, groupName: application.groupName },
    handleResult: application.handleResult,
    reqMsg: application.reqMsg,
    reqTime: application.reqTime,
    ex: application.ex,
    handleMsg: application.handledMsg,
    handleTime: application.handledTime,
    handleUserID: application.handleUserID,
    inviterUserID: application.inviterUserID,
  };
}
