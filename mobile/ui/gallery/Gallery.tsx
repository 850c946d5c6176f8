import type { ReactNode } from "react";
import { StyleSheet, View } from "react-native";
import { GestureHandlerRootView } from "react-native-gesture-handler";
import { SafeAreaProvider } from "react-native-safe-area-context";
import {
  type AccountLanguage,
  accountLanguages,
  parseChatWallpaper,
  parseColorScheme,
} from "../../../core/index";
import { LocaleContext } from "../../i18n/LocaleContext";
import { FeedbackLayer, resolveMobileTheme, ThemeContext } from "../controls";
import { GlassMaterial } from "../GlassMaterial";
import { pages } from "./pages";

/** Shows one page of controls; the address says which, and in which theme and language. */
export function Gallery(): ReactNode {
  const asked = new URLSearchParams(location.search);
  const language = accountLanguages.find((code) => code === asked.get("language")) ?? "zh-CN";
  const theme = resolveMobileTheme(
    asked.get("theme") === "dark",
    parseColorScheme(asked.get("scheme")),
    parseChatWallpaper(asked.get("wallpaper")),
  );
  const Page = pages[asked.get("page") ?? ""] ?? pages.rows;
  return (
    <GestureHandlerRootView style={styles.fill}>
      <SafeAreaProvider>
        <LocaleContext value={language satisfies AccountLanguage}>
          <ThemeContext value={theme}>
            <View role="main" style={[styles.fill, { backgroundColor: theme.background }]}>
              <GlassMaterial tone="ambient" />
              <FeedbackLayer>{Page ? <Page /> : null}</FeedbackLayer>
            </View>
          </ThemeContext>
        </LocaleContext>
      </SafeAreaProvider>
    </GestureHandlerRootView>
  );
}

const styles = StyleSheet.create({ fill: { flex: 1 } });
