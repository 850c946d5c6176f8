import sharp from "sharp";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import {
  type ChatMessage,
  createReplyReference,
  type ImageMessage,
  type TextMessage,
} from "../../core/messages/chatMessage";
import { createTestService, type TestService } from "../../e2e/testService";
import { befriend, type Person, signUp, start, textOf } from "./peopleFixtures";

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

/** Writes in the chat with the other one. */
async function write(from: Person, to: Person, text: string): Promise<TextMessage> {
  const recipient = { kind: "user" as const, id: to.id };
  const chat = await from.session.openConversation(recipient);
  const sent = await from.session.sendText({ conversationId: chat.id, recipient, text });
  await to.until(({ messages }) =>
    messages.some(({ clientMsgId }) => clientMsgId === sent.clientMsgId),
  );
  if (sent.kind !== "text") throw new Error("Not sent as a text");
  return sent;
}

/** A picture of Ann's that is ready to be sent. */
async function upload(target: { recipientUserId: string } | { groupId: string }) {
  const { api } = ann.account;
  const create = { width: 40, height: 30, channels: 3, background: "teal" } as const;
  const bytes = await sharp({ create }).png().toBuffer();
  const { mediaId } = await api.preparePrivateImage({
    ...target,
    clientUploadId: crypto.randomUUID(),
    contentType: "image/png",
    byteLength: bytes.byteLength,
  });
  const image = await api.uploadPrivateImage(mediaId, new Uint8Array(bytes));
  await api.retainPrivateImage(mediaId);
  return image;
}

/** The message as the session has it now. */
function shown(person: Person, { conversationId, clientMsgId }: ChatMessage) {
  return person.session.messageById(conversationId, clientMsgId);
}

it("two people open a chat, write, and see what was read", async () => {
  const recipient = { kind: "user" as const, id: ben.id };
  const chat = await ann.session.openConversation(recipient);
  const sent = await ann.session.sendText({ conversationId: chat.id, recipient, text: "Hello" });
  expect(sent).toMatchObject({ status: "server-confirmed", text: "Hello" });

  const row = await ben.until(({ conversations }) =>
    conversations.find((conversation) => conversation.unreadCount > 0),
  );
  expect(row).toMatchObject({ recipient: { kind: "user", id: ann.id }, title: "Ann" });
  const page = await ben.session.loadHistory({ conversationId: row.id, limit: 20 });
  expect(page.items.at(-1)).toMatchObject({ kind: "text", text: "Hello", senderId: ann.id });

  await ben.session.markConversationRead(row.id);
  await ben.until(({ conversations }) =>
    conversations.every((conversation) => conversation.unreadCount === 0),
  );
  await ann.until(({ messages }) => messages.some((message) => message.isRead));
});

it("replies, edits and revocations reach the other side", async () => {
  const first = await write(ann, ben, "First");
  await ann.until(() => shown(ann, first)?.sequence);
  const original = shown(ann, first) as TextMessage;

  const received = await ben.until(() => shown(ben, first));
  const reply = await ben.session.sendText({
    conversationId: received.conversationId,
    recipient: received.recipient,
    text: "Second",
    replyTo: createReplyReference(received),
  });
  const quoted = await ann.until(() => shown(ann, reply));
  expect(quoted).toMatchObject({ text: "Second", replyTo: { state: "available", text: "First" } });

  const edited = await ann.session.editTextMessage(original, "First, but better");
  expect(edited).toMatchObject({ text: "First, but better", editRevision: 1 });
  await ben.until(() => (shown(ben, first) as TextMessage).editRevision === 1);
  expect(shown(ben, first)).toMatchObject({ text: "First, but better" });
  // What was answered reads the same above the answer, for both.
  for (const person of [ann, ben]) {
    expect(shown(person, reply)).toMatchObject({ replyTo: { text: "First, but better" } });
  }

  await ann.session.revokeMessage(shown(ann, first) as TextMessage);
  await ben.until(() => shown(ben, first)?.kind === "revoked");
  expect(shown(ann, first)?.kind).toBe("revoked");
  expect(shown(ben, reply)).toMatchObject({ replyTo: { state: "revoked" } });
});

it.each([
  { name: "that is on its way", failure: {} },
  { name: "that has to be sent again", failure: { code: 1001 } },
])("a reply $name arrives although the quoted text is edited", async ({ failure }) => {
  const first = await write(ann, ben, "Frist");
  const received = (await ben.until(() => shown(ben, first))) as TextMessage;
  const { conversationId, recipient } = received;
  service.hub.switches.set({ on: "sendMessage", times: 1, delayMs: 300, ...failure });
  const replyTo = createReplyReference(received);
  const draft = { conversationId, recipient, text: "Second", replyTo };
  const sending = ben.session.sendText(draft);
  const [sent] = await Promise.allSettled([sending, ann.session.editTextMessage(first, "First")]);
  const failed = ben.session.snapshot.messages.find(({ status }) => status === "failed");
  expect(sent.status).toBe("code" in failure ? "rejected" : "fulfilled");
  expect(failed ? await ben.session.retryText(failed as TextMessage) : await sending).toMatchObject(
    {
      status: "server-confirmed",
      replyTo: { state: "available", text: "First" },
    },
  );
});

it("what is deleted is gone for oneself alone, and stays gone", async () => {
  const texts = ["one", "two", "three"];
  const sent: TextMessage[] = [];
  for (const text of texts) sent.push(await write(ann, ben, text));
  const [, two] = sent as [TextMessage, TextMessage, TextMessage];
  await ben.until(() => shown(ben, two)?.sequence);
  await ben.session.deleteMessage(shown(ben, two) as ChatMessage);
  expect(ben.texts()).not.toContain("two");
  await ben.session.deleteConversation(two.conversationId);
  // The clear is told twice, and a page that is read across it is refused.
  const page = await vi.waitFor(() =>
    ben.session.loadHistory({ conversationId: two.conversationId, limit: 20 }),
  );
  expect(page.items).toEqual([]);
  expect(ann.texts()).toEqual(expect.arrayContaining(texts));

  await write(ann, ben, "four");
  const rows = (await ben.session.listConversations({ limit: 10 })).items;
  expect(rows).toMatchObject([{ latestMessage: { text: "four" }, unreadCount: 1 }]);
});

it.each([
  { name: "is lost", change: { loseAnswer: true }, isDone: true },
  { name: "is a refusal", change: { status: 500 }, isDone: false },
])("a deletion whose answer $name is looked at", async ({ change, isDone }) => {
  const [one, two] = [await write(ann, ben, "one"), await write(ann, ben, "two")];
  await ben.until(() => shown(ben, two)?.sequence);
  const outcome = isDone ? "fulfilled" : "rejected";
  service.hub.switches.set({ on: "/msg/delete_msgs", times: 1, ...change });
  const deletion = ben.session.deleteMessage(shown(ben, one) as ChatMessage);
  expect((await Promise.allSettled([deletion]))[0]?.status).toBe(outcome);
  expect(ben.texts().includes("one")).toBe(!isDone);
  service.hub.switches.set({ on: "/msg/clear_conversation_msg", times: 1, ...change });
  const clearing = ben.session.deleteConversation(two.conversationId);
  expect((await Promise.allSettled([clearing]))[0]?.status).toBe(outcome);
  expect(ben.texts().includes("two")).toBe(!isDone);
});

it("whoever was blocked reads so at whatever they try, and nothing stays in doubt", async () => {
  const { session } = ann;
  const { conversationId, recipient, clientMsgId } = await write(ann, ben, "Hello");
  const creation = { name: "Boats", memberUserIds: [ben.id] };
  const create = () => session.createGroup({ ...creation, clientRequestId: crypto.randomUUID() });
  const { id: groupId } = await create();
  await ben.session.quitGroup(groupId);
  const own = await ann.until(() => {
    const message = session.messageById(conversationId, clientMsgId);
    return message?.kind === "text" && message.sequence ? message : undefined;
  });
  await ben.session.addBlockedUser(ann.id);
  const invitation = { groupId, clientOperationId: crypto.randomUUID(), userIds: [ben.id] };
  const attempts = [
    () => session.sendText({ conversationId, recipient, text: "Are you there?" }),
    () => session.editTextMessage(own, "Hello?"),
    () => session.requestFriend({ userId: ben.id, message: "" }),
    () => session.inviteGroupMembers(invitation),
    create,
  ];
  for (const attempt of attempts) {
    await expect(attempt()).rejects.toMatchObject({ serverCode: "BLOCKED_BY_PEER" });
  }
  expect(session.textEditReceipt(own)).toBeUndefined();
  expect(session.getGroupMutationState(groupId)).toMatchObject({ state: "unconfirmed" });
});

it("what is written while a chat is being cleared goes out", async () => {
  const { conversationId, recipient } = await write(ann, ben, "Old");
  service.hub.switches.set({ on: "/conversation/get_conversations", times: 2, delayMs: 200 });
  const clearing = ann.session.deleteConversation(conversationId);
  await new Promise((resolve) => setTimeout(resolve, 50));
  service.hub.switches.set({ on: "sendMessage", times: 1, delayMs: 400 });
  const sending = ann.session.sendText({ conversationId, recipient, text: "New" });
  await clearing;
  expect(await sending).toMatchObject({ status: "server-confirmed" });
  expect(ann.texts()).toEqual(["New"]);
});

it("an answer that comes while its chat is being cleared is told of in the list", async () => {
  const question = await write(ann, ben, "Soup?");
  const { conversationId } = question;
  const { switches } = service.hub;
  switches.set({ on: "/conversation/get_conversations", times: 2, delayMs: 200 });
  const clearing = ann.session.deleteConversation(conversationId);
  await new Promise((resolve) => setTimeout(resolve, 50));
  // What it quotes is looked up for longer than the clearing takes.
  switches.set({ on: "findMessageList", delayMs: 400 });
  const recipient = { kind: "user" as const, id: ann.id };
  const replyTo = createReplyReference(shown(ben, question) as TextMessage);
  await ben.session.sendText({ conversationId, recipient, text: "Yes", replyTo });
  await clearing;
  const row = await ann.until(({ conversations }) =>
    conversations.find(({ unreadCount }) => unreadCount > 0),
  );
  expect(row).toMatchObject({ latestMessage: { text: "Yes" }, historyCleared: false });
});

it("a refused answer to a message that was taken back goes out without its quote", async () => {
  const question = await write(ben, ann, "Soup?");
  const { conversationId } = question;
  const recipient = { kind: "user" as const, id: ben.id };
  const replyTo = createReplyReference(shown(ann, question) as TextMessage);
  service.hub.switches.set({ on: "sendMessage", times: 1, code: 500 });
  const sending = ann.session.sendText({ conversationId, recipient, text: "Yes", replyTo });
  await expect(sending).rejects.toThrow();
  await ben.session.revokeMessage(question);
  const failed = await ann.until(({ messages }) =>
    messages.find(
      (message): message is TextMessage =>
        message.kind === "text" && message.replyTo?.state === "revoked",
    ),
  );
  const sent = await ann.session.retryText(failed);
  expect(sent).toMatchObject({ status: "server-confirmed", text: "Yes" });
  expect(sent).not.toHaveProperty("replyTo");
  expect(ann.texts()).toEqual(["system", "revoked", "Yes"]);
  await ben.until(() => ben.texts().includes("Yes"));
});

it("a group gets a picture and a mention, and is dismissed, while messages are deleted", async () => {
  const old: TextMessage[] = [];
  for (const text of ["One", "Two", "Three"]) old.push(await write(ann, ben, text));
  const group = { clientRequestId: crypto.randomUUID(), name: "Boat", memberUserIds: [ben.id] };
  const recipient = { kind: "group" as const, id: (await ann.session.createGroup(group)).id };
  const { id: conversationId } = await ann.session.openConversation(recipient);
  const mentions = [{ kind: "user" as const, userId: ben.id, displayName: "Ben" }];
  const image = await upload({ groupId: recipient.id });
  const sends = [
    () => ann.session.sendImage({ conversationId, recipient, image }),
    () => ann.session.sendText({ conversationId, recipient, text: "@Ben Look", mentions }),
  ];
  const whileDeleting = async <Result>(act: () => Promise<Result>) => {
    service.hub.switches.set({ on: "getSpecifiedGroupMembersInfo", times: 1, delayMs: 400 });
    const acting = act();
    await ann.session.deleteMessage(old.pop() as TextMessage);
    return acting;
  };
  for (const send of sends) {
    expect(await whileDeleting(send)).toMatchObject({ status: "server-confirmed" });
  }
  await whileDeleting(() => ann.session.dismissGroup(recipient.id));
});

it("finds a chat by its name, pins and mutes it", async () => {
  const { conversationId: id } = await write(ann, ben, "Hello");
  await ben.session.setConversationOptions({ conversationId: id, isPinned: true });
  const muted = { conversationId: id, notificationsMuted: true };
  expect(await ben.session.setConversationOptions(muted)).toMatchObject({
    isPinned: true,
    notificationsMuted: true,
  });
  expect((await ben.session.listConversations({ limit: 5, query: "ANN" })).items).toHaveLength(1);
  expect((await ben.session.listConversations({ limit: 5, query: "zoe" })).items).toEqual([]);
});

it("sends a picture, and sends it again after a failure", async () => {
  const image = await upload({ recipientUserId: ben.id });
  const recipient = { kind: "user" as const, id: ben.id };
  const { id: conversationId } = await ann.session.openConversation(recipient);
  service.hub.switches.set({ on: "sendMessage", code: 1001, times: 1 });
  await expect(ann.session.sendImage({ conversationId, recipient, image })).rejects.toThrow();
  const failed = ann.session.snapshot.messages.find((message) => message.kind === "image");
  expect(failed).toMatchObject({ status: "failed", image });
  await ann.session.retryImage(failed as ImageMessage);
  await ben.until(({ messages }) => messages.some((message) => message.kind === "image"));
});

it("publishes nothing while the server's record of the messages stays the same", async () => {
  const sent = await write(ann, ben, "Hello");
  await ann.session.revokeMessage(await write(ann, ben, "Oops"));
  await ann.until(() => shown(ann, sent)?.sequence);
  const look = async () => {
    let snapshots = -1;
    const stop = ann.session.subscribe(() => {
      snapshots += 1;
    });
    const polled = new Promise<void>((resolve) => {
      const unsubscribe = ann.im.subscribe(({ type }) => {
        if (type !== "messages") return;
        unsubscribe();
        resolve();
      });
    });
    service.hub.connections.tell([ann.id], "OnRecvCustomBusinessMessage", undefined);
    service.hub.save();
    await polled;
    await new Promise((resolve) => setTimeout(resolve, 5));
    stop();
    return snapshots;
  };
  await look();
  expect(await look()).toBe(0);
});

it("finds an edit after the program was killed, and sends it no second time", async () => {
  const sent = await write(ann, ben, "Frist");
  const original = (await ann.until(() => {
    const own = shown(ann, sent);
    return own?.sequence ? own : undefined;
  })) as TextMessage;
  service.hub.switches.set({ on: "sendMessageNotOss", delayMs: 60_000 });
  ann.session.editTextMessage(original, "First").catch(() => {});
  await ben.until(() => textOf(shown(ben, sent) ?? original) === "First");

  ann = await start(service, ann.account);
  await ann.session.openConversation(original.recipient);
  await ann.session.loadHistory({ conversationId: original.conversationId, limit: 20 });
  expect(ann.session.textEditReceipt(original)).toMatchObject({ state: "uncertain" });
  const edited = await ann.session.reconcileTextEdit(original);
  expect(edited).toMatchObject({ text: "First", editRevision: 1 });
  expect(ann.session.textEditReceipt(original)?.state).not.toBe("uncertain");
});
