import { memo, useEffect, useRef } from "react";
import { ScrollView, StyleSheet, Text, View } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { isExpiredOnArrival } from "../../core/api/signIn";
import { productErrorMessage } from "../../core/i18n/failureTexts";
import type { SessionPhase } from "../../core/session/state/SessionSnapshot";
import { backButton } from "../../platform/backButton";
import { usePageFocus } from "../../platform/pageFocus";
import { useLocale, usePageLanguage } from "../i18n/LocaleContext";
import { StartupStoreUpdate } from "../product/updates/StoreUpdate";
import { Action } from "../ui/Action";
import { Feedback } from "../ui/feedback/feedback";
import { Header } from "../ui/Header";
import { HeaderButton } from "../ui/HeaderButton";
import { Logo } from "../ui/Logo";
import { ClientPrivacyLink } from "../ui/links";
import { KeyboardSpace } from "../ui/page/KeyboardSpace";
import { PHASE_LABELS } from "../ui/page/texts";
import { s } from "../ui/theme/styles";
import { useTheme } from "../ui/theme/ThemeContext";
import { isLeaving } from "./account/recentServersFile";
import { accountPart } from "./accountPart";
import { RecentServerIdentityConfirmation } from "./RecentServerIdentityConfirmation";
import type { RootState } from "./RootState";
import { type RootViewProps, ServerPicker, type ServerPickerProps } from "./ServerPicker";

/** All that a person sees before an account is open. */
export function SignInScreen({ root, state, allowInsecureHttp }: ServerPickerProps) {
  usePageLanguage();
  const { selected, pendingChange, user, form } = state;
  const { bottom } = useSafeAreaInsets();
  const takesBack = (selected !== undefined || pendingChange !== undefined) && !user;
  useEffect(() => {
    if (!takesBack) return undefined;
    return backButton.subscribe(() => {
      root.backOnSignIn();
      return true;
    });
  }, [root, takesBack]);

  return (
    <View style={[s.screen, { paddingBottom: bottom }]}>
      <StartupStoreUpdate />
      <SignInPage
        // Each page begins at its top: what led to it stands below its first fields.
        key={String(selected && form.registering)}
        {...{ root, state, allowInsecureHttp }}
      />
      <KeyboardSpace free={bottom} />
    </View>
  );
}

function SignInPage({ root, state, allowInsecureHttp }: ServerPickerProps) {
  const { selected } = state;
  const page = useRef<View>(null);
  usePageFocus(page, true);
  return (
    <View ref={page} style={s.screen}>
      <SignInHeader root={root} state={state} />
      <ScrollView
        showsVerticalScrollIndicator={false}
        keyboardShouldPersistTaps="handled"
        contentContainerStyle={s.form}
      >
        <SignInIntro selected={selected} />
        <SignInBody root={root} state={state} allowInsecureHttp={allowInsecureHttp} />
        <ClientPrivacyLink serverOrigin={selected?.api.serverOrigin} />
        <RootFeedback state={state} />
      </ScrollView>
    </View>
  );
}

function SignInHeader({ root, state }: RootViewProps) {
  const { selected, form, busy } = state;
  if (!selected) return <Header title="栎聊" />;
  const back = leavingPhase(state) ? undefined : (
    <HeaderButton title="返回" disabled={busy} onPress={() => root.backToServerPicker(selected)} />
  );
  return <Header title={form.registering ? "创建账号" : "登录"} left={back} />;
}

/** Whose app this is; and then, whose server. */
const SignInIntro = memo(function SignInIntro({ selected }: Pick<RootState, "selected">) {
  const theme = useTheme();
  const { choose } = useLocale();
  const welcome = choose("欢迎来到栎聊", "Welcome to Pelio Chat");
  const invitation = choose(
    "选择你的服务器，和朋友保持联系。\n账号与消息仅属于所选服务器。",
    "Choose your server and stay in touch. Your account and messages belong to this server.",
  );
  return (
    <View style={styles.intro}>
      <Logo size={86} />
      <Text role="heading" aria-level={2} style={[styles.title, { color: theme.text }]}>
        {selected?.instance.name ?? welcome}
      </Text>
      <Text style={[styles.subtitle, { color: theme.secondary }]}>
        {selected?.api.serverOrigin ?? invitation}
      </Text>
    </View>
  );
});

function SignInBody({ root, state, allowInsecureHttp }: ServerPickerProps) {
  const { selected, pendingChange, busy } = state;
  if (!selected) {
    return pendingChange ? (
      <RecentServerIdentityConfirmation
        previous={pendingChange.previous}
        discovered={pendingChange.recent}
        disabled={busy}
        onCancel={root.cancelPendingServer}
        onConfirm={root.confirmPendingServer}
      />
    ) : (
      <ServerPicker root={root} state={state} allowInsecureHttp={allowInsecureHttp} />
    );
  }
  const leaving = leavingPhase(state);
  if (leaving) {
    return <PendingLogout label={PHASE_LABELS[leaving]} busy={busy} retry={root.logout} />;
  }
  // No server is selected without this part.
  const Form = accountPart.loaded?.SignInForm;
  return Form ? <Form root={root} state={state} selected={selected} /> : null;
}

/** Signing out takes longer than the session: the server has to be told too. */
function leavingPhase({ snapshot, signingOut }: RootState): SessionPhase | undefined {
  if (isLeaving(snapshot?.phase)) return snapshot?.phase;
  return signingOut ? "logging-out" : undefined;
}

interface PendingLogoutProps {
  readonly label: string;
  readonly busy: boolean;
  readonly retry: () => void;
}

/** The messaging client is not released yet: no other server can be entered. */
function PendingLogout({ label, busy, retry }: PendingLogoutProps) {
  const theme = useTheme();
  const { t } = useLocale();
  return (
    <View style={styles.pending}>
      <Text aria-live="polite" style={[styles.phase, { color: theme.text }]}>
        {t(label)}
      </Text>
      <Action title="重试退出" disabled={busy} onPress={retry} />
    </View>
  );
}

function RootFeedback({ state }: Pick<RootViewProps, "state">) {
  const { language, choose } = useLocale();
  const { failure, error, notice } = state;
  const context = failure?.registrationHint ? "registration" : undefined;
  const message = !failure
    ? error
    : isExpiredOnArrival(failure.cause)
      ? choose(
          "此设备的日期或时间可能不正确。请更正后重新登录。",
          "The date or time of this device is probably wrong. Correct it, then sign in again.",
        )
      : productErrorMessage(failure.cause, language, context);
  return <Feedback error={message} notice={notice} />;
}

const styles = StyleSheet.create({
  intro: { alignItems: "center", gap: 12, paddingVertical: 12 },
  title: { fontSize: 28, lineHeight: 36, fontWeight: "600", textAlign: "center" },
  subtitle: { fontSize: 15, lineHeight: 22, textAlign: "center" },
  pending: { gap: 20 },
  phase: { fontSize: 17, lineHeight: 24, textAlign: "center" },
});
