import { StyleSheet, Text, View } from "react-native";
import type { User } from "../../../core/kernel/signInRecords";
import { ProfileAvatar } from "../../contacts/kit/ProfileAvatar";
import { s } from "../../ui/theme/styles";
import { useTheme } from "../../ui/theme/ThemeContext";
import { UnbrokenText } from "../../ui/theme/UnbrokenText";

/** Whose account it is, at the head of its pages. */
export function AccountHead({ user }: { readonly user: User }) {
  const theme = useTheme();
  return (
    <View style={styles.head}>
      <ProfileAvatar user={user} />
      <UnbrokenText
        role="heading"
        aria-level={2}
        style={[s.profileName, styles.name, { color: theme.text }]}
      >
        {user.displayName}
      </UnbrokenText>
      <Text selectable style={[styles.username, { color: theme.secondary }]}>
        {`@${user.username}`}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  head: { alignItems: "center", paddingHorizontal: 24, paddingTop: 20, paddingBottom: 4 },
  name: { marginTop: 12 },
  username: { fontSize: 15, lineHeight: 22 },
});
