import { afterEach, beforeEach, describe, expect, it } from "vitest";
import type { ChatMessage } from "../../core/messages/chatMessage";
import { createTestService, type TestService } from "../../e2e/testService";
import { befriend, type Person, signUp, start } from "../im/peopleFixtures";
import { deleteMessages } from "./actions/deleteMessages";
import { openPage } from "./pageFixtures";
import { ChatScroll } from "./state/ChatScroll";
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
  service.hub.switches.clear();
  await Promise.all([ann.session.logout(), ben.session.logout()]);
  await service.close();
});

/** Ben's texts, in order. */
async function write(count: number): Promise<void> {
  const recipient = { kind: "user" as const, id: ann.id };
  const { id } = await ben.session.openConversation(recipient);
  for (let index = 1; index <= count; index += 1) {
    await ben.session.sendText({ conversationId: id, recipient, text: `Text ${index}` });
  }
}

/** Ann's chat with Ben. */
async function openChat() {
  return openPage(ann, await ann.session.openConversation({ kind: "user", id: ben.id }));
}

describe("the history of an open chat", () => {
  beforeEach(async () => {
    await write(60);
    // A device that never saw the messages has to read them.
    await ann.session.logout();
    ann = await start(service, ann.account);
  });

  it("comes page by page until there is no more", async () => {
    const { page, history, memory, texts, settled } = await openChat();
    history.follow();
    await settled();
    expect(page.getSnapshot().historyInitialized).toBe(true);
    expect(texts().at(-1)).toBe("Text 60");
    expect(texts().length).toBeLessThan(60);
    while (history.canLoadOlder) await history.loadOlder();
    expect(texts()).toEqual(Array.from({ length: 60 }, (_, index) => `Text ${index + 1}`));
    expect(memory).toMatchObject({ initialized: true, cursor: undefined });
  });

  it("goes on beyond what a search has loaded", async () => {
    const { page, history, texts, settled } = await openChat();
    history.follow();
    await settled();
    await page.session.loadHistory({ conversationId: page.conversation.id, limit: 50 });
    expect(texts()).toHaveLength(50);
    await history.loadOlder();
    expect(texts()).toHaveLength(60);
  });

  it("comes although a message is deleted meanwhile", async () => {
    const { page, history, texts, settled } = await openChat();
    history.follow();
    await settled();
    const loaded = texts().length;
    service.hub.switches.set({ on: "getAdvancedHistoryMessageList", delayMs: 300, times: 1 });
    const older = history.loadOlder();
    await deleteMessages(page, page.messages.slice(-1), true);
    expect(page.getSnapshot().historyLoading).toBe(true);
    await older;
    expect(page.getSnapshot().historyFailed).toBe(false);
    expect(texts().length).toBeGreaterThan(loaded);
  });

  it("goes on when a drag begins at the very top, where no list reports a scroll", async () => {
    const { page, history, texts, settled } = await openChat();
    const scroll = new ChatScroll(page, history, []);
    history.follow();
    await settled();
    const loaded = texts().length;
    scroll.onDragBegin({ offset: 900, contentHeight: 2000, listHeight: 700 });
    expect(page.getSnapshot().historyLoading).toBe(false);
    scroll.onDragBegin({ offset: 0, contentHeight: 2000, listHeight: 700 });
    await settled();
    expect(texts().length).toBeGreaterThan(loaded);
  });

  it("is not taken from a read that outlived the page, and failures can be retried", async () => {
    const { page, history, settled } = await openChat();
    service.hub.switches.set({ on: "getAdvancedHistoryMessageList", code: 500, times: 1 });
    history.follow();
    await settled();
    expect(page.getSnapshot()).toMatchObject({ historyFailed: true, historyInitialized: false });

    history.retry();
    page.value = { ...page.value, active: false };
    history.pause();
    await new Promise((resolve) => setTimeout(resolve, 50));
    expect(page.getSnapshot()).toMatchObject({ historyInitialized: false, historyLoading: false });

    page.value = { ...page.value, active: true };
    history.follow();
    await settled();
    expect(page.getSnapshot()).toMatchObject({ historyFailed: false, historyInitialized: true });
  });

  it("closes the gap of an interruption before anything older is read", async () => {
    const { page, history, memory, settled } = await openChat();
    history.follow();
    await settled();
    history.leaveFront();
    expect(page.getSnapshot().bridging).toBe(true);
    expect(history.canLoadOlder).toBe(false);
    history.follow();
    await expect.poll(() => page.getSnapshot().bridging).toBe(false);
    await settled();
    expect(memory.historyBridge).toBeUndefined();
    expect(history.timer.snapshot).toMatchObject({ completion: "confirmed-boundary" });
    expect(history.canLoadOlder).toBe(true);
  });

  it("closes the gap of an interruption that ended while an older page was being read", async () => {
    const { page, history, memory, settled } = await openChat();
    history.follow();
    await settled();
    void history.loadOlder();
    const { snapshot } = page.value;
    const recovered = { ...snapshot, recoveryRevision: snapshot.recoveryRevision + 1 };
    page.value = { ...page.value, snapshot: recovered };
    history.follow();
    expect(page.getSnapshot().bridging).toBe(true);
    await expect.poll(() => page.getSnapshot().bridging).toBe(false);
    expect(memory.historyBridge).toBeUndefined();
  });

  it("reaches back to the month that the calendar shows", async () => {
    const { page, history, texts, settled } = await openChat();
    history.follow();
    await settled();
    page.change({ picker: { day: 0, busy: false, failed: false } });
    void history.loadOlder();
    await history.loadUntil(0);
    expect(texts()).toHaveLength(60);
    expect(page.getSnapshot()).toMatchObject({ olderCursor: undefined, picker: { busy: false } });
  });
});

describe("sending the draft", () => {
  it("leaves a failed message to its own retry, and gives back a text that became none", async () => {
    const { page, history, memory } = await openChat();
    const sending = new ChatSending(page, new ChatScroll(page, history, []));
    const draft = () => memory.drafts.getSnapshot();

    memory.drafts.setText("Never arrives");
    service.hub.switches.set({ on: "sendMessage", code: 500, times: 1 });
    await expect(sending.sendDraft()).rejects.toThrow();
    expect(draft()).toMatchObject({ text: "", recoveries: [] });
    expect(page.messages.at(-1)).toMatchObject({ text: "Never arrives", status: "failed" });
    await ann.session.retryText(page.messages.at(-1) as Extract<ChatMessage, { kind: "text" }>);
    expect(page.messages.at(-1)).toMatchObject({ status: "server-confirmed" });

    const tooLong = "x".repeat(20_001);
    memory.drafts.setText(tooLong);
    const sent = sending.sendDraft();
    memory.drafts.setText("Next one");
    await expect(sent).rejects.toThrow();
    expect(draft()).toMatchObject({ text: "Next one", recoveries: [{ text: tooLong }] });
  });

  it("sends the next line while one is on its way", async () => {
    const { page, history, memory, texts } = await openChat();
    const sending = new ChatSending(page, new ChatScroll(page, history, []));
    service.hub.switches.set({ on: "sendMessage", delayMs: 300, times: 1 });
    const sent = [];
    for (const line of ["One", "Two"]) {
      memory.drafts.setText(line);
      sent.push(sending.sendDraft());
      await expect.poll(texts).toContain(line);
    }
    await Promise.all(sent);
    expect(page.messages.slice(-2).every(({ status }) => status === "server-confirmed")).toBe(true);
  });

  it("sends the next line also behind one whose mention is still being looked up", async () => {
    const { id } = await ann.session.createGroup({
      clientRequestId: crypto.randomUUID(),
      name: "Family",
      memberUserIds: [ben.id],
    });
    const group = await ann.session.openConversation({ kind: "group", id });
    const { page, history, memory, texts } = openPage(ann, group);
    const sending = new ChatSending(page, new ChatScroll(page, history, []));
    service.hub.switches.set({ on: "getUsersInGroup", delayMs: 300, times: 1 });
    memory.drafts.setText("@");
    const mention = { kind: "user", userId: ben.id, displayName: "Ben" } as const;
    memory.drafts.insertMention("@", { start: 0, end: 1 }, mention);
    const sent = [sending.sendDraft()];
    await expect.poll(texts).toContain("@Ben ");
    memory.drafts.setText("Please");
    sent.push(sending.sendDraft());
    await Promise.all(sent);
    expect(texts().slice(-2)).toEqual(["@Ben ", "Please"]);
  });
});

it("deleted messages leave together, and those that could not be deleted come back", async () => {
  await write(3);
  const { page, texts } = await openChat();
  await expect.poll(texts).toHaveLength(3);
  service.hub.switches.set({ on: "/msg/delete_msgs", code: 500, times: 1 });
  const messages = page.messages.filter(({ kind }) => kind === "text");
  const hidden = new Set<string>();
  page.subscribe(() => {
    for (const id of page.getSnapshot().removedIds) hidden.add(id);
  });
  const result = await deleteMessages(page, messages, true);
  expect(result).toMatchObject({ deleted: 2, failed: 1, lastError: expect.anything() });
  expect(hidden.size).toBe(3);
  expect(texts()).toEqual(["Text 1"]);
  expect(page.getSnapshot().removedIds.has(messages[0]?.clientMsgId ?? "")).toBe(false);
  expect(page.getSnapshot().deletingIds.has(messages[0]?.clientMsgId ?? "")).toBe(false);
});

it("messages are deleted although the chat is left and the line breaks meanwhile", async () => {
  await write(3);
  const { page, texts } = await openChat();
  await expect.poll(texts).toHaveLength(3);
  const deletion = deleteMessages(page, page.messages.slice(-3), false);
  page.mounted = false;
  page.value = { ...page.value, active: false };
  service.hub.switches.offline = true;
  service.hub.connections.cut(ann.id);
  await ann.until(({ phase }) => phase === "reconnecting");
  // By now the first one would have been tried.
  await new Promise((resolve) => setTimeout(resolve, 400));
  expect(texts()).toHaveLength(3);
  service.hub.switches.offline = false;
  await deletion;
  expect(texts()).toEqual([]);
});
