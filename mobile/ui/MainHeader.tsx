import type { ReactNode } from "react";
import { Pressable, StyleSheet, View } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { translateLabel } from "../../core/i18n/localizedText";
import { FittedText } from "../../platform/FittedText";
import { useLocale } from "../i18n/LocaleContext";
import { UpdatingIcon } from "./icons/UpdatingIcon";
import { GlassMaterial } from "./theme/GlassMaterial";
import { useTextsAlone } from "./theme/narrowWindow";
import { useTheme } from "./theme/ThemeContext";
import { useDelayedBusy } from "./useDelayedBusy";

export interface MainHeaderProps {
  readonly title: string;
  readonly left?: ReactNode;
  readonly right?: ReactNode;
  readonly updating?: boolean;
  readonly resetUpdating?: boolean;
  /** Takes the place of the title and of the sign of updating. */
  readonly status?:
    | { readonly label?: string | undefined; readonly busy?: boolean | undefined }
    | undefined;
  readonly literalTitle?: boolean;
}

/** The title bar of the three tabs. */
export function MainHeader({
  title,
  left,
  right,
  updating = false,
  resetUpdating = false,
  status,
  literalTitle = false,
}: MainHeaderProps) {
  const theme = useTheme();
  const insets = useSafeAreaInsets();
  const { language, choose, rowDirection, rtl } = useLocale();
  const textsAlone = useTextsAlone();
  const isUpdating = useDelayedBusy(updating, 1000, 400, resetUpdating);
  const busy = status?.busy ?? isUpdating;
  const text =
    status?.label ??
    (isUpdating ? choose("正在同步", "Syncing") : translateLabel(title, language, literalTitle));
  return (
    <View
      style={[
        styles.bar,
        textsAlone && styles.tight,
        { flexDirection: rowDirection, minHeight: 56 + insets.top, paddingTop: insets.top + 6 },
      ]}
    >
      <View style={styles.slot}>{left}</View>
      <View
        role="heading"
        aria-level={1}
        accessible
        aria-label={text}
        aria-live="polite"
        aria-busy={busy}
        style={[styles.title, textsAlone && styles.tightTitle, { flexDirection: rowDirection }]}
      >
        {busy ? <UpdatingIcon /> : null}
        <FittedText smallest={0.4} style={[styles.text, { color: theme.text }]}>
          {text}
        </FittedText>
      </View>
      <View style={[styles.slot, { alignItems: rtl ? "flex-start" : "flex-end" }]}>{right}</View>
    </View>
  );
}

export interface MainHeaderButtonProps {
  readonly label: string;
  readonly children?: ReactNode;
  readonly onPress: () => void;
  readonly disabled?: boolean;
  readonly expanded?: boolean | undefined;
  readonly outlineOnly?: boolean;
}

/** A round glass button of the title bar. The label is read out as it comes. */
export function MainHeaderButton({
  label,
  children,
  onPress,
  disabled = false,
  expanded,
  outlineOnly = false,
}: MainHeaderButtonProps) {
  return (
    <Pressable
      role="button"
      aria-label={label}
      aria-expanded={expanded}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [styles.button, { opacity: disabled ? 0.45 : pressed ? 0.5 : 1 }]}
    >
      <View style={styles.circle}>
        <GlassMaterial liquid radius={19} outlineOnly={outlineOnly} />
        {children}
      </View>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  bar: { paddingBottom: 6, paddingHorizontal: 16, alignItems: "center" },
  tight: { paddingHorizontal: 6 },
  slot: { width: 44, height: 44, justifyContent: "center" },
  title: {
    flex: 1,
    minWidth: 0,
    minHeight: 44,
    paddingHorizontal: 8,
    alignItems: "center",
    justifyContent: "center",
    gap: 8,
  },
  tightTitle: { paddingHorizontal: 2 },
  text: { flexShrink: 1, fontSize: 20, lineHeight: 28, fontWeight: "600", textAlign: "center" },
  button: { width: 44, height: 44, alignItems: "center", justifyContent: "center" },
  circle: { width: 38, height: 38, alignItems: "center", justifyContent: "center" },
});
