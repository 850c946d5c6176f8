import { useEffect, useState } from "react";
import { StyleSheet, Text, View } from "react-native";
import { useLocale } from "../i18n/LocaleContext";
import { Logo } from "./Logo";
import { GlassMaterial } from "./theme/GlassMaterial";
import { s } from "./theme/styles";
import { useTheme } from "./theme/ThemeContext";

const QUIET_MS = 500;

/** How many have their words on the screen: those of a wait that follows another at once are there from its start. */
let speaking = 0;

/** Most waits are over before there is anything to say. */
export function WaitingView({ text }: { readonly text: string }) {
  const theme = useTheme();
  const [visible, setVisible] = useState(speaking > 0);
  useEffect(() => {
    const timer = setTimeout(() => setVisible(true), QUIET_MS);
    return () => clearTimeout(timer);
  }, []);
  useEffect(() => {
    if (!visible) return;
    speaking += 1;
    return () => {
      speaking -= 1;
    };
  }, [visible]);
  return (
    <View aria-live="polite" style={[s.screen, styles.center]}>
      <GlassMaterial tone="ambient" />
      {visible ? (
        <>
          <Logo size={64} />
          <Text style={[styles.text, { color: theme.secondary }]}>{text}</Text>
        </>
      ) : null}
    </View>
  );
}

export function RestoringView() {
  const { choose } = useLocale();
  return <WaitingView text={choose("正在恢复登录…", "Restoring sign-in…")} />;
}

const styles = StyleSheet.create({
  center: { alignItems: "center", justifyContent: "center", gap: 16 },
  text: { fontSize: 15, lineHeight: 22 },
});
