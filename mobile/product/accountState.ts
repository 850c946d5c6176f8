import { useEffect, useLayoutEffect, useMemo, useState } from "react";
import { snapshotUnreadCount } from "../../core/messages/chats/snapshotConversations";
import { selectUnreadExcludingUsers } from "../../core/messages/chats/unreadCounts";
import { useLoadedLanguage, useLocale } from "../i18n/LocaleContext";
import type { ProductAppProps, ProductContextValue } from "../ui/page/contracts";
import { useStore } from "../ui/page/useStore";
import { localContacts } from "./accountDevice";
import { useAccountPreferences } from "./useAccountPreferences";
import { useFriendRequestBadge } from "./useFriendRequestBadge";

/** What all pages share of the signed-in account, and the numbers on the tabs. */
export function useAccountState({
  api,
  session,
  snapshot,
  updateRemotePushEnabled,
}: ProductAppProps) {
  const { language: deviceLanguage } = useLocale();
  const [settingsIssue, setSettingsIssue] = useState("");
  const { accountPreferences, ...preferenceOperations } = useAccountPreferences(
    api,
    snapshot,
    setSettingsIssue,
  );
  const notificationsEnabled = accountPreferences?.notifications.enabled;
  useEffect(() => {
    updateRemotePushEnabled(notificationsEnabled);
  }, [updateRemotePushEnabled, notificationsEnabled]);

  const { generation, conversations } = snapshot;
  const scopeKey = snapshot.scope?.scopeKey;
  // Every session begins with what is stored.
  useLayoutEffect(() => {
    localContacts.open(scopeKey);
  }, [scopeKey, generation]);
  useEffect(localContacts.followOthers, []);
  const { deletedFriends, dismissedFriendRequests } = useStore(localContacts);
  const pendingFriendRequests = useFriendRequestBadge(session, snapshot, dismissedFriendRequests);

  // The running total belongs to one session.
  const countUnread = useMemo(
    () => (deletedFriends.size > 0 ? selectUnreadExcludingUsers(deletedFriends) : undefined),
    [session, generation, deletedFriends],
  );
  const unread = countUnread?.(conversations) ?? snapshotUnreadCount(conversations);

  const chosenLanguage = accountPreferences?.language ?? "system";
  return {
    language: useLoadedLanguage(chosenLanguage === "system" ? deviceLanguage : chosenLanguage),
    unread,
    reportIssue: setSettingsIssue,
    shared: {
      settingsIssue,
      accountPreferences,
      ...preferenceOperations,
      pendingFriendRequests,
      deletedFriends,
      dismissedFriendRequests,
      markDeletedFriend: localContacts.markDeletedFriend,
      unmarkDeletedFriend: localContacts.unmarkDeletedFriend,
      reconcileLoadedFriends: localContacts.reconcileLoadedFriends,
      dismissFriendRequest: localContacts.dismissFriendRequest,
    } satisfies Partial<ProductContextValue>,
  };
}
