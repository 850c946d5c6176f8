import type { ReactNode } from "react";
import { MessageEditScreen } from "../chat/actions/MessageEditScreen";
import { ChatScreen } from "../chat/ChatScreen";
import { ChatSearchScreen } from "../chat/search/ChatSearchScreen";
import type { ChatMemory } from "../chat/state/ChatMemory";
import { AddContactScreen } from "../contacts/AddContactScreen";
import { ContactMatchScreen } from "../contacts/ContactMatchScreen";
import { ContactScreen } from "../contacts/ContactScreen";
import { ContactsScreen } from "../contacts/ContactsScreen";
import { FriendRequestsScreen } from "../contacts/FriendRequestsScreen";
import { CreateGroupScreen } from "../groups/CreateGroupScreen";
import { AccountScreen } from "../settings/AccountScreen";
import { AppearanceScreen } from "../settings/appearance/AppearanceScreen";
import { SettingsScreen } from "../settings/SettingsScreen";
import type { AvailableRoute, AvailableScreen } from "../ui/page/availableScreens";
import type { NavigationAction, ProductRoute, Tab } from "../ui/page/contracts";
import { ChatsScreen } from "./chats/ChatsScreen";
import { ChatFolderEditorScreen } from "./folders/ChatFolderEditorScreen";
import { ChatFolderMembersScreen } from "./folders/ChatFolderMembersScreen";
import { ChatFoldersScreen } from "./folders/ChatFoldersScreen";
import { PrivateNoteScreen } from "./folders/PrivateNoteScreen";

/** What a screen needs of its page beside the product context. */
export interface ScreenNeeds {
  readonly tab: Tab;
  readonly pageKey: number;
  readonly generation: number;
  /** The page is the top page of the front tab. */
  readonly isTop: boolean;
  /** The page is coming in. */
  readonly entering: boolean;
  /** Height at the bottom that lists scroll under. */
  readonly bottomInset: number;
  readonly topInset: number;
  readonly memoryOf: (conversationId: string) => ChatMemory;
  readonly dispatch: (action: NavigationAction) => void;
}

type Screens = {
  readonly [Kind in AvailableScreen]: (
    route: Extract<ProductRoute, { kind: Kind }>,
    page: ScreenNeeds,
  ) => ReactNode;
};

const screens: Screens = {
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
  "add-contact": (route) => <AddContactScreen route={route} />,
  "contact-match": (route, { pageKey, dispatch }) => (
    <ContactMatchScreen
      route={route}
      save={(draft) => dispatch({ type: "friend-request-draft", pageKey, draft })}
    />
  ),
  requests: () => <FriendRequestsScreen />,
  contact: ({ contact, groupId }) => <ContactScreen contact={contact} groupId={groupId} />,
  "create-group": (_, { generation, isTop }) => (
    <CreateGroupScreen key={generation} routeVisible={isTop} />
  ),
  account: () => <AccountScreen />,
  appearance: () => <AppearanceScreen />,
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

export function renderScreen(route: AvailableRoute, page: ScreenNeeds): ReactNode {
  const screen = screens[route.kind] as (route: AvailableRoute, page: ScreenNeeds) => ReactNode;
  return screen(route, page);
}
