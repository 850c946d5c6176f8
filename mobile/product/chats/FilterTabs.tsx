import { memo, useEffect, useRef } from "react";
import { Pressable, ScrollView, StyleSheet, Text, View } from "react-native";
import {
  type BuiltinChatListFilter,
  type ChatListFilter,
  isChatListFilter,
} from "../../../core/messages/chats/chatListFilter";
import { useLocale } from "../../i18n/LocaleContext";
import { sideways } from "../../ui/lists/sideways";
import { useTheme } from "../../ui/theme/ThemeContext";

const LABELS: readonly (readonly [BuiltinChatListFilter, string, string])[] = [
  ["all", "全部", "All"],
  ["unread", "未读", "Unread"],
  ["attention", "特别关注", "Favorites"],
  ["groups", "群组", "Groups"],
  ["folders", "分组", "Folders"],
];

/** How much of the tab beside the chosen one shows in a narrow window. */
const PEEK = 60;

export interface FilterTabsProps {
  readonly filter: ChatListFilter;
  readonly onSelect: (filter: BuiltinChatListFilter) => void;
}

export const FilterTabs = memo(function FilterTabs({ filter, onSelect }: FilterTabsProps) {
  const theme = useTheme();
  const { choose, rtl, rowDirection } = useLocale();
  const strip = useRef<ScrollView>(null);
  // An open folder belongs to the last tab.
  const selected = isChatListFilter(filter) ? filter : "folders";
  const places = useRef(new Map<string, number>());
  useEffect(() => {
    const place = places.current.get(selected);
    if (place !== undefined) strip.current?.scrollTo({ x: place - PEEK });
  }, [selected]);
  return (
    <ScrollView
      ref={strip}
      horizontal
      {...sideways}
      role="tablist"
      keyboardShouldPersistTaps="handled"
      showsHorizontalScrollIndicator={false}
      onContentSizeChange={() => {
        if (rtl && selected === "all") strip.current?.scrollToEnd({ animated: false });
      }}
      style={styles.strip}
      contentContainerStyle={[styles.tabs, { flexDirection: rowDirection }]}
    >
      {LABELS.map(([key, zh, en]) => {
        const isSelected = key === selected;
        return (
          <Pressable
            key={key}
            role="tab"
            aria-selected={isSelected}
            onLayout={({ nativeEvent }) => places.current.set(key, nativeEvent.layout.x)}
            onPress={() => onSelect(key)}
            style={styles.tab}
          >
            <Text
              style={[
                styles.label,
                isSelected
                  ? { color: theme.accentText, fontWeight: "600" }
                  : { color: theme.secondary },
              ]}
            >
              {choose(zh, en)}
            </Text>
            {isSelected ? (
              <View style={[styles.underline, { backgroundColor: theme.accentText }]} />
            ) : null}
          </Pressable>
        );
      })}
    </ScrollView>
  );
});

const styles = StyleSheet.create({
  strip: { flexGrow: 0, flexShrink: 0 },
  tabs: { flexGrow: 1, paddingHorizontal: 12 },
  tab: { minHeight: 44, paddingHorizontal: 10, justifyContent: "center" },
  label: { fontSize: 15, lineHeight: 20, fontWeight: "400" },
  underline: {
    position: "absolute",
    left: 10,
    right: 10,
    bottom: 4,
    height: 2,
    borderRadius: 1,
  },
});
