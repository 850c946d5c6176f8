import { useEffect, useMemo, useRef } from "react";
import type { ChatMessage } from "../../core/messages/chatMessage";
import type { ConversationSummary } from "../../core/messages/chats/ConversationSummary";
import {
  findSnapshotConversation,
  snapshotUnreadCount,
} from "../../core/messages/chats/snapshotConversations";
import { selectChatMessages } from "../../core/messages/history/selectChatMessages";
import { ChatPageContext, useChatPageValue, useProduct } from "../ui/page/productContext";
import { useStore } from "../ui/page/useStore";
import { ChatContent } from "./ChatContent";
import { ChatUnreadContext } from "./ChatHeader";
import type { ChatMemory } from "./state/ChatMemory";
import { useSpokenArrivals } from "./useSpokenArrivals";

export interface ChatScreenProps {
  readonly conversation: ConversationSummary;
  readonly memory: ChatMemory;
  readonly focusMessageId?: string | undefined;
  /** Another number asks for the same message again. */
  readonly focusToken?: number | undefined;
  /** The page is still coming in. */
  readonly entering?: boolean;
}

/** The page of one conversation: takes from the session what concerns this chat. */
export function ChatScreen({ conversation, memory, ...route }: ChatScreenProps) {
  const product = useProduct();
  const page = useChatPageValue(product);
  const { session, snapshot, user } = product;
  const { generation, phase, scope, conversations } = snapshot;
  const { id } = conversation;
  const { media } = memory;
  const ownUserId = user.openImUserId;

  // The shell's messages lag a little. What was just sent may not: its field or upload is gone already.
  const changes = useMemo(
    () => ({
      subscribe(listener: () => void) {
        const ends = [session.subscribe(listener), media.subscribe(listener)];
        return () => {
          for (const end of ends) end();
        };
      },
    }),
    [session, media],
  );
  const newestOwn = (messages: readonly ChatMessage[]) =>
    messages.findLast((message) => message.conversationId === id && message.senderId === ownUserId)
      ?.clientMsgId;
  const history = useStore(changes, () => {
    const live = session.snapshot;
    const isBehind =
      live.messages !== snapshot.messages &&
      newestOwn(live.messages) !== newestOwn(snapshot.messages);
    return isBehind ? live.messages : media.messagesDuringHandoff(snapshot, live, id, ownUserId);
  });
  // Another login begins with nothing known.
  const select = useMemo(() => selectChatMessages(id), [session, generation, scope?.scopeKey, id]);
  const messages = select(history);

  const row = useMemo(() => findSnapshotConversation(conversations, id), [conversations, id]);
  // Another login begins without it, and the list that reads all chats rests behind this page.
  const isMissing = row === undefined && phase === "ready";
  useEffect(() => {
    if (isMissing) session.loadConversationById(id).catch(() => undefined);
  }, [isMissing, session, generation, id]);
  const unreadElsewhere = useMemo(
    () => snapshotUnreadCount(conversations, row, 100),
    [conversations, row],
  );

  const sourceTitle = row?.title ?? conversation.title;
  useSpokenArrivals(product, id, sourceTitle);

  const handledFocus = useRef<number>(undefined);
  return (
    <ChatPageContext value={page}>
      <ChatUnreadContext value={unreadElsewhere}>
        <ChatContent
          // A new login starts with an empty session: nothing that this page remembers holds for it.
          key={`${generation}:${scope?.scopeKey}:${id}`}
          {...route}
          handledFocus={handledFocus}
          conversation={conversation}
          memory={memory}
          cachedMessages={messages}
          sourceTitle={sourceTitle}
          clearedThrough={row?.clearedThroughSequence ?? 0}
        />
      </ChatUnreadContext>
    </ChatPageContext>
  );
}
