import { useEffect, useState } from "react";
import type { ChatMessage } from "../../../core/messages/chatMessage";
import type { ChatPage } from "../state/ChatPage";
import type { ChatScroll } from "../state/ChatScroll";
import { ChatSending } from "../state/ChatSending";
import type { ChatState } from "../state/chatState";
import { type ChatTimelineRow, chatRowId } from "../state/rowKinds";

/** Follows what was just sent until it stands above the composer. */
export function useChatSend(
  page: ChatPage,
  scroll: ChatScroll,
  { sentRow, dockHeight }: ChatState,
  rows: readonly ChatTimelineRow[],
  loaded: readonly ChatMessage[],
  active: boolean,
): ChatSending {
  const [sending] = useState(() => new ChatSending(page, scroll));
  useEffect(() => {
    if (!active) return;
    return () => {
      page.dragCount += 1;
      page.pagingArmed = false;
      sending.unfollow();
    };
  }, [page, sending, active]);

  // Once the sent message is loaded, a stretch of history around a pin is in the way; not any more once the
  // list has shown it. An upload has no message yet.
  const awaited = page.hasPinnedWindow ? sending.pending?.id : undefined;
  const isHidden =
    awaited !== undefined &&
    (awaited.startsWith("upload:") || loaded.some(({ clientMsgId }) => clientMsgId === awaited));
  useEffect(() => {
    if (isHidden) page.pins.latest();
  }, [page, isHidden]);

  const isSent = (row: ChatTimelineRow) =>
    row.kind !== "day" && chatRowId(row, page.ownUserId, page.memory.media) === sentRow?.id;
  // Not only as the last row: others may have written after it.
  const watches = active && sentRow?.visibility?.get() === false && rows.some(isSent);
  // A dock of another height means another place.
  useEffect(() => {
    return watches ? sending.watchBubble() : undefined;
  }, [sending, watches, sentRow, dockHeight]);
  return sending;
}
