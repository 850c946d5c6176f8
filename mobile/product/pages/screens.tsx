import type { ReactNode } from "react";
import { MessageEditScreen } from "../../chat/actions/MessageEditScreen";
import { ChatScreen } from "../../chat/ChatScreen";
import { ChatSearchScreen } from "../../chat/search/ChatSearchScreen";
import { ContactsScreen } from "../../contacts/ContactsScreen";
import { SettingsScreen } from "../../settings/SettingsScreen";
import type { ProductRoute } from "../../ui/page/contracts";
import { ChatsScreen } from "../chats/ChatsScreen";
import { ChatFolderEditorScreen } from "../folders/ChatFolderEditorScreen";
import { ChatFolderMembersScreen } from "../folders/ChatFolderMembersScreen";
import { ChatFoldersScreen } from "../folders/ChatFoldersScreen";
import { PrivateNoteScreen } from "../folders/PrivateNoteScreen";
import { CONTACT_SCREENS, GROUP_SCREENS, SETTINGS_SCREENS } from "./laterKinds";
import { laterScreens } from "./laterScreens";
import type { ScreenNeeds, ScreenTable } from "./screenTable";

const screens: ScreenTable<ProductRoute["kind"]> = {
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
  "message-edit": ({ kind: _kind, ...edit }, { memoryOf }) => (
    <MessageEditScreen {...edit} memory={memoryOf(edit.conversation.id)} />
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

export function renderScreen(route: ProductRoute, page: ScreenNeeds): ReactNode {
  const screen = screens[route.kind] as (route: ProductRoute, page: ScreenNeeds) => ReactNode;
  return screen(route, page);
}
