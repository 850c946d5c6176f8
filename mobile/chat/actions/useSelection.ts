import { useCallback, useEffect, useMemo } from "react";
import type { ChatMessage } from "../../../core/messages/chatMessage";
import { createChatSelection } from "../../../core/session/chat/chatSelection";
import { backButton } from "../../../platform/backButton";
import type { ChatPage } from "../state/ChatPage";
import { type ChatState, NOTHING_SELECTED } from "../state/chatState";

const isSelectable = ({ kind }: ChatMessage) => kind !== "system" && kind !== "revoked";
const NONE: readonly ChatMessage[] = [];

export interface ChatSelection {
  readonly messages: readonly ChatMessage[];
  readonly toggle: (clientMsgId: string, sentAtMs: number) => void;
  readonly exit: () => void;
}

/** Several messages picked to be deleted or forwarded together. */
export function useSelection(
  page: ChatPage,
  { selectMode, selection, forwarding, menu, viewer }: ChatState,
  shown: readonly ChatMessage[],
  isLive: boolean,
): ChatSelection {
  const select = useMemo(() => createChatSelection(selection, isSelectable), [selection]);
  const messages = selectMode ? select(shown) : NONE;

  const exit = useCallback(
    () => page.change({ selectMode: false, selection: NOTHING_SELECTED }),
    [page],
  );
  const toggle = useCallback(
    (clientMsgId: string, sentAtMs: number) => {
      const next = new Map(page.getSnapshot().selection);
      if (!next.delete(clientMsgId)) next.set(clientMsgId, sentAtMs);
      page.change({ selection: next });
    },
    [page],
  );

  // A selected message that left the chat is no longer selected.
  useEffect(() => {
    if (!selectMode || messages.length === selection.size) return;
    if (page.getSnapshot().selection !== selection) return;
    page.change({
      selection: new Map(messages.map(({ clientMsgId, sentAtMs }) => [clientMsgId, sentAtMs])),
    });
  }, [page, selectMode, messages, selection]);

  useEffect(() => {
    if (!isLive) exit();
  }, [isLive, exit]);

  const ownsBackButton = selectMode && isLive && forwarding.length === 0 && !menu && !viewer;
  useEffect(() => {
    if (!ownsBackButton) return;
    return backButton.subscribe(() => {
      exit();
      return true;
    });
  }, [ownsBackButton, exit]);

  return { messages, toggle, exit };
}
