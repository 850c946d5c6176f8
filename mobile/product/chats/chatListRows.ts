import { localize } from "../../../core/i18n/localize";
import type { AccountLanguage } from "../../../core/kernel/languages";
import type { ConversationSummary } from "../../../core/messages/chats/ConversationSummary";
import { organizationTargetKey } from "../../../core/messages/chats/chatOrganization";
import type { FolderRow, TargetRow } from "../../../core/messages/chats/rowSelectors";
import { messageText } from "../../ui/page/texts";
import { folderName } from "../folders/folderName";
import type { useOrganizationDirectory } from "../folders/OrganizationProvider";

export interface ConversationRow {
  readonly kind: "conversation";
  readonly conversation: ConversationSummary;
}

/** A folder, a chat, or a member of the open folder whose chat is not loaded. */
export type ChatListRow = FolderRow | ConversationRow | TargetRow;

export function chatRowKey(row: ChatListRow): string {
  switch (row.kind) {
    case "folder":
      return `folder-row:${row.folder.id}`;
    case "target":
      return `folder:${organizationTargetKey(row.target)}`;
    case "conversation":
      return row.conversation.id;
  }
}

export type ChatTitles = Pick<
  ReturnType<typeof useOrganizationDirectory>,
  "title" | "originalTitle"
>;

/** What a search looks through. */
export function chatRowText(
  row: ChatListRow,
  { title, originalTitle }: ChatTitles,
  language: AccountLanguage,
): string {
  if (row.kind === "folder") {
    return folderName(row.folder, (zh, en) => localize(zh, en, language));
  }
  if (row.kind === "target") {
    const { target } = row;
    return [title(target, target.id), originalTitle(target, target.id), target.id].join(" ");
  }
  const { recipient, title: own, latestMessage } = row.conversation;
  return [
    originalTitle(recipient, own),
    title(recipient, own),
    messageText(latestMessage, language),
  ].join(" ");
}
