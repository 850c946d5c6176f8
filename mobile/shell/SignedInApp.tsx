import { Suspense, useCallback } from "react";
import type { SessionSnapshot, User } from "../../core";
import { nativeImClient, rootSurroundings } from "../device";
import type { ProductAppProps, SelectedServer } from "../ui/contracts";
import { canRetryFailedChat } from "./loginCleanup";
import { ProductScreen } from "./productScreen";
import type { RootOperations } from "./RootOperations";
import type { RootState } from "./RootState";

export interface SignedInAppProps {
  readonly root: RootOperations;
  readonly state: RootState;
  readonly selected: SelectedServer;
  readonly user: User;
  readonly snapshot: SessionSnapshot;
}

/** Hands the account to the signed-in app. */
export function SignedInApp({ root, state, selected, user, snapshot }: SignedInAppProps) {
  const retry = useCallback(
    () => root.retryChat(selected, user, snapshot),
    [root, selected, user, snapshot],
  );
  const { api, instance, session } = selected;
  const props: ProductAppProps = {
    api,
    instance,
    session,
    messageReceptions: nativeImClient,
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
    backgroundLogin: rootSurroundings.backgroundOnly
      ? { enabled: state.keepSignedIn, setEnabled: root.updateKeepSignedIn }
      : undefined,
    updateUser: root.updateUser,
    logout: root.logout,
  };
  return (
    <Suspense fallback={null}>
      <ProductScreen {...props} />
    </Suspense>
  );
}
