import { jsonKey } from "../../../lib/jsonKey";
import type { ChatMessage, TextMessage } from "../chatMessage";
import type { ChangedRow, HistoryRows } from "./historyLog";

/** The edited texts of a history by `editedTextKey`. */
export type EditedTextIndex = ReadonlyMap<string, TextMessage>;

export function editedTextKey(message: {
  readonly conversationId: string;
  readonly clientMsgId: string;
}): string {
  return jsonKey(message.conversationId, message.clientMsgId);
}

const indexes = new WeakMap<HistoryRows, EditedTextIndex>();

export function indexEditedTexts(history: HistoryRows): EditedTextIndex {
  const known = indexes.get(history);
  if (known) return known;
  const index = new Map<string, TextMessage>();
  for (const row of history) {
    if (isEditedText(row)) index.set(editedTextKey(row), row);
  }
  indexes.set(history, index);
  return index;
}

export function isEditedText(message: ChatMessage | undefined): message is TextMessage {
  return (
    message?.kind === "text" &&
    message.status === "server-confirmed" &&
    (message.editRevision ?? 0) > 0
  );
}

/** Gives the next history the index of the previous one, unless a change leaves it in doubt. */
export function carryEditedTexts(
  previous: HistoryRows,
  changed: readonly ChangedRow[],
  next: HistoryRows,
): void {
  const index = indexes.get(previous);
  if (!index) return;
  let updated: Map<string, TextMessage> | undefined;
  for (const { row, replaced } of changed) {
    if (!isEditedText(row)) {
      if (isEditedText(replaced)) return;
      continue;
    }
    const key = editedTextKey(row);
    const held = (updated ?? index).get(key);
    if (held && held !== row && held !== replaced) return;
    updated ??= new Map(index);
    updated.set(key, row);
  }
  indexes.set(next, updated ?? index);
}

/** For a history that only lost rows. */
export function keepEditedTexts(
  previous: HistoryRows,
  dropped: readonly ChatMessage[],
  next: HistoryRows,
): void {
  const index = indexes.get(previous);
  if (index && !dropped.some(isEditedText)) indexes.set(next, index);
}
