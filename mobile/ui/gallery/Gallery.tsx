import type { ComponentType, ReactNode } from "react";
import { StyleSheet, View } from "react-native";
import { GestureHandlerRootView } from "react-native-gesture-handler";
import { SafeAreaProvider } from "react-native-safe-area-context";
import { parseChatWallpaper, parseColorScheme } from "../../../core/kernel/appearance";
import { accountLanguages } from "../../../core/kernel/languages";
import type { Store } from "../../../lib/subscribable";
import { LocaleContext, useLoadedLanguage } from "../../i18n/LocaleContext";
import { FeedbackLayer } from "../feedback/FeedbackLayer";
import { useStore } from "../page/useStore";
import { GlassMaterial } from "../theme/GlassMaterial";
import { ThemeContext } from "../theme/ThemeContext";
import { resolveMobileTheme } from "../theme/theme";
import { ChatPage } from "./ChatPage";
import { FailurePage, NoticePage, PromptPage } from "./FeedbackPages";
import { FormPage } from "./FormPage";
import { IconPage } from "./IconPage";
import { RowPage } from "./RowPage";
import { TabPage } from "./TabPage";

const pages: Readonly<Record<string, ComponentType>> = {
  rows: RowPage,
  form: FormPage,
  icons: IconPage,
  tabs: TabPage,
  chat: ChatPage,
  notice: NoticePage,
  failure: FailurePage,
  prompt: PromptPage,
};

const address: Store<string> = {
  getSnapshot: () => location.hash.slice(1),
  subscribe(listener) {
    addEventListener("hashchange", listener);
    return () => removeEventListener("hashchange", listener);
  },
};

/** Shows the page of controls after the "#" of the address, in the theme and language before it. */
export function Gallery(): ReactNode {
  const asked = new URLSearchParams(location.search);
  const language = accountLanguages.find((code) => code === asked.get("language")) ?? "zh-CN";
  const theme = resolveMobileTheme(
    asked.get("theme") === "dark",
    parseColorScheme(asked.get("scheme")),
    parseChatWallpaper(asked.get("wallpaper")),
  );
  const name = useStore(address);
  const Page = pages[name];
  return (
    <GestureHandlerRootView style={styles.fill}>
      <SafeAreaProvider>
        <LocaleContext value={useLoadedLanguage(language)}>
          <ThemeContext value={theme}>
            <View role="main" style={[styles.fill, { backgroundColor: theme.background }]}>
              <GlassMaterial tone="ambient" />
              <FeedbackLayer key={name}>{Page ? <Page /> : null}</FeedbackLayer>
            </View>
          </ThemeContext>
        </LocaleContext>
      </SafeAreaProvider>
    </GestureHandlerRootView>
  );
}

const styles = StyleSheet.create({ fill: { flex: 1 } });
