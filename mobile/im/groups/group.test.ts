import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { GroupMember } from "../../../core/social/groupMembers";
import type { GroupDetails } from "../../../core/social/groupRecords";
import { createTestService, type TestService } from "../../../e2e/testService";
import { NativeGroupWorkflowStore } from "../../groups/workflow/NativeGroupWorkflowStore";
import { befriend, type Person, signUp, start } from "../peopleFixtures";

let service: TestService;
let ann: Person;
let ben: Person;
let cleo: Person;
let group: GroupDetails;

beforeEach(async () => {
  service = createTestService();
  [ann, ben, cleo] = await Promise.all([
    signUp(service, "Ann"),
    signUp(service, "Ben"),
    signUp(service, "Cleo"),
  ]);
  await befriend(ann, ben);
  group = await create(ann, "Hiking", [ben]);
});
afterEach(async () => {
  await Promise.all([ann, ben, cleo].map((person) => person.session.logout()));
  await service.close();
});

async function create(owner: Person, name: string, members: Person[]): Promise<GroupDetails> {
  const input = {
    clientRequestId: crypto.randomUUID(),
    name,
    memberUserIds: members.map((member) => member.id),
  };
  const created = await owner.session.createGroup(input);
  expect(await owner.im.createGroup(input)).toEqual(created);
  return details(owner, created.id);
}

/** Readings that a change of the group cuts through are refused; people load again. */
function details(person: Person, groupId = group.id): Promise<GroupDetails> {
  return vi.waitFor(() => person.session.getGroupDetails(groupId));
}

async function member(person: Person, of: Person): Promise<GroupMember> {
  const [entry] = await vi.waitFor(() =>
    person.session.lookupGroupMembers({ groupId: group.id, userIds: [of.id] }),
  );
  if (entry?.state !== "member") throw new Error("Not a member");
  return entry.member;
}

const operation = () => ({ groupId: group.id, clientOperationId: crypto.randomUUID() });

it("an operation goes through although other groups change in the middle of its readings", async () => {
  const interruptions: (() => Promise<void>)[] = [];
  const library: TestService["library"] = (store) => {
    const made = service.library(store);
    const read = made.getSpecifiedGroupsInfo.bind(made);
    made.getSpecifiedGroupsInfo = async (...request) => {
      const groups = await read(...request);
      await interruptions.shift()?.();
      return groups;
    };
    return made;
  };
  const dora = await signUp({ ...service, library }, "Dora");
  await befriend(dora, ben);
  await befriend(cleo, dora);
  const { id: groupId } = await create(dora, "Chess", [ben]);
  const noisy = await create(cleo, "Noisy", [dora]);
  const [found] = await vi.waitFor(() =>
    dora.session.lookupGroupMembers({ groupId, userIds: [ben.id] }),
  );
  if (found?.state !== "member") throw new Error("Not a member");

  const nothing = async () => undefined;
  const change = async () => {
    const { groupsRevision } = dora.session.snapshot;
    const clientOperationId = crypto.randomUUID();
    const name = `Noisy ${groupsRevision}`;
    await cleo.session.updateGroupInfo({ groupId: noisy.id, clientOperationId, name });
    await dora.until((snapshot) => snapshot.groupsRevision > groupsRevision);
  };
  interruptions.push(change, nothing, nothing, change, nothing, change);
  const { userId, joinedAtMs } = found.member;
  const clientOperationId = crypto.randomUUID();
  await dora.session.setGroupMemberRole({
    ...{ groupId, userId, joinedAtMs, clientOperationId },
    role: "admin",
  });
  expect(interruptions).toEqual([]);
  await dora.session.logout();
});

it("members write, and mention each other", async () => {
  const recipient = { kind: "group" as const, id: group.id };
  const chat = await ann.session.openConversation(recipient);
  const mentions = [{ kind: "user" as const, userId: ben.id, displayName: "Ben" }];
  const draft = { conversationId: chat.id, recipient, text: "@Ben hello", mentions };
  const sent = await ann.session.sendText(draft);
  const received = await ben.until(() =>
    ben.session.messageById(sent.conversationId, sent.clientMsgId),
  );
  expect(received).toMatchObject({ text: "@Ben hello", mentions, senderName: "Ann" });
  const edited = await vi.waitFor(async () => {
    const own = ann.session.messageById(sent.conversationId, sent.clientMsgId);
    if (own?.kind !== "text" || !own.sequence) throw new Error("No sequence yet");
    return ann.session.editTextMessage(own, "@Ben good morning");
  });
  expect(edited).toMatchObject({ editRevision: 1, mentions });
});

it("its owner names, mutes, promotes and hands it over", async () => {
  const { createdAtMs: groupCreatedAtMs } = group;
  await ann.session.updateGroupInfo({ ...operation(), name: "Climbing", joinRule: "direct" });
  expect(await details(ben)).toMatchObject({ name: "Climbing", joinRule: "direct" });
  await ann.session.updateGroupInfo({ ...operation(), groupCreatedAtMs, hideMemberList: true });
  await ann.session.setGroupMute({ ...operation(), groupCreatedAtMs, muted: true });
  expect(await details(ben)).toMatchObject({ status: "muted", hideMemberList: true });
  await ann.session.setGroupMute({ ...operation(), groupCreatedAtMs, muted: false });

  const { joinedAtMs } = await member(ann, ben);
  const target = { userId: ben.id, joinedAtMs };
  await ann.session.setGroupMemberMute({ ...operation(), ...target, mutedSeconds: 60 });
  expect((await member(ann, ben)).muteUntilMs).toBeGreaterThan(Date.now());
  await ann.session.setGroupMemberMute({ ...operation(), ...target, mutedSeconds: "permanent" });
  await ann.session.setGroupMemberMute({ ...operation(), ...target, mutedSeconds: 0 });
  expect(await member(ann, ben)).not.toHaveProperty("muteUntilMs");

  await ann.session.setGroupMemberRole({ ...operation(), ...target, role: "admin" });
  await ben.session.setGroupMemberNickname({ ...operation(), ...target, nickname: "Benny" });
  expect(await member(ann, ben)).toMatchObject({ role: "admin", displayName: "Benny" });
  await ann.session.transferGroupOwner({ ...operation(), ...target, groupCreatedAtMs });
  expect(await details(ben)).toMatchObject({ ownerUserId: ben.id });
});

it("blanks and marks that nobody sees are left out of a name", async () => {
  const { session } = ann;
  const create = (name: string) =>
    session.createGroup({ clientRequestId: crypto.randomUUID(), name, memberUserIds: [ben.id] });
  expect(await create("Boat \t  club")).toMatchObject({ name: "Boat club" });
  await session.updateGroupInfo({ ...operation(), name: "\u2068Row\u2069\tboats" });
  expect(await details(ben)).toMatchObject({ name: "Row boats" });
});

it("a name that the server refuses is refused in words, and no group is in doubt", async () => {
  const refused = { serverCode: "VALIDATION_ERROR", status: 400 };
  const name = "Hiking\u0007";
  const creation = { clientRequestId: crypto.randomUUID(), name, memberUserIds: [ben.id] };
  await expect(ann.session.createGroup(creation)).rejects.toMatchObject(refused);
  const edit = ann.session.updateGroupInfo({ ...operation(), name });
  await expect(edit).rejects.toMatchObject(refused);
  expect(ann.session.getGroupMutationState(group.id)).toMatchObject({ state: "unconfirmed" });
});

it("people ask to join, are let in, found, removed, and leave", async () => {
  const preview = await details(cleo);
  expect(preview).toMatchObject({ membership: "not-joined", selfMember: null, name: "Hiking" });
  const asked: unknown[] = [];
  ann.im.subscribeApplications((application) => asked.push(application));
  const groupCreatedAtMs = preview.createdAtMs;
  await cleo.session.requestJoinGroup({ ...operation(), groupCreatedAtMs, message: "May I?" });
  await vi.waitFor(() => expect(asked).toMatchObject([{ applicantId: cleo.id }]));

  const open = await vi.waitFor(() =>
    ann.session.listGroupApplications({
      direction: "incoming",
      groupId: group.id,
      status: "pending",
      limit: 10,
    }),
  );
  expect(open.items).toMatchObject([{ applicant: { userId: cleo.id }, message: "May I?" }]);
  const [{ requestId = "", requestedAtMs } = { requestedAtMs: 0 }] = open.items;
  const application = { applicantUserId: cleo.id, requestId, requestedAtMs };
  const answer = { ...operation(), application, decision: "accept" as const };
  await vi.waitFor(() => ann.session.respondGroupApplication(answer));
  expect(await details(cleo)).toMatchObject({ membership: "joined", memberCount: 3 });

  const search = { groupId: group.id, limit: 10, query: "cle" };
  const found = await vi.waitFor(() => ann.session.listGroupMembers(search));
  expect(found.items).toMatchObject([{ userId: cleo.id }]);

  const { joinedAtMs } = await member(ann, cleo);
  await ann.session.removeGroupMember({ ...operation(), userId: cleo.id, joinedAtMs });
  expect(await details(cleo)).toMatchObject({ membership: "not-joined" });

  await ben.session.quitGroup(group.id);
  await expect(ann.im.quitGroup(group.id)).rejects.toThrow("当前成员不能退出此群。");
  await ann.session.dismissGroup(group.id);
  expect(await details(ann)).toMatchObject({ status: "dismissed", membership: "not-joined" });
});

it("finds a member in small letters, whatever the alphabet", async () => {
  const { userId, joinedAtMs } = await member(ann, ben);
  const named = { userId, joinedAtMs, nickname: "Ольга" };
  await ann.session.setGroupMemberNickname({ ...operation(), ...named });
  const search = { groupId: group.id, limit: 10, query: "оль" };
  const found = await vi.waitFor(() => ann.session.listGroupMembers(search));
  expect(found.items).toMatchObject([{ userId }]);
});

it("of two who answer a request at once, one hears that the other has done it", async () => {
  const { joinedAtMs } = await member(ann, ben);
  const promotion = { userId: ben.id, joinedAtMs, role: "admin" as const };
  await ann.session.setGroupMemberRole({ ...operation(), ...promotion });
  const groupCreatedAtMs = group.createdAtMs;
  await cleo.session.requestJoinGroup({ ...operation(), groupCreatedAtMs, message: "" });
  const lookup = { groupId: group.id, applicantUserId: cleo.id };
  const asked = await vi.waitFor(() => ann.session.getGroupApplication(lookup));
  const { requestId = "", requestedAtMs = 0 } = asked ?? {};
  const application = { applicantUserId: cleo.id, requestId, requestedAtMs };

  const managers = [ann, ben].map(({ session }) => new NativeGroupWorkflowStore(session));
  const answers = managers.map(async (store) => {
    const input = { ...operation(), application, decision: "accept" as const };
    const isConfirmed = await store.run({ kind: "respond-application", input }, "Accept");
    const record = store.management.get(group.id).operation;
    const { state, error, observation } = record ?? {};
    const outcome = observation?.admissionOutcome;
    return { isConfirmed, state, error, outcome, isBlocked: store.blocked(group.id) };
  });
  const free = { error: "", isBlocked: false };
  expect((await Promise.all(answers)).sort((a, b) => +b.isConfirmed - +a.isConfirmed)).toEqual([
    { ...free, isConfirmed: true, state: "confirmed", outcome: undefined },
    { ...free, isConfirmed: false, state: "unconfirmed", outcome: "handled-by-other" },
  ]);
});

it("finds a request to join after the program was killed, and sends it no second time", async () => {
  const groupCreatedAtMs = group.createdAtMs;
  const request = { ...operation(), groupCreatedAtMs, message: "May I?" };
  service.hub.switches.set({ on: "joinGroup", delayMs: 60_000 });
  cleo.session.requestJoinGroup(request).catch(() => {});
  const pending = { direction: "incoming", groupId: group.id, limit: 10 } as const;
  const asked = () =>
    vi.waitFor(async () => {
      const { items } = await ann.session.listGroupApplications(pending);
      expect(items).toHaveLength(1);
      return items[0];
    });
  const first = await asked();

  cleo = await start(service, cleo.account);
  expect(cleo.session.getPendingGroupJoins()).toMatchObject([{ request: { groupId: group.id } }]);
  const check = await vi.waitFor(() =>
    cleo.session.reconcileGroupMutation({
      groupId: group.id,
      clientOperationId: request.clientOperationId,
    }),
  );
  expect(check).toMatchObject({ admissionOutcome: "waiting-approval" });
  expect(await asked()).toEqual(first);
});
