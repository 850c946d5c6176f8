import { useEffect, useLayoutEffect, useMemo, useState } from "react";
import type { ChatMessage } from "../../../core/messages/chatMessage";
import { useStore } from "../../ui/page/useStore";
import { useReducedEffects } from "../../ui/theme/reducedEffects";
import type { ChatPage } from "../state/ChatPage";
import type { ChatState } from "../state/chatState";
import { pendingMediaDraft } from "../state/NativeMediaDraftStore";
import { type ChatItem, uploadRow } from "../state/rowKinds";
import { RowStores } from "./RowStores";

/** The rows that the list shows now, and what they look like. */
export function useChatList(
  page: ChatPage,
  state: ChatState,
  shown: readonly ChatMessage[],
  loaded: readonly ChatMessage[],
  busy: boolean,
): RowStores {
  const { removedIds, deletingIds, selection, menu, highlight, calendarRevision } = state;
  const { reduceMotion } = useReducedEffects();
  const { media } = page.memory;
  const mediaDraft = useStore(media, media.getTimelineSnapshot);
  const waiting = useStore(media, media.getQueue);
  const [rows] = useState(() => new RowStores(page));

  const kept = useMemo(
    () =>
      removedIds.size === 0
        ? shown
        : shown.filter(({ clientMsgId }) => !removedIds.has(clientMsgId)),
    [shown, removedIds],
  );
  const isWindow = page.hasPinnedWindow;
  const items = useMemo<readonly ChatItem[]>(() => {
    const { conversation, ownUserId } = page;
    // What was said stands here at once, also while photos go out before it.
    const uploads = (isWindow ? [] : [mediaDraft, ...waiting]).flatMap(
      (draft) => pendingMediaDraft(draft, loaded, conversation.id, ownUserId) ?? [],
    );
    if (uploads.length === 0) return kept;
    return [...kept, ...uploads.map((draft) => uploadRow(draft, ownUserId))];
  }, [kept, loaded, mediaDraft, waiting, isWindow, page]);
  const timeline = rows.update(items, calendarRevision);

  useLayoutEffect(() => {
    page.timeline = timeline;
    rows.source.commit(timeline);
  }, [page, rows, timeline]);

  useLayoutEffect(() => {
    rows.highlights.set({
      selected: selection,
      menu: menu?.messageId,
      focus: highlight,
      deleting: reduceMotion ? undefined : deletingIds,
    });
  }, [rows, selection, menu, highlight, deletingIds, reduceMotion]);
  // Once a deleted message has left the chat, nothing has to hide it any more.
  useEffect(() => {
    if (deletingIds.size === 0) return;
    const left = new Set<string>();
    for (const { clientMsgId } of shown) if (deletingIds.has(clientMsgId)) left.add(clientMsgId);
    if (left.size === deletingIds.size) return;
    const isHidden = (id: string) => left.has(id) || !deletingIds.has(id);
    page.change({ deletingIds: left, removedIds: new Set([...removedIds].filter(isHidden)) });
  }, [page, shown, deletingIds, removedIds]);
  useLayoutEffect(() => {
    rows.busy.set(busy);
  }, [rows, busy]);
  return rows;
}
