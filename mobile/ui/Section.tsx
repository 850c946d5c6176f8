import { Children, Fragment, isValidElement, type ReactNode } from "react";
import { StyleSheet, View } from "react-native";
import { translateLabel } from "../../core/i18n/localizedText";
import { useLocale } from "../i18n/LocaleContext";
import { RowDividerContext } from "./Row";
import { GlassMaterial } from "./theme/GlassMaterial";
import { useTheme } from "./theme/ThemeContext";
import { UnbrokenText } from "./theme/UnbrokenText";

export interface SectionProps {
  readonly title?: string | undefined;
  readonly footer?: string | undefined;
  readonly literalTitle?: boolean;
  readonly topSpacing?: number;
  readonly children?: ReactNode;
}

/** A card of rows, with a title above and a note below. */
export function Section({
  title,
  footer,
  literalTitle = false,
  topSpacing = 12,
  children,
}: SectionProps) {
  const theme = useTheme();
  const { language, textAlign } = useLocale();
  const note = { color: theme.secondary, textAlign };
  return (
    <View style={[styles.section, { marginTop: topSpacing }]}>
      {title ? (
        <UnbrokenText role="heading" aria-level={2} style={[styles.title, note]}>
          {translateLabel(title, language, literalTitle)}
        </UnbrokenText>
      ) : null}
      <View style={[styles.card, { backgroundColor: theme.surface }]}>
        <GlassMaterial tone="card" radius={18} />
        {withDividers(children, { first: true })}
      </View>
      {footer ? (
        <UnbrokenText style={[styles.footer, note]}>
          {translateLabel(footer, language)}
        </UnbrokenText>
      ) : null}
    </View>
  );
}

/** Every element but the first gets a divider; fragments count as if their children stood here. */
function withDividers(children: ReactNode, place: { first: boolean }): ReactNode {
  return Children.map(children, (child) => {
    if (!isValidElement<{ children?: ReactNode }>(child)) return child;
    if (child.type === Fragment) return withDividers(child.props.children, place);
    const divided = !place.first;
    place.first = false;
    return <RowDividerContext value={divided}>{child}</RowDividerContext>;
  });
}

const styles = StyleSheet.create({
  section: { marginHorizontal: 12 },
  title: {
    marginBottom: 8,
    marginHorizontal: 14,
    fontSize: 14,
    lineHeight: 20,
    fontWeight: "600",
  },
  card: { borderRadius: 18, overflow: "hidden" },
  footer: { marginTop: 8, marginHorizontal: 14, fontSize: 13, lineHeight: 19 },
});
