import { ConversationAssetsScreen } from "../../chat/assets/ConversationAssetsScreen";
import type { NavigationAction, ProductRoute } from "../../ui/page/contracts";
import { useProduct } from "../../ui/page/productContext";
import { useOrganizationDirectory } from "../folders/OrganizationProvider";

export interface ConversationAssetsRouteProps {
  readonly route: Extract<ProductRoute, { kind: "conversation-assets" }>;
  readonly dispatch: (action: NavigationAction) => void;
}

/** Changing the category changes the page itself, so that going back leaves it at once. */
export function ConversationAssetsRoute({ route, dispatch }: ConversationAssetsRouteProps) {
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
