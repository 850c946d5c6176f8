import { expect } from "vitest";
import type { ConversationSummary } from "../../core/messages/chats/ConversationSummary";
import { selectChatMessages } from "../../core/messages/history/selectChatMessages";
import { PinnedChat } from "../../core/messages/pins/PinnedChat";
import { type Person, textOf } from "../im/peopleFixtures";
import { ChatMemories } from "../product/ChatMemories";
import type { ChatPageValue } from "../ui/page/contracts";
import { ChatHistory } from "./state/ChatHistory";
import type { ChatMemory } from "./state/ChatMemory";
import { ChatPage } from "./state/ChatPage";
import { NativeDraftStore } from "./state/NativeDraftStore";
import { NativeMediaDraftStore } from "./state/NativeMediaDraftStore";

const newMemory = (): ChatMemory => ({
  drafts: new NativeDraftStore(),
  media: new NativeMediaDraftStore(),
  edits: new Map(),
  offset: 0,
  initialized: false,
});

/** What the app keeps of a person's chats while it runs. */
export function keepMemories({ session }: Person): ChatMemories {
  const memories = new ChatMemories({
    appState: { isActive: () => true, subscribe: () => () => undefined },
    disposeSelection: () => undefined,
    log: () => undefined,
  });
  memories.follow(session);
  return memories;
}

/** An open chat as its page has it, without the screen. */
export function openPage(
  { id, account, session }: Person,
  conversation: ConversationSummary,
  memory = newMemory(),
) {
  const pageValue = () =>
    ({
      ...account,
      session,
      user: { openImUserId: id },
      active: true,
      ready: session.snapshot.phase === "ready",
      snapshot: session.snapshot,
    }) as unknown as ChatPageValue;
  const target = { conversationId: conversation.id, recipient: conversation.recipient };
  const pins = new PinnedChat(account.api, session, target);
  const page = new ChatPage({ conversation, memory, pins, isInFront: () => true }, pageValue());
  const select = selectChatMessages(conversation.id);
  page.mounted = true;
  session.subscribe((snapshot) => {
    page.value = { ...pageValue(), active: page.value.active };
    page.messages = select(snapshot.messages);
  });
  const history = new ChatHistory(page, () => performance.now());
  const texts = () => page.messages.filter(({ kind }) => kind === "text").map(textOf);
  const settled = () => expect.poll(() => page.getSnapshot().historyLoading).toBe(false);
  return { page, history, memory, texts, settled };
}

/**
 * Has the history follow what changes around the page, as it does on the screen. Returns the function that closes the
 * page.
 */
export function keepFollowing({ page, history }: ReturnType<typeof openPage>): () => void {
  let seen = "";
  const clearedThrough = () => {
    const { conversations } = page.session.snapshot;
    const row = conversations.find(({ id }) => id === page.conversation.id);
    return row?.clearedThroughSequence ?? 0;
  };
  let seenCleared = clearedThrough();
  const look = () => {
    if (clearedThrough() > seenCleared) {
      seenCleared = clearedThrough();
      history.clear();
    }
    const { phase, recoveryRevision, messageDeletionRevision } = page.value.snapshot;
    const { historyInitialized } = page.getSnapshot();
    const now = [phase, recoveryRevision, messageDeletionRevision, historyInitialized].join();
    if (now === seen) return;
    seen = now;
    history.follow();
  };
  // A screen draws what has changed a little later, and follows it then.
  const later = () => void setTimeout(() => page.mounted && look());
  const ends = [page.session.subscribe(later), page.subscribe(later)];
  return () => {
    for (const end of ends) end();
    page.mounted = false;
    history.close();
  };
}
