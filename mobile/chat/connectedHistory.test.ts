import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { createReplyReference, type TextMessage } from "../../core/messages/chatMessage";
import type { ConversationSummary } from "../../core/messages/chats/ConversationSummary";
import type { ImRecipient } from "../../core/messages/recipient";
import { readSettled } from "../../core/social/groupReadRaces";
import { createTestService, TEST_ORIGIN, type TestService } from "../../e2e/testService";
import { befriend, type Person, signUp, start } from "../im/peopleFixtures";
import { keepFollowing, keepMemories, openPage } from "./pageFixtures";
import type { ChatScroll } from "./state/ChatScroll";
import { ChatSending } from "./state/ChatSending";

let service: TestService;
let ann: Person;
let ben: Person;

beforeEach(async () => {
  service = createTestService();
  [ann, ben] = await Promise.all([signUp(service, "Ann"), signUp(service, "Ben")]);
  await befriend(ann, ben);
});
afterEach(async () => {
  await Promise.all([ann.session.logout(), ben.session.logout()]);
  await service.close();
});

async function write(
  { session }: Person,
  { id: conversationId, recipient }: ConversationSummary,
  text: string,
  quoted?: TextMessage,
): Promise<TextMessage> {
  const replyTo = quoted && createReplyReference(quoted);
  const draft = { conversationId, recipient, text, ...(replyTo && { replyTo }) };
  return (await session.sendText(draft)) as TextMessage;
}

async function writeMany(from: Person, chat: ConversationSummary, count: number): Promise<void> {
  for (let index = 1; index <= count; index += 1) await write(from, chat, `Text ${index}`);
}

function chatWith(person: Person, recipient: ImRecipient): Promise<ConversationSummary> {
  return vi.waitFor(() => person.session.openConversation(recipient));
}

it("an old message that a newer one quotes stays in its place, with its own quote", async () => {
  const chat = await chatWith(ben, { kind: "user", id: ann.id });
  const first = await write(ben, chat, "First");
  const reply = await write(ben, chat, "Replly", first);
  await writeMany(ben, chat, 40);
  // A device that never saw the messages has the newest page alone.
  await ann.session.logout();
  ann = await start(service, ann.account);
  const open = openPage(ann, await chatWith(ann, { kind: "user", id: ben.id }));
  keepFollowing(open);
  await expect.poll(open.texts).toContain("Text 40");
  await open.settled();
  const loaded = open.texts();

  const edited = await ben.session.editTextMessage(reply, "Reply");
  await write(ben, chat, "You see", edited);
  await expect.poll(open.texts).toContain("You see");
  // Every change has the messages on the screen read again.
  const isRead = new Promise<void>((resolve) => {
    ann.im.subscribe(({ type }) => type === "messages" && resolve());
  });
  await ben.session.editTextMessage(edited, "A reply");
  await isRead;
  expect(open.texts()).toEqual([...loaded, "You see"]);
  const quote = () =>
    open.page.messages.flatMap((row) => (row.kind === "text" && row.replyTo) || []);
  await expect.poll(quote).toMatchObject([{ text: "A reply" }]);

  while (open.history.canLoadOlder) await open.history.loadOlder();
  expect(open.texts().slice(0, 3)).toEqual(["First", "A reply", "Text 1"]);
  expect(
    open.page.messages.find(({ clientMsgId }) => clientMsgId === reply.clientMsgId),
  ).toMatchObject({ replyTo: { state: "available", text: "First" } });
});

it.each([
  { name: "in the open chat", isOpen: true },
  { name: "before the chat is opened again", isOpen: false },
])("whoever comes back to a group reads what was written there, $name", async ({ isOpen }) => {
  const group = await ann.session.createGroup({
    clientRequestId: crypto.randomUUID(),
    name: "Hiking",
    memberUserIds: [ben.id],
  });
  const recipient = { kind: "group", id: group.id } as const;
  const chat = await chatWith(ann, recipient);
  await writeMany(ann, chat, 30);
  const open = openPage(ben, await chatWith(ben, recipient));
  keepFollowing(open);
  await expect.poll(() => open.memory.initialized).toBe(true);
  await open.settled();
  while (open.history.canLoadOlder) await open.history.loadOlder();
  if (!isOpen) open.page.value = { ...open.page.value, active: false };

  const [entry] = await readSettled(() =>
    ann.session.lookupGroupMembers({ groupId: group.id, userIds: [ben.id] }),
  );
  if (entry?.state !== "member") throw new Error("Not a member");
  const change = () => ({ groupId: group.id, clientOperationId: crypto.randomUUID() });
  const { joinedAtMs } = entry.member;
  await ann.session.removeGroupMember({ ...change(), userId: ben.id, joinedAtMs });
  for (let index = 1; index <= 15; index += 1) await write(ann, chat, `Meanwhile ${index}`);
  await ann.session.inviteGroupMembers({ ...change(), userIds: [ben.id] });
  await write(ann, chat, "Welcome back");

  const now = isOpen ? open : openPage(ben, await chatWith(ben, recipient), open.memory);
  if (!isOpen) keepFollowing(now);
  await expect.poll(now.texts).toContain("Meanwhile 15");
  // The group is read again when it has changed, which is no other return.
  await readSettled(() => ben.session.getGroupDetails(group.id));
  await now.settled();
  while (now.history.canLoadOlder) await now.history.loadOlder();
  const texts = Array.from({ length: 30 }, (_, index) => `Text ${index + 1}`);
  const missed = Array.from({ length: 15 }, (_, index) => `Meanwhile ${index + 1}`);
  expect(now.texts()).toEqual([...texts, ...missed, "Welcome back"]);
});

it("a reply that is still being read when a group's history is dropped does not come back alone", async () => {
  const answers = { sendMessage: Promise.resolve(), findMessageList: Promise.resolve() };
  const library = () => {
    const { sendMessage, findMessageList, ...rest } = service.library();
    return {
      ...rest,
      sendMessage: async (...request: Parameters<typeof sendMessage>) => {
        const sent = await sendMessage(...request);
        await answers.sendMessage;
        return sent;
      },
      findMessageList: async (...request: Parameters<typeof findMessageList>) => {
        await answers.findMessageList;
        return findMessageList(...request);
      },
    };
  };
  await ben.session.logout();
  ben = await start({ ...service, library }, ben.account);
  const { id } = await ann.session.createGroup({
    clientRequestId: crypto.randomUUID(),
    name: "Hiking",
    memberUserIds: [ben.id],
  });
  const recipient = { kind: "group", id } as const;
  const chat = await chatWith(ann, recipient);
  const original = await write(ann, chat, "Who comes?");

  let confirm = () => {};
  answers.sendMessage = new Promise((resolve) => {
    confirm = resolve;
  });
  const own = write(ben, await chatWith(ben, recipient), "I do");
  await ann.until(() => ann.texts().includes("I do"));
  const desk = await service.device(ann.account.auth);
  const member = { groupID: id, userIDList: [ben.id], reason: "" };
  await desk.im.kickGroupMember(member);
  await desk.im.inviteUserToGroup(member);
  await ben.until(() => !ben.texts().includes("I do"));

  let find = () => {};
  answers.findMessageList = new Promise((resolve) => {
    find = resolve;
  });
  await write(ann, chat, "Me too", original);
  await write(ann, chat, "Next");
  await ben.until(() => ben.texts().includes("Next"));
  confirm();
  await own;
  find();
  await write(ann, chat, "Last", original);
  await ben.until(() => ben.texts().includes("Last"));
  expect(ben.texts()).toEqual(["Last"]);
});

it("a group that was joined again while a text went out keeps its latest message in the list", async () => {
  let answer = () => {};
  const answered = new Promise<void>((resolve) => {
    answer = resolve;
  });
  const library = () => {
    const { sendMessage, ...rest } = service.library();
    const send: typeof sendMessage = async (request) => {
      const sent = await sendMessage(request);
      await answered;
      return sent;
    };
    return { ...rest, sendMessage: send };
  };
  await ben.session.logout();
  ben = await start({ ...service, library }, ben.account);
  const groupInfo = { groupID: "hikers", groupName: "Hiking", groupType: 2, ex: "" };
  const desk = await service.device(ann.account.auth);
  await desk.im.createGroup({ memberUserIDs: [ben.id], groupInfo });
  const own = write(ben, await chatWith(ben, { kind: "group", id: "hikers" }), "I do");
  await ann.until(() => ann.texts().includes("I do"));
  const member = { groupID: "hikers", userIDList: [ben.id], reason: "" };
  await desk.im.kickGroupMember(member);
  await desk.im.inviteUserToGroup(member);
  const showsReturn = () =>
    ben.until(({ conversations }) => {
      const row = conversations.find(({ recipient }) => recipient.id === "hikers");
      const latest = row?.latestMessage;
      return latest?.kind === "system" && latest.event === "group-members-invited";
    });
  await showsReturn();
  answer();
  await own;
  await showsReturn();
});

it("a chat is read anew after the account has signed in once more", async () => {
  await writeMany(ben, await chatWith(ben, { kind: "user", id: ann.id }), 60);
  await ann.session.logout();
  ann = await start(service, ann.account);
  const peer = { kind: "user", id: ben.id } as const;
  const chat = await chatWith(ann, peer);
  const open = openPage(ann, chat, keepMemories(ann).of(chat.id));
  const close = keepFollowing(open);
  await expect.poll(() => open.memory.initialized).toBe(true);
  await open.settled();
  await open.history.loadOlder();
  expect(open.texts()).toHaveLength(40);

  const { instance, auth } = ann.account;
  await ann.session.connect({ serverOrigin: TEST_ORIGIN, instance, auth });
  await ann.until(({ phase }) => phase === "ready");
  close();
  const again = openPage(ann, await chatWith(ann, peer), open.memory);
  keepFollowing(again);
  await expect.poll(() => again.page.getSnapshot().historyInitialized).toBe(true);
  await expect.poll(() => again.page.getSnapshot().bridging).toBe(false);
  await again.settled();
  while (again.history.canLoadOlder) await again.history.loadOlder();
  expect(again.texts()).toEqual(Array.from({ length: 60 }, (_, index) => `Text ${index + 1}`));
});

it.each([
  { name: "edited", change: "editTextMessage", quote: { text: "First" } },
  { name: "taken back", change: "revokeMessage", quote: undefined },
  { name: "deleted", change: "deleteMessage", quote: undefined },
] as const)(
  "a half-written reply goes out after a reload although its message was $name meanwhile",
  async ({ change, quote }) => {
    const peer = { kind: "user", id: ben.id } as const;
    const chat = await chatWith(ann, peer);
    const quoted = await write(ann, chat, "Frist");
    await writeMany(ann, chat, 40);
    const reply = createReplyReference(quoted);
    await ann.session[change](quoted, "First");
    await ann.session.logout();

    ann = await start(service, ann.account);
    const { page, memory, texts } = openPage(ann, await chatWith(ann, peer));
    memory.drafts.restore({ text: "As I said", reply, recoveries: [] });
    await new ChatSending(page, { isPinnedToBottom: true } as ChatScroll).sendDraft();
    expect(texts()).toEqual(["As I said"]);
    const [sent] = page.messages;
    expect(sent?.kind === "text" && sent.replyTo).toEqual(quote && expect.objectContaining(quote));
  },
);

it("a chat that was cleared is read to its beginning, however late a device hears how far", async () => {
  const peer = { kind: "user", id: ann.id } as const;
  const chat = await chatWith(ben, peer);
  await write(ben, chat, "Old");
  await ann.session.deleteConversation((await chatWith(ann, { ...peer, id: ben.id })).id);
  await writeMany(ben, chat, 40);

  let isSilent = true;
  const fetch: typeof service.fetch = async (input, init) => {
    const isQuestion = String(input).endsWith("/conversation/get_conversations");
    if (isSilent && isQuestion) throw new Error("No answer");
    return service.fetch(input, init);
  };
  const phone = await start({ ...service, fetch }, ann.account);
  const open = openPage(phone, await chatWith(phone, { ...peer, id: ben.id }));
  keepFollowing(open);
  await expect.poll(open.texts).toContain("Text 40");
  await open.settled();
  isSilent = false;
  await chatWith(phone, { ...peer, id: ben.id });
  await phone.until(({ conversations }) => conversations[0]?.clearedThroughSequence);
  await new Promise((resolve) => setTimeout(resolve, 10));
  while (open.history.canLoadOlder) await open.history.loadOlder();
  expect(open.texts()).toEqual(Array.from({ length: 40 }, (_, index) => `Text ${index + 1}`));
  await phone.session.logout();
});
