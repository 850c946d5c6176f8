import { memo } from "react";
import { StyleSheet, Text, View } from "react-native";
import { useLocale } from "../i18n/LocaleContext";
import { Logo } from "../ui/Logo";
import type { SelectedServer } from "../ui/page/contracts";
import { useTheme } from "../ui/theme/ThemeContext";

export interface SignInIntroProps {
  readonly selected?: SelectedServer | undefined;
}

/** Whose app this is; and then, whose server. */
export const SignInIntro = memo(function SignInIntro({ selected }: SignInIntroProps) {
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

const styles = StyleSheet.create({
  intro: { alignItems: "center", gap: 12, paddingVertical: 12 },
  title: { fontSize: 28, lineHeight: 36, fontWeight: "600", textAlign: "center" },
  subtitle: { fontSize: 15, lineHeight: 22, textAlign: "center" },
});
