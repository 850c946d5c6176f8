import { Pressable, StyleSheet, Text, View } from "react-native";
import { PasswordSchema, UsernameSchema } from "../../core/kernel/signInRecords";
import { links } from "../../platform/links";
import { USERNAME_RULE } from "../contacts/typedUsername";
import { useLocale } from "../i18n/LocaleContext";
import { PASSWORD_RULE } from "../settings/account/passwordChange";
import { PublicPolicyEntry, RegistrationPolicyReview } from "../settings/safety/SafetyConsent";
import { Action } from "../ui/Action";
import { Field } from "../ui/Field";
import { FieldRule } from "../ui/feedback/FieldRule";
import { FormNotice } from "../ui/feedback/FormNotice";
import { PreferenceSwitch } from "../ui/PreferenceSwitch";
import type { SelectedServer } from "../ui/page/contracts";
import { useTheme } from "../ui/theme/ThemeContext";
import { canSubmit, registrationHint, type SignInRules, signInRules } from "./authenticate";
import { type RootViewProps, SwitchRow, WaitingSignIn } from "./ServerPicker";

interface FormProps extends RootViewProps {
  readonly selected: SelectedServer;
}

/** Signing in to the selected server, or registering there. */
export function SignInForm({ root, state, selected }: FormProps) {
  const { t } = useLocale();
  const { form, busy } = state;
  const { registering } = form;
  const { api, instance } = selected;
  const rules = signInRules(selected, registering);
  const isOpen = instance.registration === "open";
  const submit = () => {
    if (!busy && canSubmit(selected, form)) void root.authenticate();
  };
  return (
    <View style={styles.form}>
      {!registering && state.expiredSelection?.session === selected.session ? (
        <FormNotice inlineNotice={t("登录已过期，请重新登录")} />
      ) : null}
      {registering ? null : <WaitingSignIn root={root} state={state} />}
      {rules.asksUsername ? <UsernameField {...{ root, state, selected, rules }} /> : null}
      {registering ? <DisplayNameField {...{ root, state, selected, rules }} /> : null}
      <Field
        label="密码"
        placeholder={PASSWORD_RULE}
        value={form.password}
        onChangeText={root.editPassword}
        secureTextEntry
        maxLength={128}
        autoCapitalize="none"
        autoComplete={registering ? "new-password" : "current-password"}
        editable={!busy}
        onSubmitEditing={submit}
        blurOnSubmit={false}
      />
      <FieldRule rule={PASSWORD_RULE} schema={PasswordSchema} text={form.password} />
      {registering ? null : <RememberSwitches root={root} state={state} />}
      <Action
        title={registering ? "注册并登录" : "登录"}
        disabled={busy || !canSubmit(selected, form)}
        working={busy}
        onPress={submit}
      />
      <FormNotice inlineNotice={registrationHint(state)} />
      <View>
        {isOpen ? (
          <Action
            secondary
            title={registering ? "已有账号，前往登录" : "创建此服务器的账号"}
            disabled={busy}
            onPress={root.switchMode}
          />
        ) : (
          <ClosedRegistration />
        )}
        <PublicPolicyEntry key={api.serverOrigin} api={api} />
      </View>
      <RegistrationPolicyReview
        policy={state.policyReview?.api === api ? state.policyReview.policy : undefined}
        accept={root.acceptPolicy}
        close={root.closePolicyReview}
      />
      {registering && instance.dataAttributions?.includes("dbip") ? (
        <Attribution onError={root.showError} />
      ) : null}
    </View>
  );
}

interface NameFieldProps extends FormProps {
  readonly rules: SignInRules;
}

function UsernameField({ root, state, selected, rules }: NameFieldProps) {
  const { registering, username } = state.form;
  const { nicknameLogin } = rules;
  return (
    <>
      <Field
        key={`${selected.api.serverOrigin} ${registering}`}
        label={nicknameLogin ? "昵称或用户名" : "账号名"}
        placeholder={nicknameLogin ? undefined : USERNAME_RULE}
        value={username}
        onChangeText={root.editUsername}
        // Signing in, a name may begin with the "@" that it is shown with.
        maxLength={nicknameLogin ? 64 : registering ? 32 : 33}
        autoCapitalize="none"
        autoComplete="username"
        editable={!state.busy}
      />
      {registering ? (
        <FieldRule rule={USERNAME_RULE} schema={UsernameSchema} text={username.trim()} />
      ) : null}
    </>
  );
}

function DisplayNameField({ root, state, rules }: NameFieldProps) {
  const theme = useTheme();
  const { t, choose, textAlign } = useLocale();
  const { generatesUsername, nicknames } = rules;
  const note = [styles.note, { color: theme.secondary, textAlign }];
  return (
    <>
      {generatesUsername && !nicknames ? (
        <Text style={note}>
          {choose(
            "用户名由服务器自动分配，创建后不可修改。",
            "Your username is assigned by the server and cannot be changed.",
          )}
        </Text>
      ) : null}
      <Field
        label={nicknames ? "昵称" : "用户名称"}
        value={state.form.displayName}
        onChangeText={root.editDisplayName}
        maxLength={64}
        editable={!state.busy}
      />
      {nicknames ? (
        <Text style={note}>{t("昵称可用于登录。请选择本服务器尚未使用的昵称。")}</Text>
      ) : null}
    </>
  );
}

function RememberSwitches({ root, state }: RootViewProps) {
  const { choose } = useLocale();
  const { busy, form, recentServers } = state;
  return (
    <View>
      <SwitchRow
        control={PreferenceSwitch}
        label={choose("记住账号", "Remember account")}
        value={form.rememberAccount}
        onValueChange={root.setRememberAccount}
        disabled={busy}
      />
      <SwitchRow
        control={PreferenceSwitch}
        label={choose("记住密码", "Remember password")}
        value={form.rememberPassword}
        onValueChange={root.setRememberPassword}
        disabled={busy}
      />
      {recentServers.issue === "write-failed" ? (
        <FormNotice
          inlineNotice={choose(
            "本机登录偏好未能保存。",
            "Could not save sign-in preferences on this device.",
          )}
          retryLabel={choose("重试保存", "Retry saving")}
          onRetry={root.retrySaveOfServers}
        />
      ) : null}
    </View>
  );
}

function ClosedRegistration() {
  const theme = useTheme();
  const { choose } = useLocale();
  return (
    <Text style={[styles.note, styles.centered, { color: theme.secondary }]}>
      {choose("此服务器已关闭注册。", "Registration is closed on this server.")}
    </Text>
  );
}

function Attribution({ onError }: { readonly onError: (error: string) => void }) {
  const theme = useTheme();
  return (
    <Pressable
      role="link"
      onPress={() => links.open("https://db-ip.com").catch(() => onError("无法打开链接"))}
      style={styles.attribution}
    >
      <Text style={[styles.attributionText, { color: theme.secondary }]}>
        IP Geolocation by DB-IP
      </Text>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  form: { gap: 20 },
  note: { fontSize: 13, lineHeight: 19 },
  centered: { textAlign: "center" },
  attribution: { minHeight: 44, alignItems: "center", justifyContent: "center" },
  attributionText: { fontSize: 12, textDecorationLine: "underline", textAlign: "center" },
});
