import { useLayoutEffect, useMemo, useState } from "react";
import { tabStore } from "../../platform/tabStore";
import type { ProductAppProps } from "../ui/page/contracts";
import type { useAccountState } from "./accountState";
import type { PageTools } from "./pageOperations";
import { createTabChats } from "./tabChats";
import { useNotificationOpening } from "./useProductNotifications";

/** Lets a page that was loaded again in a browser's tab go on where it was. */
export function useTabChats(
  props: ProductAppProps,
  account: ReturnType<typeof useAccountState>,
  { navigation, memories }: Pick<PageTools, "navigation" | "memories">,
): void {
  const { scope, generation } = props.snapshot;
  const scopeKey = scope?.scopeKey ?? "";
  const [chats] = useState(() => tabStore && createTabChats(tabStore, memories, navigation));
  const [conversationId, setOpenChat] = useState<string>();
  // Ends with the drawing: the entry is removed as soon as the account is left.
  useLayoutEffect(() => {
    return chats?.follow(scopeKey, setOpenChat);
  }, [chats, scopeKey]);
  const target = useMemo(
    () =>
      conversationId === undefined
        ? undefined
        : { key: conversationId, scopeKey, generation, conversationId, local: false },
    [conversationId, scopeKey, generation],
  );
  // Nobody misses a chat that is gone.
  const silent = { ...account, reportIssue: () => undefined };
  useNotificationOpening(props, silent, chats ?? navigation, target);
}
