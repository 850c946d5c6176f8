import { useEffect, useState } from "react";
import type { SessionController } from "../../core/session/SessionController";
import { repeatOvertaken } from "../../core/session/state/repeatOvertaken";
import type { SessionSnapshot } from "../../core/session/state/SessionSnapshot";
import {
  type FriendRequestBadgeState,
  readPendingFriendRequestKeys,
  updateFriendRequestBadge,
  visibleFriendRequestCount,
} from "../../core/social/workflows/requestBadge";
import { appState } from "../../platform/appState";
import { systemNotifications } from "../notifications/messages/systemNotifications";
import { clearAnsweredRequests } from "../notifications/RequestNotifications";

/** How many friend requests wait for an answer. Notifications of others go. */
export function useFriendRequestBadge(
  session: SessionController,
  { phase, scope, generation, contactsRevision, recoveryRevision }: SessionSnapshot,
  dismissed: ReadonlySet<string>,
): number {
  const scopeKey = scope?.scopeKey;
  const [badge, setBadge] = useState<FriendRequestBadgeState>();

  // Both revisions tell of other requests. One that is taken off the list takes its notification along.
  useEffect(() => {
    if (scopeKey === undefined || phase !== "ready") {
      const isOver = phase === "signed-out" || phase === "logging-out";
      if (scopeKey === undefined || isOver) setBadge(undefined);
      return undefined;
    }
    let newestRead = 0;
    const read = async () => {
      newestRead += 1;
      const own = newestRead;
      const isCurrent = () => {
        const { snapshot } = session;
        return (
          own === newestRead &&
          snapshot.generation === generation &&
          snapshot.scope?.scopeKey === scopeKey &&
          snapshot.contactsRevision === contactsRevision
        );
      };
      try {
        const keys = await repeatOvertaken(isCurrent, () =>
          readPendingFriendRequestKeys(session, isCurrent),
        );
        if (!keys || !isCurrent()) return;
        setBadge((previous) => updateFriendRequestBadge(previous, { generation, scopeKey, keys }));
        const waiting = keys.filter((key) => !dismissed.has(key));
        // What may be left goes with the next change.
        clearAnsweredRequests(systemNotifications, scopeKey, waiting).catch(() => undefined);
      } catch {
        // The badge keeps its number until the next read; the list of requests shows what is wrong.
      }
    };
    void read();
    const unsubscribe = appState.subscribe((active) => {
      if (active) void read();
    });
    return () => {
      newestRead += 1;
      unsubscribe();
    };
  }, [session, phase, scopeKey, generation, contactsRevision, recoveryRevision, dismissed]);

  const isOwn = badge?.generation === generation && badge.scopeKey === scopeKey;
  return isOwn ? visibleFriendRequestCount(badge.keys, dismissed) : 0;
}
