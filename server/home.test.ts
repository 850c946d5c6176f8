import { randomUUID } from "node:crypto";
import { afterEach, beforeEach, expect, test } from "vitest";
import { createApiClient } from "../core/api/apiClient";
import type { ApiClient } from "../core/api/contract";
import { messagePinText } from "../core/i18n/messageTexts";
import { directConversationID } from "../core/openim/library/conversationIds";
import { contactShareLink } from "../core/social/contacts/shareLinks";
import {
  createTestService,
  TEST_ORIGIN,
  TEST_PASSWORD,
  type TestService,
  type TestUser,
} from "../e2e/testService";
import { publishPolicy } from "./home/safety";
import { revokeSession, sessionsOf } from "./home/sessions";
import { runCall } from "./im/calls";
import type { PushDeviceRow } from "./store/records";

let service: TestService;
let ann: TestUser;
let ben: TestUser;
let api: ApiClient;

beforeEach(async () => {
  service = createTestService();
  ann = await service.user("Ann");
  ben = await service.user("Ben");
  await service.befriend(ann, ben);
  api = await signIn("Ann");
});
afterEach(() => service.close());

async function signIn(username: string, password = TEST_PASSWORD): Promise<ApiClient> {
  const { fetch } = service;
  const options = { serverOrigin: TEST_ORIGIN, allowInsecureHttp: true, platform: "android" };
  const client = createApiClient({ ...options, fetch } as Parameters<typeof createApiClient>[0]);
  await client.discover();
  await client.login({ username, password });
  return client;
}

test("one registration makes one account, however often it is sent", async () => {
  const input = { requestId: randomUUID(), displayName: "Cleo", password: TEST_PASSWORD };
  const [first, second] = await Promise.all([api.register(input), api.register(input)].map(settle));
  expect([first, second].filter(Boolean)).not.toHaveLength(0);
  const third = await api.register(input);
  const accounts = [...service.hub.tables.account.entries()];
  expect(accounts.filter(([, , { displayName }]) => displayName === "Cleo")).toHaveLength(1);
  await expect(
    api.register({ ...input, requestId: randomUUID(), displayName: "CLEO" }),
  ).rejects.toMatchObject({ serverCode: "DISPLAY_NAME_TAKEN" });
  expect((await signIn(third.user.username)).serverOrigin).toBe(TEST_ORIGIN);
});

const settle = <Value>(promise: Promise<Value>) => promise.catch(() => undefined);

test.each([
  ["Ben\u200b", 409],
  ["B\u00aden", 409],
  ["Ben\ufff9", 409],
  ["\uff22en", 409],
  ["\u202eBen", 409],
  ["Be\u0000n", 400],
  ["\u3164", 400],
  ["Ben 👩\u200d👧", 200],
])("the name %j is answered with %i", async (displayName, status) => {
  const body = JSON.stringify({ requestId: randomUUID(), displayName, password: TEST_PASSWORD });
  const answer = await service.fetch(`${TEST_ORIGIN}/v1/auth/register`, { method: "POST", body });
  expect(answer.status).toBe(status);
});

test("a request that is refused takes nothing back of what others change in the same moment", async () => {
  const post = (user: TestUser, path: string, body: object) => {
    const headers = { authorization: `Bearer ${user.auth.accessToken}` };
    const init = { method: "POST", headers, body: JSON.stringify(body) };
    return service.fetch(TEST_ORIGIN + path, init);
  };
  const { username } = ann.auth.user;
  const noChat = { conversationId: "none", recipient: { kind: "group", id: "none" } };
  for (const [path, body] of [
    ["/v1/account/profile", {}],
    ["/v1/message-pins/set", {}],
    ["/v1/message-pins/list", noChat],
  ] as const) {
    const refused = post(ben, path, body);
    const changed = await post(ann, "/v1/account/profile", { username, displayName: path });
    expect([changed.status, (await refused).ok]).toEqual([200, false]);
    expect(service.hub.account(ann.id)?.displayName).toBe(path);
  }
});

test.each([
  ["a phone", 3650, {}],
  ["a browser", 30, { origin: TEST_ORIGIN }],
])("the sign-in of %s lasts %i days", async (_, days, headers) => {
  const body = JSON.stringify({ username: "Ann", password: TEST_PASSWORD });
  const init = { method: "POST", headers: new Headers(headers), body };
  const answer = await service.fetch(`${TEST_ORIGIN}/v1/auth/login`, init);
  const { expiresAt } = await answer.json();
  expect(Math.round((expiresAt - Date.now()) / 86_400_000)).toBe(days);
});

test("a device hears that it was signed out once that is saved", async () => {
  const { hub } = service;
  for (const session of sessionsOf(hub, ben.id)) revokeSession(hub, session);
  hub.takeBack();
  await ann.send({ user: ben.id }, "Still there?");
  await ben.next("OnRecvNewMessages");
  expect(ben.names()).not.toContain("OnKickedOffline");
  for (const session of sessionsOf(hub, ben.id)) revokeSession(hub, session);
  hub.save();
  await ben.next("OnKickedOffline");
});

test("a request that was begun before the sign-out changes nothing after it", async () => {
  const { username } = ann.auth.user;
  const headers = { authorization: `Bearer ${ann.auth.accessToken}` };
  const signedOut = service.fetch(`${TEST_ORIGIN}/v1/auth/logout`, { method: "POST", headers });
  const body = new ReadableStream({
    async start(controller) {
      await signedOut;
      controller.enqueue(Buffer.from(JSON.stringify({ username, displayName: "Anna" })));
      controller.close();
    },
  });
  const init = { method: "POST", headers, body, duplex: "half" };
  const answer = await service.fetch(`${TEST_ORIGIN}/v1/account/profile`, init as RequestInit);
  expect(answer.status).toBe(401);
  expect(service.hub.account(ann.id)?.displayName).toBe("Ann");
});

test("a saved login comes back, until the password changes elsewhere", async () => {
  const ticket = api.captureSessionResumeTicket();
  const later = createApiClient({
    serverOrigin: TEST_ORIGIN,
    allowInsecureHttp: true,
    platform: "android",
    fetch: service.fetch,
  });
  const { auth } = await later.restoreSession(ticket);
  expect(auth.user.displayName).toBe("Ann");
  const other = await signIn("Ann");
  await expect(
    other.changePassword({ currentPassword: "wrong horse", newPassword: "new password" }),
  ).rejects.toMatchObject({ serverCode: "CURRENT_PASSWORD_INVALID" });
  await other.changePassword({ currentPassword: TEST_PASSWORD, newPassword: "new password" });
  await expect(later.me()).rejects.toMatchObject({ serverCode: "AUTH_EXPIRED" });
  // No reference to anything in the log: there is nothing.
  const refused = { serverCode: "AUTH_INVALID_CREDENTIALS", requestId: undefined };
  await expect(signIn("Ann")).rejects.toMatchObject(refused);
  await signIn("ann", "new password");
});

test("no call of the messaging service passes for a change of the password", async () => {
  const requestId = randomUUID();
  const caller = { userID: ann.id, operationID: "" };
  runCall(service.hub, caller, "removeBlack", ben.id, `password ${requestId}`);
  const guess = { currentPassword: "wrong horse", newPassword: TEST_PASSWORD };
  await expect(api.changePassword(guess, undefined, requestId)).rejects.toMatchObject({
    serverCode: "CURRENT_PASSWORD_INVALID",
  });
});

test("friends hear of nothing where nothing changes, and not without end", async () => {
  ben.events.length = 0;
  const { username } = await api.removeAvatar();
  while (service.hub.allowance.take(ann.id, "texts", 100_000));
  await expect(api.updateProfile({ username, displayName: "Anne" })).rejects.toMatchObject({
    serverCode: "RATE_LIMITED",
  });
  await ben.im.isJoinGroup("other");
  expect(ben.names()).toEqual([]);
});

test("profile, settings and devices are kept and shown", async () => {
  const { user } = await api.getAccountProfile();
  await api.updateProfile({ username: user.username, displayName: "Anna" });
  expect((await ben.next("OnFriendInfoChanged")).payload).toMatchObject({ nickname: "Anna" });
  await expect(
    api.updateProfile({ username: "someone_else", displayName: "Anna" }),
  ).rejects.toMatchObject({ serverCode: "USERNAME_IMMUTABLE" });

  await api.changeAccountPreference({ section: "privacy", key: "discoverable", value: false });
  expect((await api.getAccountPreferences()).privacy.discoverable).toBe(false);
  const bensApi = await signIn("Ben");
  await expect(bensApi.findUser(user.username)).rejects.toMatchObject({
    serverCode: "USER_NOT_FOUND",
  });

  const first = await api.listDevices({ limit: 1 });
  const cursor = first.nextCursor ?? "";
  const second = await api.listDevices({ limit: 1, cursor });
  const devices = [...first.items, ...second.items];
  expect(devices.map(({ current }) => current).sort()).toEqual([false, true]);
});

test("new rules ask for consent; reports and deletion requests are taken once", async () => {
  expect(await api.safety.policy()).toMatchObject({ revision: 0, policy: null });
  const texts = { operator: "Ann", terms: "Be kind" };
  const rest = { contactEmail: "", privacyUrl: "", deletionUrl: "", privacy: "", retention: "" };
  const more = { deletionInstructions: "", dataDisclosure: "" };
  publishPolicy(service.hub, { ...texts, ...rest, ...more });
  expect(await api.safety.consent()).toEqual({ requiredRevision: 1, acceptedRevision: 0 });
  expect(await api.safety.accept(1)).toEqual({ requiredRevision: 1, acceptedRevision: 1 });

  const target = { kind: "user" as const, userId: ben.id };
  const report = { requestId: randomUUID(), target, reason: "spam" as const, details: "Ads" };
  const { id } = await api.safety.report(report);
  expect((await api.safety.report(report)).id).toBe(id);
  expect((await api.safety.reports()).items).toMatchObject([{ id, status: "open" }]);

  // What was said is kept, since it may be gone when somebody looks.
  const said = await ben.send({ user: ann.id }, "Buy my ads");
  const conversationId = directConversationID(ann.id, ben.id);
  const message = {
    kind: "message" as const,
    conversation: { conversationId, recipient: { kind: "user" as const, id: ben.id } },
    message: {
      clientMsgId: said.clientMsgID,
      serverMsgId: said.serverMsgID,
      sequence: said.seq,
    },
  };
  const kept = await api.safety.report({ ...report, requestId: randomUUID(), target: message });
  expect(kept.evidence).toMatch(/^Ben \(.*: Buy my ads$/);

  const proof = { id: randomUUID(), secret: "s".repeat(64) };
  const request = { ...proof, confirm: "DELETE" as const };
  await expect(
    api.safety.requestDeletion({ ...request, password: "wrong horse" }),
  ).rejects.toMatchObject({ serverCode: "AUTH_INVALID_CREDENTIALS" });
  await api.safety.requestDeletion({ ...request, password: TEST_PASSWORD });
  expect(await api.safety.deletionStatus(proof)).toMatchObject({ status: "requested" });
});

test("whoever was removed from a group can report what was said there before, and nothing else", async () => {
  const groupID = "g";
  const groupInfo = { groupID, groupName: "Chess", groupType: 2, ex: "" };
  await ben.im.createGroup({ memberUserIDs: [ann.id], groupInfo });
  const recipient = { kind: "group" as const, id: groupID };
  const conversation = { conversationId: `group_${groupID}`, recipient };
  const report = (said: Awaited<ReturnType<TestUser["send"]>>) => {
    const { clientMsgID: clientMsgId, serverMsgID: serverMsgId, seq: sequence } = said;
    const message = { clientMsgId, serverMsgId, sequence };
    const target = { kind: "message" as const, conversation, message };
    const reason = "harassment" as const;
    return api.safety.report({ requestId: randomUUID(), target, reason, details: "" });
  };
  const before = await ben.send({ group: groupID }, "You fool");
  await ben.im.kickGroupMember({ groupID, userIDList: [ann.id], reason: "" });
  const after = await ben.send({ group: groupID }, "She is gone");
  expect((await report(before)).evidence).toMatch(/: You fool$/);
  const { clientMsgID } = before;
  await ben.im.revokeMessage({ conversationID: `group_${groupID}`, clientMsgID });
  expect((await report(before)).evidence).toMatch(/^Ben \(.*, changed since$/);
  await expect(report(after)).rejects.toMatchObject({ serverCode: "SAFETY_NOT_FOUND" });
  await expect(api.listMessagePins(conversation)).rejects.toMatchObject({ status: 403 });
});

test("blocks, shared groups and the directory", async () => {
  await ann.im.addBlack({ toUserID: ben.id, ex: "" });
  expect(await api.getPeerRelationship(ben.id)).toEqual({ isFriend: true, isBlocked: true });
  expect((await api.listBlockedUsers({ limit: 10 })).items).toMatchObject([{ userId: ben.id }]);

  const cleo = await service.user("Cleo");
  await ann.im.addBlack({ toUserID: cleo.id, ex: "" });
  const { nextCursor: afterBen = "" } = await api.listBlockedUsers({ limit: 1 });
  await ann.im.removeBlack(ben.id);
  const left = await api.listBlockedUsers({ limit: 1, cursor: afterBen });
  expect(left).toEqual({ items: [{ userId: cleo.id, displayName: "Cleo" }] });

  for (const groupID of ["one", "two"]) {
    const groupInfo = { groupID, groupName: groupID, groupType: 2, ex: "" };
    await ann.im.createGroup({ memberUserIDs: [ben.id], groupInfo });
  }
  const shared = await api.listMutualGroups({ peerUserId: ben.id, limit: 1 });
  const { nextCursor: cursor } = shared;
  const others = await api.listMutualGroups({ peerUserId: ben.id, limit: 1, cursor });
  expect([...shared.items, ...others.items].map(({ id }) => id)).toEqual(["one", "two"]);

  expect((await api.listPublicGroups({ limit: 10 })).items).toEqual([]);
  const visibility = await api.getGroupVisibility("one");
  await api.setGroupVisibility({ ...visibility, isPublic: true });
  expect((await api.listPublicGroups({ limit: 10 })).items).toMatchObject([{ id: "one" }]);
  const bensApi = await signIn("Ben");
  await expect(
    bensApi.setGroupVisibility({ ...visibility, revision: 1, isPublic: false }),
  ).rejects.toMatchObject({ serverCode: "GROUP_FORBIDDEN" });
});

test("who joins later reads as much as the group allows", async () => {
  const cleo = await service.user("Cleo");
  await service.befriend(ann, cleo);
  const groupInfo = { groupID: "g", groupName: "g", groupType: 2, ex: "" };
  await ann.im.createGroup({ memberUserIDs: [ben.id], groupInfo });
  await ann.send({ group: "g" }, "Before Cleo");
  const settings = await api.getGroupHistoryPolicy("g");
  await api.setGroupHistoryPolicy({ ...settings, policy: { mode: "none" } });
  const cleosApi = await signIn("Cleo");
  const none = { groupId: "g", minSequence: 2, maxSequence: 1, sinceMs: 0 };
  expect(await cleosApi.getGroupHistoryWindow("g")).toEqual(none);

  // The clock goes back: what was written before seems to come later.
  Object.assign(service.hub, { now: () => Date.now() - 3_600_000 });
  await ann.im.inviteUserToGroup({ groupID: "g", userIDList: [cleo.id], reason: "" });
  const [member] =
    (await ann.im.getSpecifiedGroupMembersInfo({ groupID: "g", userIDList: [cleo.id] })) ?? [];
  const open = { groupId: "g", minSequence: 0, maxSequence: 0 };
  const sinceThen = { ...open, minSequence: 3, sinceMs: member?.joinTime };
  expect(await cleosApi.getGroupHistoryWindow("g")).toEqual(sinceThen);
  expect(await api.getGroupHistoryWindow("g")).toEqual({ ...open, sinceMs: 0 });
  const { messageList } = await cleo.im.getAdvancedHistoryMessageList({
    conversationID: "group_g",
    startClientMsgID: "",
    count: 20,
    viewType: 0,
  });
  expect(messageList.map(({ contentType }) => contentType)).toEqual([1509]);
});

test("a group can show its history since a day before 1970", async () => {
  const groupInfo = { groupID: "g", groupName: "g", groupType: 2, ex: "" };
  await ann.im.createGroup({ memberUserIDs: [], groupInfo });
  const settings = await api.getGroupHistoryPolicy("g");
  await api.setGroupHistoryPolicy({ ...settings, policy: { mode: "since", date: "1900-01-01" } });
  await ann.im.inviteUserToGroup({ groupID: "g", userIDList: [ben.id], reason: "" });
  const window = await (await signIn("Ben")).getGroupHistoryWindow("g");
  expect(window).toEqual({ groupId: "g", minSequence: 0, maxSequence: 0, sinceMs: 0 });
});

test("who comes back to a group reads on, though its clock was a day ahead before", async () => {
  const ahead = Date.now() + 86_400_000;
  Object.assign(service.hub, { now: () => ahead });
  const groupInfo = { groupID: "g", groupName: "g", groupType: 2, ex: "" };
  await ann.im.createGroup({ memberUserIDs: [], groupInfo });
  const settings = await api.getGroupHistoryPolicy("g");
  await api.setGroupHistoryPolicy({ ...settings, policy: { mode: "none" } });
  const invite = () => ann.im.inviteUserToGroup({ groupID: "g", userIDList: [ben.id], reason: "" });
  await invite();
  Object.assign(service.hub, { now: Date.now });
  await ben.im.quitGroup("g");
  await invite();
  await ann.send({ group: "g" }, "Welcome back");
  const { messageList } = await ben.im.getAdvancedHistoryMessageList({
    conversationID: "group_g",
    startClientMsgID: "",
    count: 20,
    viewType: 0,
  });
  expect(messageList.map(({ contentType }) => contentType)).toEqual([1509, 101]);
});

test("pins show their message until it is gone", async () => {
  const sent = await ann.send({ user: ben.id }, "Remember this");
  const conversationId = `direct_${[ann.id, ben.id].sort().join("_")}`;
  const recipient = { kind: "user" as const, id: ben.id };
  const { clientMsgID: clientMsgId, serverMsgID: serverMsgId, seq: sequence } = sent;
  const message = { clientMsgId, serverMsgId, sequence };
  const chat = { conversationId, recipient };
  await api.setMessagePin({ ...chat, message, visibility: "personal" });
  await api.setMessagePin({ ...chat, message, visibility: "shared" });
  const mine = await api.listMessagePins(chat);
  expect(mine.items).toMatchObject([
    { preview: "Remember this", available: true },
    { preview: "Remember this", available: true },
  ]);
  const bensApi = await signIn("Ben");
  const bensChat = { conversationId, recipient: { kind: "user" as const, id: ann.id } };
  expect((await bensApi.listMessagePins(bensChat)).items).toHaveLength(1);
  await ann.im.revokeMessage({ conversationID: conversationId, clientMsgID: clientMsgId });
  const [pin] = (await bensApi.listMessagePins(bensChat)).items;
  expect(pin).toMatchObject({ preview: "", available: false });
  await ann.im.addBlack({ toUserID: ben.id, ex: "" });
  const removal = { ...bensChat, id: pin?.id ?? "" };
  await expect(bensApi.removeMessagePin(removal)).rejects.toMatchObject({ status: 403 });
  expect((await bensApi.listMessagePins(bensChat)).canManageShared).toBe(false);
  await ann.im.removeBlack(ben.id);
  await bensApi.removeMessagePin(removal);
  expect((await api.listMessagePins(chat)).items).toHaveLength(1);
});

test("a pinned card keeps as much of a long name as fits", async () => {
  const instanceId = service.hub.shownInstanceId;
  const displayName = "Александр Сергеевич Пушкин";
  const link = contactShareLink({ instanceId, userId: ben.id, displayName });
  const sent = await ann.send({ user: ben.id }, link);
  const conversationId = directConversationID(ann.id, ben.id);
  const chat = { conversationId, recipient: { kind: "user" as const, id: ben.id } };
  const { clientMsgID: clientMsgId, serverMsgID: serverMsgId, seq: sequence } = sent;
  const message = { clientMsgId, serverMsgId, sequence };
  await api.setMessagePin({ ...chat, message, visibility: "personal" });
  const [pin] = (await api.listMessagePins(chat)).items;
  expect(messagePinText(pin, "en")).toBe("Contact card · Александр Сергеевич");
});

test("a pinned photo comes without words: the app has them in every language", async () => {
  const element = { data: "{}", extension: "velmar.image.v1", description: "[图片]" };
  const photo = await ann.im.createCustomMessage(element);
  const target = { recvID: ben.id, groupID: "" };
  const sent = await ann.im.sendMessage({ ...target, message: photo });
  const conversationId = directConversationID(ann.id, ben.id);
  const chat = { conversationId, recipient: { kind: "user" as const, id: ben.id } };
  const { clientMsgID: clientMsgId, serverMsgID: serverMsgId, seq: sequence } = sent;
  const message = { clientMsgId, serverMsgId, sequence };
  await api.setMessagePin({ ...chat, message, visibility: "personal" });
  expect((await api.listMessagePins(chat)).items).toMatchObject([{ available: true, preview: "" }]);
});

test("what others pin leaves one's own pins where they are", async () => {
  const { clientMsgID: clientMsgId, ...sent } = await ann.send({ user: ben.id }, "Mine: 50%");
  const conversationId = `direct_${[ann.id, ben.id].sort().join("_")}`;
  const chat = { conversationId, recipient: { kind: "user" as const, id: ben.id } };
  const message = { clientMsgId, serverMsgId: sent.serverMsgID, sequence: sent.seq };
  const pin = { ...message, pinnedBy: ben.id, visibility: "shared" as const };
  for (let at = 0; at < 100; at += 1) {
    const pinnedAtMs = Date.now() + at * 1000;
    service.hub.store.put("pin", conversationId, randomUUID(), { ...pin, pinnedAtMs });
  }
  await api.setMessagePin({ ...chat, message, visibility: "personal" });
  const { items } = await api.listMessagePins(chat);
  expect(items).toHaveLength(100);
  expect(items.at(-1)).toMatchObject({ visibility: "personal", preview: "Mine: 50%" });
});

test("presence shows as much as each account shares", async () => {
  const cleo = await service.register("Cleo");
  const ids = [ben.id, cleo.im.userId];
  expect((await api.getPresence(ids)).items).toEqual([
    { userId: ben.id, status: "online" },
    { userId: cleo.im.userId, status: "offline", lastSeenAtMs: null },
  ]);
  const bensApi = await signIn("Ben");
  const change = { section: "privacy", key: "sharePresence", value: false } as const;
  await bensApi.changeAccountPreference(change);
  expect((await api.getPresence([ben.id])).items).toEqual([{ userId: ben.id, status: "recently" }]);
});

test("a phone that rests in a pocket stays connected, and its owner is not shown as online", async () => {
  const presence = async () => (await api.getPresence([ben.id])).items[0];
  const look = async (isInBackground: boolean) => {
    await ben.im.setAppBackgroundStatus(isInBackground);
    await ben.im.networkStatusChanged(false);
  };
  await look(true);
  const away = { userId: ben.id, status: "offline", lastSeenAtMs: expect.any(Number) };
  await expect.poll(presence).toEqual(away);
  const putAway = await presence();
  await ann.send({ user: ben.id }, "Are you there?");
  expect(await presence()).toEqual(putAway);
  // It finds another network.
  await new Promise((resolve) => setTimeout(resolve, 10));
  service.hub.connections.cut(ben.id);
  await expect.poll(() => service.hub.connections.isOnline(ben.id)).toBe(true);
  await expect.poll(presence).toEqual(putAway);
  await look(false);
  await expect.poll(presence).toMatchObject({ status: "online" });
});

test("folders change from the revision they were read at, each request once", async () => {
  const folder = { id: randomUUID(), name: "Family", targets: [{ kind: "user", id: ben.id }] };
  const change = { type: "save-folder", folder };
  const mutation = { requestId: randomUUID(), expectedRevision: 0, change };
  const update = api.updateChatOrganization as (input: unknown) => Promise<unknown>;
  expect(await update(mutation)).toMatchObject({ appliedRevision: 1, replayed: false });
  expect(await update(mutation)).toMatchObject({ appliedRevision: 1, replayed: true });
  await expect(
    update({ ...mutation, change: { type: "delete-folder", folderId: folder.id } }),
  ).rejects.toMatchObject({ serverCode: "CHAT_ORGANIZATION_REQUEST_REUSED" });
  await expect(update({ ...mutation, requestId: randomUUID() })).rejects.toMatchObject({
    serverCode: "CHAT_ORGANIZATION_CONFLICT",
  });
  expect((await api.getChatOrganization()).folders).toMatchObject([{ name: "Family" }]);

  // Icons that no picture needs.
  const large = (name: string) => ({
    id: randomUUID(),
    name,
    targets: [],
    icon: `/9j/${"A".repeat(87_000)}`,
  });
  const folders = Array.from({ length: 57 }, (_, at) => large(`${at}`));
  service.hub.store.put("organization", ann.id, "", { revision: 2, folders, notes: [] });
  const next = { requestId: randomUUID(), expectedRevision: 2 };
  await expect(
    update({ ...next, change: { type: "save-folder", folder: large("One more") } }),
  ).rejects.toMatchObject({ serverCode: "CHAT_ORGANIZATION_LIMIT_EXCEEDED" });
  await update({ ...next, change: { type: "delete-folder", folderId: folders[0]?.id } });
});

test("a device registers for notifications and takes it back", async () => {
  const identity = {
    installationId: randomUUID(),
    appId: "com.example.chat",
    provider: "fcm" as const,
    environment: "production" as const,
  };
  // The client takes one request for a device at a time, to its very end.
  const ended = () => new Promise((resolve) => setTimeout(resolve));
  const { callerSessionId } = await api.getPushDevice(identity);
  await ended();
  const request = { ...identity, requestId: randomUUID(), expectedSessionId: callerSessionId };
  // As many as an account may have, of sign-ins that have ended.
  for (let at = 0; at < 64; at += 1) {
    const binding = { sessionId: randomUUID() } as PushDeviceRow["binding"];
    service.hub.store.put("pushDevice", ann.id, `old ${at}`, { binding });
  }
  const registration = { ...request, expectedRevision: 0, token: "token-of-the-device" };
  expect((await api.registerPushDevice(registration)).binding.state).toBe("registered");
  await ended();
  expect((await api.registerPushDevice(registration)).replayed).toBe(true);
  await ended();
  const revocation = { ...request, requestId: randomUUID(), expectedRevision: 1 };
  expect((await api.revokePushDevice(revocation)).binding.state).toBe("revoked");
  await ended();
  // Each change is remembered for a day.
  while (service.hub.allowance.take(ann.id, "texts", 0));
  const another = { ...registration, requestId: randomUUID(), expectedRevision: 2 };
  await expect(api.registerPushDevice(another)).rejects.toMatchObject({
    serverCode: "RATE_LIMITED",
  });
});

test.each([
  ["a redirect", { redirect: "http://localhost/" }, "NETWORK_ERROR"],
  ["no JSON", { body: "<html>" }, "INVALID_RESPONSE"],
  ["an ended session", { status: 401, code: "AUTH_EXPIRED" }, "HTTP_ERROR"],
  ["a lost answer", { loseAnswer: true }, "NETWORK_ERROR"],
])("a test can provoke %s", async (_what, change, code) => {
  service.hub.switches.set({ on: "GET /v1/account/preferences", ...change });
  await expect(api.getAccountPreferences()).rejects.toMatchObject({ code });
});

test("a test can provoke another identity", async () => {
  service.hub.switches.instanceId = randomUUID();
  await expect(api.safety.policy()).rejects.toMatchObject({ code: "INVALID_RESPONSE" });
});
