/*
 * Draws a labelled text input in the theme's colours, aligned for the language, and passes all
 * other properties on to TextInput.
 */
import type { ComponentProps } from "react";
import { StyleSheet, Text, TextInput, View } from "react-native";
import { useLocale } from "../i18n/LocaleContext";
import { s } from "./theme/styles";
import { useTheme } from "./theme/ThemeContext";

/**
 * Label and placeholder are passed to t, and the label also names the input for screen readers.
 */
export interface FieldProps extends Omit<ComponentProps<typeof TextInput>, "placeholder"> {
  readonly label: string;
  readonly placeholder?: string | undefined;
}

/**
 * The remaining properties are spread after the defaults, so a caller can override autoComplete or
 * aria-label. The style is taken out and put last in the list instead: it changes single values
 * and keeps the rest.
 */
export function Field({ label, placeholder, style, multiline, ...input }: FieldProps) {
  const theme = useTheme();
  const { t, textAlign } = useLocale();
  return (
    <View style={styles.field}>
      <Text style={[styles.label, { color: theme.secondary, textAlign }]}>{t(label)}</Text>
      <TextInput
        // Else a browser keeps what was typed in the files of its session.
        autoComplete="off"
        autoCorrect={false}
        aria-label={t(label)}
        placeholder={placeholder && t(placeholder)}
        placeholderTextColor={theme.secondary}
        multiline={multiline}
        {...input}
        style={[
          s.field,
          {
            textAlign,
            textAlignVertical: multiline ? "top" : "center",
            backgroundColor: theme.surface,
            color: theme.text,
            borderColor: theme.line,
            outlineColor: theme.accentText,
          },
          style,
        ]}
      />
    </View>
  );
}

/** For texts that their screen owns. */
export const NativeDraftField = Field;

const styles = StyleSheet.create({
  field: { gap: 8 },
  label: { fontSize: 14, lineHeight: 20 },
});
