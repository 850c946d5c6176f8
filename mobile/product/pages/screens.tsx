import type { ReactNode } from "react";
import { MessageEditScreen } from "../../chat/actions/MessageEditScreen";
import { ChatScreen } from "../../chat/ChatScreen";
import { ChatSearchScreen } from "../../chat/search/ChatSearchScreen";
import { ContactsScreen } from "../../contacts/ContactsScreen";
import { SettingsScreen } from "../../settings/SettingsScreen";
import {
  type AvailableScreen,
  CONTACT_SCREENS,
  GROUP_SCREENS,
  hasScreen,
  SETTINGS_SCREENS,
} from "../../ui/page/availableScreens";
import type { ProductRoute } from "../../ui/page/contracts";
import { ChatsScreen } from "../chats/ChatsScreen";
import { ChatFolderEditorScreen } from "../folders/ChatFolderEditorScreen";
import { ChatFolderMembersScreen } from "../folders/ChatFolderMembersScreen";
import { ChatFoldersScreen } from "../folders/ChatFoldersScreen";
import { PrivateNoteScreen } from "../folders/PrivateNoteScreen";
import { laterScreens } from "./laterScreens";
import type { ScreenNeeds, ScreenTable } from "./screenTable";

const screens: ScreenTable<AvailableScreen> = {
  ...laterScreens("contacts", CONTACT_SCREENS),
  ...laterScreens("groups", GROUP_SCREENS),
  ...laterScreens("settings", SETTINGS_SCREENS),
  root: (_, { tab, bottomInset, topInset }) =>
    tab === "chats" ? (
      <ChatsScreen bottomInset={bottomInset} topInset={topInset} />
    ) : tab === "contacts" ? (
      <ContactsScreen bottomInset={bottomInset} />
    ) : (
      <SettingsScreen bottomInset={bottomInset} />
    ),
  chat: ({ kind: _kind, ...chat }, { memoryOf, entering }) => (
    <ChatScreen {...chat} memory={memoryOf(chat.conversation.id)} entering={entering} />
  ),
  "chat-search": ({ conversation }) => <ChatSearchScreen conversation={conversation} />,
  "message-edit": ({ conversation, message }) => (
    <MessageEditScreen conversation={conversation} message={message} />
  ),
  "new-chat": () => <ContactsScreen compose />,
  "chat-folders": () => <ChatFoldersScreen />,
  "chat-folder-edit": ({ folderId }) => <ChatFolderEditorScreen folderId={folderId} />,
  "chat-folder-members": ({ folderId, creating }, { dispatch, pageKey }) => (
    <ChatFolderMembersScreen
      folderId={folderId}
      creating={creating}
      onCreated={() => dispatch({ type: "folder-created", pageKey })}
    />
  ),
  "private-note": ({ kind: _kind, ...note }) => <PrivateNoteScreen {...note} />,
};

/** A page of another kind than those above shows the appearance. */
export function renderScreen(route: ProductRoute, page: ScreenNeeds): ReactNode {
  const shown: ProductRoute = hasScreen(route.kind) ? route : { kind: "appearance" };
  const screen = screens[shown.kind as AvailableScreen];
  return (screen as (route: ProductRoute, page: ScreenNeeds) => ReactNode)(shown, page);
}
