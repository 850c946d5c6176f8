import { randomUUID } from "node:crypto";
import { beforeAll, expect, test } from "vitest";
import { parseGroupInfo, parseGroupMember } from "../core/openim/groupRecords";
import { GroupMemberRole, GroupStatus } from "../core/openim/library/values";
import type { OpenImRemoteCallName } from "../core/openim/library/wire";
import { type GroupOperationReading, groupOperationAllowed } from "../core/social/groupAdmission";
import { groupExitAllowed } from "../core/social/groupExit";
import type { GroupMember } from "../core/social/groupMembers";
import {
  canInviteGroupMembers,
  canManageGroup,
  canMuteGroupMember,
  canReadGroupMembers,
  canRemoveGroupMember,
  canSetGroupMemberNickname,
  canSetGroupMemberRole,
  canTransferGroupOwner,
} from "../core/social/groupPermissions";
import type { GroupDetails } from "../core/social/groupRecords";
import { directFetch } from "./answer";
import { Hub } from "./Hub";
import { createAccount } from "./home/accounts";
import { accessToken, openSession } from "./home/sessions";
import { runCall } from "./im/calls";
import { memberOf, memberRecord } from "./im/groupMembers";
import { groupRecord } from "./im/groups";

const ROLES = [
  "owner",
  "admin",
  "otherAdmin",
  "member",
  "otherMember",
  "gone",
  "stranger",
] as const;
type Role = (typeof ROLES)[number];

let hub: Hub;
let people: Record<Role, string>;

/** There are more groups here than anybody makes in a day. */
let time = Date.now();

beforeAll(() => {
  hub = new Hub({ now: () => time });
  const account = { password: "", acceptedRevision: 0 };
  people = Object.fromEntries(
    ROLES.map((displayName) => [
      displayName,
      createAccount(hub, { ...account, displayName }).userID,
    ]),
  ) as Record<Role, string>;
  // People are brought into a group by friends only.
  const everyone = Object.values(people);
  for (const [own, other] of everyone.flatMap((a) => everyone.map((b) => [a, b] as const))) {
    if (own !== other) hub.store.put("friend", own, other, { remark: "", createTime: 1 });
  }
});

/** What somebody asks the service for, past the app and its rules. */
function call(who: Role, name: OpenImRemoteCallName, argument: unknown): unknown {
  const caller = { userID: people[who], operationID: randomUUID() };
  try {
    const answer = runCall(hub, caller, name, argument, randomUUID());
    hub.save();
    return answer;
  } catch (error) {
    hub.takeBack();
    return error;
  }
}

function newGroup(status: number): string {
  time += 3_600_000;
  const groupID = randomUUID();
  const { owner: _, stranger: __, ...members } = people;
  const groupInfo = { groupID, groupName: "Garden", groupType: 2, ex: "" };
  call("owner", "createGroup", { memberUserIDs: Object.values(members), groupInfo });
  for (const userID of [people.admin, people.otherAdmin]) {
    call("owner", "setGroupMemberInfo", { groupID, userID, roleLevel: GroupMemberRole.Admin });
  }
  call("owner", "kickGroupMember", { groupID, userIDList: [people.gone], reason: "" });
  if (status === GroupStatus.Dismissed) call("owner", "dismissGroup", groupID);
  setStatus(groupID, status);
  return groupID;
}

function setStatus(groupID: string, status: number): void {
  const group = hub.tables.group.get(groupID);
  if (group) hub.store.put("group", groupID, "", { ...group, status });
  hub.save();
}

/** The group as the app of one person reads it. */
function detailsFor(who: Role, groupID: string): GroupDetails {
  const isMember = memberOf(hub, groupID, people[who]) !== undefined;
  const { group, ...settings } = parseGroupInfo(groupRecord(hub, groupID));
  return {
    ...group,
    ...settings,
    membership: isMember ? "joined" : "not-joined",
    selfMember: isMember
      ? parseGroupMember(memberRecord(hub, groupID, people[who]), groupID)
      : null,
  };
}

/** Everything that a group consists of, and when each part of it was last written. */
function stateOf(groupID: string): string {
  const { group, member, groupApplication } = hub.tables;
  const members = [...member.of(groupID)];
  return JSON.stringify([group.get(groupID), members, [...groupApplication.of(groupID)]]);
}

type Rule = (group: GroupDetails, target: GroupMember | undefined) => boolean;
type Request = (groupID: string, userID: string) => [OpenImRemoteCallName, unknown];

/** What the app's rules say of each operation, and what it asks the service for. */
const operations: Record<string, [Rule, Request]> = {
  rename: [canManageGroup, (groupID) => ["setGroupInfo", { groupID, groupName: "Yard" }]],
  notice: [canManageGroup, (groupID) => ["setGroupInfo", { groupID, notification: "Hi" }]],
  photo: [canManageGroup, (groupID) => ["setGroupInfo", { groupID, faceURL: "x" }]],
  "join rule": [canManageGroup, (groupID) => ["setGroupInfo", { groupID, needVerification: 2 }]],
  "hide members": [canManageGroup, (groupID) => ["setGroupInfo", { groupID, lookMemberInfo: 1 }]],
  silence: [canManageGroup, (groupID) => ["changeGroupMute", { groupID, isMute: true }]],
  invite: [
    canInviteGroupMembers,
    (groupID) => ["inviteUserToGroup", { groupID, userIDList: [people.stranger], reason: "" }],
  ],
  "see members": [
    canReadGroupMembers,
    (groupID) => ["getGroupMemberList", { groupID, filter: 0, offset: 0, count: 9 }],
  ],
  join: [
    (group) => groupOperationAllowed({ kind: "join", input: joining(group) }, reading(group)),
    (groupID) => ["joinGroup", { groupID, reqMsg: "", joinSource: 3, ex: "" }],
  ],
  quit: [(group) => mayExit("quit", group), (groupID) => ["quitGroup", groupID]],
  dismiss: [(group) => mayExit("dismiss", group), (groupID) => ["dismissGroup", groupID]],
};

const operationsOnMembers: Record<string, [Rule, Request]> = {
  remove: [
    onMember(canRemoveGroupMember),
    (groupID, userID) => ["kickGroupMember", { groupID, userIDList: [userID], reason: "" }],
  ],
  mute: [
    onMember(canMuteGroupMember),
    (groupID, userID) => ["changeGroupMemberMute", { groupID, userID, mutedSeconds: 60 }],
  ],
  "make admin": [
    onMember(canSetGroupMemberRole),
    (groupID, userID) => ["setGroupMemberInfo", { groupID, userID, roleLevel: 60 }],
  ],
  "make member": [
    onMember(canSetGroupMemberRole),
    (groupID, userID) => ["setGroupMemberInfo", { groupID, userID, roleLevel: 20 }],
  ],
  nickname: [
    onMember(canSetGroupMemberNickname),
    (groupID, userID) => ["setGroupMemberInfo", { groupID, userID, nickname: "Nick" }],
  ],
  "hand over": [
    onMember(canTransferGroupOwner),
    (groupID, userID) => ["transferGroupOwner", { groupID, newOwnerUserID: userID }],
  ],
};

function onMember(rule: (group: GroupDetails, member: GroupMember) => boolean): Rule {
  return (group, target) => target !== undefined && rule(group, target);
}

function joining({ id, createdAtMs }: GroupDetails) {
  return { groupId: id, groupCreatedAtMs: createdAtMs, clientOperationId: randomUUID() } as never;
}

function reading(details: GroupDetails): GroupOperationReading {
  return { details, members: [] };
}

function mayExit(action: "quit" | "dismiss", group: GroupDetails): boolean {
  const { userId = "", joinedAtMs = 0 } = group.selfMember ?? {};
  const operation = {
    groupId: group.id,
    clientOperationId: "",
    groupCreatedAtMs: group.createdAtMs,
  };
  return groupExitAllowed({ ...operation, action, joinedAtMs }, group, userId);
}

test.each(Object.entries(GroupStatus))(
  "in a group of status %s the service keeps the app's rules",
  (_, status) => {
    const allowed: string[] = [];
    const accepted: string[] = [];
    const attempt = (who: Role, what: string, [rule, request]: [Rule, Request], whom?: Role) => {
      const groupID = newGroup(status);
      const target = whom && people[whom];
      const member = target && memberOf(hub, groupID, target) && memberRecord(hub, groupID, target);
      const name = [who, what, whom].filter(Boolean).join(" ");
      if (rule(detailsFor(who, groupID), member ? parseGroupMember(member, groupID) : undefined)) {
        allowed.push(name);
      }
      const before = stateOf(groupID);
      const answer = call(who, ...request(groupID, target ?? ""));
      if (Array.isArray(answer) || stateOf(groupID) !== before) accepted.push(name);
    };
    for (const who of ROLES) {
      for (const [what, operation] of Object.entries(operations)) attempt(who, what, operation);
      for (const [what, operation] of Object.entries(operationsOnMembers)) {
        for (const whom of ROLES) attempt(who, what, operation, whom);
      }
    }
    expect(accepted).toEqual(allowed);
  },
);

test("who may answer requests, and set the history and the directory entry", async () => {
  const allowed: string[] = [];
  const accepted: string[] = [];
  for (const status of Object.values(GroupStatus)) {
    for (const who of ROLES) {
      const groupID = newGroup(GroupStatus.Normal);
      call("stranger", "joinGroup", { groupID, reqMsg: "", joinSource: 3, ex: "" });
      setStatus(groupID, status);
      const ids = { groupId: groupID, groupCreatedAtMs: hub.tables.group.get(groupID)?.createTime };
      const answer = { groupID, fromUserID: people.stranger, handleMsg: "" };
      const incoming = { groupIDs: [groupID], handleResults: [], offset: 0, count: 9 };
      const requests = call(who, "getGroupApplicationListAsRecipient", incoming) as unknown[];
      const results = {
        history: await post(who, "history", { ...ids, revision: 0, policy: { mode: "none" } }),
        directory: await post(who, "visibility", { ...ids, revision: 0, isPublic: true }),
        "see requests": requests.length > 0,
        answer: !(call(who, "acceptGroupApplication", answer) instanceof Error),
      };
      for (const [what, isAccepted] of Object.entries(results)) {
        const name = `${who} ${what} ${status}`;
        if (canManageGroup(detailsFor(who, groupID))) allowed.push(name);
        if (isAccepted) accepted.push(name);
      }
    }
  }
  expect(accepted).toEqual(allowed);
});

async function post(who: Role, setting: string, body: object): Promise<boolean> {
  const token = accessToken(hub, openSession(hub, people[who], "web"));
  hub.save();
  const headers = { authorization: `Bearer ${token}` };
  const init = { method: "POST", headers, body: JSON.stringify(body) };
  return (await directFetch(hub)(`http://localhost/v1/groups/${setting}`, init)).ok;
}

test.each([
  ["accept", "refuse"],
  ["refuse", "accept"],
  ["accept", "accept"],
  ["invite", "refuse"],
] as const)("after %s, a second admin's %s is refused", (first, second) => {
  const groupID = newGroup(GroupStatus.Normal);
  call("stranger", "joinGroup", { groupID, reqMsg: "", joinSource: 3, ex: "" });
  const answer = { groupID, fromUserID: people.stranger, handleMsg: "" };
  const invitation = { groupID, userIDList: [people.stranger], reason: "" };
  const decide = (who: Role, how: "accept" | "refuse" | "invite") =>
    how === "invite"
      ? call(who, "inviteUserToGroup", invitation)
      : call(who, `${how}GroupApplication`, answer);
  expect(decide("admin", first)).toBeUndefined();
  expect(decide("otherAdmin", second)).toMatchObject({ message: "GroupRequestHandled" });
  const isIn = first !== "refuse";
  expect(memberOf(hub, groupID, people.stranger) !== undefined).toBe(isIn);
  const own = { groupIDs: [groupID], handleResults: [], offset: 0, count: 9 };
  expect(call("stranger", "getGroupApplicationListAsApplicant", own)).toMatchObject([
    { handleResult: isIn ? 1 : -1, handleUserID: people.admin },
  ]);
});

test.each([
  ["blocked", "BLOCKED_BY_PEER", "addBlack", "removeBlack"],
  ["no longer call a friend", "NOT_FRIEND", "deleteFriend", undefined],
] as const)("nobody is brought into a group by somebody whom they have %s", (...row) => {
  const [, message, begin, end] = row;
  call("stranger", begin, begin === "addBlack" ? { toUserID: people.owner, ex: "" } : people.owner);
  const userIDList = [people.stranger];
  const groupInfo = { groupID: randomUUID(), groupName: "Trap", groupType: 2, ex: "" };
  const refusal = { message };
  const creation = { memberUserIDs: userIDList, groupInfo };
  expect(call("owner", "createGroup", creation)).toMatchObject(refusal);
  expect(hub.tables.group.get(groupInfo.groupID)).toBeUndefined();
  const groupID = newGroup(GroupStatus.Normal);
  const invitation = { groupID, userIDList, reason: "" };
  expect(call("owner", "inviteUserToGroup", invitation)).toMatchObject(refusal);
  if (!end) return;
  call("stranger", end, people.owner);
  expect(call("owner", "inviteUserToGroup", invitation)).toBeUndefined();
});
