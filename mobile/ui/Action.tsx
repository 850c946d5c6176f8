/*
 * Draws a button whose colours follow from two flags, with a translated title and a delayed
 * spinner while its action runs. Action takes fill and text colour from actionLook and adds the
 * glass or the danger shade; WorkingSign keeps its own timer.
 */
import { useEffect, useState } from "react";
import { ActivityIndicator, Pressable, StyleSheet, View } from "react-native";
import { useLocale } from "../i18n/LocaleContext";
import { GlassMaterial } from "./theme/GlassMaterial";
import { s } from "./theme/styles";
import { useTheme } from "./theme/ThemeContext";
import type { MobileTheme } from "./theme/theme";
import { UnbrokenText } from "./theme/UnbrokenText";

/** Most answers come sooner, and need no sign. */
const QUIET_MS = 300;

/**
 * The working flag alone doesn't block presses; a caller that wants no second press must set
 * disabled too.
 */
export interface ActionProps {
  readonly title: string;
  readonly onPress: () => void;
  readonly disabled?: boolean;
  readonly secondary?: boolean;
  readonly danger?: boolean;
  /** Its action is under way. */
  readonly working?: boolean;
  /** Text colour in place of the kind's own. */
  readonly color?: string | undefined;
}

/** The standard button. */
export function Action({
  title,
  onPress,
  disabled = false,
  secondary = false,
  danger = false,
  working = false,
  color,
}: ActionProps) {
  const theme = useTheme();
  const { t } = useLocale();
  const look = actionLook(theme, secondary, danger);
  return (
    <Pressable
      role="button"
      aria-busy={working}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [
        s.action,
        { backgroundColor: look.fill },
        (pressed || disabled) && s.dim,
      ]}
    >
      {secondary || danger ? null : <GlassMaterial amber wide radius={24} />}
      {danger && !secondary ? <View style={s.dangerShade} /> : null}
      {working ? <WorkingSign color={look.text} /> : null}
      <UnbrokenText style={[styles.title, { color: color ?? look.text }]}>{t(title)}</UnbrokenText>
    </Pressable>
  );
}

/**
 * The secondary flag is asked first, so secondary with danger gives a button without fill and with
 * red-flag text from theme.danger, not a filled one.
 */
function actionLook(theme: MobileTheme, secondary: boolean, danger: boolean) {
  if (secondary) return { fill: undefined, text: danger ? theme.danger : theme.accentText };
  if (danger) return { fill: theme.dangerFill, text: "#fff" };
  return { fill: theme.accent, text: theme.onAccent };
}

/** Turns at the edge of a button whose action is under way. */
function WorkingSign({ color }: { readonly color: string }) {
  // Starts hidden at each mount, so every new run of the action waits its 300 ms again. An action
  // done after 200 ms unmounts the sign, which clears the timer, and no spinner appears.
  const [visible, setVisible] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setVisible(true), QUIET_MS);
    return () => clearTimeout(timer);
  }, []);
  return visible ? <ActivityIndicator size="small" color={color} style={styles.sign} /> : null;
}

/**
 * The sign is placed absolutely, so the title doesn't move when it appears.
 */
const styles = StyleSheet.create({
  sign: { position: "absolute", left: 18, top: 0, bottom: 0 },
  title: {
    flexShrink: 1,
    fontSize: 15,
    lineHeight: 22,
    fontWeight: "600",
    textAlign: "center",
  },
});
