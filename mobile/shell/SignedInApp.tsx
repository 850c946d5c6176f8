import { Suspense, useCallback, useEffect, useMemo } from "react";
import type { User } from "../../core/kernel/signInRecords";
import type { SessionSnapshot } from "../../core/session/state/SessionSnapshot";
import { openWindows } from "../../platform/openWindows";
import { secureStore } from "../../platform/secureStore";
import { useLocale } from "../i18n/LocaleContext";
import type { NotificationLogin } from "../notifications/notificationLogin";
import type { SignedInProps } from "../product/useProductNotifications";
import type { SelectedServer } from "../ui/page/contracts";
import { WaitingView } from "../ui/WaitingView";
import { canRetryFailedChat } from "./account/accountAccess";
import { accountPart } from "./accountPart";
import { ProductScreen } from "./productScreen";
import type { RootOperations } from "./RootOperations";
import type { RootState } from "./RootState";
import { rootDevice } from "./rootDevice";

export interface SignedInAppProps {
  readonly root: RootOperations;
  readonly state: RootState;
  readonly selected: SelectedServer;
  readonly user: User;
  readonly snapshot: SessionSnapshot;
  readonly notificationLogin: NotificationLogin;
}

/** Hands the account to the signed-in app. */
export function SignedInApp({
  root,
  state,
  selected,
  user,
  snapshot,
  notificationLogin,
}: SignedInAppProps) {
  const retry = useCallback(
    () => root.retryChat(selected, user, snapshot),
    [root, selected, user, snapshot],
  );
  const relay = useRelay(root, state, selected, snapshot);
  const scopeKey = snapshot.scope?.scopeKey;
  useEffect(() => {
    return scopeKey === undefined ? undefined : openWindows.say(scopeKey);
  }, [scopeKey]);
  const { t } = useLocale();
  const { api, instance, session } = selected;
  // There is none without a session, and no session without this part.
  const messageReceptions = accountPart.loaded?.nativeImClient;
  if (!messageReceptions) return null;
  const props: SignedInProps = {
    api,
    instance,
    session,
    messageReceptions,
    snapshot,
    user,
    preferences: state.appearance,
    savePreferences: root.savePreferences,
    sessionError: state.error,
    sessionFailure: state.failure,
    sessionNotice: state.notice,
    retryFailedChat: canRetryFailedChat(snapshot) ? retry : undefined,
    updateRemotePushEnabled: root.updateRemotePushEnabled,
    didSignInInteractively: false,
    notificationChat: notificationLogin.chat,
    remoteClickPending: notificationLogin.pending,
    backgroundLogin:
      rootDevice.backgroundOnly && secureStore.lasting
        ? { enabled: state.keepSignedIn, setEnabled: root.updateKeepSignedIn }
        : undefined,
    ...relay,
    updateUser: root.updateUser,
    logout: root.logout,
  };
  return (
    // A browser may still have to fetch it.
    <Suspense fallback={<WaitingView text={t("正在连接…")} />}>
      <ProductScreen {...props} />
    </Suspense>
  );
}

/** What the signed-in app gets of a notification relay, in builds that have one. */
function useRelay(
  root: RootOperations,
  { relayView: view, keepSignedIn }: RootState,
  selected: SelectedServer,
  { scope, generation }: SessionSnapshot,
): Pick<SignedInProps, "notificationRelay" | "relayNotifications"> | undefined {
  const { relay } = root;
  const scopeKey = scope?.scopeKey;
  return useMemo(
    () =>
      relay &&
      view && {
        notificationRelay: {
          view,
          setConsent: (consent) =>
            root.setRelayConsent({ selected, scopeKey, generation }, consent),
          retry: relay.session.retry,
          keepSignedIn,
          setKeepSignedIn: root.updateKeepSignedIn,
        },
        relayNotifications: { ...relay.notifications, authorization: view.authorization },
      },
    [root, relay, view, keepSignedIn, selected, scopeKey, generation],
  );
}
