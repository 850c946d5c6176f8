import { AddContactScreen } from "../../contacts/AddContactScreen";
import { ContactMatchScreen } from "../../contacts/ContactMatchScreen";
import { ContactScreen } from "../../contacts/ContactScreen";
import { FriendRequestsScreen } from "../../contacts/FriendRequestsScreen";
import type { CONTACT_SCREENS } from "../../ui/page/availableScreens";
import type { ScreenTable } from "./screenTable";

export const contactScreens: ScreenTable<(typeof CONTACT_SCREENS)[number]> = {
  "add-contact": (route) => <AddContactScreen route={route} />,
  "contact-match": (route, { pageKey, dispatch }) => (
    <ContactMatchScreen
      route={route}
      save={(draft) => dispatch({ type: "friend-request-draft", pageKey, draft })}
    />
  ),
  requests: () => <FriendRequestsScreen />,
  contact: ({ contact, groupId }) => <ContactScreen contact={contact} groupId={groupId} />,
};
