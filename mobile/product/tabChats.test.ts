import { afterEach, beforeEach, expect, it } from "vitest";
import { createReplyReference } from "../../core/messages/chatMessage";
import type { ConversationSummary } from "../../core/messages/chats/ConversationSummary";
import { createTestService, type TestService } from "../../e2e/testService";
import { keepMemories, openPage } from "../chat/pageFixtures";
import { ChatScroll } from "../chat/state/ChatScroll";
import { ChatSending } from "../chat/state/ChatSending";
import { befriend, type Person, signUp, start } from "../im/peopleFixtures";
import { TAB_CHATS } from "../shell/account/tabEntries";
import { NavigationStore } from "./NavigationStore";
import { createTabChats } from "./tabChats";

let service: TestService;
let ann: Person;
let chat: ConversationSummary;

beforeEach(async () => {
  service = createTestService();
  const ben = await signUp(service, "Ben");
  ann = await signUp(service, "Ann");
  await befriend(ann, ben);
  chat = await ann.session.openConversation({ kind: "user", id: ben.id });
});
afterEach(() => service.close());

const texts = new Map<string, string>();
const tab = {
  read: async (name: string) => texts.get(name),
  async write(name: string, text: string) {
    await Promise.resolve();
    texts.set(name, text);
  },
  remove: (name: string) => void texts.delete(name),
  clear: () => texts.clear(),
};
let lastSignOut: string | undefined;
const signOuts = { last: async () => lastSignOut };
const settled = () => new Promise((resolve) => setTimeout(resolve));

/** The app of a page that was just loaded in the tab. */
async function load() {
  await settled();
  const memories = keepMemories(ann);
  const navigation = new NavigationStore();
  const chats = createTabChats(tab, memories, navigation, signOuts);
  const openChats: (string | undefined)[] = [];
  const end = chats.follow(ann.session.snapshot.scope?.scopeKey ?? "", (id) => openChats.push(id));
  await settled();
  return { navigation, chats, openChats, end, memory: memories.of(chat.id) };
}

it("a reply can be sent though its message is not loaded any more", async () => {
  const { recipient } = chat;
  for (let count = 1; count <= 60; count += 1) {
    await ann.session.sendText({ conversationId: chat.id, recipient, text: `Text ${count}` });
  }
  const first = ann.session.snapshot.messages.find((message) => message.kind === "text");
  const { memory: before, end } = await load();
  before.drafts.setReply(createReplyReference(first));
  before.drafts.setText("To the first");
  end();
  await ann.session.logout();
  ann = await start(service, ann.account);

  const { memory } = await load();
  const { page, history } = openPage(ann, chat, memory);
  history.follow();
  await expect.poll(() => page.messages.length).toBeGreaterThan(0);
  await new ChatSending(page, new ChatScroll(page, history, [])).sendDraft();
  expect(page.messages.at(-1)).toMatchObject({ text: "To the first", replyTo: { text: "Text 1" } });
});

it("the tab follows at once, until the account is left", async () => {
  const first = await load();
  first.navigation.dispatch({ type: "open-chat", conversation: chat });
  first.memory.drafts.setText("Once");

  // Loaded twice in a row: the chat has not opened again in between.
  (await load()).memory.drafts.setText("Once and");
  const second = await load();
  expect(second.openChats).toEqual([chat.id]);
  expect(second.memory.drafts.getSnapshot().text).toBe("Once and");
  second.memory.drafts.submit();
  expect(texts.get(TAB_CHATS) ?? "").not.toContain("Once");

  // The person is quicker than the chat.
  second.navigation.dispatch({ type: "tab", tab: "settings" });
  second.chats.dispatch({ type: "open-chat", conversation: chat });
  expect(second.navigation.getSnapshot().stacks.settings).toHaveLength(1);
  await settled();
  expect((await load()).openChats).toEqual([undefined]);

  second.end();
  tab.remove(TAB_CHATS);
  second.memory.drafts.setText("Too late");
  await settled();
  expect(texts.size).toBe(0);
});

it("nobody finds them after a sign-out in another window, nor in another account", async () => {
  const write = async () => {
    const { memory, end } = await load();
    memory.drafts.setText("For Ben alone");
    await settled();
    end();
    expect((await load()).memory.drafts.getSnapshot().text).toBe("For Ben alone");
  };
  await write();
  lastSignOut = "in another window";
  expect((await load()).memory.drafts.getSnapshot().text).toBe("");
  expect(texts.size).toBe(0);

  await write();
  ann = await signUp(service, "Cleo");
  await load();
  expect(texts.size).toBe(0);
});

it("the page of an earlier version leaves them to the next one", async () => {
  lastSignOut = "long ago";
  const { memory, end } = await load();
  memory.drafts.setText("Begun before the update");
  await settled();
  end();
  texts.set(
    TAB_CHATS,
    JSON.stringify({ ...JSON.parse(texts.get(TAB_CHATS) ?? ""), lastSignOut: undefined }),
  );
  expect((await load()).memory.drafts.getSnapshot().text).toBe("Begun before the update");
});
