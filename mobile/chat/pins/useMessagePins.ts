import { useEffect, useMemo } from "react";
import type { ConversationSummary } from "../../../core/messages/chats/ConversationSummary";
import { PinnedChat } from "../../../core/messages/pins/PinnedChat";
import type { PinnedChatState } from "../../../core/messages/pins/pinnedChatState";
import { appState } from "../../../platform/appState";
import { useChatPage } from "../../ui/page/productContext";
import { useStore } from "../../ui/page/useStore";

export interface ChatPins {
  readonly store: PinnedChat;
  readonly view: PinnedChatState;
}

/** The pins of an open chat, read only while the person looks at it and the server keeps pins. */
export function useMessagePins({
  id,
  recipient,
}: Pick<ConversationSummary, "id" | "recipient">): ChatPins {
  const { api, session, snapshot, instance, active, ready } = useChatPage();
  const { generation, messageDeletionRevision } = snapshot;
  const { kind, id: recipientId } = recipient;
  // Another login begins anew.
  const store = useMemo(
    () =>
      new PinnedChat(api, session, { conversationId: id, recipient: { kind, id: recipientId } }),
    [api, session, generation, id, kind, recipientId],
  );
  const view = useStore(store);

  // The words of a message that was deleted or cleared go with it. Whoever opens the chat reads the pins below.
  useEffect(() => {
    void store.refresh();
  }, [store, messageDeletionRevision]);

  const isWanted = active && ready && instance.capabilities?.messagePinProtocol === 1;
  useEffect(() => {
    if (!isWanted) return;
    store.setActive(appState.isActive());
    const unsubscribe = appState.subscribe((isInFront) => store.setActive(isInFront));
    return () => {
      unsubscribe();
      store.setActive(false);
    };
  }, [store, isWanted]);
  return { store, view };
}
