/*
 * Draws the bar with a delete button at one end and a forward button at the other, in the order of
 * the locale's row direction. Deleting asks first and calls back only on consent, while forwarding
 * calls back at once. Both buttons are off while the viewer is busy.
 */
import { Pressable, StyleSheet, Text, View } from "react-native";
import { useLocale } from "../../../i18n/LocaleContext";
import { usePrompt } from "../../../ui/feedback/prompt";
import { MenuActionIcon } from "../../../ui/icons/MenuActionIcon";
import { useTextsAlone } from "../../../ui/theme/narrowWindow";
import { useTheme } from "../../../ui/theme/ThemeContext";

export interface ViewerBottomBarProps {
  /**
   * Whether the message permits it; the bar itself adds the test for busy.
   */
  readonly canDelete: boolean;
  readonly canForward: boolean;
  readonly busy: boolean;
  /**
   * Not added to the bar's own padding: the larger of the two counts, so 0 gives 14 and 34 gives
   * 34.
   */
  readonly bottomInset: number;
  /** The person wants it after all. */
  readonly onConfirmDelete: () => void;
  readonly onForward: () => void;
}

export function ViewerBottomBar(props: ViewerBottomBarProps) {
  const { busy, bottomInset, onConfirmDelete, onForward } = props;
  const theme = useTheme();
  const { choose, rowDirection } = useLocale();
  const prompt = usePrompt();
  // Pressing the button changes nothing yet. Only the destructive choice in the prompt calls
  // onConfirmDelete; cancelling has no handler.
  const ask = () => {
    prompt(
      choose("删除消息？", "Delete Message?"),
      choose(
        "从你的所有设备删除，对方记录保留。",
        "Delete from all your devices. The other person keeps their copy.",
      ),
      [
        { text: choose("取消", "Cancel"), style: "cancel" },
        { text: choose("删除", "Delete"), style: "destructive", onPress: onConfirmDelete },
      ],
    );
  };
  // When true the labels are left out and only the icons remain. The aria-labels still name both
  // buttons.
  const textsAlone = useTextsAlone();
  const canDelete = props.canDelete && !busy;
  const canForward = props.canForward && !busy;
  // Builds the function that Pressable calls with its state. A disabled button is at 0.35 whether
  // pressed or not; an enabled one goes from 1 to 0.6 while pressed.
  const button = (enabled: boolean) => (state: { pressed: boolean }) => [
    styles.button,
    { flexDirection: rowDirection, opacity: enabled ? (state.pressed ? 0.6 : 1) : 0.35 },
  ];
  return (
    <View
      style={[
        styles.bar,
        {
          flexDirection: rowDirection,
          paddingBottom: Math.max(14, bottomInset),
          borderTopColor: theme.line,
          backgroundColor: theme.surface,
        },
      ]}
    >
      <Pressable
        role="button"
        aria-label={choose("删除消息", "Delete message")}
        disabled={!canDelete}
        onPress={ask}
        style={button(canDelete)}
      >
        <MenuActionIcon name="delete" color={theme.danger} />
        {textsAlone ? null : (
          <Text style={[styles.label, { color: theme.danger }]}>{choose("删除", "Delete")}</Text>
        )}
      </Pressable>
      <Pressable
        role="button"
        aria-label={choose("转发消息", "Forward message")}
        disabled={!canForward}
        onPress={onForward}
        style={button(canForward)}
      >
        {textsAlone ? null : (
          <Text style={[styles.label, { color: theme.accentText }]}>
            {choose("转发", "Forward")}
          </Text>
        )}
        <MenuActionIcon name="forward" color={theme.accentText} />
      </Pressable>
    </View>
  );
}

/**
 * The minimum height keeps the buttons as easy to hit when their labels are left out.
 */
const styles = StyleSheet.create({
  bar: {
    paddingTop: 8,
    paddingHorizontal: 14,
    borderTopWidth: StyleSheet.hairlineWidth,
    alignItems: "center",
    justifyContent: "space-between",
  },
  button: { minHeight: 44, paddingHorizontal: 10, alignItems: "center", gap: 7 },
  label: { fontSize: 15, lineHeight: 20, fontWeight: "600" },
});
