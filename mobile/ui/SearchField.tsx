import type { Ref } from "react";
import { StyleSheet, TextInput, View } from "react-native";
import { useLocale } from "../i18n/LocaleContext";
import { GlassMaterial } from "./GlassMaterial";
import { NavigationGlyph } from "./NavigationGlyph";
import { useTheme } from "./ThemeContext";

export interface SearchFieldProps {
  readonly value: string;
  readonly onChangeText: (text: string) => void;
  readonly placeholder?: string;
  readonly inCard?: boolean;
  readonly inputRef?: Ref<TextInput>;
  /** Called with the text when the keyboard's search key is pressed. */
  readonly onSearch?: ((text: string) => void) | undefined;
  readonly editable?: boolean;
}

export function SearchField({
  value,
  onChangeText,
  placeholder = "搜索",
  inCard = false,
  inputRef,
  onSearch,
  editable = true,
}: SearchFieldProps) {
  const theme = useTheme();
  const { t, rowDirection, textAlign } = useLocale();
  return (
    <View style={inCard ? undefined : styles.outside}>
      <View style={[styles.pill, { flexDirection: rowDirection, backgroundColor: theme.field }]}>
        <GlassMaterial tone="field" radius={16} />
        <NavigationGlyph name="search" size={20} color={theme.text} />
        <TextInput
          ref={inputRef}
          value={value}
          onChangeText={onChangeText}
          editable={editable}
          aria-label={t(placeholder)}
          placeholder={t(placeholder)}
          placeholderTextColor={theme.secondary}
          clearButtonMode="while-editing"
          inputMode="search"
          autoCapitalize="none"
          autoCorrect={false}
          {...(onSearch && {
            enterKeyHint: "search",
            onSubmitEditing: ({ nativeEvent }) => onSearch(nativeEvent.text),
          })}
          style={[styles.input, { color: theme.text, textAlign }]}
        />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  outside: { paddingHorizontal: 20, paddingTop: 4, paddingBottom: 12 },
  pill: {
    minHeight: 48,
    paddingHorizontal: 16,
    borderRadius: 16,
    alignItems: "center",
    gap: 12,
  },
  input: {
    // A browser would paint the glass over an input without a position.
    position: "relative",
    flex: 1,
    minWidth: 0,
    alignSelf: "stretch",
    fontSize: 16,
    padding: 0,
  },
});
