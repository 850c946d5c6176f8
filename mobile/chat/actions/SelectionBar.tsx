import { Pressable, StyleSheet, Text, useWindowDimensions } from "react-native";
import { useLocale } from "../../i18n/LocaleContext";
import { MenuActionIcon } from "../../ui/icons/MenuActionIcon";
import { useNarrowWindow } from "../../ui/theme/narrowWindow";
import { useTheme } from "../../ui/theme/ThemeContext";
import { UnbrokenText } from "../../ui/theme/UnbrokenText";
import { ChatGlassPill } from "../composer/GlassPill";

export interface SelectionBarProps {
  readonly count: number;
  readonly canDelete: boolean;
  readonly canForward: boolean;
  readonly onDelete: () => void;
  readonly onForward: () => void;
}

/** Up to here only the icons fit beside the count. */
const SMALLEST_PHONE = 320;

/** Takes the composer's place while messages are being selected. */
export function SelectionBar(props: SelectionBarProps) {
  const theme = useTheme();
  const { choose, rowDirection } = useLocale();
  const isNarrow = useNarrowWindow();
  const hasWords = useWindowDimensions().width > SMALLEST_PHONE;
  const button = (enabled: boolean) => (state: { pressed: boolean }) => [
    styles.button,
    { flexDirection: rowDirection, opacity: enabled ? (state.pressed ? 0.65 : 1) : 0.35 },
  ];
  return (
    <ChatGlassPill
      radius={24}
      style={[styles.bar, isNarrow && styles.wide, { flexDirection: rowDirection }]}
    >
      <Pressable
        role="button"
        aria-label={choose("删除选中消息", "Delete selected messages")}
        disabled={!props.canDelete}
        onPress={props.onDelete}
        style={button(props.canDelete)}
      >
        <MenuActionIcon name="delete" color={theme.danger} />
        {hasWords ? (
          <Text style={[styles.label, { color: theme.danger }]}>{choose("删除", "Delete")}</Text>
        ) : null}
      </Pressable>
      <UnbrokenText style={[styles.count, { color: theme.text }]}>
        {choose("已选 {value0} 条", "{value0} selected", { value0: props.count })}
      </UnbrokenText>
      <Pressable
        role="button"
        aria-label={choose("转发选中消息", "Forward selected messages")}
        disabled={!props.canForward}
        onPress={props.onForward}
        style={button(props.canForward)}
      >
        {hasWords ? (
          <Text style={[styles.label, { color: theme.accentText }]}>
            {choose("转发", "Forward")}
          </Text>
        ) : null}
        <MenuActionIcon name="forward" color={theme.accentText} />
      </Pressable>
    </ChatGlassPill>
  );
}

const styles = StyleSheet.create({
  bar: {
    // With very large letters the last button goes below the first.
    flexWrap: "wrap",
    minHeight: 48,
    marginHorizontal: 22,
    paddingHorizontal: 6,
    alignItems: "center",
    justifyContent: "space-between",
  },
  wide: { marginHorizontal: 12 },
  button: { minHeight: 44, paddingHorizontal: 12, alignItems: "center", gap: 7 },
  label: { fontSize: 15, lineHeight: 20, fontWeight: "600" },
  count: {
    flex: 1,
    fontSize: 14,
    lineHeight: 20,
    textAlign: "center",
    fontVariant: ["tabular-nums"],
  },
});
