import { type StyleProp, StyleSheet, Text, type TextStyle, View } from "react-native";
import { shownFileName, splitFileName } from "../../../../core/messages/fileDisplay";
import { useLocale } from "../../../i18n/LocaleContext";
import { UnbrokenText } from "../../../ui/theme/UnbrokenText";

export interface FileNameProps {
  readonly fileName: string;
  readonly style: StyleProp<TextStyle>;
  readonly oneLine?: boolean;
}

/** On one line, or on two: what has no room is left out in the middle, so that the ending always shows. */
export function FileName({ fileName, style, oneLine = false }: FileNameProps) {
  const { rtl } = useLocale();
  const { start, ending } = splitFileName(shownFileName(fileName));
  return (
    <View style={[styles.name, rtl && styles.mirrored, !oneLine && styles.wraps]}>
      {start ? (
        <Text numberOfLines={1} style={[styles.start, style]}>
          {start}
        </Text>
      ) : null}
      {oneLine ? (
        <Text style={[styles.end, style]}>{ending}</Text>
      ) : (
        <UnbrokenText style={style}>{ending}</UnbrokenText>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  name: { flexDirection: "row" },
  wraps: { flexWrap: "wrap" },
  start: { flexShrink: 1 },
  end: { flexShrink: 0, maxWidth: "100%" },
  mirrored: { justifyContent: "flex-end" },
});
