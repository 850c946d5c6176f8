import { memo, useCallback } from "react";
import { Pressable, ScrollView, StyleSheet, Text, View } from "react-native";
import { woboStickerLabel } from "../../../../core/messages/stickers";
import { useLocale } from "../../../i18n/LocaleContext";
import { Action } from "../../../ui/Action";
import { NativeImage } from "../../../ui/icons/NativeImage";
import { s } from "../../../ui/theme/styles";
import { useTheme } from "../../../ui/theme/ThemeContext";
import { UnbrokenText } from "../../../ui/theme/UnbrokenText";
import { NATIVE_STICKERS, type NativeSticker, stickerDraftSelection } from "../../media/stickers";
import type { MediaUploads } from "./MediaUploads";

export interface StickerPanelProps {
  readonly uploads: MediaUploads;
  readonly disabled: boolean;
  /** How many cells are laid out, without their pictures; all with pictures when absent. */
  readonly prepared: number | undefined;
  readonly animated: boolean;
}

/** The mascot's moods, and the way to a GIF of one's own. */
export function StickerPanel({ uploads, disabled, prepared, animated }: StickerPanelProps) {
  const theme = useTheme();
  const { t, language, rowDirection, textAlign } = useLocale();
  const send = useCallback(
    (sticker: NativeSticker) => uploads.sendSticker(stickerDraftSelection(sticker)),
    [uploads],
  );
  return (
    <ScrollView
      // Browsers stop at a list whose buttons are off, also out of sight.
      tabIndex={-1}
      keyboardShouldPersistTaps="handled"
      contentContainerStyle={styles.content}
    >
      <Text role="heading" style={[styles.heading, { color: theme.text, textAlign }]}>
        {woboStickerLabel("pack", language)}
      </Text>
      <View style={[styles.grid, { flexDirection: rowDirection }]}>
        {NATIVE_STICKERS.slice(0, prepared).map((sticker) => (
          <StickerCell
            key={sticker.id}
            sticker={sticker}
            disabled={disabled}
            pictured={prepared === undefined}
            animated={animated}
            onPress={send}
          />
        ))}
      </View>
      <Action
        title={t("选择 GIF")}
        secondary
        disabled={disabled}
        onPress={() => void uploads.choose("gif")}
      />
    </ScrollView>
  );
}

interface StickerCellProps {
  readonly sticker: NativeSticker;
  readonly disabled: boolean;
  readonly pictured: boolean;
  readonly animated: boolean;
  readonly onPress: (sticker: NativeSticker) => void;
}

const StickerCell = memo(function StickerCell(props: StickerCellProps) {
  const { sticker, disabled, pictured, animated, onPress } = props;
  const theme = useTheme();
  const { choose, language } = useLocale();
  const label = woboStickerLabel(sticker.id, language);
  return (
    <Pressable
      role="button"
      aria-label={choose("发送{value0} GIF", "Send {value0} GIF", { value0: label })}
      disabled={disabled}
      onPress={() => onPress(sticker)}
      style={({ pressed }) => [styles.cell, (pressed || disabled) && s.dim]}
    >
      <NativeImage
        source={pictured ? sticker.source : undefined}
        style={styles.picture}
        animated={animated}
        manageAnimation
        memoryCache
      />
      <UnbrokenText numberOfLines={2} style={[styles.label, { color: theme.secondary }]}>
        {label}
      </UnbrokenText>
    </Pressable>
  );
});

const styles = StyleSheet.create({
  content: { paddingHorizontal: 12, paddingTop: 14, gap: 6 },
  heading: { paddingHorizontal: 6, fontSize: 16, lineHeight: 22, fontWeight: "600" },
  grid: { flexWrap: "wrap" },
  // The pictures never lie on each other.
  cell: { width: "25%", minWidth: 72, alignItems: "center", gap: 2, paddingVertical: 6 },
  picture: { width: 68, height: 68 },
  label: { fontSize: 12, lineHeight: 16, textAlign: "center" },
});
