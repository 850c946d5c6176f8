import { useEffect, useMemo } from "react";
import { findSnapshotConversation } from "../../core/messages/chats/snapshotConversations";
import { VisibleConversationReadQueue } from "../../core/session/chat/VisibleConversationReadQueue";
import type { ChatPageValue } from "../ui/page/contracts";
import type { ChatPage } from "./state/ChatPage";
import type { ChatState } from "./state/chatState";

export interface ReadPosition {
  readonly newestLoadedId: string | undefined;
  readonly latestConversationMessage: string | undefined;
  readonly unreadCount: number | undefined;
}

/** Marks the chat read while its newest messages are on the screen; returns the retry of a failed mark. */
export function useMarkRead(
  page: ChatPage,
  { active, ready, snapshot }: ChatPageValue,
  state: ChatState,
  { newestLoadedId, latestConversationMessage, unreadCount }: ReadPosition,
): () => void {
  const { recoveryRevision } = snapshot;
  const { appActive, atBottom, historyInitialized, bridging, historyLoading, olderCursor } = state;
  const isEmptyWithMore = newestLoadedId === undefined && olderCursor !== undefined;
  const canMark =
    ready &&
    active &&
    appActive &&
    !state.viewer &&
    !page.hasPinnedWindow &&
    atBottom &&
    historyInitialized &&
    !isEmptyWithMore &&
    !bridging &&
    !historyLoading;

  const queue = useMemo(() => createVisibleReadQueue(page), [page]);
  // After any of them a failed mark may be tried again.
  useEffect(() => {
    page.change({ markReadFailed: false });
    return () => queue.resetScope();
  }, [page, queue, recoveryRevision, active, appActive]);
  // Each of them may mean that there is more to mark.
  useEffect(() => {
    if (canMark) queue.request();
  }, [queue, canMark, newestLoadedId, unreadCount, latestConversationMessage, recoveryRevision]);
  return () => queue.request(true);
}

function createVisibleReadQueue(page: ChatPage): VisibleConversationReadQueue {
  const { id } = page.conversation;
  return new VisibleConversationReadQueue(
    () => {
      const { atBottom, historyInitialized } = page.getSnapshot();
      if (!page.isLive || !atBottom || !historyInitialized) return undefined;
      if (page.hasPinnedWindow || page.memory.historyBridge) return undefined;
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
