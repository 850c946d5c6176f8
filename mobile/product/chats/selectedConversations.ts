import type { ConversationSummary } from "../../../core/messages/chats/ConversationSummary";
import type { ChatListRow } from "./chatListRows";

/** The selected chats among the shown rows, in their order. Few of many are looked up, many are walked. */
export function selectedConversations(
  selected: ReadonlySet<string>,
  rows: readonly ChatListRow[],
  index: { readonly get: (key: string) => number | undefined },
): ConversationSummary[] {
  const chatOf = (row: ChatListRow | undefined) =>
    row?.kind === "conversation" ? row.conversation : undefined;
  if (selected.size * Math.log2(selected.size + 1) < rows.length) {
    return [...selected]
      .flatMap((id) => index.get(id) ?? [])
      .sort((a, b) => a - b)
      .flatMap((position) => chatOf(rows[position]) ?? []);
  }
  return rows.flatMap((row) => {
    const chat = chatOf(row);
    return chat && selected.has(chat.id) ? chat : [];
  });
}
