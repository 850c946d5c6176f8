import type { ComponentType } from "react";
import { StyleSheet, View } from "react-native";
import { useLocale } from "../i18n/LocaleContext";
import { Action } from "../ui/Action";
import { Field } from "../ui/Field";
import { FormNotice } from "../ui/feedback/FormNotice";
import type { PreferenceSwitchProps } from "../ui/PreferenceSwitch";
import { useTheme } from "../ui/theme/ThemeContext";
import { UnbrokenText } from "../ui/theme/UnbrokenText";
import { isLeaving } from "./account/recentServersFile";
import { PickerSwitch } from "./PickerSwitch";
import { RecentServerList } from "./RecentServerList";
import type { RootOperations } from "./RootOperations";
import type { RootState } from "./RootState";

export interface RootViewProps {
  readonly root: RootOperations;
  readonly state: RootState;
}

export interface ServerPickerProps extends RootViewProps {
  readonly allowInsecureHttp: boolean;
}

export function ServerPicker({ root, state, allowInsecureHttp }: ServerPickerProps) {
  const { choose } = useLocale();
  const { busy, address, recentServers } = state;
  const locked = busy || isLeaving(state.snapshot?.phase);
  const canContinue = !locked && !recentServers.loading && address.trim() !== "";
  return (
    <View style={styles.form}>
      <ResumeNotices root={root} state={state} />
      <Field
        label="服务器地址"
        placeholder="chat.example.com"
        value={address}
        onChangeText={root.setAddress}
        autoCapitalize="none"
        keyboardType="url"
        editable={!busy}
        onSubmitEditing={() => {
          if (canContinue) void root.discover();
        }}
        blurOnSubmit={false}
      />
      {allowInsecureHttp ? (
        <SwitchRow
          small
          control={PickerSwitch}
          label={choose("允许本机／局域网 HTTP（测试环境）", "Allow local HTTP (test environment)")}
          value={state.allowLocalHttp}
          onValueChange={root.setAllowLocalHttp}
          disabled={busy}
        />
      ) : null}
      <Action title="继续" disabled={!canContinue} working={busy} onPress={root.discover} />
      <RecentServerList
        view={recentServers}
        disabled={locked}
        onChoose={root.chooseRecentServer}
        onRemove={root.removeRecentServer}
        onRetrySave={() => {
          if (root.canUseServerPicker()) root.retrySaveOfServers();
        }}
      />
    </View>
  );
}

/** What became of the sign-in that the last run has saved. */
function ResumeNotices({ root, state }: RootViewProps) {
  const { choose } = useLocale();
  const { savedServerUsesHttp, resumeOutcome } = state;
  return (
    <>
      {savedServerUsesHttp ? (
        <FormNotice
          inlineNotice={choose(
            "之前保存的服务器使用 HTTP。请输入该服务器的 HTTPS 地址重新登录。",
            "Your saved server uses HTTP. Enter its HTTPS address to sign in again.",
          )}
        />
      ) : null}
      <WaitingSignIn root={root} state={state} />
      {resumeOutcome === "cleared" ? (
        <FormNotice
          inlineNotice={choose(
            "已保存的登录已失效，请重新登录。",
            "Your saved sign-in has expired. Sign in again.",
          )}
        />
      ) : null}
    </>
  );
}

/** The way back to a saved sign-in that could not be confirmed, as long as nobody has signed in. */
export function WaitingSignIn({ root, state }: RootViewProps) {
  const { choose } = useLocale();
  if (state.resumeOutcome !== "retained") return null;
  return (
    <FormNotice
      inlineNotice={
        state.selected
          ? choose(
              "暂时无法确认已保存的登录。网络恢复后可重试，或重新登录。",
              "Your saved sign-in could not be verified. Retry when your connection is back, or sign in again.",
            )
          : choose(
              "暂时无法确认已保存的登录。网络恢复后可重试，或选择服务器重新登录。",
              "Your saved sign-in could not be verified. Retry when your connection is back, or choose a server to sign in again.",
            )
      }
      retryLabel={choose("重试登录", "Retry Sign-In")}
      onRetry={root.retrySavedLogin}
      busy={state.busy}
    />
  );
}

export interface SwitchRowProps {
  readonly control: ComponentType<PreferenceSwitchProps>;
  readonly label: string;
  readonly value: boolean;
  readonly onValueChange: (value: boolean) => void;
  readonly disabled: boolean;
  readonly small?: boolean;
}

export function SwitchRow({ control: Control, label, small = false, ...state }: SwitchRowProps) {
  const theme = useTheme();
  const { rowDirection, textAlign } = useLocale();
  const color = small ? theme.secondary : theme.text;
  return (
    <View style={[styles.switchRow, { flexDirection: rowDirection }]}>
      <UnbrokenText style={[styles.label, small && styles.small, { color, textAlign }]}>
        {label}
      </UnbrokenText>
      <Control accessibilityLabel={label} {...state} />
    </View>
  );
}

const styles = StyleSheet.create({
  form: { gap: 20 },
  switchRow: { alignItems: "center", gap: 12 },
  label: { flex: 1, fontSize: 15, lineHeight: 22 },
  small: { fontSize: 13, lineHeight: 19 },
});
