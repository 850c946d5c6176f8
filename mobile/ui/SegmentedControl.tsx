import { Pressable, StyleSheet, View } from "react-native";
import { FittedText } from "../../platform/FittedText";
import { useLocale } from "../i18n/LocaleContext";
import { useTextsAlone } from "./theme/narrowWindow";
import { s } from "./theme/styles";
import { useTheme } from "./theme/ThemeContext";

export interface SegmentedControlProps<Value extends string | number> {
  readonly value: Value;
  readonly options: readonly {
    readonly value: Value;
    readonly label: string;
    readonly disabled?: boolean;
  }[];
  readonly onChange: (value: Value) => void;
  readonly disabled?: boolean;
}

export function SegmentedControl<Value extends string | number>({
  value,
  options,
  onChange,
  disabled = false,
}: SegmentedControlProps<Value>) {
  const theme = useTheme();
  const textsAlone = useTextsAlone();
  const { t, rowDirection } = useLocale();
  return (
    <View
      role="tablist"
      style={[styles.track, { flexDirection: rowDirection, backgroundColor: theme.field }]}
    >
      {options.map((option) => {
        const selected = option.value === value;
        const unavailable = disabled || option.disabled === true;
        return (
          <Pressable
            key={option.value}
            role="tab"
            aria-selected={selected}
            disabled={unavailable}
            onPress={() => onChange(option.value)}
            style={({ pressed }) => [
              styles.option,
              textsAlone && styles.asWideAsText,
              selected && { backgroundColor: theme.surface },
              (pressed || unavailable) && s.dim,
            ]}
          >
            <FittedText
              wraps
              smallest={0.6}
              style={[
                styles.label,
                selected
                  ? { color: theme.accentText, fontWeight: "600" }
                  : { color: theme.secondary },
              ]}
            >
              {t(option.label)}
            </FittedText>
          </Pressable>
        );
      })}
    </View>
  );
}

const styles = StyleSheet.create({
  track: {
    flexWrap: "wrap",
    marginHorizontal: 20,
    marginVertical: 8,
    padding: 4,
    borderRadius: 16,
  },
  option: {
    flex: 1,
    minWidth: 0,
    minHeight: 44,
    padding: 8,
    borderRadius: 12,
    justifyContent: "center",
  },
  /** What has no room beside the others goes on in another line. */
  asWideAsText: { flexBasis: "auto" },
  label: { fontSize: 15, lineHeight: 22, fontWeight: "500", textAlign: "center" },
});
