import { memo } from "react";
import { Pressable, StyleSheet, Text, View } from "react-native";
import { recipientOf, type ShareTarget } from "../../contacts/sharing/shareTargets";
import { useLocale } from "../../i18n/LocaleContext";
import { Avatar } from "../../ui/Avatar";
import { useTheme } from "../../ui/theme/ThemeContext";
import { UnbrokenText } from "../../ui/theme/UnbrokenText";

export interface ForwardTargetRowProps {
  readonly target: ShareTarget;
  readonly isCurrentChat: boolean;
  readonly disabled: boolean;
  readonly readPhoto: boolean;
  readonly onPress: (target: ShareTarget) => void;
}

export const ForwardTargetRow = memo(function ForwardTargetRow({
  target,
  isCurrentChat,
  disabled,
  readPhoto,
  onPress,
}: ForwardTargetRowProps) {
  const theme = useTheme();
  const { choose, rowDirection, textAlign } = useLocale();
  const recipient = recipientOf(target);
  const isGroup = recipient.kind === "group";
  const detail = isCurrentChat
    ? choose("当前聊天", "Current chat")
    : isGroup
      ? choose("群组", "Group")
      : choose("私聊", "Direct message");
  return (
    <Pressable
      role="button"
      disabled={disabled}
      onPress={() => onPress(target)}
      style={({ pressed }) => [
        styles.row,
        { flexDirection: rowDirection },
        pressed && { backgroundColor: theme.field },
        disabled && styles.disabled,
      ]}
    >
      <Avatar
        name={target.originalTitle}
        size={44}
        readEnabled={readPhoto}
        {...(isGroup ? { groupId: recipient.id } : { userId: recipient.id })}
      />
      <View style={styles.texts}>
        <Text numberOfLines={1} style={[styles.title, { color: theme.text, textAlign }]}>
          {target.title}
        </Text>
        <UnbrokenText style={[styles.detail, { color: theme.secondary, textAlign }]}>
          {detail}
        </UnbrokenText>
      </View>
    </Pressable>
  );
});

const styles = StyleSheet.create({
  row: { minHeight: 62, paddingHorizontal: 20, alignItems: "center", gap: 14 },
  disabled: { opacity: 0.55 },
  texts: { flex: 1, minWidth: 0 },
  title: { fontSize: 16, lineHeight: 22 },
  detail: { fontSize: 13, lineHeight: 18 },
});
