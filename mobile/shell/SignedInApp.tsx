import { Suspense, useCallback } from "react";
import type { SessionSnapshot, User } from "../../core";
import { useLocale } from "../i18n/LocaleContext";
import type { NotificationLogin } from "../notifications/notificationLogin";
import type { ProductAppProps, SelectedServer } from "../ui/page/contracts";
import { canRetryFailedChat } from "./account/accountAccess";
import { accountPart } from "./accountPart";
import { ProductScreen } from "./productScreen";
import { WaitingView } from "./RestoringView";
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
  const { t } = useLocale();
  const { api, instance, session } = selected;
  // There is none without a session, and no session without this part.
  const messageReceptions = accountPart.loaded?.nativeImClient;
  if (!messageReceptions) return null;
  const props: ProductAppProps = {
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
    backgroundLogin: rootDevice.backgroundOnly
      ? { enabled: state.keepSignedIn, setEnabled: root.updateKeepSignedIn }
      : undefined,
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
