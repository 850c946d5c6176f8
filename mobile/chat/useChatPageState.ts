import { useLayoutEffect, useState, useSyncExternalStore } from "react";
import type { ChatMessage, ConversationSummary, PinnedChat } from "../../core/index";
import { appState } from "../../platform/appState";
import type { ChatPageValue } from "../ui/contracts";
import type { ChatMemory } from "./ChatMemory";
import { ChatPage } from "./ChatPage";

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
  const state = useSyncExternalStore(page.subscribe, page.state, page.state);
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
  return { page, state };
}
