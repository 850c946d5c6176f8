import { memo, useState } from "react";
import { Pressable, ScrollView, StyleSheet, Text, View } from "react-native";
import { useLocale } from "../../../i18n/LocaleContext";
import { NativeImage } from "../../../ui/icons/NativeImage";
import { s } from "../../../ui/theme/styles";
import { useTheme } from "../../../ui/theme/ThemeContext";
import { fluentEmojiAsset } from "./EmojiText";
import { type EmojiItem, FLUENT_EMOJI_CATEGORIES, type FluentEmojiCategory } from "./emojiTable";

export interface FluentEmojiPickerProps {
  readonly bottomInset: number;
  readonly onChoose: (emoji: string) => void;
  readonly canSendMedia?: boolean;
  /** Without it the picker has no way to GIFs. */
  readonly onOpenGif?: (() => void) | undefined;
}

const COLUMNS = 6;

/** The emoji panel below the composer. */
export const FluentEmojiPicker = memo(function FluentEmojiPicker({
  bottomInset,
  onChoose,
  canSendMedia = false,
  onOpenGif,
}: FluentEmojiPickerProps) {
  const theme = useTheme();
  const { choose, rowDirection, textAlign } = useLocale();
  const [selected, setSelected] = useState(FLUENT_EMOJI_CATEGORIES[0] as FluentEmojiCategory);
  return (
    <View
      style={[
        styles.panel,
        { paddingBottom: Math.max(bottomInset, 10), borderTopColor: theme.line },
        { backgroundColor: theme.dark ? "#110e0d" : "#fbf8f5" },
      ]}
    >
      <View style={[styles.bar, { flexDirection: rowDirection, borderBottomColor: theme.line }]}>
        <View role="tablist" style={[styles.tabs, { flexDirection: rowDirection }]}>
          {FLUENT_EMOJI_CATEGORIES.map((category) => (
            <CategoryTab
              key={category.en}
              category={category}
              selected={category === selected}
              onPress={setSelected}
            />
          ))}
        </View>
        {onOpenGif ? (
          <Pressable
            role="button"
            aria-label={choose("GIF 表情", "GIF stickers")}
            disabled={!canSendMedia}
            onPress={onOpenGif}
            style={({ pressed }) => [
              styles.gif,
              { backgroundColor: theme.field, borderColor: theme.fieldBorder },
              (pressed || !canSendMedia) && s.dim,
            ]}
          >
            <Text style={[styles.gifText, { color: theme.text }]}>GIF</Text>
          </Pressable>
        ) : null}
      </View>
      <Text style={[styles.caption, { color: theme.secondary, textAlign }]}>
        {choose(selected.zh, selected.en)}
      </Text>
      <ScrollView
        key={selected.en}
        keyboardShouldPersistTaps="handled"
        showsVerticalScrollIndicator={false}
      >
        <View style={[styles.grid, { flexDirection: rowDirection }]}>
          {selected.items.map((item) => (
            <EmojiCell key={item[0]} item={item} onChoose={onChoose} />
          ))}
        </View>
      </ScrollView>
    </View>
  );
});

interface CategoryTabProps {
  readonly category: FluentEmojiCategory;
  readonly selected: boolean;
  readonly onPress: (category: FluentEmojiCategory) => void;
}

function CategoryTab({ category, selected, onPress }: CategoryTabProps) {
  const theme = useTheme();
  const { choose } = useLocale();
  return (
    <Pressable
      role="tab"
      aria-label={choose(category.zh, category.en)}
      aria-selected={selected}
      onPress={() => onPress(category)}
      style={({ pressed }) => [
        styles.tab,
        selected && { backgroundColor: theme.accent + (theme.dark ? "29" : "22") },
        pressed && styles.pressed,
      ]}
    >
      <EmojiPicture emoji={category.icon} size={22} textSize={19} />
    </Pressable>
  );
}

interface EmojiCellProps {
  readonly item: EmojiItem;
  readonly onChoose: (emoji: string) => void;
}

function EmojiCell({ item: [emoji, zh, en], onChoose }: EmojiCellProps) {
  const theme = useTheme();
  const { choose } = useLocale();
  const name = choose(zh, en);
  return (
    <Pressable
      role="button"
      aria-label={choose("插入 {value0}", "Insert {value0}", { value0: name })}
      onPress={() => onChoose(emoji)}
      style={({ pressed }) => [styles.cell, pressed && { backgroundColor: theme.field }]}
    >
      <EmojiPicture emoji={emoji} size={32} textSize={28} />
    </Pressable>
  );
}

interface EmojiPictureProps {
  readonly emoji: string;
  readonly size: number;
  readonly textSize: number;
}

function EmojiPicture({ emoji, size, textSize }: EmojiPictureProps) {
  const source = fluentEmojiAsset(emoji);
  return source === undefined ? (
    <Text style={{ fontSize: textSize }}>{emoji}</Text>
  ) : (
    <NativeImage source={source} style={{ width: size, height: size }} memoryCache />
  );
}

const styles = StyleSheet.create({
  panel: { flex: 1, borderTopWidth: StyleSheet.hairlineWidth },
  bar: {
    paddingHorizontal: 10,
    paddingVertical: 6,
    alignItems: "center",
    gap: 4,
    borderBottomWidth: StyleSheet.hairlineWidth,
  },
  tabs: { flex: 1, gap: 4 },
  tab: { flex: 1, height: 36, borderRadius: 12, alignItems: "center", justifyContent: "center" },
  pressed: { opacity: 0.65 },
  gif: {
    height: 34,
    paddingHorizontal: 12,
    borderRadius: 12,
    borderWidth: StyleSheet.hairlineWidth,
    justifyContent: "center",
  },
  gifText: { fontSize: 13, lineHeight: 18, fontWeight: "700" },
  caption: { paddingHorizontal: 18, paddingTop: 8, paddingBottom: 2, fontSize: 12, lineHeight: 16 },
  grid: { paddingHorizontal: 8, flexWrap: "wrap" },
  cell: {
    width: `${100 / COLUMNS}%`,
    height: 48,
    borderRadius: 12,
    alignItems: "center",
    justifyContent: "center",
  },
});
