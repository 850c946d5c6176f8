import { useMemo } from "react";
import { useStore } from "../../ui/page/useStore";
import type { ChatCell } from "../state/chatCellSource";
import { type ChatItem, isMessageRow } from "../state/rowKinds";

/** The message of a row as far as the row must know it: its read state concerns only the receipt. */
export function useShownMessage(cell: ChatCell): ChatItem {
  const read = useMemo(() => {
    let shown = cell.get();
    return () => {
      const next = cell.get();
      if (changesRow(shown, next)) shown = next;
      return shown;
    };
  }, [cell]);
  return useStore(cell, read);
}

function changesRow(shown: ChatItem, next: ChatItem): boolean {
  if (shown.status !== next.status) return true;
  if (!isMessageRow(shown) || !isMessageRow(next)) return false;
  return (
    shown.serverMsgId !== next.serverMsgId ||
    shown.sequence !== next.sequence ||
    shown.editOperationId !== next.editOperationId
  );
}
