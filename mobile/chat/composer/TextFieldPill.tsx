import { type RefObject, useLayoutEffect } from "react";
import { Pressable, StyleSheet, TextInput, View } from "react-native";
import { MAX_TEXT_LENGTH } from "../../../core/kernel/limits";
import { textField } from "../../../platform/textField";
import { useLocale } from "../../i18n/LocaleContext";
import { NativeIcon } from "../../ui/icons/NativeIcon";
import { useBubbleWindowMetric } from "../../ui/lists/windowMetric";
import { useChatPage } from "../../ui/page/productContext";
import { useStore } from "../../ui/page/useStore";
import { GlassMaterial } from "../../ui/theme/GlassMaterial";
import { s } from "../../ui/theme/styles";
import { useTheme } from "../../ui/theme/ThemeContext";
import type { NativeDraftStore } from "../state/NativeDraftStore";
import type { TextRange } from "./useFieldCaret";

export interface TextFieldPillProps {
  readonly drafts: NativeDraftStore;
  readonly field: RefObject<TextInput | null>;
  readonly emojiOpen: boolean;
  /** Nothing stands beside it. */
  readonly fillsLine: boolean;
  readonly onSelect: (range: TextRange) => void;
  readonly onFocus: () => void;
  /** Enter was pressed on a keyboard of keys. */
  readonly onSubmit: () => void;
  readonly onToggleEmoji: () => void;
}

/** The field that messages are written in; it grows with its text. */
export function TextFieldPill(props: TextFieldPillProps) {
  const { drafts, field, emojiOpen, fillsLine } = props;
  const text = useStore(drafts, () => drafts.getSnapshot().text);
  const theme = useTheme();
  const { choose, t, rowDirection, textAlign, rtl } = useLocale();
  const { ready, preferences } = useChatPage();
  const messageSize = textField.letterSize(preferences.messageSize);
  const windowWidth = useBubbleWindowMetric("width");
  // Its height follows the text, its size and the room for it.
  useLayoutEffect(() => {
    if (field.current) textField.fitHeight(field.current);
  }, [field, text, messageSize, windowWidth, fillsLine]);
  const hint = ready
    ? choose("输入消息…", "Type a message…")
    : choose("连接恢复后可发送", "Send when connected");
  const isEmpty = text === "";
  // The hint has to fit as well, whatever it says.
  useLayoutEffect(() => {
    if (field.current && isEmpty) textField.fitHint(field.current);
  }, [field, isEmpty, hint, messageSize, windowWidth, fillsLine]);
  // With keys the field has the focus at once: one goes on after what was written earlier.
  useLayoutEffect(() => {
    if (!field.current || !textField.hasKeys()) return;
    textField.select(field.current, MAX_TEXT_LENGTH, MAX_TEXT_LENGTH);
  }, [field]);
  return (
    <View
      style={[
        styles.pill,
        fillsLine && styles.line,
        rtl ? styles.mirrored : styles.padded,
        { flexDirection: rowDirection },
      ]}
    >
      <View style={styles.glass}>
        <GlassMaterial liquid radius={22} />
      </View>
      <TextInput
        ref={field}
        multiline
        maxLength={MAX_TEXT_LENGTH}
        // Else a browser keeps what was typed in the files of its session.
        autoComplete="off"
        {...textField.submitKeys(props.onSubmit)}
        aria-label={choose("消息", "Message")}
        placeholder={hint}
        placeholderTextColor={theme.secondary}
        value={text}
        onChangeText={drafts.setText}
        onSelectionChange={({ nativeEvent }) => props.onSelect(nativeEvent.selection)}
        onFocus={props.onFocus}
        style={[
          styles.field,
          { fontSize: messageSize, lineHeight: messageSize + 4, color: theme.text },
          // The hint has no letter before its dots to tell its direction by.
          { textAlign, writingDirection: rtl ? "rtl" : undefined },
        ]}
      />
      <Pressable
        role="button"
        aria-label={t(emojiOpen ? "收起表情" : "Unicode 表情")}
        aria-expanded={emojiOpen}
        hitSlop={5}
        onPress={props.onToggleEmoji}
        style={({ pressed }) => [styles.emoji, pressed && s.dim]}
      >
        <NativeIcon name="smile" size={23} color={emojiOpen ? theme.iconInk : theme.secondary} />
      </Pressable>
    </View>
  );
}

const styles = StyleSheet.create({
  // Long texts scroll within the field, clear of the round corners.
  pill: {
    flex: 1,
    minWidth: 0,
    minHeight: 44,
    paddingVertical: 5,
    borderRadius: 22,
    alignItems: "flex-end",
  },
  line: { flexBasis: "100%" },
  padded: { paddingLeft: 15, paddingRight: 4 },
  mirrored: { paddingLeft: 4, paddingRight: 15 },
  glass: {
    ...StyleSheet.absoluteFill,
    borderRadius: 22,
    overflow: "hidden",
    pointerEvents: "none",
  },
  field: {
    // A browser would paint the glass over a field without a position.
    position: "relative",
    flex: 1,
    minWidth: 0,
    minHeight: 34,
    maxHeight: 134,
    paddingHorizontal: 0,
    paddingVertical: 6,
    outlineStyle: "solid",
    outlineWidth: 0,
    textAlignVertical: "center",
  },
  emoji: { width: 40, height: 34, alignItems: "center", justifyContent: "center" },
});
