import { useLayoutEffect, useMemo, useState } from "react";
import { findSnapshotConversation } from "../../core/index";
import type { NavigationState, ProductAppProps, ProductRoute } from "../ui/page/contracts";
import type { useAccountState } from "./accountState";
import { notificationTargets } from "./backNavigation";
import type { NavigationStore } from "./NavigationStore";
import { mayOpenNotification, NotificationOpening } from "./NotificationOpening";
import {
  type MessageNotificationsInput,
  useBackgroundOnline,
  useNativeMessageNotifications,
} from "./nativeNotifications";
import { frontPage } from "./navigation";

/** Tells the notifications what the person sees, and lets a tapped one lead to its page. */
export function useProductNotifications(
  props: ProductAppProps,
  account: ReturnType<typeof useAccountState>,
  navigation: NavigationStore,
  state: NavigationState,
) {
  const { session, snapshot, messageReceptions, user, remoteClickPending } = props;
  const { unread, shared, reportIssue } = account;
  useNotificationOpening(props, account, navigation);
  const targets = useMemo(() => notificationTargets(navigation, session), [navigation, session]);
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
    remoteClickPending,
    ...targets,
    onError: reportIssue,
  });
  return useBackgroundOnline();
}

function useNotificationOpening(
  { session, snapshot, notificationChat: target }: ProductAppProps,
  { shared, reportIssue }: ReturnType<typeof useAccountState>,
  navigation: NavigationStore,
): void {
  const [opening] = useState(() => new NotificationOpening(navigation, reportIssue));
  const conversation = target?.conversationId
    ? findSnapshotConversation(snapshot.conversations, target.conversationId)
    : undefined;
  const mayOpen = !!target && mayOpenNotification(target, conversation, snapshot, shared);
  useLayoutEffect(
    () => (mayOpen ? opening.open(session, target, conversation) : undefined),
    [opening, session, target, conversation, mayOpen],
  );
}

function applicationsOn(route: ProductRoute): MessageNotificationsInput["activeApplication"] {
  if (route.kind === "requests") return { kind: "friend-requests" };
  if (route.kind !== "group-applications" || route.direction !== "incoming") return undefined;
  return route.groupId === undefined
    ? undefined
    : { kind: "group-requests", groupId: route.groupId };
}
