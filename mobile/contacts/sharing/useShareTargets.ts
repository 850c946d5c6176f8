import { useEffect, useMemo, useState } from "react";
import type { Contact } from "../../../core/social/contacts/contacts";
import { inKeptOrder } from "../../../lib/keptOrder";
import { useOrganizationDirectory } from "../../product/folders/OrganizationProvider";
import type { ProductContextValue } from "../../ui/page/contracts";
import {
  conversationTargets,
  recipientKey,
  type ShareTarget,
  type ShareTargetMode,
  searchShareTargets,
  withContactTargets,
} from "./shareTargets";

const MOST_FRIENDS = 50;
const NO_FRIENDS: readonly Contact[] = [];

/** Where something can be sent to: the loaded chats, then friends without a chat, narrowed by a search. */
export function useShareTargets(
  { session, snapshot, ready, active }: ProductContextValue,
  query: string,
  mode: ShareTargetMode,
): readonly ShareTarget[] {
  const { generation, conversations } = snapshot;
  const scopeKey = snapshot.scope?.scopeKey;
  const { title, originalTitle } = useOrganizationDirectory();

  // What was read for another login does not count.
  const login = useMemo(() => ({ session, generation, scopeKey }), [session, generation, scopeKey]);
  const [page, setPage] = useState<{ login: object; friends: readonly Contact[] }>();
  const canRead = ready && active;
  useEffect(() => {
    if (!canRead) return;
    let isCurrent = true;
    login.session.listFriends({ limit: MOST_FRIENDS }).then(
      ({ items }) => {
        if (isCurrent) setPage({ login, friends: items });
      },
      // The chats can be chosen all the same.
      () => undefined,
    );
    return () => {
      isCurrent = false;
    };
  }, [login, canRead]);
  const friends = page?.login === login ? page.friends : NO_FRIENDS;

  const directory = useMemo(() => ({ title, originalTitle }), [title, originalTitle]);
  // Another login begins with no rows.
  const select = useMemo(() => conversationTargets(directory, mode), [directory, mode, login]);
  const chats = select(conversations);
  const seen = useMemo(() => new Set<string>(), [login]);
  const search = useMemo(() => {
    const targets = withContactTargets(chats, friends, directory, mode);
    return searchShareTargets(inKeptOrder(targets, seen, recipientKey));
  }, [chats, friends, directory, mode, seen]);
  return search(query);
}
