import { useCallback } from "react";
import { Text, View } from "react-native";
import type { SessionSnapshot, User } from "../../core";
import { nativeImClient } from "../device";
import type { ProductAppProps, SelectedServer } from "../ui/contracts";
import { Action, Header, PHASE_LABELS, Row, s } from "../ui/controls";
import { canRetryFailedChat } from "./loginCleanup";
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
    backgroundLogin: { enabled: state.keepSignedIn, setEnabled: root.updateKeepSignedIn },
    updateUser: root.updateUser,
    logout: root.logout,
  };
  return <ChatList {...props} />;
}

function ChatList({ user, snapshot, logout }: ProductAppProps) {
  return (
    <View style={s.screen}>
      <Header title={user.displayName} literalTitle />
      <Text>{PHASE_LABELS[snapshot.phase]}</Text>
      {snapshot.conversations.map((conversation) => (
        <Row key={conversation.id} title={conversation.title} literalTitle />
      ))}
      <Action title="退出登录" onPress={logout} />
    </View>
  );
}
