import { type StyleProp, StyleSheet, Text, type TextStyle, View } from "react-native";
import { shownFileName, splitFileName } from "../../../../core/messages/fileDisplay";
import { useLocale } from "../../../i18n/LocaleContext";
import { UnbrokenText } from "../../../ui/theme/UnbrokenText";

export interface FileNameProps {
  readonly fileName: string;
  readonly style: StyleProp<TextStyle>;
}

/** On one line, or on two: what has no room is left out in the middle, so that the ending always shows. */
export function FileName({ fileName, style }: FileNameProps) {
  const { rtl } = useLocale();
  const { start, ending } = splitFileName(shownFileName(fileName));
  return (
    <View style={[styles.name, rtl && styles.mirrored]}>
      {start ? (
        <Text numberOfLines={1} style={style}>
          {start}
        </Text>
      ) : null}
      <UnbrokenText style={style}>{ending}</UnbrokenText>
    </View>
  );
}

const styles = StyleSheet.create({
  name: { flexDirection: "row", flexWrap: "wrap" },
  mirrored: { justifyContent: "flex-end" },
});
