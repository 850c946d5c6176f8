import { useMemo } from "react";
import type { NavigationState, ProductAppProps, ProductRoute } from "../ui/contracts";
import type { useAccountState } from "./accountState";
import { notificationRoads } from "./backNavigation";
import type { NavigationStore } from "./NavigationStore";
import { frontPage } from "./navigation";
import {
  type MessageNotificationsInput,
  useBackgroundOnline,
  useNativeMessageNotifications,
} from "./notificationSeam";

/** Tells the notifications what the person sees, and lets a tapped one lead to its page. */
export function useProductNotifications(
  { session, snapshot, messageReceptions, user }: ProductAppProps,
  { unread, shared, reportIssue }: ReturnType<typeof useAccountState>,
  navigation: NavigationStore,
  state: NavigationState,
) {
  const roads = useMemo(() => notificationRoads(navigation, session), [navigation, session]);
  const route = frontPage(state)?.route;
  useNativeMessageNotifications({
    session,
    snapshot,
    messageReceptions,
    accountPreferences: shared.accountPreferences,
    ownUserId: user.openImUserId,
    activeApplication: route && applicationsOn(route),
    activeConversationId: route?.kind === "chat" ? route.conversation.id : undefined,
    suppressedUserIds: shared.deletedFriends,
    badgeCount: unread + shared.pendingFriendRequests,
    ...roads,
    onError: reportIssue,
  });
  return useBackgroundOnline();
}

function applicationsOn(route: ProductRoute): MessageNotificationsInput["activeApplication"] {
  if (route.kind === "requests") return { kind: "friend-requests" };
  if (route.kind !== "group-applications" || route.direction !== "incoming") return undefined;
  return route.groupId === undefined
    ? undefined
    : { kind: "group-requests", groupId: route.groupId };
}
