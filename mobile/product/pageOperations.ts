import type { ApiClient } from "../../core/api/contract";
import type { SessionController } from "../../core/session/SessionController";
import {
  readNativeAccountProfile,
  readNativeGroupProfile,
  readNativePeerProfile,
} from "../../core/social/workflows/profilePreviews";
import type { ProductContextValue, ProductRoute } from "../ui/page/contracts";
import type { ChatMemories } from "./ChatMemories";
import type { NavigationStore } from "./NavigationStore";

export interface PageTools {
  readonly navigation: NavigationStore;
  readonly memories: ChatMemories;
  readonly dismissKeyboard: () => void;
  /** Of the newest drawing. */
  readonly product: () => { readonly api: ApiClient; readonly session: SessionController };
}

type Operations = Pick<
  ProductContextValue,
  | "isOnTop"
  | "push"
  | "back"
  | "openChat"
  | "prepareChat"
  | "clearChatMemory"
  | "closeUserChat"
  | "returnAfterGroupExit"
>;

/**
 * How one page moves the person on. A page that is covered or leaving, or whose tab is behind, moves nobody:
 * its late answers are ignored.
 */
export function pageOperations(
  { navigation, memories, dismissKeyboard, product }: PageTools,
  pageKey: number,
): Operations {
  const isOnTop = () => navigation.isOnTop(pageKey);
  const go: NavigationStore["dispatch"] = (action) => {
    dismissKeyboard();
    navigation.dispatch(action);
  };
  return {
    isOnTop,
    push(route, mode = "push") {
      if (!isOnTop()) return;
      warmProfile(product(), route);
      go({ type: mode, route });
    },
    back() {
      if (isOnTop()) go({ type: "back" });
    },
    openChat(conversation, focusMessageId) {
      if (!isOnTop()) return;
      memories.expectGroup(product().session, conversation);
      const focus = focusMessageId === undefined ? {} : { focusMessageId };
      go({ type: "open-chat", conversation, ...focus });
    },
    async prepareChat(conversationId) {
      if (isOnTop()) await memories.prepare(product().session, conversationId);
    },
    clearChatMemory: (conversationId) => memories.clear(conversationId),
    closeUserChat: (userId) => go({ type: "close-user-chat", userId }),
    returnAfterGroupExit(groupId) {
      if (isOnTop()) go({ type: "left-group", groupId });
    },
  };
}

/** Begins to read the profile that the next page shows, so that it often opens complete. */
function warmProfile(
  { api, session }: ReturnType<PageTools["product"]>,
  route: ProductRoute,
): void {
  if (session.snapshot.phase !== "ready") return;
  // The page reads again what could not be read here.
  const ignore = () => undefined;
  if ("groupId" in route && route.groupId !== undefined) {
    readNativeGroupProfile(session, route.groupId).catch(ignore);
  } else if (route.kind === "contact") {
    readNativePeerProfile(api, session, route.contact.userId).catch(ignore);
  } else if (route.kind === "profile") {
    readNativeAccountProfile(api, session).catch(ignore);
  }
}
