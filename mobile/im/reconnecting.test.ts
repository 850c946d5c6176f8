import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { TextMessage } from "../../core/messages/chatMessage";
import { createTestService, type TestService } from "../../e2e/testService";
import { befriend, type Person, signUp, start, textOf } from "./peopleFixtures";

let service: TestService;
let ann: Person;
let ben: Person;
let others: Person[] = [];

beforeEach(async () => {
  service = createTestService({ now: () => Date.now() });
  [ann, ben] = await Promise.all([signUp(service, "Ann"), signUp(service, "Ben")]);
  await befriend(ann, ben);
});
afterEach(async () => {
  await Promise.all([ann, ben, ...others].map((person) => person.session.logout()));
  others = [];
  await service.close();
});

/** Takes somebody's network away while others do something. */
async function away(person: Person, meanwhile: () => Promise<unknown>): Promise<void> {
  const { recoveryRevision } = person.session.snapshot;
  service.hub.switches.offline = true;
  service.hub.connections.cut(person.id);
  await person.until(({ phase }) => phase === "reconnecting");
  await meanwhile();
  service.hub.switches.offline = false;
  await person.until((now) => now.phase === "ready" && now.recoveryRevision > recoveryRevision);
}

async function write(from: Person, to: Person, text: string): Promise<TextMessage> {
  const recipient = { kind: "user" as const, id: to.id };
  const { id: conversationId } = await from.session.openConversation(recipient);
  return (await from.session.sendText({ conversationId, recipient, text })) as TextMessage;
}

async function anotherDevice(person: Person): Promise<Person> {
  const device = await start(service, person.account);
  others.push(device);
  await device.session.listConversations({ limit: 20 });
  return device;
}

it("a chat that was cleared elsewhere is cleared here, whatever was written since", async () => {
  const { conversationId } = await write(ben, ann, "Old");
  await ann.until(() => ann.texts().includes("Old"));
  const tablet = await anotherDevice(ann);
  await away(ann, async () => {
    await tablet.session.deleteConversation(conversationId);
    await write(ben, ann, "New");
  });
  await ann.until(() => ann.texts().includes("New") && !ann.texts().includes("Old"));
  const row = await ann.until(({ conversations }) =>
    conversations.find(({ latestMessage }) => latestMessage && textOf(latestMessage) === "New"),
  );
  expect(row).toMatchObject({ unreadCount: 1, historyCleared: false });
});

it("of requests that came while the connection was away, each list tells once it is back", async () => {
  const { id: groupID } = await ann.session.createGroup({
    clientRequestId: crypto.randomUUID(),
    name: "Hiking",
    memberUserIds: [ben.id],
  });
  const strangers = [await service.user("Cid"), await service.user("Dan")];
  const told: string[] = [];
  ann.im.subscribeApplications(({ target }) => told.push(target.kind));
  await away(ann, async () => {
    for (const { im } of strangers) {
      await im.addFriend({ toUserID: ann.id, reqMsg: "" });
      await im.joinGroup({ groupID, reqMsg: "", joinSource: 3, ex: "" });
    }
  });
  await expect.poll(() => told).toEqual(["friend-requests", "group-requests"]);
});

it("a request to join is told of although the line goes away while it is looked up", async () => {
  const { id: groupID } = await ann.session.createGroup({
    clientRequestId: crypto.randomUUID(),
    name: "Hiking",
    memberUserIds: [ben.id],
  });
  const cid = await service.user("Cid");
  const told: string[] = [];
  ann.im.subscribeApplications(({ target }) => told.push(target.kind));
  const on = "/group/get_specified_user_group_request_info";
  const asked = vi.spyOn(service.hub.switches, "take");
  service.hub.switches.set({ on, times: 1, delayMs: 200 });
  await cid.im.joinGroup({ groupID, reqMsg: "", joinSource: 3, ex: "" });
  await vi.waitFor(() => expect(asked).toHaveBeenCalledWith(on));
  await away(ann, () => new Promise((resolve) => setTimeout(resolve, 300)));
  await expect.poll(() => told).toEqual(["group-requests"]);
});

it("an app that stayed open for weeks of sleep hears of what was written since, while its sign-in holds", async () => {
  vi.useFakeTimers({ toFake: ["Date"] });
  try {
    const laptop = await anotherDevice(ann);
    await write(ben, ann, "Old");
    await laptop.until(() => laptop.texts().includes("Old"));
    await away(laptop, async () => {
      await write(ben, ann, "New");
      vi.setSystemTime(Date.now() + 8 * 86_400_000);
    });
    await laptop.until(() => laptop.texts().includes("New"));

    service.hub.connections.cut(laptop.id);
    await laptop.until(({ phase }) => phase === "reconnecting");
    vi.setSystemTime(laptop.account.auth.expiresAt + 1);
    await laptop.until(({ phase }) => phase === "auth-expired");
  } finally {
    vi.useRealTimers();
  }
});

it("a chat that was cleared elsewhere is cleared here although the service did not say at once how far", async () => {
  let isSilent = false;
  const fetch: typeof service.fetch = async (input, init) => {
    const isQuestion = String(input).endsWith("/conversation/get_conversations");
    if (isSilent && isQuestion) throw new Error("No answer");
    return service.fetch(input, init);
  };
  const { conversationId } = await write(ben, ann, "Old");
  const phone = await start({ ...service, fetch }, ann.account);
  others.push(phone);
  await phone.session.listConversations({ limit: 20 });
  await phone.session.loadHistory({ conversationId, limit: 20 });
  isSilent = true;
  await ann.session.deleteConversation(conversationId);
  await phone.until(({ backgroundReadError }) => backgroundReadError);
  isSilent = false;
  await write(ben, ann, "New");
  await phone.until(() => phone.texts().includes("New") && !phone.texts().includes("Old"));
  const row = await phone.until(({ conversations }) =>
    conversations.find(({ latestMessage }) => latestMessage && textOf(latestMessage) === "New"),
  );
  expect(row).toMatchObject({ unreadCount: 1, historyCleared: false });
});

it("a group's chat stays on the screen while the connection is away", async () => {
  const group = await ann.session.createGroup({
    clientRequestId: crypto.randomUUID(),
    name: "Hiking",
    memberUserIds: [ben.id],
  });
  const recipient = { kind: "group" as const, id: group.id };
  const chat = await vi.waitFor(() => ben.session.openConversation(recipient));
  await vi.waitFor(() =>
    ben.session.sendText({ conversationId: chat.id, recipient, text: "Hello" }),
  );
  ben.session.viewConversation(chat.id);
  const texts = ben.texts();
  const { messageDeletionRevision } = ben.session.snapshot;
  const [entry] = await vi.waitFor(() =>
    ann.session.lookupGroupMembers({ groupId: group.id, userIds: [ben.id] }),
  );
  if (entry?.state !== "member") throw new Error("Not a member");
  const { joinedAtMs } = entry.member;
  await away(ben, async () => {
    expect(ben.texts()).toEqual(texts);
    // Another role is no other membership.
    const change = { userId: ben.id, joinedAtMs, role: "admin" as const };
    const clientOperationId = crypto.randomUUID();
    await ann.session.setGroupMemberRole({ groupId: group.id, clientOperationId, ...change });
  });
  expect(ben.texts()).toEqual(texts);
  expect(ben.session.snapshot.messageDeletionRevision).toBe(messageDeletionRevision);
});

it("an edit that never left the device is made by the check of its result", async () => {
  const original = await write(ann, ben, "Frist");
  // The program ends when the edit has been written down, and before it is sent.
  ann.im.editTextMessage = () => new Promise(() => {});
  ann.session.editTextMessage(original, "First").catch(() => {});
  await vi.waitFor(() => expect(ann.account.textEdits.records).toHaveLength(1));

  others.push(ann);
  ann = await start(service, ann.account);
  await ann.session.listConversations({ limit: 20 });
  await ann.session.loadHistory({ conversationId: original.conversationId, limit: 20 });
  const edited = await ann.session.reconcileTextEdit(original);
  expect(edited).toMatchObject({ text: "First", editRevision: 1 });
  await ben.until(() => ben.texts().includes("First"));
});

it("another person's edit shows soon in the chat on the screen, whatever was prepared since", async () => {
  const cleo = await signUp(service, "Cleo");
  others.push(cleo);
  await befriend(ann, cleo);
  const original = await write(ben, ann, "Frist");
  const { conversationId: elsewhere } = await write(cleo, ann, "Hello");
  await ann.until(() => ann.texts().includes("Hello"));
  const read = (conversationId: string) => ann.session.loadHistory({ conversationId, limit: 20 });
  await read(original.conversationId);
  await read(elsewhere);
  ann.session.viewConversation(original.conversationId);
  await ben.session.editTextMessage(original, "First");
  // Sooner than the next regular look, which may be at the other chat.
  await ann.until(() => ann.texts().includes("First"));
});
