import { useCallback, useMemo, useSyncExternalStore } from "react";
import { type ChatMessage, type PinnedChatState, selectPinnedWindow } from "../../../core/index";
import type { ChatPage } from "../state/ChatPage";

/** The live messages of the history around a pin, while that is what the chat shows. */
export function usePinnedMessages(
  { session }: ChatPage,
  window: PinnedChatState["window"],
): readonly ChatMessage[] | undefined {
  const items = window?.items;
  const select = useMemo(
    () => (items ? selectPinnedWindow(session, items) : none),
    [session, items],
  );
  const subscribe = useCallback(
    (listener: () => void) => (items ? session.subscribe(listener) : ignore()),
    [session, items],
  );
  return useSyncExternalStore(subscribe, select, select);
}

const none = () => undefined;
const ignore = () => () => undefined;
