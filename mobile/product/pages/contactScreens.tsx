import { ConversationAssetsScreen } from "../../chat/assets/ConversationAssetsScreen";
import { AddContactScreen } from "../../contacts/AddContactScreen";
import { BlockedScreen } from "../../contacts/BlockedScreen";
import { ContactMatchScreen } from "../../contacts/ContactMatchScreen";
import { ContactScreen } from "../../contacts/ContactScreen";
import { FriendRequestsScreen } from "../../contacts/FriendRequestsScreen";
import { ContactSharingScreen } from "../../contacts/sharing/ContactSharingScreen";
import { GroupSharingScreen } from "../../contacts/sharing/GroupSharingScreen";
import { MyQrScreen } from "../../contacts/sharing/MyQrScreen";
import { ScanQrScreen } from "../../contacts/sharing/ScanQrScreen";
import type { NavigationAction, ProductRoute } from "../../ui/page/contracts";
import { useProduct } from "../../ui/page/productContext";
import { useOrganizationDirectory } from "../folders/OrganizationProvider";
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

interface ConversationAssetsRouteProps {
  readonly route: Extract<ProductRoute, { kind: "conversation-assets" }>;
  readonly dispatch: (action: NavigationAction) => void;
}

/** Changing the category changes the page itself, so that going back leaves it at once. */
function ConversationAssetsRoute({ route, dispatch }: ConversationAssetsRouteProps) {
  const { conversation, category } = route;
  const { back, push } = useProduct();
  const { title } = useOrganizationDirectory();
  return (
    <ConversationAssetsScreen
      conversation={conversation}
      category={category}
      profileTitle={title(conversation.recipient, conversation.title)}
      onBack={back}
      onCategoryChange={(next) =>
        dispatch({
          type: "conversation-assets-category",
          conversationId: conversation.id,
          category: next,
        })
      }
      onOpenGroup={({ id }) => push({ kind: "group", groupId: id })}
    />
  );
}
