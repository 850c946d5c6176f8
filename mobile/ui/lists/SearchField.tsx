import { type Ref, useImperativeHandle, useRef, useState } from "react";
import { Platform, Pressable, StyleSheet, TextInput, View } from "react-native";
import { useLocale } from "../../i18n/LocaleContext";
import { NativeIcon } from "../icons/NativeIcon";
import { NavigationGlyph } from "../icons/NavigationGlyph";
import { GlassMaterial } from "../theme/GlassMaterial";
import { s } from "../theme/styles";
import { useTheme } from "../theme/ThemeContext";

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
  const { t, choose, rowDirection, textAlign, rtl } = useLocale();
  const input = useRef<TextInput>(null);
  useImperativeHandle(inputRef, () => input.current as TextInput, []);
  const [focused, setFocused] = useState(false);
  const clear = () => {
    onChangeText("");
    input.current?.focus();
  };
  return (
    <View style={inCard ? undefined : styles.outside}>
      <View
        style={[
          styles.pill,
          { flexDirection: rowDirection, backgroundColor: theme.field },
          focused && [styles.focused, { outlineColor: theme.accentText }],
        ]}
      >
        <GlassMaterial tone="field" radius={16} />
        <NavigationGlyph name="search" size={20} color={theme.text} />
        <TextInput
          ref={input}
          onFocus={() => setFocused(true)}
          onBlur={() => setFocused(false)}
          value={value}
          onChangeText={onChangeText}
          editable={editable}
          aria-label={t(placeholder)}
          placeholder={t(placeholder)}
          placeholderTextColor={theme.secondary}
          inputMode="search"
          autoComplete="off"
          autoCapitalize="none"
          autoCorrect={false}
          {...(onSearch && {
            enterKeyHint: "search",
            onSubmitEditing: ({ nativeEvent }) => onSearch(nativeEvent.text),
          })}
          style={[
            styles.input,
            { color: theme.text, textAlign, writingDirection: rtl ? "rtl" : undefined },
          ]}
        />
        {value && editable ? (
          <Pressable
            role="button"
            aria-label={choose("清除", "Clear")}
            onPress={clear}
            style={({ pressed }) => [styles.clear, pressed && s.dim]}
          >
            <NativeIcon name="close" size={18} color={theme.secondary} />
          </Pressable>
        ) : null}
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
  // On a phone the keyboard shows where one types.
  focused: Platform.OS === "web" ? { outlineWidth: 2, outlineStyle: "solid" } : {},
  clear: {
    width: 44,
    height: 44,
    marginHorizontal: -12,
    alignItems: "center",
    justifyContent: "center",
  },
  input: {
    // A browser would paint the glass over an input without a position.
    position: "relative",
    flex: 1,
    minWidth: 0,
    alignSelf: "stretch",
    fontSize: 16,
    padding: 0,
    // The whole pill shows the focus instead.
    outlineStyle: "solid",
    outlineWidth: 0,
  },
});
