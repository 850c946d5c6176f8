import { useCallback, useEffect, useMemo } from "react";
import { VisibleHistoryPrefetch } from "../../../core/session/chat/VisibleHistoryPrefetch";
import { ChatHistoryActivity } from "../../ui/lists/ChatHistoryActivity";
import { useProduct } from "../../ui/page/productContext";
import { useLatest } from "../../ui/page/useLatest";

/** Reads the newest messages of chats that are likely to be opened, and counts those reads. */
export function useChatPreparation() {
  const { session, snapshot, active, ready, prepareChat } = useProduct();
  const { generation, recoveryRevision } = snapshot;
  // Reads that began under other circumstances don't count.
  const activity = useMemo(
    () => new ChatHistoryActivity(),
    [session, generation, recoveryRevision, active],
  );
  const latest = useLatest({ activity, mayRead: active && ready, prepareChat });
  const prepare = useCallback(
    async (conversationId: string) => {
      const { activity, mayRead, prepareChat } = latest.current;
      if (mayRead) await activity.track(prepareChat, conversationId);
    },
    [latest],
  );
  // After a recovery all chats are prepared again.
  const prefetch = useMemo(
    () => new VisibleHistoryPrefetch(prepare),
    [session, generation, recoveryRevision, prepare],
  );
  useEffect(() => () => prefetch.dispose(), [prefetch]);
  return { activity, prepare, prefetch };
}
