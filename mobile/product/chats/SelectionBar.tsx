import { StyleSheet, View } from "react-native";
import { useLocale } from "../../i18n/LocaleContext";
import { Action } from "../../ui/Action";
import { useSideBySide } from "../../ui/theme/narrowWindow";
import { s } from "../../ui/theme/styles";
import { useTheme } from "../../ui/theme/ThemeContext";

export interface SelectionBarProps {
  readonly bottomInset: number;
  readonly canRead: boolean;
  readonly canDelete: boolean;
  readonly onRead: () => void;
  readonly onDelete: () => void;
}

export function SelectionBar({
  bottomInset,
  canRead,
  canDelete,
  onRead,
  onDelete,
}: SelectionBarProps) {
  const theme = useTheme();
  const { choose } = useLocale();
  return (
    <View
      style={[
        styles.bar,
        useSideBySide(),
        { paddingBottom: bottomInset, borderTopColor: theme.line },
      ]}
    >
      <View style={s.grow}>
        <Action
          title={choose("标记为已读", "Mark as Read")}
          secondary
          disabled={!canRead}
          onPress={onRead}
        />
      </View>
      <View style={s.grow}>
        <Action
          title={choose("删除", "Delete")}
          secondary
          danger
          disabled={!canDelete}
          onPress={onDelete}
        />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  bar: {
    alignItems: "center",
    gap: 12,
    paddingTop: 10,
    paddingHorizontal: 16,
    borderTopWidth: StyleSheet.hairlineWidth,
  },
});
