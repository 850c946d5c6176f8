import { useCallback, useEffect, useMemo, useState } from "react";
import { Keyboard, type LayoutChangeEvent, StyleSheet, View } from "react-native";
import { GestureDetector } from "react-native-gesture-handler";
import { useSharedValue } from "react-native-reanimated";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { isRtlLanguage } from "../../core/kernel/languages";
import { canBrowseCachedHistory } from "../../core/session/chat/cachedHistory";
import { whenIdle } from "../../platform/idle";
import { MessageForwardSheet } from "../chat/actions/MessageForwardSheet";
import { ForwardSheet } from "../chat/media/view/ForwardSheet";
import { NativeGroupWorkflowProvider } from "../groups/workflow/NativeGroupWorkflowProvider";
import { LocaleContext, usePageLanguage } from "../i18n/LocaleContext";
import { canAccessAccountSettings } from "../shell/account/accountAccess";
import { AvatarProvider } from "../ui/AvatarProvider";
import { GLASS_TAB_BAR_MIN_HEIGHT, GlassTabBar } from "../ui/GlassTabBar";
import { PresenceProvider } from "../ui/PresenceProvider";
import type { GroupCreationReceipt, ProductAppProps, Tab } from "../ui/page/contracts";
import { useLatest } from "../ui/page/useLatest";
import { useStore } from "../ui/page/useStore";
import { useTheme } from "../ui/theme/ThemeContext";
import { RestoringView } from "../ui/WaitingView";
import { chatMemories } from "./accountDevice";
import { useAccountState } from "./accountState";
import { useHardwareBack, useSwipeBack } from "./backNavigation";
import { ChatOrganizationProvider } from "./folders/OrganizationProvider";
import { OrganizationStatus, OrganizationToast } from "./folders/OrganizationStatus";
import { NavigationStore } from "./NavigationStore";
import { frontStack, showsTabBar, TABS } from "./navigation";
import { type PagesValue, ProductPage } from "./ProductPage";
import { prepareLaterScreens } from "./pages/laterScreens";
import { SessionFeedback } from "./SessionBanner";
import { StartupStoreUpdate } from "./updates/StoreUpdate";
import { useInterruptedCapture } from "./useInterruptedCapture";
import { useKnownFriends } from "./useKnownFriends";
import { type SignedInProps, useProductNotifications } from "./useProductNotifications";
import { useTabChats } from "./useTabChats";

const TAB_TITLES: Readonly<Record<Tab, string>> = {
  chats: "聊天",
  contacts: "通讯录",
  settings: "设置",
};
const tabs = TABS.map((key) => ({ key, title: TAB_TITLES[key] }));

/** Everything a signed-in person sees. One is made for each account. */
export function ProductApp(props: SignedInProps) {
  const { api, session, snapshot, user } = props;
  const account = useAccountState(props);
  const { phase, scope, generation, groupsRevision, recoveryRevision } = snapshot;
  const scopeKey = scope?.scopeKey ?? "";
  const ready = phase === "ready";
  return (
    <PresenceProvider api={api} scope={`${scopeKey}:${generation}`} ready={ready}>
      <ChatOrganizationProvider
        api={api}
        scopeKey={scopeKey}
        generation={generation}
        enabled={ready}
        groupsRevision={groupsRevision}
        recoveryRevision={recoveryRevision}
      >
        <AvatarProvider
          api={api}
          scopeKey={scopeKey}
          generation={generation}
          enabled={ready}
          available={canBrowseCachedHistory(phase)}
          ownAvatarId={canAccessAccountSettings(snapshot) ? user.openImUserId : undefined}
          revision={groupsRevision}
          contactsRevision={snapshot.contactsRevision}
          groups={session.supportsGroupAvatar}
          instanceId={scope?.instanceId}
        >
          <NativeGroupWorkflowProvider
            session={session}
            generation={generation}
            scopeKey={scopeKey}
          >
            <LocaleContext value={account.language}>
              <ForwardSheet value={MessageForwardSheet}>
                <ProductShell props={props} account={account} />
              </ForwardSheet>
            </LocaleContext>
          </NativeGroupWorkflowProvider>
        </AvatarProvider>
      </ChatOrganizationProvider>
    </PresenceProvider>
  );
}

interface ProductShellProps {
  readonly props: SignedInProps;
  readonly account: ReturnType<typeof useAccountState>;
}

function ProductShell({ props, account }: ProductShellProps) {
  const theme = useTheme();
  const insets = useSafeAreaInsets();
  const rtl = isRtlLanguage(account.language);
  const [width, setWidth] = useState(0);
  const [tabBarHeight, setTabBarHeight] = useState(GLASS_TAB_BAR_MIN_HEIGHT);
  const tabBarBottom = Math.max(18, insets.bottom + 10);

  const motion = usePageMotionValues();
  const { navigation, tools } = usePageTools(props, motion);
  const state = useStore(navigation);
  usePageLanguage();
  useHardwareBack(navigation);
  useKnownFriends(props, account.shared);
  useEffect(() => {
    return whenIdle(() => void prepareLaterScreens());
  }, []);
  const swipeBack = useSwipeBack(navigation, state, motion, width, rtl);

  const backgroundOnline = useProductNotifications(props, account, navigation, state);
  const isReturning = useTabChats(props, tools);
  useInterruptedCapture(props, tools);
  const product = { ...props, ...account.shared, ...useSharedState(props), backgroundOnline };
  const pages: PagesValue = {
    ...motion,
    state,
    tools,
    product,
    rtl,
    width,
    tabBarSpace: tabBarHeight + tabBarBottom + 16,
  };
  const selectTab = useCallback(
    (tab: Tab) => {
      Keyboard.dismiss();
      navigation.dispatch({ type: "tab", tab });
    },
    [navigation],
  );
  const measure = ({ nativeEvent: { layout } }: LayoutChangeEvent) => setWidth(layout.width);
  return (
    <View style={[styles.app, { backgroundColor: theme.background }]}>
      <StartupStoreUpdate />
      <SessionFeedback {...props} topInset={insets.top} />
      <OrganizationStatus compact topInset={insets.top} />
      <GestureDetector gesture={swipeBack} touchAction="pan-y" userSelect="auto">
        <View nativeID="pelio-chat-pages" onLayout={measure} style={styles.pages}>
          {TABS.flatMap((tab) =>
            navigation
              .layers(state, tab)
              .map((entry) => (
                <ProductPage key={entry.key} pages={pages} tab={tab} entry={entry} />
              )),
          )}
          <GlassTabBar
            tabs={tabs}
            selected={state.tab}
            unread={account.unread}
            contactsUnread={account.shared.pendingFriendRequests}
            bottom={tabBarBottom}
            // Under a page that is swiped back the bar is there already.
            visible={frontStack(state).length <= 2}
            interactive={showsTabBar(state)}
            onSelect={selectTab}
            onHeightChange={setTabBarHeight}
          />
        </View>
      </GestureDetector>
      <OrganizationToast />
      {isReturning ? (
        <View style={[StyleSheet.absoluteFill, { backgroundColor: theme.background }]}>
          <RestoringView />
        </View>
      ) : null}
    </View>
  );
}

/** The values that pages move by, all written outside of drawing. */
function usePageMotionValues() {
  const dragProgress = useSharedValue(0);
  const dragPageKey = useSharedValue(-1);
  const transitionProgress = useSharedValue(1);
  return useMemo(
    () => ({ dragProgress, dragPageKey, transitionProgress }),
    [dragProgress, dragPageKey, transitionProgress],
  );
}

function usePageTools(
  { api, session, snapshot }: ProductAppProps,
  { dragProgress, dragPageKey, transitionProgress }: ReturnType<typeof usePageMotionValues>,
) {
  const product = useLatest({ api, session });
  const [made] = useState(() => {
    const navigation = new NavigationStore(({ kind, entry }) => {
      // A page that a finger has moved out goes on from where it is.
      const isSwiped = kind === "exit" && dragPageKey.value === entry.key;
      transitionProgress.value = isSwiped ? dragProgress.value : 0;
    });
    chatMemories.enter(snapshot.scope?.scopeKey ?? "");
    const dismissKeyboard = () => Keyboard.dismiss();
    const memories = chatMemories;
    return {
      navigation,
      tools: { navigation, memories, dismissKeyboard, product: () => product.current },
    };
  });
  useEffect(() => {
    return chatMemories.follow(session);
  }, [session]);
  useEffect(() => () => chatMemories.leave(), []);
  return made;
}

/** What pages share beside the account. */
function useSharedState({ preferences, snapshot }: ProductAppProps) {
  const { wallpaperDimming } = preferences;
  const wallpaperDimmingPreview = useSharedValue(wallpaperDimming);
  useEffect(() => {
    wallpaperDimmingPreview.value = wallpaperDimming;
  }, [wallpaperDimmingPreview, wallpaperDimming]);

  const [receipt, setCreationReceipt] = useState<GroupCreationReceipt>();
  const creationReceipt = receipt?.generation === snapshot.generation ? receipt : undefined;
  return { wallpaperDimmingPreview, creationReceipt, setCreationReceipt };
}

const styles = StyleSheet.create({
  app: { flex: 1, direction: "ltr" },
  pages: { flex: 1, overflow: "hidden" },
});
