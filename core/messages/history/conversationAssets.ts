import { isPageAppend } from "../../kernel/PageIndex";
import type { ConversationAssetCategory } from "../assetRecords";
import type { ChatMessage } from "../chatMessage";
import {
  type ConversationAsset,
  conversationAssetEntries,
  visibleConversationAsset,
} from "./assetEntries";
import { chatMessageChangeRange, selectChatMessages } from "./selectChatMessages";

type Messages = readonly ChatMessage[];
type Assets = readonly ConversationAsset[];

/** Gives the assets to show out of the session's messages and the pages read so far. */
export function selectConversationAssets(
  conversationId: string,
  category: ConversationAssetCategory | "groups",
): (messages: Messages, items: Assets | undefined) => Assets {
  const assets = new VisibleAssets(category);
  const messagesOf = category === "groups" ? () => NO_MESSAGES : selectChatMessages(conversationId);
  return (messages, items) => assets.select(messagesOf(messages), items);
}

const NO_MESSAGES: Messages = [];

class VisibleAssets {
  readonly #category: ConversationAssetCategory | "groups";
  /** The messages of the page entries walked so far. */
  readonly #resolved = new Set<string>();
  #messages: Messages = NO_MESSAGES;
  #messagesById: ReadonlyMap<string, ChatMessage> | undefined;
  #items: Assets | undefined;
  #result: Assets = [];

  constructor(category: ConversationAssetCategory | "groups") {
    this.#category = category;
  }

  select(messages: Messages, items: Assets | undefined): Assets {
    if (messages === this.#messages && items === this.#items) return this.#result;
    const walked = this.#walkedItems(messages, items);
    if (messages !== this.#messages) this.#messagesById = undefined;
    this.#messages = messages;
    this.#items = items;
    this.#result = items ? this.#walk(items, walked) : this.#loadedEntries();
    return this.#result;
  }

  /** How many items the last result still answers for; undefined when all have to be walked again. */
  #walkedItems(messages: Messages, items: Assets | undefined): number | undefined {
    const last = this.#items;
    if (!last || !items || (items !== last && !isPageAppend(last, items))) return undefined;
    const touched = messages !== this.#messages && this.#touchesResolved(messages);
    return touched ? undefined : last.length;
  }

  #touchesResolved(next: Messages): boolean {
    const previous = this.#messages;
    const range = chatMessageChangeRange(previous, next);
    if (!range) return true;
    const { start, end, prepended } = range;
    const positions = range.indices ?? Array.from({ length: end - start }, (_, at) => start + at);
    const isResolved = (row: ChatMessage | undefined) =>
      row !== undefined && this.#resolved.has(row.clientMsgId);
    return positions.some(
      (position) => isResolved(next[position]) || (!prepended && isResolved(previous[position])),
    );
  }

  #walk(items: Assets, start: number | undefined): Assets {
    if (start === undefined) this.#resolved.clear();
    const added = items.slice(start).flatMap((item) => {
      if (item.kind === "group") return [item];
      const { clientMsgId } = item.message;
      this.#resolved.add(clientMsgId);
      return visibleConversationAsset(item, this.#messageById(clientMsgId));
    });
    if (start === undefined) return added;
    return added.length === 0 ? this.#result : [...this.#result, ...added];
  }

  #messageById(clientMsgId: string): ChatMessage | undefined {
    this.#messagesById ??= new Map(this.#messages.map((row) => [row.clientMsgId, row]));
    return this.#messagesById.get(clientMsgId);
  }

  /** What the session holds already, while the first page loads. */
  #loadedEntries(): Assets {
    if (this.#category === "groups") return [];
    return conversationAssetEntries(this.#messages, this.#category);
  }
}
