import type { Locale } from "../../../core/i18n/locale";
import { chatListFolderId } from "../../../core/messages/chats/chatListFilter";
import type { ChatRows } from "./useChatRows";

export interface EmptyText {
  readonly title: string;
  readonly detail?: string;
}

type EmptyChats = Pick<ChatRows, "filter" | "knowsFolders" | "hasNoFavourites">;

interface PagerState {
  readonly loaded: boolean;
  readonly cursor: unknown;
  readonly error: string;
}

/** What stands in place of an empty list; nothing as long as chats may still come. */
export function emptyChatList(
  { filter, knowsFolders, hasNoFavourites }: EmptyChats,
  { loaded, cursor, error }: PagerState,
  { choose }: Pick<Locale, "choose">,
): EmptyText | undefined {
  if (filter === "unread") {
    const isComplete = loaded && cursor === undefined && !error;
    return isComplete ? { title: "没有未读消息" } : undefined;
  }
  if (!loaded && filter !== "folders") return undefined;
  const isOfFolders = filter === "folders" || chatListFolderId(filter) !== undefined;
  if (isOfFolders && !knowsFolders) return undefined;
  if (hasNoFavourites) {
    return {
      title: choose("还没有特别关注的聊天", "No Favorite Chats"),
      detail: choose(
        "可在好友或已加入的群组资料中开启「特别关注」。",
        "Turn on Favorite in the profile of a friend or a group you have joined.",
      ),
    };
  }
  if (filter === "folders") {
    return {
      title: choose("还没有自建分组", "No Custom Folders"),
      detail: choose("在加号菜单中选择“新建分组”。", "Choose New folder from the + menu."),
    };
  }
  const detail = "点击右上角新建，从通讯录中选择朋友。";
  return chatListFolderId(filter) !== undefined
    ? { title: choose("此分组暂无已加载聊天", "No Loaded Chats in This Folder"), detail }
    : { title: "还没有聊天", detail };
}
