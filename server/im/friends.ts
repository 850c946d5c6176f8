import { z } from "zod";
import type { OpenImFriend, OpenImFriendApplication } from "../../core/openim/library/records";
import { ApplicationHandleResult, MessageType } from "../../core/openim/library/values";
import { badArgument, noPermission, notFound, tooMuch } from "../failures";
import type { Hub } from "../Hub";
import type { ContactNewsRow } from "../store/records";
import { type Caller, type CallTable, page, pageFields, text, userID, userIDs } from "./callTable";
import { directPlace } from "./conversations";
import { addNotice } from "./delivery";
import { nextTelling } from "./requestTelling";

const answer = z.object({ toUserID: userID, handleMsg: text(1024) });

export const friendCalls: CallTable<
  | "getFriendListPage"
  | "getSpecifiedFriendsInfo"
  | "getFriendApplicationListAsRecipient"
  | "getFriendApplicationListAsApplicant"
  | "addFriend"
  | "acceptFriendApplication"
  | "refuseFriendApplication"
  | "deleteFriend"
  | "addBlack"
  | "removeBlack"
> = {
  getFriendListPage: {
    argument: z.object({ ...pageFields, filterBlack: z.boolean() }),
    run: (hub, { userID: own }, { offset, count }) =>
      // The newest first: apps begin with thirty, and people look for whom they have just met.
      [...hub.tables.friend.of(own).keys()]
        .reverse()
        .slice(offset, offset + count)
        .map((id) => friendRecord(hub, own, id)),
  },
  getSpecifiedFriendsInfo: {
    argument: z.object({ userIDList: userIDs, filterBlack: z.boolean() }),
    run: (hub, { userID: own }, { userIDList }) =>
      [...new Set(userIDList)]
        .filter((id) => areFriends(hub, own, id))
        .map((id) => friendRecord(hub, own, id)),
  },
  getFriendApplicationListAsRecipient: {
    argument: z.object({ ...pageFields, handleResults: z.array(z.number().int()).max(3) }),
    run(hub, { userID: own }, { offset, count, handleResults }) {
      const senders = [...hub.tables.friendApplication.firstsOf(own)];
      return newestFirst(senders.map((from) => friendApplicationRecord(hub, from, own)))
        .filter(
          ({ handleResult }) => handleResults.length === 0 || handleResults.includes(handleResult),
        )
        .slice(offset, offset + count);
    },
  },
  getFriendApplicationListAsApplicant: {
    argument: page,
    run(hub, { userID: own }, { offset, count }) {
      const receivers = [...hub.tables.friendApplication.of(own).keys()];
      return newestFirst(receivers.map((to) => friendApplicationRecord(hub, own, to))).slice(
        offset,
        offset + count,
      );
    },
  },
  addFriend: {
    argument: z.object({ toUserID: userID, reqMsg: text(1024) }),
    run(hub, { userID: own }, { toUserID, reqMsg }) {
      assertOther(hub, own, toUserID);
      if (hub.tables.block.get(toUserID, own)) throw noPermission("BLOCKED_BY_PEER");
      if (areFriends(hub, own, toUserID)) throw badArgument("RelationshipAlreadyError");
      const earlier = hub.tables.friendApplication.get(own, toUserID);
      if (!earlier && !hub.allowance.take(own, "records", reqMsg.length)) throw tooMuch();
      const telling = nextTelling(hub, earlier?.telling);
      hub.store.put("friendApplication", own, toUserID, {
        reqMsg,
        createTime: Math.max(hub.now(), (earlier?.createTime ?? 0) + 1),
        handleResult: ApplicationHandleResult.Unprocessed,
        handleMsg: "",
        handleTime: 0,
        telling,
      });
      const application = friendApplicationRecord(hub, own, toUserID);
      const concerned = telling === earlier?.telling ? [own] : [own, toUserID];
      hub.connections.tell(concerned, "OnFriendApplicationAdded", application);
      return undefined;
    },
  },
  acceptFriendApplication: {
    argument: answer,
    run(hub, caller, { toUserID, handleMsg }) {
      const own = caller.userID;
      if (hub.tables.block.get(toUserID, own)) throw noPermission("BLOCKED_BY_PEER");
      const application = handle(hub, caller, toUserID, handleMsg, ApplicationHandleResult.Agree);
      if (!application) {
        if (!areFriends(hub, own, toUserID)) throw badArgument("Handled before");
        return undefined;
      }
      const friend = { remark: "", createTime: hub.now() };
      for (const [owner, other] of bothWays(own, toUserID)) {
        if (!hub.tables.friend.get(owner, other)) hub.store.put("friend", owner, other, friend);
      }
      // The other one may have asked too.
      settleApplication(hub, own, toUserID);
      hub.connections.tell([toUserID], "OnFriendApplicationAccepted", application);
      tellOfContact(hub, own, toUserID, "OnFriendAdded");
      tellOfContact(hub, toUserID, own, "OnFriendAdded");
      addNotice(hub, directPlace(own, toUserID), MessageType.FriendAdded, own);
      return undefined;
    },
  },
  refuseFriendApplication: {
    argument: answer,
    run(hub, caller, { toUserID, handleMsg }) {
      const application = handle(hub, caller, toUserID, handleMsg, ApplicationHandleResult.Reject);
      if (application) {
        const concerned = [toUserID, caller.userID];
        const { connection } = caller;
        hub.connections.tell(concerned, "OnFriendApplicationRejected", application, connection);
      }
      return undefined;
    },
  },
  deleteFriend: {
    argument: userID,
    run(hub, { userID: own }, id) {
      if (!areFriends(hub, own, id)) return undefined;
      for (const [owner, other] of bothWays(own, id)) {
        hub.store.drop("friend", owner, other);
        tellOfContact(hub, owner, other, "OnFriendDeleted");
      }
      // Or else the other one could still accept it.
      settleApplication(hub, own, id);
      return undefined;
    },
  },
  addBlack: {
    argument: z.object({ toUserID: userID, ex: text(1024) }),
    run(hub, { userID: own }, { toUserID }) {
      assertOther(hub, own, toUserID);
      if (hub.tables.block.get(own, toUserID)) return undefined;
      hub.store.put("block", own, toUserID, { createTime: hub.now() });
      tellOfContact(hub, own, toUserID, "OnBlackAdded");
      return undefined;
    },
  },
  removeBlack: {
    argument: userID,
    run(hub, { userID: own }, id) {
      if (!hub.tables.block.get(own, id)) return undefined;
      hub.store.drop("block", own, id);
      tellOfContact(hub, own, id, "OnBlackDeleted");
      return undefined;
    },
  },
};

const bothWays = (a: string, b: string) =>
  [
    [a, b],
    [b, a],
  ] as const;

/** Each of the two has a row for the other. */
export function areFriends(hub: Hub, a: string, b: string): boolean {
  return hub.tables.friend.get(a, b) !== undefined;
}

/** Devices that are away hear of it when they come back. */
export function tellOfContact(
  hub: Hub,
  own: string,
  id: string,
  name: ContactNewsRow["name"],
): void {
  hub.store.put("contactNews", own, id, { name });
  hub.connections.tell([own], name, friendRecord(hub, own, id));
}

/** Answers a pending application; one that has this answer already is left as it is. */
function handle(
  hub: Hub,
  { userID: own }: Caller,
  from: string,
  handleMsg: string,
  handleResult: number,
): OpenImFriendApplication | undefined {
  const row = hub.tables.friendApplication.get(from, own);
  if (!row) throw notFound();
  if (row.handleResult === handleResult) return undefined;
  if (row.handleResult !== ApplicationHandleResult.Unprocessed) throw badArgument("Handled before");
  hub.store.put("friendApplication", from, own, {
    ...row,
    handleResult,
    handleMsg,
    handleTime: hub.now(),
  });
  return friendApplicationRecord(hub, from, own);
}

/** A request that is open though the two are friends, or were until now. */
function settleApplication(hub: Hub, from: string, to: string): void {
  const row = hub.tables.friendApplication.get(from, to);
  if (row?.handleResult !== ApplicationHandleResult.Unprocessed) return;
  const handleResult = ApplicationHandleResult.Agree;
  hub.store.put("friendApplication", from, to, {
    ...row,
    handleResult,
    handleTime: hub.now(),
  });
  const payload = friendApplicationRecord(hub, from, to);
  hub.connections.tell([from, to], "OnFriendApplicationAccepted", payload);
}

function assertOther(hub: Hub, own: string, id: string): void {
  if (id === own) throw badArgument("CanNotAddYourselfError");
  if (!hub.account(id)) throw notFound("UserIDNotFoundError");
}

export function friendRecord(hub: Hub, own: string, id: string): OpenImFriend {
  const friend = hub.tables.friend.get(own, id);
  return {
    ownerUserID: own,
    userID: id,
    nickname: hub.account(id)?.displayName ?? "",
    faceURL: "",
    remark: friend?.remark ?? "",
    createTime: friend?.createTime ?? 0,
  };
}

export function friendApplicationRecord(
  hub: Hub,
  from: string,
  to: string,
): OpenImFriendApplication {
  const row = hub.tables.friendApplication.get(from, to);
  if (!row) throw notFound();
  return {
    fromUserID: from,
    fromNickname: hub.account(from)?.displayName ?? "",
    fromFaceURL: "",
    toUserID: to,
    toNickname: hub.account(to)?.displayName ?? "",
    toFaceURL: "",
    handleResult: row.handleResult,
    createTime: row.createTime,
    reqMsg: row.reqMsg,
    handlerUserID: row.handleTime ? to : "",
    handleMsg: row.handleMsg,
    handleTime: row.handleTime,
  };
}

function newestFirst(applications: OpenImFriendApplication[]): OpenImFriendApplication[] {
  return applications.sort((a, b) => b.createTime - a.createTime);
}
