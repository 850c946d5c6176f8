import type { ReactNode } from "react";
import { Pressable, type StyleProp, StyleSheet, Text, type TextStyle, View } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { translateLabel } from "../../core/i18n/localizedText";
import { FittedText } from "../../platform/FittedText";
import { useLocale } from "../i18n/LocaleContext";
import { NavigationGlyph } from "./icons/NavigationGlyph";
import { GlassMaterial } from "./theme/GlassMaterial";
import { useTextsAlone } from "./theme/narrowWindow";
import { useReducedEffects } from "./theme/reducedEffects";
import { s } from "./theme/styles";
import { useTheme } from "./theme/ThemeContext";

export interface HeaderProps {
  readonly title: string;
  readonly subtitle?: string | undefined;
  readonly back?: (() => void) | undefined;
  readonly left?: ReactNode;
  readonly right?: ReactNode;
  /** Stands before the title, as the avatar of a chat does. */
  readonly leading?: ReactNode;
  readonly large?: boolean;
  readonly onTitlePress?: (() => void) | undefined;
  readonly literalTitle?: boolean;
  readonly literalSubtitle?: boolean;
  /** One line that shrinks to fit. */
  readonly fitTitle?: boolean;
  readonly translucent?: boolean;
  readonly includeTopInset?: boolean;
}

export function Header({ includeTopInset = true, ...props }: HeaderProps) {
  const insets = useSafeAreaInsets();
  const inset = includeTopInset ? insets.top : 0;
  const isLarge = props.large && !props.back;
  return isLarge ? (
    <LargeHeader {...props} inset={inset} />
  ) : (
    <StandardHeader {...props} inset={inset} />
  );
}

type Inset = { readonly inset: number };

function useTitles({ title, subtitle, literalTitle, literalSubtitle }: HeaderProps) {
  const { language } = useLocale();
  return {
    title: translateLabel(title, language, literalTitle),
    subtitle: subtitle && translateLabel(subtitle, language, literalSubtitle),
  };
}

function LargeHeader({ inset, ...props }: HeaderProps & Inset) {
  const theme = useTheme();
  const { rowDirection, textAlign } = useLocale();
  const { title, subtitle } = useTitles(props);
  return (
    <View style={[styles.large, { backgroundColor: theme.surface, paddingTop: inset + 8 }]}>
      {props.left ? (
        <View style={[styles.largeSide, { flexDirection: rowDirection }]}>{props.left}</View>
      ) : null}
      <View style={[styles.largeLine, { flexDirection: rowDirection }]}>
        <Text
          role="heading"
          aria-level={1}
          numberOfLines={1}
          style={[s.grow, styles.largeTitle, { color: theme.text, textAlign }]}
        >
          {title}
        </Text>
        {props.right}
      </View>
      {subtitle ? (
        <Text
          numberOfLines={2}
          style={[styles.largeSubtitle, { color: theme.secondary, textAlign }]}
        >
          {subtitle}
        </Text>
      ) : null}
    </View>
  );
}

function StandardHeader({ inset, ...props }: HeaderProps & Inset) {
  const { back, left, right, leading, onTitlePress } = props;
  const theme = useTheme();
  const { reduceTransparency } = useReducedEffects();
  const translucent = props.translucent && !reduceTransparency;
  const { rowDirection, rtl } = useLocale();
  const line = translucent ? (theme.dark ? "#ffebda1c" : theme.bubbleInBorder) : theme.line;
  const titleBelow = useTextsAlone();
  const center = [
    s.headerCenter,
    titleBelow && styles.below,
    leading !== undefined && [styles.led, { flexDirection: rowDirection }],
  ];
  const middle = onTitlePress ? (
    <Pressable
      role="button"
      onPress={onTitlePress}
      style={({ pressed }) => [center, pressed && s.dim]}
    >
      {leading}
      <HeaderTitle {...props} />
    </Pressable>
  ) : (
    <View role="heading" aria-level={1} style={center}>
      {leading}
      <HeaderTitle {...props} />
    </View>
  );
  return (
    <View
      style={[
        s.header,
        titleBelow && styles.twoLines,
        {
          flexDirection: rowDirection,
          minHeight: 62 + inset,
          paddingTop: inset + 8,
          backgroundColor: translucent ? "transparent" : theme.surface,
          borderBottomColor: line,
        },
      ]}
    >
      {translucent ? <GlassMaterial tone="bar" /> : null}
      <View style={[s.headerSide, leading !== undefined && styles.narrow]}>
        {back ? <BackButton onPress={back} /> : left}
      </View>
      {titleBelow ? null : middle}
      <View style={[s.headerSide, { alignItems: rtl ? "flex-start" : "flex-end" }]}>{right}</View>
      {titleBelow ? middle : null}
    </View>
  );
}

function HeaderTitle(props: HeaderProps) {
  const theme = useTheme();
  const locale = useLocale();
  const { title, subtitle } = useTitles(props);
  const textsAlone = useTextsAlone();
  const led = props.leading !== undefined;
  const textAlign = led ? locale.textAlign : "center";
  const look: StyleProp<TextStyle> = [
    led ? styles.ledTitle : styles.title,
    { color: theme.text, textAlign },
  ];
  return (
    <View style={led ? styles.ledTitles : styles.titles}>
      {props.fitTitle ? (
        <FittedText smallest={0.75} style={look}>
          {title}
        </FittedText>
      ) : (
        <FittedText wraps smallest={0.6} numberOfLines={textsAlone ? undefined : 2} style={look}>
          {title}
        </FittedText>
      )}
      {subtitle ? (
        <Text numberOfLines={1} style={[styles.subtitle, { color: theme.secondary, textAlign }]}>
          {subtitle}
        </Text>
      ) : null}
    </View>
  );
}

function BackButton({ onPress }: { readonly onPress: () => void }) {
  const theme = useTheme();
  const { rtl, t } = useLocale();
  return (
    <Pressable
      role="button"
      aria-label={t("返回")}
      hitSlop={6}
      onPress={onPress}
      style={({ pressed }) => [s.headerAction, pressed && s.dim]}
    >
      <NavigationGlyph name={rtl ? "chevron-right" : "chevron-left"} size={22} color={theme.text} />
    </Pressable>
  );
}

const styles = StyleSheet.create({
  large: { paddingHorizontal: 22, paddingBottom: 12 },
  largeSide: { minHeight: 40, alignItems: "center" },
  largeLine: { minHeight: 44, alignItems: "center", gap: 8 },
  largeTitle: {
    // Room for what hangs below the line, which a single line would cut off.
    paddingVertical: 4,
    marginVertical: -4,
    fontSize: 30,
    lineHeight: 36,
    fontWeight: "700",
    letterSpacing: -0.6,
  },
  largeSubtitle: { marginTop: 3, fontSize: 13, lineHeight: 19 },
  narrow: { width: 44 },
  twoLines: { flexWrap: "wrap", justifyContent: "space-between" },
  below: { flexBasis: "100%" },
  led: { gap: 11, justifyContent: "flex-start" },
  titles: { maxWidth: "100%", gap: 4 },
  ledTitles: { flexShrink: 1, minWidth: 0, gap: 4 },
  title: { fontSize: 20, lineHeight: 26, fontWeight: "600" },
  ledTitle: { fontSize: 17, lineHeight: 22, fontWeight: "600" },
  subtitle: { fontSize: 13, lineHeight: 18 },
});
