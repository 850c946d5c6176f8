import sharp from "sharp";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { parseGroupInvitation } from "../../../core/social/contacts/groupInvitationLink";
import type { GroupApplication } from "../../../core/social/groupApplicationRecords";
import type { GroupDetails } from "../../../core/social/groupRecords";
import { sendFriendInvitations } from "../../../core/social/workflows/friendInvitations";
import { GroupAvatarWorkflow } from "../../../core/social/workflows/GroupAvatarWorkflow";
import { openGroupInvitation } from "../../../core/social/workflows/openGroupInvitation";
import { createTestService, type TestService } from "../../../e2e/testService";
import { befriend, type Person, signUp, start } from "../../im/peopleFixtures";
import { NativeGroupWorkflowStore } from "./NativeGroupWorkflowStore";

let now: number;
let service: TestService;
let ann: Person;
let ben: Person;
let group: GroupDetails;

beforeEach(async () => {
  now = Date.now();
  service = createTestService({ now: () => now });
  [ann, ben] = await Promise.all([signUp(service, "Ann"), signUp(service, "Ben")]);
  await befriend(ann, ben);
  const created = await ann.session.createGroup({
    clientRequestId: crypto.randomUUID(),
    name: "Hiking",
    memberUserIds: [ben.id],
  });
  group = await details(ann, created.id);
});
afterEach(async () => {
  await Promise.all([ann, ben].map(({ session }) => session.logout()));
  await service.close();
});

/** Readings that a change of the group cuts through are refused; people load again. */
function details({ session }: Person, groupId = group.id): Promise<GroupDetails> {
  return vi.waitFor(() => session.getGroupDetails(groupId));
}

const operation = () => ({
  groupId: group.id,
  groupCreatedAtMs: group.createdAtMs,
  clientOperationId: crypto.randomUUID(),
});

it("a photo gets there although answers are lost and its preparation expires", async () => {
  const workflow = new GroupAvatarWorkflow(
    ann.account.api,
    ann.session,
    group.id,
    group.createdAtMs,
    () => crypto.randomUUID(),
  );
  const create = { width: 64, height: 64, channels: 3, background: "red" } as const;
  const bytes = new Uint8Array(await sharp({ create }).png().toBuffer());
  await workflow.select({ bytes, contentType: "image/png" });
  const save = async () => {
    await workflow.save();
    return workflow.snapshot.error?.code ?? workflow.snapshot.phase;
  };
  const { switches } = service.hub;
  switches.set({ on: /content$/, status: 503, times: 1 });
  expect(await save()).toBe("HTTP_ERROR");
  now += 3_600_000;
  expect(await save()).toBe("MEDIA_PREPARATION_EXPIRED");
  switches.set({ on: /content$/, loseAnswer: true, times: 1 });
  expect(await save()).toBe("NETWORK_ERROR");
  switches.set({ on: /retain$/, loseAnswer: true, times: 1 });
  expect(await save()).toBe("NETWORK_ERROR");
  expect(await save()).toBe("confirmed");
  expect((await details(ben)).avatar?.mediaId).toBe(workflow.snapshot.mediaId);
});

it("switches flipped in a row all arrive", async () => {
  const store = new NativeGroupWorkflowStore(ann.session);
  const saved = await Promise.all([
    store.saveSetting("groupMute", true, operation(), "Mute"),
    store.saveSetting("hideMemberList", true, operation(), "Hide"),
    store.saveSetting("disableGroupFriendRequests", true, operation(), "No requests"),
  ]);
  expect(saved).toEqual([true, true, true]);
  expect(await details(ben)).toMatchObject({
    status: "muted",
    hideMemberList: true,
    disableGroupFriendRequests: true,
  });
});

it("what the server refuses may be changed and sent again", async () => {
  const store = new NativeGroupWorkflowStore(ann.session);
  const drafts = [store.management.editor(group), store.admission.rule(group)];
  const input = { ...operation(), name: "Hiking\u0007" };
  for (const draft of drafts) draft.submittedOperationId = input.clientOperationId;
  expect(await store.run({ kind: "update-info", input }, "Update")).toBe(false);
  expect(drafts.map((draft) => draft.submittedOperationId)).toEqual([undefined, undefined]);
  expect(store.blocked(group.id)).toBe(false);
});

it("what was saved from a page that was left at once needs no review after the next operation", async () => {
  const store = new NativeGroupWorkflowStore(ann.session);
  const input = { ...operation(), name: "Rowing", joinRule: "direct" as const };
  store.management.editor(group).submittedOperationId = input.clientOperationId;
  store.admission.rule(group).submittedOperationId = input.clientOperationId;
  expect(await store.run({ kind: "update-info", input }, "Update")).toBe(true);
  await store.run({ kind: "group-mute", input: { ...operation(), muted: true } }, "Mute");
  expect(store.management.get(group.id).editor).toBeUndefined();
  expect(store.admission.get(group.id).rule).toBeUndefined();
});

it("an invitation whose first tap was cut off leads to the page that can check it", async () => {
  const rule = { ...operation(), groupCreatedAtMs: group.createdAtMs, joinRule: "direct" as const };
  await ann.session.updateGroupInfo(rule);
  const cleo = await signUp(service, "Cleo");
  const { instanceId } = ann.account.instance;
  const shared = { instanceId, groupId: group.id, name: "Hiking", presentation: "qr" } as const;
  const invitation = { ...shared, groupCreatedAtMs: group.createdAtMs };
  const tap = () => openGroupInvitation(cleo.session, invitation, crypto.randomUUID(), () => true);
  service.hub.switches.set({ on: "joinGroup", code: 1002, times: 1 });
  await expect(tap()).rejects.toThrow();
  expect(await tap()).toEqual({ kind: "application", groupId: group.id });
});

it("an invitation leads to a request, which is followed over a restart until it is answered", async () => {
  const { instanceId } = ann.account.instance;
  const shared = { instanceId, groupId: group.id, name: "Old", presentation: "qr" } as const;
  const invitation = { ...shared, groupCreatedAtMs: group.createdAtMs };
  let cleo = await signUp(service, "Cleo");
  await befriend(ann, cleo);
  const isSent = await sendFriendInvitations(ann.session, invitation, [cleo.id], () => {});
  expect(isSent).toBe(true);
  const received = await cleo.until(({ messages }) =>
    messages.flatMap((m) => (m.kind === "text" && parseGroupInvitation(m.text)) || []).at(0),
  );
  expect(received).toEqual({ ...invitation, name: "Hiking" });
  const open = () =>
    vi.waitFor(() => openGroupInvitation(cleo.session, received, crypto.randomUUID(), () => true));
  expect(await open()).toEqual({ kind: "application", groupId: group.id });

  const ask = (store: NativeGroupWorkflowStore) => {
    const input = { ...operation(), message: "May I?" };
    store.admission.get(group.id).joinOperationId = input.clientOperationId;
    return store.run({ kind: "join", input }, "Join");
  };
  const refused = new NativeGroupWorkflowStore(cleo.session);
  service.hub.switches.set({ on: "joinGroup", code: 1002, times: 1 });
  expect(await ask(refused)).toBe(false);
  const record = () => refused.management.get(group.id).operation;
  await refused.check(group.id);
  expect([record()?.state, refused.blocked(group.id)]).toEqual(["unconfirmed", true]);
  const { joinOperationId = "" } = refused.admission.get(group.id);
  expect(await refused.continueJoin(group.id, joinOperationId)).toBe(true);

  service.hub.switches.set({ on: "joinGroup", delayMs: 60_000 });
  void ask(refused);
  const pending = await vi.waitFor(async () => {
    const page = { direction: "incoming", groupId: group.id, limit: 10 } as const;
    const { items } = await ann.session.listGroupApplications(page);
    if (!items[0]?.requestId) throw new Error("Nobody asks");
    return items[0] as GroupApplication & { requestId: string };
  });
  cleo = await start(service, cleo.account);
  const restored = new NativeGroupWorkflowStore(cleo.session);
  const outcome = async () => {
    await restored.check(group.id);
    return restored.management.get(group.id).operation?.observation?.admissionOutcome;
  };
  expect([restored.admission.targetId, restored.blocked(group.id)]).toEqual([group.id, true]);
  expect([await outcome(), restored.blocked(group.id)]).toEqual(["waiting-approval", false]);

  const { applicant, requestId, requestedAtMs } = pending;
  const application = { applicantUserId: applicant.userId, requestId, requestedAtMs };
  const { groupId, clientOperationId } = operation();
  const managers = new NativeGroupWorkflowStore(ann.session);
  const input = { groupId, clientOperationId, application, decision: "accept" } as const;
  expect(await managers.run({ kind: "respond-application", input }, "Answer")).toBe(true);
  expect(await outcome()).toBe("joined");
  expect((await open()).kind).toBe("chat");
  await cleo.session.logout();
});

it("whoever answers a request a moment after another administrator is told just that", async () => {
  const cleo = await signUp(service, "Cleo");
  const step = () => ({ groupId: group.id, clientOperationId: crypto.randomUUID() });
  const [found] = await ann.session.lookupGroupMembers({ groupId: group.id, userIds: [ben.id] });
  if (found?.state !== "member") throw new Error("Not a member");
  const promotion = { userId: ben.id, joinedAtMs: found.member.joinedAtMs, role: "admin" } as const;
  await ann.session.setGroupMemberRole({ ...step(), ...promotion });
  await cleo.session.requestJoinGroup({ ...operation(), message: "" });
  const page = { direction: "incoming", groupId: group.id, limit: 10 } as const;
  const { items } = await vi.waitFor(() => ann.session.listGroupApplications(page));
  const [{ requestId = "", requestedAtMs } = { requestedAtMs: 0 }] = items;
  const application = { applicantUserId: cleo.id, requestId, requestedAtMs };

  const told = new Set<string | undefined>();
  const answers = [ann, ben].map(async ({ session }) => {
    const store = new NativeGroupWorkflowStore(session);
    const record = () => store.management.get(group.id).operation;
    store.subscribe(() => told.add(record()?.error || undefined));
    const input = { ...step(), application, decision: "accept" } as const;
    await store.run({ kind: "respond-application", input }, "Answer");
    return [record()?.observation?.admissionOutcome, store.blocked(group.id)];
  });
  expect(await Promise.all(answers)).toContainEqual(["handled-by-other", false]);
  expect([...told]).toEqual([undefined]);
  await cleo.session.logout();
});
