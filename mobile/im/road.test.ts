import { afterEach, beforeEach, expect, it } from "vitest";
import { createTestService, type TestService } from "../../e2e/testService";
import { type Person, signUp } from "./roadFixtures";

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

async function befriend(from: Person, to: Person): Promise<void> {
  await from.session.requestFriend({ userId: to.id, message: "Hi" });
  const { items } = await to.session.listFriendApplications({ direction: "incoming", limit: 10 });
  expect(items).toMatchObject([{ from: { userId: from.id }, status: "pending", message: "Hi" }]);
  await to.session.respondFriendApplication({ fromUserId: from.id, decision: "accept" });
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
