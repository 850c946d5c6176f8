import { useEffect, useMemo } from "react";
import { findSnapshotConversation } from "../../core/messages/chats/snapshotConversations";
import { VisibleConversationReadQueue } from "../../core/session/chat/VisibleConversationReadQueue";
import { attention } from "../../platform/appState";
import { useProduct } from "../ui/page/productContext";
import { useStore } from "../ui/page/useStore";
import type { ChatPage } from "./state/ChatPage";
import { type ChatState, isCovered } from "./state/chatState";

export function useReadQueue(page: ChatPage): VisibleConversationReadQueue {
  return useMemo(() => createVisibleReadQueue(page), [page]);
}

export interface ReadMarkProps {
  readonly page: ChatPage;
  readonly state: ChatState;
  readonly queue: VisibleConversationReadQueue;
  readonly newestLoadedId: string | undefined;
}

/**
 * Marks the chat read while its newest messages are on the screen. It draws nothing: the page need not be drawn anew
 * for what it follows.
 */
export function ReadMark({ page, state, queue, newestLoadedId }: ReadMarkProps): null {
  const { active, ready, snapshot } = useProduct();
  const { phase, recoveryRevision } = snapshot;
  const { appActive, atBottom, historyInitialized, bridging, historyLoading, olderCursor } = state;
  const isLookedAt = useStore(attention, attention.isActive);
  const isEmptyWithMore = newestLoadedId === undefined && olderCursor !== undefined;
  const canMark =
    // What is read while the line is away counts as well.
    (phase === "reconnecting" || (ready && !bridging)) &&
    active &&
    isLookedAt &&
    !isCovered(state) &&
    !state.selectMode &&
    !page.hasPinnedWindow &&
    atBottom &&
    historyInitialized &&
    !isEmptyWithMore &&
    !historyLoading;

  // After any of them a failed mark may be tried again.
  useEffect(() => {
    page.change({ markReadFailed: false });
    return () => queue.resetScope();
  }, [page, queue, recoveryRevision, active, appActive]);
  // Whatever it was drawn anew for may mean that there is more to mark.
  useEffect(() => {
    if (canMark) queue.request();
  });
  return null;
}

function createVisibleReadQueue(page: ChatPage): VisibleConversationReadQueue {
  const { id } = page.conversation;
  return new VisibleConversationReadQueue(
    () => {
      const { atBottom, historyInitialized } = page.getSnapshot();
      // Whoever is led away from what covered the chat has not read it.
      if (!page.value.isOnTop()) return undefined;
      if (!page.isShown || !atBottom || !historyInitialized) return undefined;
      if (page.hasPinnedWindow || (page.isLive && page.memory.historyBridge)) return undefined;
      const row = findSnapshotConversation(page.session.snapshot.conversations, id);
      if (!row || row.unreadCount <= 0) return undefined;
      const newest = page.messages.at(-1)?.clientMsgId;
      return {
        scope: id,
        revision: JSON.stringify([newest, row.latestMessage?.clientMsgId, row.unreadCount]),
        mark: () => page.session.markConversationRead(id),
      };
    },
    () => page.change({ markReadFailed: false }),
    () => {
      if (page.isLive) page.change({ markReadFailed: true });
    },
  );
}
