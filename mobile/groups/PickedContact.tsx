import { memo } from "react";
import { Pressable, StyleSheet, Text, View } from "react-native";
import type { ContactTitle } from "../../core/social/contacts/contactIndex";
import type { Contact } from "../../core/social/contacts/contacts";
import { useLocale } from "../i18n/LocaleContext";
import { Avatar } from "../ui/Avatar";
import { NativeIcon } from "../ui/icons/NativeIcon";
import { s } from "../ui/theme/styles";
import { useTheme } from "../ui/theme/ThemeContext";

export interface PickedContactProps {
  readonly contact: Contact;
  readonly titleFor: ContactTitle;
  readonly disabled: boolean;
  readonly toggle: (contact: Contact) => void;
}

/** A chosen friend above the list; a tap takes them off. */
export const PickedContact = memo(function PickedContact({
  contact,
  titleFor,
  disabled,
  toggle,
}: PickedContactProps) {
  const theme = useTheme();
  const { choose } = useLocale();
  const title = titleFor(contact) ?? contact.displayName;
  return (
    <Pressable
      role="button"
      aria-label={`${title} · ${choose("移除选择", "Remove Selection")}`}
      disabled={disabled}
      onPress={() => toggle(contact)}
      style={({ pressed }) => [styles.button, (pressed || disabled) && s.dim]}
    >
      <Avatar name={contact.displayName} userId={contact.userId} size={38} />
      <View style={[styles.cross, { backgroundColor: theme.field, borderColor: theme.surface }]}>
        <NativeIcon name="close" size={9} color={theme.text} />
      </View>
      <Text numberOfLines={1} style={[styles.title, { color: theme.text }]}>
        {title}
      </Text>
    </Pressable>
  );
});

const styles = StyleSheet.create({
  button: { width: 58, alignItems: "center", gap: 4 },
  cross: {
    position: "absolute",
    top: -2,
    right: 6,
    width: 18,
    height: 18,
    borderRadius: 9,
    borderWidth: 1.5,
    alignItems: "center",
    justifyContent: "center",
  },
  title: { width: 58, fontSize: 12, lineHeight: 16, textAlign: "center" },
});
