import { randomUUID } from "node:crypto";
import { afterEach, beforeEach, expect, test } from "vitest";
import {
  createTestService,
  TEST_ORIGIN,
  type TestService,
  type TestUser,
} from "../e2e/testService";
import type { GroupRow, MemberRow, Stored } from "./store/records";

const GROUP = "velmar_test";
const CHAT = `group_${GROUP}`;

let service: TestService;
let ann: TestUser;
let ben: TestUser;
let cleo: TestUser;

beforeEach(async () => {
  // Rights go by the millisecond: nothing here happens in the same one.
  let time = 0;
  const now = () => {
    time = Math.max(Date.now(), time + 1);
    return time;
  };
  service = createTestService({ now });
  ann = await service.user("Ann");
  ben = await service.user("Ben");
  cleo = await service.user("Cleo");
  for (const friend of [ben, cleo]) await service.befriend(ann, friend);
  await ann.im.createGroup({
    memberUserIDs: [ben.id],
    groupInfo: { groupID: GROUP, groupName: "Garden", groupType: 2, ex: "binding" },
  });
});
afterEach(() => service.close());

test("a new group shows to its members, and to its creator with the own text, also when it changes", async () => {
  expect((await ben.next("OnJoinedGroupAdded")).payload).toMatchObject({ groupID: GROUP });
  expect(await ben.im.getSpecifiedGroupsInfo([GROUP])).toMatchObject([
    { groupName: "Garden", ownerUserID: ann.id, memberCount: 2, ex: "", status: 0 },
  ]);
  expect(await ann.im.getSpecifiedGroupsInfo([GROUP])).toMatchObject([{ ex: "binding" }]);
  await ann.im.setGroupInfo({ groupID: GROUP, notification: "News" });
  expect((await ben.next("OnGroupInfoChanged")).payload).toMatchObject({ ex: "" });
  const changed = { notification: "News", ex: "binding" };
  expect(await ann.im.getSpecifiedGroupsInfo([GROUP])).toMatchObject([changed]);
  const [row] = await ben.im.getConversationListSplit({ offset: 0, count: 10 });
  expect(row).toMatchObject({ conversationID: CHAT, showName: "Garden", unreadCount: 0 });
  expect(JSON.parse(row?.latestMsg ?? "")).toMatchObject({ contentType: 1519, status: 2 });
  await expect(cleo.send({ group: GROUP }, "Hi")).rejects.toMatchObject({ code: 1002 });
});

test("who changes a group's name and its announcement at once tells of both", async () => {
  await ann.im.setGroupInfo({ groupID: GROUP, groupName: "Yard", notification: "News" });
  const { messageList } = await ben.im.getAdvancedHistoryMessageList({
    conversationID: CHAT,
    startClientMsgID: "",
    count: 2,
    viewType: 0,
  });
  expect(messageList.map(({ contentType }) => contentType)).toEqual([1520, 1519]);
});

test("an application carries the applicant's text and the receipt of its answer", async () => {
  const request = { groupID: GROUP, reqMsg: "Let me in", joinSource: 3, ex: '{"mine":1}' };
  await cleo.im.joinGroup(request);
  const asked = await ann.next("OnGroupApplicationAdded");
  const { ex, reqTime } = asked.payload as { ex: string; reqTime: number };
  expect(JSON.parse(ex)).toEqual({
    schemaVersion: 1,
    kind: "velmar.group.application",
    requestId: expect.any(String),
    clientEx: request.ex,
  });
  const message = "Welcome ".repeat(128);
  const response = { schemaVersion: 1, kind: "velmar.group.application.response", message };
  const { requestId } = JSON.parse(ex);
  const answerTo = (id: string) => {
    const handleMsg = JSON.stringify({ ...response, requestId: id, requestedAtMs: reqTime });
    return { groupID: GROUP, fromUserID: cleo.id, handleMsg };
  };
  await expect(ann.im.acceptGroupApplication(answerTo(randomUUID()))).rejects.toMatchObject({
    code: 1001,
  });
  const answer = answerTo(requestId);
  await expect(ben.im.acceptGroupApplication(answer)).rejects.toMatchObject({ code: 1002 });
  const operationID = randomUUID();
  await ann.im.acceptGroupApplication(answer, operationID);
  expect(await cleo.im.isJoinGroup(GROUP)).toBe(true);
  const { data } = await service.rest(cleo, "/group/get_specified_user_group_request_info", {
    groupID: GROUP,
    userID: cleo.id,
  });
  const { groupRequests } = data as unknown as { groupRequests: Record<string, unknown>[] };
  const [handled] = groupRequests;
  const record = { handleResult: 1, reqTime, handleUserID: ann.id, handleMsg: message };
  expect(handled).toMatchObject(record);
  expect(JSON.parse(String(handled?.ex)).response).toEqual({
    clientOperationId: operationID,
    decision: "accept",
    actorUserId: ann.id,
    handledAtMs: handled?.handleTime,
  });
});

test("nobody deletes or pulls what they may not read", async () => {
  const { seq } = await ann.send({ group: GROUP }, "Before Cleo came");
  const { groupID, order: _, ...group } = service.hub.tables.group.get(GROUP) as Stored<GroupRow>;
  const history = { policy: { mode: "none" as const }, revision: 1 };
  service.hub.store.put("group", GROUP, "", { ...group, groupID, history });
  await ann.im.inviteUserToGroup({ groupID: GROUP, userIDList: [cleo.id], reason: "" });
  await ann.im.kickGroupMember({ groupID: GROUP, userIDList: [ben.id], reason: "" });
  const after = await ann.send({ group: GROUP }, "After Ben has gone");
  const deleteSyncOpt = { isSyncSelf: true, isSyncOther: false };
  for (const [user, hidden] of [
    [cleo, seq],
    [ben, after.seq],
  ] as const) {
    const chat = { userID: user.id, conversationID: CHAT };
    const deletion = { ...chat, seqs: [hidden], deleteSyncOpt };
    expect(await service.rest(user, "/msg/delete_msgs", deletion)).toMatchObject({ errCode: 1004 });
    const seqRanges = [{ conversationID: CHAT, begin: hidden, end: hidden, num: 1 }];
    const answer = await service.rest(user, "/msg/pull_msg_by_seq", { ...chat, seqRanges });
    expect(answer).toMatchObject({ errCode: 0, data: { msgs: { [CHAT]: { Msgs: [] } } } });
  }
});

test("anyone joins an open group at once, and has nothing unread there yet", async () => {
  await ann.im.setGroupInfo({ groupID: GROUP, needVerification: 2 });
  await ann.send({ group: GROUP }, "Hello Ben");
  await cleo.im.joinGroup({ groupID: GROUP, reqMsg: "", joinSource: 3, ex: "" });
  expect(await cleo.im.isJoinGroup(GROUP)).toBe(true);
  const [row] = await cleo.im.getConversationListSplit({ offset: 0, count: 10 });
  expect(row).toMatchObject({ conversationID: CHAT, unreadCount: 0 });
  await cleo.send({ group: GROUP }, "Hello all");
  expect((await ben.next("OnGroupMemberAdded")).payload).toMatchObject({ userID: cleo.id });
});

test("a change that says little is little to hear for each of the members", async () => {
  const dora = await service.user("Dora");
  await service.befriend(ann, dora);
  const some = { groupID: GROUP, userIDList: [cleo.id, dora.id], reason: "" };
  ben.events.length = 0;
  await ann.im.inviteUserToGroup(some);
  await ann.im.kickGroupMember(some);
  await ann.im.setGroupInfo({ groupID: GROUP, notification: "x".repeat(10_000) });
  await ben.im.isJoinGroup("other");
  const ofMembers = ben.names().filter((name) => name.startsWith("OnGroupMember"));
  expect(ofMembers).toEqual(["OnGroupMemberAdded", "OnGroupMemberDeleted"]);
  expect(JSON.stringify(ben.events).length).toBeLessThan(20_000);
  cleo.events.length = 0;
  await ann.im.inviteUserToGroup(some);
  await ann.im.kickGroupMember(some);
  await cleo.next("OnJoinedGroupDeleted");
  expect(JSON.stringify(cleo.events).length).toBeLessThan(8000);
  // It would come with every message.
  const faceURL = "x".repeat(8000);
  await expect(ann.im.setGroupInfo({ groupID: GROUP, faceURL })).rejects.toThrow();
  // Each takes the announcement along.
  const renameOnAndOn = async () => {
    for (let at = 0; at < 250; at += 1) {
      await ann.im.setGroupInfo({ groupID: GROUP, groupName: `Garden ${at}` });
    }
  };
  await expect(renameOnAndOn()).rejects.toMatchObject({ code: 17005 });
});

test("who is invited while away, or comes back, hears of what was written since", async () => {
  const row = async () => (await ben.im.getMultipleConversation([CHAT]))[0];
  await ann.send({ group: GROUP }, "Unread");
  expect(await row()).toMatchObject({ unreadCount: 1 });
  await ben.im.quitGroup(GROUP);
  for (const own of [ben, cleo]) {
    service.hub.switches.offline = true;
    service.hub.connections.cut(own.id);
    await own.next("OnConnectFailed");
    own.events.length = 0;
    await ann.send({ group: GROUP }, "Not for you");
    await ann.im.inviteUserToGroup({ groupID: GROUP, userIDList: [own.id], reason: "" });
    await ann.send({ group: GROUP }, "Welcome");
    service.hub.switches.offline = false;
    expect((await own.next("OnRecvOfflineNewMessages")).payload).toMatchObject([
      { contentType: 1509 },
      { textElem: { content: "Welcome" } },
    ]);
    await own.next("OnSyncServerFinish");
    expect(await own.im.getMultipleConversation([CHAT])).toMatchObject([{ unreadCount: 1 }]);
  }
});

test("whoever leaves an open group and joins again is still muted", async () => {
  await ann.im.setGroupInfo({ groupID: GROUP, needVerification: 2 });
  await service.rest(ann, "/group/velmar_mute_member_permanently", {
    groupID: GROUP,
    userID: ben.id,
  });
  await ben.im.quitGroup(GROUP);
  await ben.im.joinGroup({ groupID: GROUP, reqMsg: "", joinSource: 3, ex: "" });
  await expect(ben.send({ group: GROUP }, "Back")).rejects.toMatchObject({ code: 1002 });
});

test("mutes silence members, and a muted group all but its managers", async () => {
  const mute = { groupID: GROUP, userID: ben.id, mutedSeconds: 60 };
  await ann.im.changeGroupMemberMute(mute);
  await expect(ben.send({ group: GROUP }, "Psst")).rejects.toMatchObject({ code: 1002 });
  await ann.im.changeGroupMemberMute({ ...mute, mutedSeconds: 0 });
  await ben.send({ group: GROUP }, "Free");

  await service.rest(ann, "/group/velmar_mute_member_permanently", {
    groupID: GROUP,
    userID: ben.id,
  });
  const members = { groupID: GROUP, userIDList: [ben.id] };
  const [muted] = (await ann.im.getSpecifiedGroupMembersInfo(members)) ?? [];
  expect(muted?.muteEndTime).toBe(253_402_300_799_000);
  await ann.im.changeGroupMemberMute({ ...mute, mutedSeconds: 0 });

  await ann.im.changeGroupMute({ groupID: GROUP, isMute: true });
  await expect(ben.send({ group: GROUP }, "Psst")).rejects.toMatchObject({ code: 1002 });
  await ann.send({ group: GROUP }, "Quiet, please");
});

test("ownership moves; the old owner leaves and keeps what was said until then", async () => {
  await ann.im.transferGroupOwner({ groupID: GROUP, newOwnerUserID: ben.id });
  expect(await ben.im.getSpecifiedGroupsInfo([GROUP])).toMatchObject([{ ex: "" }]);
  await ben.send({ group: GROUP }, "Thank you");
  const { clientMsgID } = await ann.send({ group: GROUP }, "Bye");
  await ann.im.quitGroup(GROUP);
  await expect(ann.im.revokeMessage({ conversationID: CHAT, clientMsgID })).rejects.toMatchObject({
    code: 1002,
  });
  expect(await ann.im.isJoinGroup(GROUP)).toBe(false);
  await ben.send({ group: GROUP }, "Among ourselves");

  const [row] = await ann.im.getMultipleConversation([CHAT]);
  expect(row).toMatchObject({ isNotInGroup: true });
  const { messageList } = await ann.im.getAdvancedHistoryMessageList({
    conversationID: CHAT,
    startClientMsgID: "",
    count: 20,
    viewType: 0,
  });
  expect(messageList.map(({ contentType }) => contentType)).toEqual([1501, 1507, 101, 101, 1504]);
  await expect(
    ann.im.kickGroupMember({ groupID: GROUP, userIDList: [ben.id], reason: "" }),
  ).rejects.toMatchObject({ code: 1002 });
});

test("a dismissed group ends for everyone", async () => {
  await expect(ben.im.dismissGroup(GROUP)).rejects.toMatchObject({ code: 1002 });
  await ann.im.dismissGroup(GROUP);
  await ben.next("OnGroupDismissed");
  expect(await ben.im.getSpecifiedGroupsInfo([GROUP])).toMatchObject([{ status: 2 }]);
  expect(await ben.im.isJoinGroup(GROUP)).toBe(false);
  await expect(ben.send({ group: GROUP }, "Hello?")).rejects.toMatchObject({ code: 1002 });
});

test("everybody can be mentioned once a minute, also when the first one is taken back", async () => {
  const shout = async () => {
    const message = await ann.im.createTextAtMessage({
      text: "@所有人 lunch",
      atUserIDList: ["AtAllTag"],
      atUsersInfo: [{ atUserID: "AtAllTag", groupNickname: "所有人" }],
    });
    return ann.im.sendMessage({ recvID: "", groupID: GROUP, message });
  };
  const { clientMsgID } = await shout();
  await ann.im.revokeMessage({ conversationID: CHAT, clientMsgID });
  await expect(shout()).rejects.toMatchObject({
    code: 1003,
    message: "mention-all cooldown is active",
  });
  // The first one came while the server's clock was a day ahead.
  const mentionedAllAt = Date.now() + 86_400_000;
  const { order: _, ...member } = service.hub.tables.member.get(GROUP, ann.id) ?? { order: 0 };
  service.hub.store.put("member", GROUP, ann.id, { ...(member as MemberRow), mentionedAllAt });
  await shout();
});

test("a hidden member list shows managers only", async () => {
  await ann.im.inviteUserToGroup({ groupID: GROUP, userIDList: [cleo.id], reason: "" });
  await ann.im.setGroupInfo({ groupID: GROUP, lookMemberInfo: 1 });
  const list = { groupID: GROUP, filter: 0, offset: 0, count: 10 };
  const names = async (user: TestUser) =>
    (await user.im.getGroupMemberList(list)).map(({ nickname }) => nickname);
  expect(await names(ann)).toEqual(["Ann", "Ben", "Cleo"]);
  expect(await names(cleo)).toEqual(["Ann"]);
});

test("names in a group are names that people see, and nobody takes another one's", async () => {
  const named = (groupName: string) => ({ groupID: GROUP, groupName });
  for (const blank of [" ", "\u200b", "\u3164 "]) {
    await expect(ann.im.setGroupInfo(named(blank))).rejects.toMatchObject({ code: 1001 });
  }
  await ann.im.setGroupMemberInfo({ groupID: GROUP, userID: ann.id, nickname: "Captain" });
  const rename = (nickname: string) =>
    ben.im.setGroupMemberInfo({ groupID: GROUP, userID: ben.id, nickname });
  for (const taken of ["captain", "\u0421aptain", "Ann", "A\u200bnn ", "Cleo"]) {
    await expect(rename(taken)).rejects.toMatchObject({ code: 1003 });
  }
  for (const turned of ["\u202ennA", "Ann\u0000", "Ann\n\n."]) {
    await expect(rename(turned)).rejects.toMatchObject({ code: 1001 });
  }
  await rename("Sailor");
  await ann.im.setGroupMemberInfo({ groupID: GROUP, userID: ann.id, nickname: "Ann" });
});

test("nobody brings a name into a group that another member has there", async () => {
  await ann.im.setGroupInfo({ groupID: GROUP, needVerification: 2 });
  await ann.im.setGroupMemberInfo({ groupID: GROUP, userID: ann.id, nickname: "Captain" });
  const eve = await service.user("Captain");
  const { username } = eve.auth.user;
  const join = { groupID: GROUP, reqMsg: "", joinSource: 3, ex: "" };
  const shown = async () => (await eve.send({ group: GROUP }, "Hello")).senderNickname;
  const callOneself = (displayName: string) =>
    service.fetch(`${TEST_ORIGIN}/v1/account/profile`, {
      method: "POST",
      headers: { authorization: `Bearer ${eve.auth.accessToken}` },
      body: JSON.stringify({ username, displayName }),
    });
  await eve.im.joinGroup(join);
  expect(await shown()).toBe(`@${username}`);
  await callOneself("Eve");
  expect(await shown()).toBe("Eve");
  await callOneself("Captain");
  expect(await shown()).toBe(`@${username}`);
});
