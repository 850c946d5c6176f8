import { useEffect, useLayoutEffect, useMemo, useState } from "react";
import { StatusBar, StyleSheet, View } from "react-native";
import {
  initialWindowMetrics,
  type Metrics,
  SafeAreaProvider,
  SafeAreaView,
} from "react-native-safe-area-context";
import {
  type AccountLanguage,
  type LanguagePreference,
  resolveAccountLanguage,
} from "../../core/kernel/languages";
import { appearance as deviceAppearance } from "../../platform/appearance";
import { deviceFacts } from "../../platform/deviceFacts";
import { GestureRoot } from "../../platform/GestureRoot";
import { whenIdle } from "../../platform/idle";
import { storageTrouble } from "../../platform/storageTrouble";
import { LocaleContext, useLoadedLanguage, useLocale } from "../i18n/LocaleContext";
import { type NotificationLogin, useNotificationLogin } from "../notifications/notificationLogin";
import type { NativeRemotePushProvider } from "../notifications/push/remotePushProvider";
import { DrawingBoundary } from "../ui/DrawingBoundary";
import { FeedbackLayer } from "../ui/feedback/FeedbackLayer";
import { FeedbackNotice } from "../ui/feedback/FeedbackNotice";
import { useStore } from "../ui/page/useStore";
import { GlassMaterial } from "../ui/theme/GlassMaterial";
import { PHONE_WIDTH } from "../ui/theme/phoneWidth";
import { ThemeContext } from "../ui/theme/ThemeContext";
import { resolveMobileTheme } from "../ui/theme/theme";
import { RestoringView } from "../ui/WaitingView";
import { accountPart } from "./accountPart";
import { prepareProductScreen } from "./productScreen";
import { RootOperations } from "./RootOperations";
import type { RootState } from "./RootState";
import { rootDevice } from "./rootDevice";
import { SignedInApp } from "./SignedInApp";
import { SignInScreen } from "./SignInScreen";

/** A browser tells its insets only after the first drawing; hardly any has some. */
const UNMEASURED: Metrics = {
  frame: { x: 0, y: 0, width: 0, height: 0 },
  insets: { top: 0, right: 0, bottom: 0, left: 0 },
};

/** What a device says that keeps nothing has to be read. */
const STORAGE_NOTICE_MS = 8000;

export function App() {
  return <VelmarApplication />;
}

export default App;

export interface VelmarApplicationProps {
  /** The push service of a package that brings its own; the system's needs none. */
  readonly remotePushProvider?: NativeRemotePushProvider;
}

export function VelmarApplication({ remotePushProvider }: VelmarApplicationProps) {
  return (
    <GestureRoot>
      <LocaleContext value={useLoadedLanguage(useSystemLanguage())}>
        <SafeAreaProvider initialMetrics={initialWindowMetrics ?? UNMEASURED}>
          <VelmarApp remotePushProvider={remotePushProvider} />
        </SafeAreaProvider>
      </LocaleContext>
    </GestureRoot>
  );
}

export function VelmarApp({ remotePushProvider }: VelmarApplicationProps) {
  const [root] = useState(() => new RootOperations({ ...rootDevice, remotePushProvider }));
  const state = useStore(root);
  // The device's storage answers while the first frame is drawn.
  useLayoutEffect(() => {
    return root.mount();
  }, [root]);
  useEffect(() => {
    return whenIdle(() => void accountPart.load());
  }, []);
  const needsProduct = state.selected !== undefined || state.restoring === "found";
  useEffect(() => {
    return needsProduct ? prepareProductScreen() : undefined;
  }, [needsProduct]);

  const { relay } = root;
  const notificationLogin = useNotificationLogin(
    relay?.taps,
    relay && {
      enabled: relay.taps !== undefined,
      api: state.selected?.api,
      snapshot: state.snapshot,
      signedIn: state.user !== undefined,
      busy: state.busy,
      reauthenticate: root.reauthenticateForNotification,
      issue: root.showNotice,
    },
  );
  const theme = useRootTheme(state.appearance);
  const storageNotice = useStorageNotice();
  return (
    <ThemeContext value={theme}>
      <SafeAreaView
        edges={["left", "right"]}
        role="main"
        style={[styles.fill, styles.leftToRight, { backgroundColor: theme.background }]}
      >
        <View style={styles.column}>
          {/* Every account, and the time between accounts, has its own notices and questions. */}
          <DrawingBoundary key={state.snapshot?.scope?.scopeKey ?? "signed-out"}>
            <FeedbackLayer>
              <StatusBar barStyle={theme.dark ? "light-content" : "dark-content"} />
              <RootView {...{ root, state, notificationLogin }} />
              {storageNotice}
            </FeedbackLayer>
          </DrawingBoundary>
        </View>
      </SafeAreaView>
    </ThemeContext>
  );
}

interface RootViewProps {
  readonly root: RootOperations;
  readonly state: RootState;
  readonly notificationLogin: NotificationLogin;
}

function RootView({ root, state, notificationLogin }: RootViewProps) {
  const { user, selected, snapshot, restoring } = state;
  if (user && selected && snapshot?.scope) {
    return (
      <SignedInApp
        key={snapshot.scope.scopeKey}
        {...{ root, state, user, selected, snapshot, notificationLogin }}
      />
    );
  }
  if (restoring === "found") return <RestoringView />;
  const { allowInsecureHttp } = rootDevice;
  return (
    <View style={styles.fill}>
      <GlassMaterial tone="ambient" />
      {/* Drawn while a saved sign-in is looked for, but shown only when there is none. */}
      <View style={[styles.fill, restoring === "looking" && styles.unseen]}>
        <SignInScreen root={root} state={state} allowInsecureHttp={allowInsecureHttp} />
      </View>
    </View>
  );
}

/** The interface language by the device's list of languages; follows that list. */
export function useSystemLanguage(preference: LanguagePreference = "system"): AccountLanguage {
  const tags = useStore(deviceFacts.locales);
  return useMemo(() => resolveAccountLanguage(preference, tags), [preference, tags]);
}

/** Gives the notice that a device keeps nothing, to be drawn in the layer in front; it is told once. */
function useStorageNotice() {
  const { choose } = useLocale();
  const trouble = useStore(storageTrouble);
  const [told, setTold] = useState<typeof trouble>();
  if (trouble === undefined || told === trouble) return null;
  return (
    <FeedbackNotice
      duration={STORAGE_NOTICE_MS}
      message={
        trouble === "full"
          ? choose(
              "存储空间已满。关闭页面后，新的设置和未发送的消息会丢失。",
              "Storage is full. New settings and unsent messages will be lost when you close the page.",
            )
          : choose(
              "此浏览器不允许保存数据。关闭页面后，设置和未发送的消息会丢失。",
              "This browser does not allow data to be stored. Settings and unsent messages will be lost when you close the page.",
            )
      }
      onDismiss={() => setTold(trouble)}
    />
  );
}

function useRootTheme({ theme, colorScheme, wallpaper }: RootState["appearance"]) {
  useEffect(() => {
    deviceAppearance.override(theme);
  }, [theme]);
  const deviceIsDark = useStore(deviceAppearance.isDark);
  const dark = theme === "system" ? deviceIsDark : theme === "dark";
  return useMemo(
    () => resolveMobileTheme(dark, colorScheme, wallpaper),
    [dark, colorScheme, wallpaper],
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  /** In a wide window the app keeps the width of a phone. */
  column: { flex: 1, width: "100%", maxWidth: PHONE_WIDTH, alignSelf: "center" },
  unseen: { opacity: 0 },
  /** Controls mirror themselves. */
  leftToRight: { direction: "ltr" },
});
