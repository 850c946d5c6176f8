import sharp from "sharp";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { createReplyReference, type TextMessage } from "../../core/messages/chatMessage";
import type { ConversationSummary } from "../../core/messages/chats/ConversationSummary";
import {
  createTestService,
  TEST_ORIGIN,
  TEST_PASSWORD,
  type TestService,
} from "../../e2e/testService";
import { revokeSession } from "../../server/home/sessions";
import { MediaUploads, type MediaUploadsInput } from "../chat/composer/media/MediaUploads";
import type { MediaSelection } from "../chat/media/MediaSelection";
import { openPage } from "../chat/pageFixtures";
import type { ChatScroll } from "../chat/state/ChatScroll";
import { ChatSending } from "../chat/state/ChatSending";
import type { MediaDraft } from "../chat/state/NativeMediaDraftStore";
import { befriend, type Person, signUp } from "../im/peopleFixtures";
import { ChatMemories } from "./ChatMemories";
import { NavigationStore } from "./NavigationStore";
import { pageOperations } from "./pageOperations";

let service: TestService;
let ann: Person;
let ben: Person;
let chat: ConversationSummary;
let device: ReturnType<typeof phone>;
let memories: ChatMemories;
let unfollow: () => void;
const disposed = vi.fn();

/** The part of a phone that says whether the app is in front. */
function phone() {
  const listeners = new Set<(active: boolean) => void>();
  let active = true;
  return {
    isActive: () => active,
    subscribe(listener: (active: boolean) => void) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    show(next: boolean) {
      active = next;
      for (const listener of listeners) listener(next);
    },
  };
}

beforeEach(async () => {
  service = createTestService();
  [ann, ben] = await Promise.all([signUp(service, "Ann"), signUp(service, "Ben")]);
  await befriend(ann, ben);
  const recipient = { kind: "user", id: ann.id } as const;
  const { id } = await ben.session.openConversation(recipient);
  await ben.session.sendText({ conversationId: id, recipient, text: "Hello" });
  chat = await ann.until(({ conversations }) => conversations.find((row) => row.unreadCount > 0));
  device = phone();
  memories = new ChatMemories({
    appState: device,
    disposeSelection: disposed,
    log: () => undefined,
  });
  unfollow = memories.follow(ann.session);
});
afterEach(async () => {
  await Promise.all([ann.session.logout(), ben.session.logout()]);
  await service.close();
});

it("reads the first page of a chat ahead, and bridges what is missed in the background", async () => {
  await memories.prepare(ann.session, chat.id);
  const memory = memories.of(chat.id);
  expect(memory.initialized).toBe(true);
  expect(ann.texts()).toContain("Hello");

  device.show(false);
  const [hello] = ann.session.snapshot.messages.filter(({ kind }) => kind === "text");
  expect(memory.historyBridge?.anchors.has(hello?.clientMsgId ?? "")).toBe(true);

  memory.drafts.setText("Dear Ben");
  memories.clear(chat.id);
  expect(memories.of(chat.id)).toMatchObject({ initialized: false, historyBridge: undefined });
  expect(memory.drafts.getSnapshot().text).toBe("Dear Ben");
});

it("does not trust a first page that arrives after the app was left", async () => {
  const prepared = memories.prepare(ann.session, chat.id);
  device.show(false);
  device.show(true);
  await prepared;
  expect(memories.of(chat.id).initialized).toBe(false);
});

it("keeps the quotation of a message until that is deleted, also over a new login", async () => {
  await memories.prepare(ann.session, chat.id);
  const hello = ann.session.snapshot.messages.find(({ kind }) => kind === "text");
  if (hello?.kind !== "text") throw new Error("No text");
  const { drafts } = memories.of(chat.id);
  const reply = createReplyReference(hello);
  drafts.setReply(reply);
  await ann.session.connect({ serverOrigin: TEST_ORIGIN, ...ann.account });
  await ann.until(({ phase }) => phase === "ready");
  expect(ann.texts()).toEqual([]);
  expect(drafts.getSnapshot().reply).toBe(reply);

  await ann.session.loadConversationById(chat.id);
  await memories.prepare(ann.session, chat.id);
  await ann.session.deleteMessage(hello);
  expect(drafts.getSnapshot().reply).toBeUndefined();
});

it("keeps the GIFs that were sent, and knows of what is on its way", () => {
  const { media } = memories.of(chat.id);
  const selection = { kind: "gif", uri: "file:a.gif" } as MediaSelection;
  media.set({
    ...{ clientUploadId: "a", phase: "sending", direct: true, createdAtMs: 0, mediaId: "a" },
    selection,
  });
  expect(memories.hasUnsentMedia).toBe(true);
  media.finish("a", disposed, true, "message");
  expect(memories.hasUnsentMedia).toBe(false);
  device.show(false);
  device.show(true);
  expect(media.gifForMessage("a")).toMatchObject({ selection });
  expect(disposed).not.toHaveBeenCalled();
  memories.forget();
  expect(disposed).toHaveBeenCalledWith(selection);
});

const photo = (fileName: string): MediaDraft => ({
  clientUploadId: crypto.randomUUID(),
  phase: "selected",
  direct: true,
  createdAtMs: 0,
  selection: { uri: "", fileName, contentType: "image/jpeg", byteLength: 9, kind: "image" },
});

it("what was being made when a sign-in ended waits for the same account alone", () => {
  const draft = photo("a.jpg");
  memories.enter("Ann");
  memories.of(chat.id).drafts.setText("Dear B");
  memories.of(chat.id).media.enqueue([draft]);
  memories.of("another").offset = 9;
  memories.leave();
  memories.enter("Ann");
  expect(memories.drafts()).toMatchObject([[chat.id, { text: "Dear B" }]]);
  expect(memories.of(chat.id).media.getSnapshot()).toBe(draft);
  expect(memories.of("another").offset).toBe(0);

  memories.leave();
  memories.enter("Ben");
  expect(memories.drafts()).toEqual([]);
  expect(memories.hasUnsentMedia).toBe(false);
  expect(disposed).toHaveBeenCalledWith(draft.selection);
});

it.each([
  ["a text that is being sent", "sendMessage", false],
  ["a reply whose quoted message is being read", "/msg/pull_msg_by_seq", true],
])("%s when a sign-in ends arrives, or is there still", async (_, on, isReply) => {
  const { account, session } = ann;
  const hello = session.snapshot.messages.find(({ kind }) => kind === "text");
  const { drafts } = memories.of(chat.id);
  if (isReply) {
    drafts.setReply(createReplyReference(hello as TextMessage));
    await session.connect({ serverOrigin: TEST_ORIGIN, ...account });
    await ann.until(({ phase }) => phase === "ready");
    expect(ann.texts()).toEqual([]);
  }
  drafts.setText("Dear Ben");
  service.hub.switches.set({ on, times: 1, delayMs: 200 });
  const { page } = openPage(ann, chat, memories.of(chat.id));
  const sending = new ChatSending(page, { isPinnedToBottom: false } as ChatScroll).sendDraft();
  const sent = expect(sending).rejects.toThrow();
  await new Promise((resolve) => setTimeout(resolve, 50));
  for (const [, , signIn] of service.hub.tables.session.entries()) {
    revokeSession(service.hub, signIn);
  }
  await ann.until(({ phase }) => phase === "auth-expired");
  // The page of the chat may hear of it before it goes, or only afterwards.
  if (!isReply) await sent;
  memories.leave();
  await session.logout();
  await sent;

  const auth = await account.api.login({ username: "Ann", password: TEST_PASSWORD });
  await session.connect({ serverOrigin: TEST_ORIGIN, ...account, auth });
  await ann.until(({ phase }) => phase === "ready");
  await memories.prepare(session, chat.id);
  const hasArrived = ann.texts().includes("Dear Ben");
  expect(hasArrived).toBe(!isReply);
  expect(memories.of(chat.id).drafts.getSnapshot().text).toBe(hasArrived ? "" : "Dear Ben");
});

it("photos go on with the next sign-in, without the one whose message had arrived", async () => {
  const { media } = memories.of(chat.id);
  const color = { width: 9, height: 9, channels: 3, background: "#3a7" } as const;
  const content = await sharp({ create: color }).jpeg().toBuffer();
  const { api, instance } = ann.account;
  const page = { api, instance, session: ann.session, user: { openImUserId: ann.id } };
  const current = { page, maySend: true, onSent: () => undefined, close: () => undefined };
  const uploads = new MediaUploads({
    conversation: chat,
    store: media,
    current: () => current,
    device: {
      appState: device,
      selectionContent: async () => content,
      disposeSelection: disposed,
      mediaSendTiming: () => undefined,
    },
  } as unknown as MediaUploadsInput);
  // The server's work on a photo takes its time.
  const arrived = (count: number) =>
    vi.waitUntil(
      () => ben.session.snapshot.messages.filter(({ kind }) => kind === "image").length === count,
      { timeout: 20_000 },
    );

  service.hub.switches.set({ on: "sendMessage", times: 1, loseAnswer: true });
  media.enqueue([photo("1.jpg"), photo("2.jpg")]);
  uploads.resume();
  await arrived(1);
  unfollow();
  memories.leave();
  await ann.session.logout();
  await ann.session.connect({ serverOrigin: TEST_ORIGIN, ...ann.account });
  await ann.until(({ phase }) => phase === "ready");
  memories.follow(ann.session);
  await vi.waitUntil(() => !memories.hasUnsentMedia, { timeout: 20_000 });
  await arrived(2);
});

it("lets only the page on top move the person on", () => {
  const navigation = new NavigationStore();
  const { api } = ann.account;
  const product = () => ({ api, session: ann.session });
  const tools = { navigation, memories, dismissKeyboard: () => undefined, product };
  const home = pageOperations(tools, 0);
  const kinds = () => navigation.getSnapshot().stacks.chats.map(({ route }) => route.kind);

  home.openChat(chat);
  home.push({ kind: "chat-folders" });
  home.back();
  expect(kinds()).toEqual(["root", "chat"]);
  const page = pageOperations(tools, 3);
  page.push({ kind: "chat-folders" }, "replace");
  expect(kinds()).toEqual(["root", "chat-folders"]);
});
