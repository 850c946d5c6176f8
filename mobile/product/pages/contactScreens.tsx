import { AddContactScreen } from "../../contacts/AddContactScreen";
import { BlockedScreen } from "../../contacts/BlockedScreen";
import { ContactMatchScreen } from "../../contacts/ContactMatchScreen";
import { ContactScreen } from "../../contacts/ContactScreen";
import { FriendRequestsScreen } from "../../contacts/FriendRequestsScreen";
import { ContactSharingScreen } from "../../contacts/sharing/ContactSharingScreen";
import { GroupSharingScreen } from "../../contacts/sharing/GroupSharingScreen";
import { MyQrScreen } from "../../contacts/sharing/MyQrScreen";
import { ScanQrScreen } from "../../contacts/sharing/ScanQrScreen";
import { ConversationAssetsRoute } from "./ConversationAssetsRoute";
import type { CONTACT_SCREENS } from "./laterKinds";
import type { ScreenTable } from "./screenTable";

export const contactScreens: ScreenTable<(typeof CONTACT_SCREENS)[number]> = {
  "add-contact": (route) => <AddContactScreen route={route} />,
  "contact-match": (route, { pageKey, dispatch }) => (
    <ContactMatchScreen
      route={route}
      save={(draft) => dispatch({ type: "friend-request-draft", pageKey, draft })}
    />
  ),
  "conversation-assets": (route, { dispatch }) => (
    <ConversationAssetsRoute route={route} dispatch={dispatch} />
  ),
  blocked: () => <BlockedScreen />,
  "contact-share": ({ contact }) => <ContactSharingScreen contact={contact} />,
  "group-share": ({ groupId }) => <GroupSharingScreen groupId={groupId} />,
  "my-qr": () => <MyQrScreen />,
  "scan-qr": () => <ScanQrScreen />,
  requests: () => <FriendRequestsScreen />,
  contact: ({ contact, groupId }) => <ContactScreen contact={contact} groupId={groupId} />,
};
