import { useEffect, useLayoutEffect, useState } from "react";
import { tabStore } from "../../platform/tabStore";
import { signOuts } from "../shell/account/signOutsOnDevice";
import type { ProductAppProps } from "../ui/page/contracts";
import type { PageTools } from "./pageOperations";
import { createTabChats } from "./tabChats";

/** A chat that takes longer to come back stays closed: it would take what is being typed elsewhere by then. */
const PATIENCE_MS = 5000;

/**
 * Lets a page that was loaded again in a browser's tab go on where it was. True while the chat that was open is still
 * to come: what lies under it would only flash up.
 */
export function useTabChats(
  { session, snapshot }: ProductAppProps,
  { navigation, memories }: Pick<PageTools, "navigation" | "memories">,
): boolean {
  const { scope, phase, messages } = snapshot;
  const scopeKey = scope?.scopeKey ?? "";
  const [chats] = useState(
    () => tabStore && createTabChats(tabStore, memories, navigation, signOuts),
  );
  const [openChat, setOpenChat] = useState<string>();
  const [isAwaited, setAwaited] = useState(chats !== undefined);
  const [isRead, setRead] = useState(false);
  // Ends with the drawing: the entry is removed as soon as the account is left.
  useLayoutEffect(() => {
    return chats?.follow(scopeKey, (left) => {
      setOpenChat(left);
      if (left === undefined) setAwaited(false);
    });
  }, [chats, scopeKey]);
  useEffect(() => {
    const timer = setTimeout(() => setAwaited(false), PATIENCE_MS);
    return () => clearTimeout(timer);
  }, []);
  const mayOpen = isAwaited && phase === "ready";
  useEffect(() => {
    if (!mayOpen || openChat === undefined) return undefined;
    let isCurrent = true;
    const open = async () => {
      const conversation = await session.loadConversationById(openChat).catch(() => undefined);
      if (!isCurrent) return;
      // Nobody misses a chat that is gone.
      if (!conversation) return setAwaited(false);
      chats?.dispatch({ type: "open-chat", conversation });
      await memories.prepare(session, openChat);
      setRead(true);
    };
    void open();
    return () => {
      isCurrent = false;
    };
  }, [mayOpen, openChat, chats, memories, session]);
  // Screens hear of messages a little later: until then the chat would be empty.
  useEffect(() => {
    if (isRead && messages === session.snapshot.messages) setAwaited(false);
  }, [isRead, messages, session]);
  return isAwaited;
}
