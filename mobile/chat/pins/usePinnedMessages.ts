import { useMemo } from "react";
import type { ChatMessage } from "../../../core/messages/chatMessage";
import type { PinnedChatState } from "../../../core/messages/pins/pinnedChatState";
import { selectPinnedWindow } from "../../../core/messages/pins/pinnedWindow";
import { useStore } from "../../ui/page/useStore";
import type { ChatPage } from "../state/ChatPage";

/** The live messages of the history around a pin, while that is what the chat shows. */
export function usePinnedMessages(
  { session }: ChatPage,
  window: PinnedChatState["window"],
): readonly ChatMessage[] | undefined {
  const items = window?.items;
  const messages = useMemo(
    () =>
      items && {
        getSnapshot: selectPinnedWindow(session, items),
        subscribe: (listener: () => void) => session.subscribe(listener),
      },
    [session, items],
  );
  return useStore(messages, messages?.getSnapshot ?? none);
}

const none = () => undefined;
