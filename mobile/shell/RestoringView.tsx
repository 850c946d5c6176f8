import { useEffect, useState } from "react";
import { StyleSheet, Text, View } from "react-native";
import { useLocale } from "../i18n/LocaleContext";
import { s } from "../ui/theme/styles";
import { useTheme } from "../ui/theme/ThemeContext";
import { Logo } from "./SignInIntro";

const QUIET_MS = 250;

export function RestoringView() {
  const { choose } = useLocale();
  return <WaitingView text={choose("正在恢复登录…", "Restoring sign-in…")} />;
}

/** Most waits are over before there is anything to say. */
export function WaitingView({ text }: { readonly text: string }) {
  const theme = useTheme();
  const [visible, setVisible] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setVisible(true), QUIET_MS);
    return () => clearTimeout(timer);
  }, []);
  return (
    <View aria-live="polite" style={[s.screen, styles.center]}>
      {visible ? (
        <>
          <Logo size={64} />
          <Text style={[styles.text, { color: theme.secondary }]}>{text}</Text>
        </>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  center: { alignItems: "center", justifyContent: "center", gap: 16 },
  text: { fontSize: 15, lineHeight: 22 },
});
