import { StyleSheet, Text, View } from "react-native";
import { useLocale } from "../../i18n/LocaleContext";
import { Field } from "../../ui/Field";
import { Feedback } from "../../ui/feedback/feedback";
import { useTheme } from "../../ui/theme/ThemeContext";
import { MAX_MESSAGE_LENGTH, validMessage } from "./admissionTexts";

export interface MessageFieldProps {
  readonly label: string;
  readonly value: string;
  readonly onChange: (text: string) => void;
  readonly editable: boolean;
}

/** The note of a request to join, or of its answer. */
export function MessageField({ label, value, onChange, editable }: MessageFieldProps) {
  const theme = useTheme();
  const { choose, rtl } = useLocale();
  const isValid = validMessage(value);
  return (
    <View style={styles.block}>
      <Field
        label={label}
        value={value}
        onChangeText={onChange}
        editable={editable}
        multiline
        maxLength={MAX_MESSAGE_LENGTH}
        style={styles.field}
      />
      <Text
        aria-live="polite"
        style={[
          styles.count,
          { color: isValid ? theme.secondary : theme.danger, textAlign: rtl ? "left" : "right" },
        ]}
      >
        {`${value.length} / ${MAX_MESSAGE_LENGTH}`}
      </Text>
      {isValid ? null : (
        <Feedback
          readError={choose(
            "说明过长或含不完整字符，请修改后再提交。",
            "The text is too long or contains an incomplete character. Edit it before submitting.",
          )}
        />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  block: { marginTop: 20, marginHorizontal: 20, gap: 4 },
  field: { minHeight: 116 },
  count: { fontSize: 13, lineHeight: 19 },
});
