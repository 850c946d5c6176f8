import type { ChatMessage } from "../../messages/chatMessage";
import { historyInsertionIndex } from "../../messages/history/historyOrder";
import {
  type ChatMessageChangeRange,
  chatMessageChangeRange,
} from "../../messages/history/selectChatMessages";

type Messages = readonly ChatMessage[];

/**
 * Gives the selected messages of a chat's current list, in its order. `selection` maps each client id to
 * the send time it was selected with. A list that changed elsewhere gives the same result object.
 */
export function createChatSelection(
  selection: ReadonlyMap<string, number>,
  accepts: (message: ChatMessage) => boolean = () => true,
): (messages: Messages) => Messages {
  let list: Messages | undefined;
  let selected: Messages = [];
  let times: readonly number[] | undefined;
  const isSelected = (message: ChatMessage | undefined) =>
    message !== undefined && selection.has(message.clientMsgId);
  const take = (message: ChatMessage) => isSelected(message) && accepts(message);

  /** For few selected messages of a long list: only the rows of their times are looked at. */
  const findByTime = (messages: Messages): ChatMessage[] => {
    times ??= [...new Set(selection.values())].sort((a, b) => a - b);
    const found: ChatMessage[] = [];
    for (const time of times) {
      let index = historyInsertionIndex(messages, time);
      for (let row = messages[index]; row?.sentAtMs === time; row = messages[index]) {
        if (take(row)) found.push(row);
        index += 1;
      }
    }
    return found;
  };

  const findByWalk = (messages: Messages): ChatMessage[] => {
    const found: ChatMessage[] = [];
    for (const message of messages) {
      if (found.length === selection.size) break;
      if (take(message)) found.push(message);
    }
    return found;
  };

  return (messages) => {
    if (messages === list || selection.size === 0) return selected;
    const previous = list;
    const range = previous && chatMessageChangeRange(previous, messages);
    list = messages;
    const foundAll = selected.length === selection.size;
    if (previous && range && foundAll && !touches(range, previous, messages, isSelected)) {
      return selected;
    }
    const isSparse = selection.size * Math.ceil(Math.log2(messages.length + 1)) < messages.length;
    const found = isSparse ? findByTime(messages) : [];
    selected = found.length === selection.size ? found : findByWalk(messages);
    return selected;
  };
}

function touches(
  range: ChatMessageChangeRange,
  previous: Messages,
  next: Messages,
  isSelected: (message: ChatMessage | undefined) => boolean,
): boolean {
  if (range.prepended) return false;
  const count = range.indices?.length ?? range.end - range.start;
  for (let step = 0; step < count; step += 1) {
    const index = range.indices?.[step] ?? range.start + step;
    // Rows beyond the earlier list are new, and every selected one was found already.
    if (index >= previous.length) return false;
    if (isSelected(previous[index]) || isSelected(next[index])) return true;
  }
  return false;
}
