/*
 * Draws the floating tab bar with a pill behind the selected tab and unread counts on the icons.
 * GlassTabBar works out the place of the pill and passes presses to it and to the caller; the
 * selection itself belongs to the caller and comes back as a property. Being visible and being
 * interactive are separate, so the bar can be seen without taking touches. It stays mounted when
 * hidden.
 */
import { memo } from "react";
import { type LayoutChangeEvent, Pressable, StyleSheet, View } from "react-native";
import Animated from "react-native-reanimated";
import { FittedText } from "../../platform/FittedText";
import { useLocale } from "../i18n/LocaleContext";
import { TabIcon } from "./icons/TabIcon";
import { UnreadBadge } from "./icons/UnreadBadge";
import type { Tab } from "./page/contracts";
import { useTabPill } from "./tabPill";
import { GlassMaterial } from "./theme/GlassMaterial";
import { decoration } from "./theme/hidden";
import { useTheme } from "./theme/ThemeContext";

/**
 * Equals the least height of a tab, 58, plus the padding of 4 above and below.
 */
export const GLASS_TAB_BAR_MIN_HEIGHT = 66;

/**
 * An undefined count is treated as zero and shows no badge.
 */
export interface GlassTabBarProps {
  readonly tabs: readonly { readonly key: Tab; readonly title: string }[];
  readonly selected: Tab;
  readonly unread: number | undefined;
  readonly contactsUnread?: number | undefined;
  /** Distance from the bottom edge. */
  readonly bottom: number;
  readonly visible?: boolean;
  /**
   * Follows visible unless it is given. When false, the bar takes no touches and its tabs leave
   * the keyboard order.
   */
  readonly interactive?: boolean;
  readonly onSelect: (key: Tab) => void;
  /** The finger is down on another tab: its screens can be made ready. */
  readonly onPrepare?: ((key: Tab) => void) | undefined;
  readonly onHeightChange?: ((height: number) => void) | undefined;
}

export const GlassTabBar = memo(function GlassTabBar({
  tabs,
  selected,
  unread,
  contactsUnread = 0,
  bottom,
  visible = true,
  interactive = visible,
  onSelect,
  onPrepare,
  onHeightChange,
}: GlassTabBarProps) {
  const theme = useTheme();
  const { rtl, rowDirection } = useLocale();
  // A selected key that isn't among the tabs gives -1, which becomes 0, so the pill then rests on
  // the first tab.
  const place = Math.max(
    0,
    tabs.findIndex(({ key }) => key === selected),
  );
  // The pill lies in a track of its own that doesn't take the row's direction, so its place is
  // mirrored here. With three tabs in a right-to-left language, place 0 becomes 2.
  const pill = useTabPill(rtl ? tabs.length - 1 - place : place);
  const counts = { chats: unread, contacts: contactsUnread, settings: 0 };

  // Rounded up, so that space reserved by this number is never too small: 66.4 is reported as 67.
  const measure = ({ nativeEvent: { layout } }: LayoutChangeEvent) =>
    onHeightChange?.(Math.ceil(layout.height));
  return (
    <View
      nativeID="pelio-main-tabs"
      role="tablist"
      onLayout={measure}
      {...(interactive ? undefined : decoration)}
      style={[
        styles.bar,
        { bottom, zIndex: visible ? 4 : 1, pointerEvents: interactive ? "auto" : "none" },
        visible && {
          boxShadow: `0px 8px 16px rgba(0, 0, 0, ${theme.dark ? 0.38 : 0.14})`,
        },
      ]}
    >
      {visible ? <GlassMaterial blur liquid radius={33} /> : null}
      <View {...decoration} style={styles.track}>
        <Animated.View style={[styles.pill, { width: `${100 / tabs.length}%` }, pill.style]}>
          <View style={[styles.highlight, { backgroundColor: theme.accent }]}>
            <GlassMaterial amber wide radius={29} />
          </View>
        </Animated.View>
      </View>
      <View style={{ flexDirection: rowDirection }}>
        {tabs.map(({ key, title }) => {
          // Nothing on this screen changes until the caller passes the new selection back.
          const isSelected = key === selected;
          const count = counts[key] ?? 0;
          return (
            <Pressable
              key={key}
              role="tab"
              aria-selected={isSelected}
              tabIndex={interactive ? 0 : -1}
              onPressIn={() => {
                // The pill answers a touch on the selected tab too, but preparing is for the
                // others. A press can still end without onSelect, so onPrepare must not count as a
                // choice.
                pill.press();
                if (!isSelected) onPrepare?.(key);
              }}
              onPressOut={pill.release}
              onPress={() => onSelect(key)}
              style={styles.tab}
            >
              <TabFace kind={key} title={title} selected={isSelected} count={count} />
            </Pressable>
          );
        })}
      </View>
    </View>
  );
});

/**
 * Plain values without callbacks, so memo can compare them and skip drawing when just the bar's
 * place or visibility changes.
 */
interface TabFaceProps {
  readonly kind: Tab;
  readonly title: string;
  readonly selected: boolean;
  readonly count: number;
}

/** Stays as it is while pages cover and uncover the bar. */
const TabFace = memo(function TabFace({ kind, title, selected, count }: TabFaceProps) {
  const theme = useTheme();
  const { t } = useLocale();
  return (
    <>
      <View>
        <TabIcon kind={kind} selected={selected} />
        {count > 0 ? (
          <View {...decoration} style={styles.badge}>
            <UnreadBadge count={count} compact />
          </View>
        ) : null}
      </View>
      <FittedText
        smallest={0.6}
        style={[
          styles.title,
          selected ? { color: theme.onAccent, fontWeight: "600" } : { color: theme.secondary },
        ]}
      >
        {t(title)}
      </FittedText>
    </>
  );
});

/**
 * The inner radius of 29 is the bar's 33 less its padding of 4, which keeps the curves of pill and
 * bar parallel. The track repeats that padding as insets because absolute placement ignores it.
 */
const styles = StyleSheet.create({
  bar: {
    position: "absolute",
    left: 12,
    right: 12,
    minHeight: GLASS_TAB_BAR_MIN_HEIGHT,
    padding: 4,
    borderRadius: 33,
  },
  track: { position: "absolute", top: 4, right: 4, bottom: 4, left: 4 },
  pill: { height: "100%", padding: 2 },
  highlight: { flex: 1, borderRadius: 29 },
  tab: {
    flex: 1,
    minWidth: 0,
    minHeight: 58,
    paddingVertical: 8,
    borderRadius: 29,
    alignItems: "center",
    justifyContent: "center",
    gap: 4,
  },
  badge: { position: "absolute", right: -13, top: -3 },
  title: { maxWidth: "100%", fontSize: 11, lineHeight: 14, fontWeight: "400" },
});
