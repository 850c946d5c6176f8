import { useEffect, useMemo, useState, useSyncExternalStore } from "react";
import { StatusBar, StyleSheet } from "react-native";
import { GestureHandlerRootView } from "react-native-gesture-handler";
import { SafeAreaProvider, SafeAreaView } from "react-native-safe-area-context";
import { appearance as deviceAppearance } from "../../platform/appearance";
import { rootSurroundings } from "../device";
import { LocaleContext } from "../i18n/LocaleContext";
import { FeedbackLayer, resolveMobileTheme, ThemeContext } from "../ui/controls";
import { useSystemLanguage } from "./deviceGates";
import { RestoringView } from "./RestoringView";
import { RootOperations } from "./RootOperations";
import type { RootState } from "./RootState";
import { SignedInApp } from "./SignedInApp";
import { SignInScreen } from "./SignInScreen";

export function VelmarApplication() {
  return (
    <GestureHandlerRootView style={styles.fill}>
      <LocaleContext value={useSystemLanguage()}>
        <SafeAreaProvider>
          <VelmarApp />
        </SafeAreaProvider>
      </LocaleContext>
    </GestureHandlerRootView>
  );
}

export function VelmarApp() {
  const [root] = useState(() => new RootOperations(rootSurroundings));
  const state = useSyncExternalStore(root.subscribe, root.state);
  useEffect(() => root.mount(), [root]);

  const theme = useRootTheme(state.appearance);
  return (
    <ThemeContext value={theme}>
      <SafeAreaView
        edges={["left", "right"]}
        role="main"
        style={[styles.fill, styles.leftToRight, { backgroundColor: theme.background }]}
      >
        {/* Every account, and the time between accounts, has its own notices and questions. */}
        <FeedbackLayer key={state.snapshot?.scope?.scopeKey ?? "signed-out"}>
          <StatusBar barStyle={theme.dark ? "light-content" : "dark-content"} />
          <RootView root={root} state={state} />
        </FeedbackLayer>
      </SafeAreaView>
    </ThemeContext>
  );
}

function RootView({ root, state }: { readonly root: RootOperations; readonly state: RootState }) {
  const { user, selected, snapshot, restoring } = state;
  if (user && selected && snapshot?.scope) {
    return (
      <SignedInApp key={snapshot.scope.scopeKey} {...{ root, state, user, selected, snapshot }} />
    );
  }
  if (restoring) return <RestoringView />;
  const { allowInsecureHttp } = rootSurroundings;
  return <SignInScreen root={root} state={state} allowInsecureHttp={allowInsecureHttp} />;
}

function useRootTheme({ theme, colorScheme, wallpaper }: RootState["appearance"]) {
  useEffect(() => deviceAppearance.override(theme), [theme]);
  const deviceIsDark = useSyncExternalStore(deviceAppearance.subscribe, deviceAppearance.isDark);
  const dark = theme === "system" ? deviceIsDark : theme === "dark";
  return useMemo(
    () => resolveMobileTheme(dark, colorScheme, wallpaper),
    [dark, colorScheme, wallpaper],
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  /** Controls mirror themselves. */
  leftToRight: { direction: "ltr" },
});
