/*
 * Shows the head of a member's page, with the picture, the name and the role, and holds the role
 * names that the member rows use too.
 */
import { StyleSheet, Text, View } from "react-native";
import type { GroupMember } from "../../../core/social/groupMembers";
import { useLocale } from "../../i18n/LocaleContext";
import { Avatar } from "../../ui/Avatar";
import { useProduct } from "../../ui/page/productContext";
import { s } from "../../ui/theme/styles";
import { useTheme } from "../../ui/theme/ThemeContext";
import { UnbrokenText } from "../../ui/theme/UnbrokenText";

/**
 * Each pair is Chinese first, then English, as choose expects when the pair is spread into it. The
 * Record type asks for an entry for every role, so a role added to GroupMember fails to compile
 * until it is named here.
 */
export const ROLE_NAMES: Readonly<Record<GroupMember["role"], readonly [string, string]>> = {
  owner: ["群主", "Owner"],
  admin: ["管理员", "Admin"],
  member: ["成员", "Member"],
};

export function MemberHead({ member }: { readonly member: GroupMember }) {
  const theme = useTheme();
  const { choose } = useLocale();
  const { active } = useProduct();
  const { userId, displayName, role } = member;
  return (
    <View style={styles.head}>
      <Avatar name={displayName} userId={userId} size={92} readEnabled={active} refresh />
      <UnbrokenText
        role="heading"
        aria-level={2}
        style={[s.profileName, styles.name, { color: theme.text }]}
      >
        {displayName}
      </UnbrokenText>
      <Text style={[styles.role, { color: theme.secondary }]}>{choose(...ROLE_NAMES[role])}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  head: { alignItems: "center", paddingHorizontal: 24, paddingTop: 24, gap: 2 },
  name: { marginTop: 12 },
  role: { fontSize: 14, lineHeight: 20, textAlign: "center" },
});
