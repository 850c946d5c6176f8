import { memo } from "react";
import { Pressable, StyleSheet, Text, View } from "react-native";
import { useLocale } from "../../i18n/LocaleContext";
import { Avatar } from "../../ui/Avatar";
import { CheckCircle } from "../../ui/icons/CheckCircle";
import { useVisibleKey } from "../../ui/lists/rowVisibility";
import type { VisibleKeyStore } from "../../ui/lists/VisibleKeyStore";
import { s } from "../../ui/theme/styles";
import { useTheme } from "../../ui/theme/ThemeContext";
import type { DirectoryItem } from "./organizationState";

export interface FolderTargetRowProps {
  readonly item: DirectoryItem;
  /** The key of the item's target. */
  readonly id: string;
  readonly divider: boolean;
  readonly checked: boolean;
  readonly disabled: boolean;
  /** The page is in front. */
  readonly active: boolean;
  readonly visibleKeys: VisibleKeyStore;
  readonly titleFor: (item: DirectoryItem) => string;
  readonly onToggle: (target: DirectoryItem["target"]) => void;
}

/** A friend or group that can be put into the folder. */
export const FolderTargetRow = memo(function FolderTargetRow({
  item,
  id,
  divider,
  checked,
  disabled,
  active,
  visibleKeys,
  titleFor,
  onToggle,
}: FolderTargetRowProps) {
  const theme = useTheme();
  const { choose, rowDirection, textAlign } = useLocale();
  const visible = useVisibleKey(visibleKeys, id);
  const { target, originalTitle } = item;
  const isGroup = target.kind === "group";
  const title = titleFor(item);
  const subtitle =
    title === originalTitle
      ? isGroup
        ? choose("群组", "Group")
        : choose("好友", "Friend")
      : choose("原名：{value0}", "Original: {value0}", { value0: originalTitle });
  return (
    <Pressable
      role="checkbox"
      aria-checked={checked}
      aria-label={title}
      disabled={disabled}
      onPress={() => onToggle(target)}
      style={({ pressed }) => [
        s.row,
        styles.row,
        { flexDirection: rowDirection },
        (pressed || disabled) && s.dim,
      ]}
    >
      <Avatar
        name={originalTitle}
        size={44}
        readEnabled={active && visible}
        {...(isGroup ? { groupId: target.id } : { userId: target.id })}
      />
      <View
        style={[
          styles.texts,
          { flexDirection: rowDirection },
          divider && [s.rowDivider, { borderTopColor: theme.line }],
        ]}
      >
        <View style={styles.lines}>
          <Text numberOfLines={1} style={[styles.title, { color: theme.text, textAlign }]}>
            {title}
          </Text>
          <Text numberOfLines={1} style={[styles.subtitle, { color: theme.secondary, textAlign }]}>
            {subtitle}
          </Text>
        </View>
        <CheckCircle checked={checked} />
      </View>
    </Pressable>
  );
});

const styles = StyleSheet.create({
  row: { paddingStart: 16, paddingEnd: 16, gap: 14 },
  texts: { flex: 1, minWidth: 0, minHeight: 64, alignItems: "center", gap: 10 },
  lines: { flex: 1, minWidth: 0, gap: 2 },
  title: { fontSize: 16, lineHeight: 22, fontWeight: "500" },
  subtitle: { fontSize: 14, lineHeight: 20 },
});
