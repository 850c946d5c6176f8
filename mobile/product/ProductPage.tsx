import { useMemo } from "react";
import { StyleSheet, View } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import type {
  NavigationState,
  PageEntry,
  PageMotion,
  ProductContextValue,
  Tab,
} from "../ui/page/contracts";
import { KeyboardSpace } from "../ui/page/KeyboardSpace";
import { PageBackdropVisible } from "../ui/theme/ComposerBackdrop";
import { GlassMaterial } from "../ui/theme/GlassMaterial";
import { useReducedEffects } from "../ui/theme/reducedEffects";
import { useTheme } from "../ui/theme/ThemeContext";
import type { SwipeBackValues } from "./backNavigation";
import { NativePageSurface } from "./NativePageSurface";
import { frontPage, frontStack } from "./navigation";
import { type PageTools, pageOperations } from "./pageOperations";
import { renderScreen } from "./pages/screens";
import { RetainedPageContent } from "./RetainedPageContent";

/** All that is the same for every page of one drawing. */
export interface PagesValue extends SwipeBackValues {
  readonly state: NavigationState;
  readonly tools: PageTools;
  readonly product: Omit<
    ProductContextValue,
    keyof ReturnType<typeof pageOperations> | "active" | "ready"
  >;
  readonly rtl: boolean;
  readonly width: number;
  /** Height that the tab bar takes at the bottom of the first pages. */
  readonly tabBarSpace: number;
  readonly transitionProgress: SwipeBackValues["dragProgress"];
}

export interface ProductPageProps {
  readonly pages: PagesValue;
  readonly tab: Tab;
  readonly entry: PageEntry;
}

export function ProductPage({ pages, tab, entry }: ProductPageProps) {
  const { state, tools, product, tabBarSpace } = pages;
  const { navigation, memories } = tools;
  const theme = useTheme();
  const insets = useSafeAreaInsets();
  const { reduceMotion, screenReader } = useReducedEffects();
  const { key, route } = entry;
  const place = placeOf(state, tab, key);
  const { isTop, isUnderlay, motion, otherMotion } = place;
  const isRoot = route.kind === "root";

  const operations = useMemo(() => pageOperations(tools, key), [tools, key]);
  const value: ProductContextValue = {
    ...product,
    ...operations,
    active: isTop,
    ready: product.snapshot.phase === "ready",
  };

  const isExiting = motion?.kind === "exit";
  const isMoving = isTop || isUnderlay || motion !== undefined;
  const isList = isRoot && tab !== "settings";
  const bottomInset = isRoot && !screenReader ? tabBarSpace : 0;
  const bottomSpace = isRoot ? tabBarSpace - bottomInset : insets.bottom;
  return (
    <NativePageSurface
      pageKey={key}
      visible={isTop}
      underlay={isUnderlay}
      underlayMotion={isUnderlay ? otherMotion?.kind : undefined}
      isRoot={isRoot}
      motion={motion}
      onFinish={(finished) => navigation.dispatch({ type: "finish-motion", motion: finished })}
      rtl={pages.rtl}
      width={pages.width}
      reduceMotion={reduceMotion || screenReader}
      dragProgress={isMoving ? pages.dragProgress : undefined}
      dragPageKey={isMoving ? pages.dragPageKey : undefined}
      transitionProgress={isMoving ? pages.transitionProgress : undefined}
      style={{
        backgroundColor: theme.background,
        paddingBottom: route.kind === "chat" ? 0 : bottomSpace,
      }}
    >
      {/* Down to the window's edge. A chat has a wallpaper. */}
      {route.kind === "chat" ? null : <GlassMaterial tone="ambient" />}
      <PageBackdropVisible value={isMoving}>
        <View style={styles.content}>
          <RetainedPageContent
            value={value}
            inactiveTab={tab !== state.tab}
            exiting={isExiting || (isUnderlay && otherMotion !== undefined)}
            paused={isList && (!isTop || state.motion !== undefined)}
            chatHome={isRoot && tab === "chats"}
            isRoot={isRoot}
            bottomInset={bottomInset}
            render={() =>
              renderScreen(route, {
                tab,
                pageKey: key,
                generation: product.snapshot.generation,
                isTop,
                entering: motion?.kind === "enter",
                bottomInset,
                topInset: insets.top,
                memoryOf: (conversationId) => memories.of(conversationId),
                dispatch: navigation.dispatch,
              })
            }
          />
        </View>
        {/* A chat puts panels in the keyboard's place. */}
        {route.kind === "chat" ? null : (
          <KeyboardSpace active={isTop} free={bottomInset + bottomSpace} />
        )}
      </PageBackdropVisible>
    </NativePageSurface>
  );
}

interface PagePlace {
  readonly isTop: boolean;
  readonly isUnderlay: boolean;
  /** The page's own motion. */
  readonly motion: PageMotion | undefined;
  readonly otherMotion: PageMotion | undefined;
}

function placeOf(state: NavigationState, tab: Tab, key: number): PagePlace {
  const isFront = tab === state.tab;
  const running = isFront ? state.motion : undefined;
  const isMoved = running?.entry.key === key;
  const underlayKey = running ? running.underlayKey : frontStack(state).at(-2)?.key;
  return {
    isTop: frontPage(state)?.key === key,
    isUnderlay: isFront && underlayKey === key,
    motion: isMoved ? running : undefined,
    otherMotion: isMoved ? undefined : running,
  };
}

const styles = StyleSheet.create({ content: { flex: 1 } });
