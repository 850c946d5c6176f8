import { useEffect, useLayoutEffect, useState } from "react";
import type { ChatMessage } from "../../core/messages/chatMessage";
import type { ConversationSummary } from "../../core/messages/chats/ConversationSummary";
import type { PinnedChat } from "../../core/messages/pins/PinnedChat";
import { appState } from "../../platform/appState";
import type { ChatPageValue } from "../ui/page/contracts";
import { useStore } from "../ui/page/useStore";
import type { ChatMemory } from "./state/ChatMemory";
import { ChatPage } from "./state/ChatPage";
import { NO_IDS } from "./state/chatState";

/** What lies over the chat goes when another page covers it or the connection breaks. */
const CLOSED = {
  menu: undefined,
  picker: undefined,
  deletingIds: NO_IDS,
};

/** The shared object of an open chat, always with the newest values, and the state that redraws it. */
export function useChatPageState(
  value: ChatPageValue,
  conversation: ConversationSummary,
  memory: ChatMemory,
  pins: PinnedChat,
  messages: readonly ChatMessage[],
) {
  const [page] = useState(
    () => new ChatPage({ conversation, memory, pins, isInFront: appState.isActive }, value),
  );
  const state = useStore(page);
  // Before the effects of everything else on the page, which read it.
  useLayoutEffect(() => {
    page.value = value;
    page.pins = pins;
    page.messages = messages;
  });
  useLayoutEffect(() => {
    page.mounted = true;
    return () => {
      page.mounted = false;
    };
  }, [page]);
  const isLive = value.active && value.ready;
  useEffect(() => {
    if (!isLive) page.change(CLOSED);
  }, [page, isLive]);
  // Coming and going both end the questions. Forwarding outlives the line: it goes on when that is back.
  useEffect(() => {
    page.change({ pinTarget: undefined, forwarding: [] });
  }, [page, value.active]);
  return { page, state };
}
