import { useEffect } from "react";
import type { ChatMessage } from "../../core/messages/chatMessage";
import { useChatPage } from "../ui/page/productContext";
import type { RowStores } from "./list/RowStores";
import { PreviewPrefetch, ROWS_AHEAD } from "./media/PreviewPrefetch";
import { previewFile } from "./media/previewFile";
import { chatPreviewFiles } from "./media/privateFiles";
import type { ChatPage } from "./state/ChatPage";
import type { ChatState } from "./state/chatState";
import { hasPicture, isShortMediaChat } from "./state/rowKinds";
import type { ChatMediaAccess } from "./useChatMedia";

const MOST_OLDER = 24;

/** Fetches pictures ahead of the reader, who scrolls up. */
export function usePreviewPrefetch(
  page: ChatPage,
  { historyInitialized, olderCursor, bridging }: ChatState,
  shown: readonly ChatMessage[],
  { active, grants }: ChatMediaAccess,
  rows: RowStores,
): void {
  const { api, session, snapshot, ready } = useChatPage();
  const scopeKey = snapshot.scope?.scopeKey;
  const { membership } = grants;
  const { source } = rows;
  const conversationId = page.conversation.id;
  const isPaged = historyInitialized && olderCursor !== undefined && !bridging;
  const isShort = isPaged && !page.hasPinnedWindow && isShortMediaChat(shown);

  useEffect(() => {
    if (!active || !ready || !membership || scopeKey === undefined) return;
    const above = source.lookBehind(ROWS_AHEAD, hasPicture);
    const prefetch = new PreviewPrefetch({
      files: chatPreviewFiles(scopeKey),
      api,
      describe: (message) => previewFile(message, scopeKey, membership),
      above: (row) => above(row).filter(hasPicture),
    });
    const schedule = () => prefetch.schedule(rows.firstVisible.get() ?? rows.timeline.rows.length);
    schedule();
    const unsubscribe = rows.firstVisible.subscribe(schedule);

    let isCurrent = true;
    const readOlder = async () => {
      const page = await session.listConversationAssets({
        conversationId,
        category: "media",
        limit: MOST_OLDER,
      });
      if (!isCurrent) return;
      const known = new Set(rows.timeline.rows.map(({ clientMsgId }) => clientMsgId));
      prefetch.addOlder(
        page.items.flatMap((asset) =>
          asset.kind === "media" && !known.has(asset.message.clientMsgId) ? [asset.message] : [],
        ),
      );
      schedule();
    };
    // Without them the rows load their pictures when they are drawn.
    if (isShort) readOlder().catch(() => undefined);
    return () => {
      isCurrent = false;
      unsubscribe();
      prefetch.stop();
    };
  }, [active, ready, membership, scopeKey, api, session, conversationId, source, rows, isShort]);
}
