import { createContext, isValidElement, type ReactNode, useContext } from "react";
import { PixelRatio, Pressable, StyleSheet, Text, useWindowDimensions, View } from "react-native";
import { translateLabel } from "../../core/i18n/localizedText";
import { useLocale } from "../i18n/LocaleContext";
import { IconBadge } from "./icons/IconBadge";
import { MainHeaderIcon } from "./icons/MainHeaderIcon";
import { NativeIcon } from "./icons/NativeIcon";
import { NavigationGlyph } from "./icons/NavigationGlyph";
import { useNarrowWindow, useTextsAlone } from "./theme/narrowWindow";
import { mirrored, s } from "./theme/styles";
import { useTheme } from "./theme/ThemeContext";
import { UnbrokenText } from "./theme/UnbrokenText";

export interface RowProps {
  readonly title: string;
  readonly subtitle?: string | undefined;
  readonly value?: string | undefined;
  readonly chevron?: boolean;
  readonly onPress?: (() => void) | undefined;
  readonly leading?: ReactNode;
  readonly trailing?: ReactNode;
  readonly danger?: boolean;
  readonly disabled?: boolean;
  /** Given (true or false) when the row is one of a set of choices. */
  readonly selected?: boolean | undefined;
  readonly accessible?: boolean;
  readonly literalTitle?: boolean;
  readonly literalSubtitle?: boolean;
  readonly expandSubtitle?: boolean;
  readonly minHeight?: number | undefined;
  readonly dividerBefore?: boolean | undefined;
}

/** Whether the section puts a divider before the row. */
export const RowDividerContext = createContext(false);

export function Row({
  title,
  subtitle,
  value,
  chevron = true,
  onPress,
  leading,
  trailing,
  danger = false,
  disabled = false,
  selected,
  accessible = true,
  literalTitle = false,
  literalSubtitle = false,
  expandSubtitle = false,
  minHeight,
  dividerBefore,
}: RowProps) {
  const theme = useTheme();
  const { language, rtl, rowDirection, textAlign } = useLocale();
  const sectionDivider = useContext(RowDividerContext);
  const divided = dividerBefore ?? sectionDivider;
  const direction = { flexDirection: rowDirection } as const;
  const secondary = { color: theme.secondary };
  const isNarrow = useNarrowWindow();
  const textsAlone = useTextsAlone();
  // The app's own words stay whole in narrow windows; literal ones may be anybody's, of any length.
  const isWhole = !onPress || expandSubtitle || (literalSubtitle ? textsAlone : isNarrow);
  // One that fits words into narrow windows would draw all of a long text, only smaller.
  const Subtitle = isWhole ? UnbrokenText : Text;

  const sign =
    trailing ??
    (selected === undefined ? null : (
      <View style={styles.selection}>
        {selected ? <NativeIcon name="check" size={22} color={theme.iconInk} /> : null}
      </View>
    ));
  const content = (
    <>
      {textsAlone && isIcon(leading) ? null : leading}
      <View
        style={[
          s.rowContent,
          rtl && mirrored.rowContent,
          direction,
          minHeight !== undefined && { minHeight },
          divided && [s.rowDivider, { borderTopColor: theme.line }],
        ]}
      >
        <View style={[styles.body, direction]}>
          <View
            style={[
              value || (textsAlone && sign) ? styles.textsBesideValue : styles.texts,
              value && !textsAlone && styles.half,
            ]}
          >
            <UnbrokenText
              style={[styles.title, { color: danger ? theme.danger : theme.text, textAlign }]}
            >
              {translateLabel(title, language, literalTitle)}
            </UnbrokenText>
            {subtitle ? (
              <Subtitle
                selectable={!onPress}
                numberOfLines={isWhole ? undefined : 2}
                style={[styles.subtitle, secondary, { textAlign }]}
              >
                {translateLabel(subtitle, language, literalSubtitle)}
              </Subtitle>
            ) : null}
          </View>
          {value ? (
            <UnbrokenText style={[styles.value, secondary, { textAlign }]}>
              {translateLabel(value, language)}
            </UnbrokenText>
          ) : null}
          {textsAlone ? sign : null}
        </View>
        {textsAlone ? null : sign}
        {chevron && onPress && selected === undefined && !textsAlone ? (
          <NavigationGlyph
            name={rtl ? "chevron-left" : "chevron-right"}
            size={17}
            color={theme.secondary}
          />
        ) : null}
      </View>
    </>
  );

  const layout = [s.row, rtl && mirrored.row, direction];
  if (!onPress) {
    return (
      <View accessible={trailing === undefined} style={layout}>
        {content}
      </View>
    );
  }
  return (
    <Pressable
      role={accessible ? "button" : undefined}
      importantForAccessibility={accessible ? "auto" : "no"}
      tabIndex={accessible ? 0 : -1}
      // Phones read the state; browsers know a chosen button only as a pressed one.
      accessibilityState={{ disabled, selected }}
      aria-pressed={selected}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [layout, pressed && s.dim]}
    >
      {content}
    </Pressable>
  );
}

/** Icons only decorate the title; a picture tells who is meant. */
const icons: readonly unknown[] = [IconBadge, NativeIcon, MainHeaderIcon];
const isIcon = (leading: ReactNode): boolean =>
  isValidElement(leading) && icons.includes(leading.type);

/** A row that keeps room for a title and a subtitle however large the system's text is. */
export function ProfileRow(props: Omit<RowProps, "minHeight">) {
  const { fontScale } = useWindowDimensions();
  return <Row {...props} minHeight={profileRowHeight(fontScale)} />;
}

const profileRowHeight = (fontScale: number): number =>
  24 +
  Math.max(44, Math.ceil(22 * fontScale) + 2 + Math.ceil(20 * fontScale)) +
  1 / PixelRatio.get();

const styles = StyleSheet.create({
  /** A value that has no room beside the title stands below it. */
  body: {
    flex: 1,
    minWidth: 0,
    flexWrap: "wrap",
    alignItems: "center",
    columnGap: 10,
    rowGap: 2,
  },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  textsBesideValue: { flexGrow: 1, flexShrink: 1, minWidth: 0, maxWidth: "100%", gap: 2 },
  /** A long text leaves a short value its place. */
  half: { flexBasis: "50%" },
  title: { fontSize: 16, lineHeight: 22, fontWeight: "500" },
  subtitle: { fontSize: 14, lineHeight: 20 },
  value: { maxWidth: "100%", fontSize: 16, lineHeight: 22 },
  selection: { width: 22, alignItems: "center" },
});
