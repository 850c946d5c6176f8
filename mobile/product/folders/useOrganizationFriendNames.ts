import { useCallback, useContext, useEffect, useState } from "react";
import type { SessionController } from "../../../core/session/SessionController";
import { MAX_FRIEND_LOOKUP } from "../../../core/social/contacts/contacts";
import { ChatOrganizationContext } from "./ChatOrganizationContext";

interface LookupState {
  readonly key: string;
  readonly loading: boolean;
  readonly failed: boolean;
}

/** Looks up the own names of friends that are shown under a private name. */
export function useOrganizationFriendNames(
  session: Pick<SessionController, "lookupFriends" | "snapshot">,
  userIds: readonly string[],
  enabled: boolean,
  refreshKey: string,
) {
  const { store } = useContext(ChatOrganizationContext);
  const ids = [...new Set(userIds)].slice(0, MAX_FRIEND_LOOKUP).sort();
  const key = JSON.stringify(ids);
  const isWanted = enabled && ids.length > 0;
  const [state, setState] = useState<LookupState>({ key: "", loading: false, failed: false });
  const [attempt, setAttempt] = useState(0);

  // A new refresh key or attempt looks again.
  useEffect(() => {
    if (!isWanted || !store) return undefined;
    let isCurrent = true;
    const finish = (failed: boolean) => {
      if (isCurrent) setState({ key, loading: false, failed });
    };
    setState({ key, loading: true, failed: false });
    const asked = JSON.parse(key) as string[];
    session.lookupFriends(asked).then(
      (friends) => {
        if (isCurrent) {
          store.rememberTargets(
            friends.map(({ userId, displayName, remark }) => ({
              target: { kind: "user", id: userId },
              originalTitle: displayName,
              legacyRemark: remark,
            })),
          );
          // The chat of somebody who is no friend has no remark: it bears their own name.
          const others = asked.filter((id) => !friends.some(({ userId }) => userId === id));
          store.rememberTargets(
            session.snapshot.conversations
              .filter(({ recipient }) => others.includes(recipient.id))
              .map(({ recipient, title }) => ({ target: recipient, originalTitle: title })),
          );
        }
        finish(false);
      },
      () => finish(true),
    );
    return () => {
      isCurrent = false;
    };
  }, [session, store, key, isWanted, refreshKey, attempt]);

  const isAnswered = state.key === key;
  return {
    loading: isWanted && (!isAnswered || state.loading),
    failed: enabled && isAnswered && state.failed,
    retry: useCallback(() => setAttempt((count) => count + 1), []),
  };
}
