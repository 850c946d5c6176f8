import type {
  ChatOrganization,
  ChatOrganizationChange,
  ChatOrganizationTarget,
} from "../organizationRecords";
import type { ChatOrganizationLookup } from "./ChatOrganizationLookup";
import type { ConversationSummary } from "./ConversationSummary";
import { organizationTargetKey } from "./chatOrganization";

export const CHAT_LIST_FILTERS = ["all", "unread", "attention", "groups", "folders"] as const;
export type BuiltinChatListFilter = (typeof CHAT_LIST_FILTERS)[number];
/** A built-in filter, or the id of a chat folder. */
export type ChatListFilter = BuiltinChatListFilter | (string & {});

/** The folder that holds the user's favourite chats. */
export const ATTENTION_FOLDER_ID = "e291fd16-279c-4d88-95dd-1f99da032345";

/** The name that it is stored with. */
export const ATTENTION_FOLDER_NAME = "★ 特别关注";

export function isChatListFilter(value: unknown): value is BuiltinChatListFilter {
  return (CHAT_LIST_FILTERS as readonly unknown[]).includes(value);
}

export function chatListFolderId(filter: ChatListFilter): string | undefined {
  if (filter === "attention") return ATTENTION_FOLDER_ID;
  return isChatListFilter(filter) ? undefined : filter;
}

export type FolderMembership = Pick<ChatOrganizationLookup, "folderContains">;

export function matchesChatListFilter(
  filter: ChatListFilter,
  conversation: ConversationSummary,
  lookup?: FolderMembership,
): boolean {
  const folderId = chatListFolderId(filter);
  if (folderId !== undefined) {
    return lookup?.folderContains(folderId, conversation.recipient) ?? false;
  }
  if (filter === "unread") return conversation.unreadCount > 0;
  if (filter === "groups") return conversation.recipient.kind === "group";
  return filter === "all";
}

/** The change that adds a chat to the favourites, at their end, or takes it out. */
export function attentionChange(
  organization: ChatOrganization,
  target: ChatOrganizationTarget,
  on: boolean,
): Extract<ChatOrganizationChange, { type: "save-folder" }> {
  const folder = organization.folders.find(({ id }) => id === ATTENTION_FOLDER_ID);
  const key = organizationTargetKey(target);
  const others = (folder?.targets ?? []).filter((held) => organizationTargetKey(held) !== key);
  return {
    type: "save-folder",
    folder: {
      ...folder,
      id: ATTENTION_FOLDER_ID,
      name: folder?.name ?? ATTENTION_FOLDER_NAME,
      targets: on ? [...others, target] : others,
    },
  };
}
