import { Pressable, StyleSheet, View } from "react-native";
import { useLocale } from "../../i18n/LocaleContext";
import { ModalWindow } from "../../ui/feedback/ModalWindow";
import type { GlyphName } from "../../ui/icons/glyphs";
import { NativeIcon } from "../../ui/icons/NativeIcon";
import { PHONE_WIDTH } from "../../ui/theme/phoneWidth";
import { s } from "../../ui/theme/styles";
import { useTheme } from "../../ui/theme/ThemeContext";
import { UnbrokenText } from "../../ui/theme/UnbrokenText";

export interface ChatsMenuProps {
  /** Top edge of the menu; closed when absent. */
  readonly top: number | undefined;
  readonly canReadAll: boolean;
  readonly onClose: () => void;
  readonly onSelect: () => void;
  readonly onReadAll: () => void;
}

export function ChatsMenu({ top, canReadAll, onClose, onSelect, onReadAll }: ChatsMenuProps) {
  const theme = useTheme();
  const { choose, rtl } = useLocale();
  const title = choose("聊天菜单", "Chat menu");
  return (
    <ModalWindow visible={top !== undefined} label={title} onClose={onClose} style={styles.window}>
      <View style={styles.column}>
        <View
          role="menu"
          aria-label={title}
          style={[
            styles.panel,
            { top, [rtl ? "right" : "left"]: 18 },
            {
              backgroundColor: theme.dark ? theme.field : theme.surface,
              borderColor: theme.fieldBorder,
            },
          ]}
        >
          <MenuEntry
            icon="check-circle"
            label={choose("选择对话", "Select chats")}
            onPress={onSelect}
          />
          <View style={[styles.line, { backgroundColor: theme.line }]} />
          <MenuEntry
            icon="check"
            label={choose("全部已读", "Read all")}
            disabled={!canReadAll}
            onPress={onReadAll}
          />
        </View>
      </View>
    </ModalWindow>
  );
}

interface MenuEntryProps {
  readonly icon: GlyphName;
  readonly label: string;
  readonly disabled?: boolean;
  readonly onPress: () => void;
}

function MenuEntry({ icon, label, disabled = false, onPress }: MenuEntryProps) {
  const theme = useTheme();
  const { rowDirection, textAlign } = useLocale();
  return (
    <Pressable
      role="menuitem"
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [
        styles.entry,
        { flexDirection: rowDirection },
        (disabled || pressed) && s.dim,
      ]}
    >
      <NativeIcon name={icon} size={20} color={theme.text} />
      <UnbrokenText style={[styles.label, { color: theme.text, textAlign }]}>{label}</UnbrokenText>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  window: { direction: "ltr" },
  column: { flex: 1, width: "100%", maxWidth: PHONE_WIDTH, pointerEvents: "box-none" },
  panel: {
    position: "absolute",
    width: 200,
    maxWidth: "85%",
    borderRadius: 16,
    borderWidth: 1,
    overflow: "hidden",
    boxShadow: "0px 8px 24px rgba(0, 0, 0, 0.18)",
  },
  entry: {
    minHeight: 48,
    paddingHorizontal: 14,
    paddingVertical: 2,
    alignItems: "center",
    gap: 12,
  },
  label: { flex: 1, fontSize: 16, lineHeight: 22 },
  line: { height: StyleSheet.hairlineWidth },
});
