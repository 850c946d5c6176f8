import { useEffect, useLayoutEffect, useMemo, useState } from "react";
import { tabStore } from "../../platform/tabStore";
import type { NavigationAction, ProductAppProps } from "../ui/page/contracts";
import type { useAccountState } from "./accountState";
import type { PageTools } from "./pageOperations";
import { createTabChats } from "./tabChats";
import { useNotificationOpening } from "./useProductNotifications";

/** A chat that takes longer to come back is not waited for. */
const PATIENCE_MS = 5000;

/**
 * Lets a page that was loaded again in a browser's tab go on where it was. True while the chat that was open is still
 * to come: what lies under it would only flash up.
 */
export function useTabChats(
  props: ProductAppProps,
  account: ReturnType<typeof useAccountState>,
  { navigation, memories }: Pick<PageTools, "navigation" | "memories">,
): boolean {
  const { session } = props;
  const { scope, generation, messages } = props.snapshot;
  const scopeKey = scope?.scopeKey ?? "";
  const [chats] = useState(() => tabStore && createTabChats(tabStore, memories, navigation));
  const [conversationId, setOpenChat] = useState<string>();
  const [isAwaited, setAwaited] = useState(chats !== undefined);
  // Ends with the drawing: the entry is removed as soon as the account is left.
  useLayoutEffect(() => {
    return chats?.follow(scopeKey, (openChat) => {
      setOpenChat(openChat);
      if (openChat === undefined) setAwaited(false);
    });
  }, [chats, scopeKey]);
  useEffect(() => {
    const timer = setTimeout(() => setAwaited(false), PATIENCE_MS);
    return () => clearTimeout(timer);
  }, []);
  const [isRead, setRead] = useState(false);
  // Screens hear of messages a little later: until then the chat would be empty.
  useEffect(() => {
    if (isRead && messages === session.snapshot.messages) setAwaited(false);
  }, [isRead, messages, session]);
  const target = useMemo(
    () =>
      conversationId === undefined
        ? undefined
        : { key: conversationId, scopeKey, generation, conversationId, local: false },
    [conversationId, scopeKey, generation],
  );
  // Nobody misses a chat that is gone.
  const silent = { ...account, reportIssue: () => setAwaited(false) };
  const [opening] = useState(() => ({
    async dispatch(action: NavigationAction) {
      chats?.dispatch(action);
      if (action.type === "open-chat") await memories.prepare(session, action.conversation.id);
      setRead(true);
    },
  }));
  useNotificationOpening(props, silent, opening, target);
  return isAwaited;
}
