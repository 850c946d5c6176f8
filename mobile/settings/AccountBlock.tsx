import { Pressable, StyleSheet, Text, View } from "react-native";
import type { User } from "../../core/kernel/signInRecords";
import { ProfileAvatar } from "../contacts/kit/ProfileAvatar";
import { useLocale } from "../i18n/LocaleContext";
import { s } from "../ui/theme/styles";
import { useTheme } from "../ui/theme/ThemeContext";

export interface AccountBlockProps {
  readonly user: User;
  readonly onPress: () => void;
}

/** The signed-in person, at the top of the settings. */
export function AccountBlock({ user, onPress }: AccountBlockProps) {
  const theme = useTheme();
  const { t } = useLocale();
  return (
    <Pressable
      role="button"
      aria-label={`${user.displayName}, ${t("我的账号")}`}
      onPress={onPress}
      style={({ pressed }) => [styles.block, pressed && s.dim]}
    >
      <View style={[styles.ring, { borderColor: theme.accentTint }]}>
        <ProfileAvatar user={user} size={96} />
      </View>
      <Text numberOfLines={2} style={[styles.name, { color: theme.text }]}>
        {user.displayName}
      </Text>
      <Text numberOfLines={1} style={[styles.username, { color: theme.secondary }]}>
        {`@${user.username}`}
      </Text>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  block: {
    alignSelf: "center",
    maxWidth: "100%",
    alignItems: "center",
    paddingHorizontal: 24,
    paddingTop: 8,
    paddingBottom: 4,
  },
  ring: { padding: 3, borderWidth: 2, borderRadius: 53 },
  name: { marginTop: 10, fontSize: 22, lineHeight: 30, fontWeight: "600", textAlign: "center" },
  username: { fontSize: 15, lineHeight: 22 },
});
