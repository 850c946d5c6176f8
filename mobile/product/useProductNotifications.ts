import { useContext, useEffect, useLayoutEffect, useMemo, useState } from "react";
import { findSnapshotConversation } from "../../core/messages/chats/snapshotConversations";
import type { MessageNotificationsInput } from "../notifications/MessageNotificationsInput";
import { systemNotifications } from "../notifications/messages/systemNotifications";
import { clearAnsweredGroupRequests } from "../notifications/RequestNotifications";
import type { RelayNotifications } from "../notifications/relay/RemoteNotifications";
import { useBackgroundOnline } from "../notifications/useBackgroundOnline";
import { useNativeMessageNotifications } from "../notifications/useNativeMessageNotifications";
import type {
  NavigationState,
  NotificationChat,
  ProductAppProps,
  ProductRoute,
} from "../ui/page/contracts";
import type { useAccountState } from "./accountState";
import { notificationTargets } from "./backNavigation";
import { ChatOrganizationContext } from "./folders/ChatOrganizationContext";
import type { NavigationStore } from "./NavigationStore";
import { mayOpenNotification, NotificationOpening } from "./NotificationOpening";
import { frontPage } from "./navigation";

export interface SignedInProps extends ProductAppProps {
  /** Only in builds that have a notification relay. */
  readonly relayNotifications?: RelayNotifications | undefined;
}

/** Tells the notifications what the person sees, and lets a tapped one lead to its page. */
export function useProductNotifications(
  props: SignedInProps,
  account: ReturnType<typeof useAccountState>,
  navigation: NavigationStore,
  state: NavigationState,
) {
  const { session, snapshot, messageReceptions, user, retryFailedChat } = props;
  const { language, unread, shared, reportIssue } = account;
  const preferences = shared.accountPreferences;
  const [unlistedChat, setUnlistedChat] = useState<NotificationChat>();
  useNotificationOpening(props, account, navigation, props.notificationChat);
  useNotificationOpening(props, account, navigation, unlistedChat);
  const targets = useMemo(() => notificationTargets(navigation, session), [navigation, session]);
  const route = frontPage(state)?.route;
  const { store } = useContext(ChatOrganizationContext);
  useNativeMessageNotifications({
    session,
    snapshot,
    messageReceptions,
    preferences,
    userId: user.openImUserId,
    activeApplication: route && applicationsOn(route),
    activeConversationId: route?.kind === "chat" ? route.conversation.id : undefined,
    suppressedUserIds: shared.deletedFriends,
    badgeCount: unread + shared.pendingFriendRequests,
    relay: props.relayNotifications,
    remoteClickPending: props.remoteClickPending,
    privateName: (chat) => store?.getDirectory().lookup?.noteLabel(chat),
    ...targets,
    onUnlistedChat: setUnlistedChat,
    onError: reportIssue,
  });
  useAnsweredGroupRequests(props);
  return useBackgroundOnline({
    session,
    snapshot,
    notificationsEnabled: preferences?.notifications.enabled === true,
    english: language !== "zh-CN",
    onError: reportIssue,
    retryFailedChat,
  });
}

/** Their notifications go, whoever has answered them. */
function useAnsweredGroupRequests({ session, snapshot }: ProductAppProps): void {
  const { phase, scope, groupsRevision, recoveryRevision } = snapshot;
  const scopeKey = phase === "ready" ? scope?.scopeKey : undefined;
  // Both revisions tell of other requests.
  useEffect(() => {
    if (scopeKey === undefined) return;
    // What may be left goes with the next change.
    clearAnsweredGroupRequests(systemNotifications, session, scopeKey).catch(() => undefined);
  }, [session, scopeKey, groupsRevision, recoveryRevision]);
}

function useNotificationOpening(
  { session, snapshot }: ProductAppProps,
  { shared, reportIssue }: ReturnType<typeof useAccountState>,
  navigation: NavigationStore,
  target: NotificationChat | undefined,
): void {
  const [opening] = useState(() => new NotificationOpening(navigation, reportIssue));
  const conversation = target?.conversationId
    ? findSnapshotConversation(snapshot.conversations, target.conversationId)
    : undefined;
  const mayOpen = !!target && mayOpenNotification(target, conversation, snapshot, shared);
  useLayoutEffect(() => {
    return mayOpen ? opening.open(session, target, conversation) : undefined;
  }, [opening, session, target, conversation, mayOpen]);
}

function applicationsOn(route: ProductRoute): MessageNotificationsInput["activeApplication"] {
  if (route.kind === "requests") return { kind: "friend-requests" };
  if (route.kind !== "group-applications" || route.direction !== "incoming") return undefined;
  return route.groupId === undefined
    ? undefined
    : { kind: "group-requests", groupId: route.groupId };
}
