import { useContext, useEffect } from "react";
import { MAX_FRIEND_LOOKUP } from "../../core/social/contacts/contacts";
import { contactItem } from "../contacts/kit/contactItem";
import type { ProductAppProps, ProductContextValue } from "../ui/page/contracts";
import { ChatOrganizationContext } from "./folders/ChatOrganizationContext";
import type { MobileOrganizationStore } from "./folders/ChatOrganizationStore";

type LocalFriends = Pick<ProductContextValue, "deletedFriends" | "reconcileLoadedFriends">;

/**
 * Asks again for the people whom this device knows by their own name or as deleted, whenever the session is ready
 * or contacts have changed: they may have another name, and somebody deleted may be a friend again.
 */
export function useKnownFriends(
  { session, snapshot }: ProductAppProps,
  { deletedFriends, reconcileLoadedFriends }: LocalFriends,
): void {
  const { store } = useContext(ChatOrganizationContext);
  const { phase, contactsRevision, recoveryRevision } = snapshot;
  const isReady = phase === "ready";
  // A recovery may have missed changes.
  useEffect(() => {
    if (!isReady || !store) return undefined;
    let isCurrent = true;
    const renew = async () => {
      const ids = [...new Set([...deletedFriends, ...shownUnderOwnName(store)])];
      for (let start = 0; start < ids.length; start += MAX_FRIEND_LOOKUP) {
        const friends = await session.lookupFriends(ids.slice(start, start + MAX_FRIEND_LOOKUP));
        if (!isCurrent || session.snapshot.contactsRevision !== contactsRevision) return;
        reconcileLoadedFriends(friends);
        store.rememberTargets(friends.map(contactItem));
      }
    };
    // What could not be read stays as it is: the next change or recovery asks again.
    renew().catch(() => undefined);
    return () => {
      isCurrent = false;
    };
  }, [
    session,
    store,
    isReady,
    contactsRevision,
    recoveryRevision,
    deletedFriends,
    reconcileLoadedFriends,
  ]);
}

/** People with a private name are looked up by the screens that show their own one. */
function shownUnderOwnName({ getDirectory }: MobileOrganizationStore): string[] {
  const { labels, lookup } = getDirectory();
  return [...labels.keys()].flatMap((key) => {
    const [kind, id] = JSON.parse(key) as ["user" | "group", string];
    return kind === "user" && !lookup?.noteLabel({ kind, id }) ? [id] : [];
  });
}
