import {
  ATTENTION_FOLDER_ID,
  ATTENTION_FOLDER_NAME,
} from "../../../core/messages/chats/chatListFilter";
import type { ChatOrganizationFolder } from "../../../core/messages/organizationRecords";

/** The favourites are called as on their tab until the person gives them another name. */
export function folderName(
  { id, name }: Pick<ChatOrganizationFolder, "id" | "name">,
  choose: (zh: string, en: string) => string,
): string {
  const isUnnamed = id === ATTENTION_FOLDER_ID && name === ATTENTION_FOLDER_NAME;
  return isUnnamed ? choose("特别关注", "Favorites") : name;
}
