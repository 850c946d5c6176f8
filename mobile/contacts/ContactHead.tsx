import { StyleSheet, Text, View } from "react-native";
import type { PeerRelationship } from "../../core/social/contacts/contacts";
import { useLocale } from "../i18n/LocaleContext";
import { Avatar } from "../ui/Avatar";
import { useProduct } from "../ui/page/productContext";
import { PHASE_LABELS } from "../ui/page/texts";
import { s } from "../ui/theme/styles";
import { useTheme } from "../ui/theme/ThemeContext";
import { UnbrokenText } from "../ui/theme/UnbrokenText";

export interface ContactHeadProps {
  readonly userId: string;
  /** The private name, where there is one. */
  readonly title: string;
  readonly originalTitle: string;
  /** The original title is the person's own and not just what a chat was called. */
  readonly isOriginalKnown: boolean;
  /** Anybody may have called them so. */
  readonly isClaimed: boolean;
  readonly relationship: PeerRelationship | undefined;
}

/** Who it is, and how the account stands to them. */
export function ContactHead({
  userId,
  title,
  originalTitle,
  isOriginalKnown,
  isClaimed,
  relationship,
}: ContactHeadProps) {
  const theme = useTheme();
  const { t, choose } = useLocale();
  const { active, ready, snapshot } = useProduct();
  const value0 = originalTitle;
  const own = isOriginalKnown
    ? choose("原名：{value0}", "Original: {value0}", { value0 })
    : choose("会话标题（待核对）：{value0}", "Unverified chat title: {value0}", { value0 });
  // A blank keeps the line's place until the relationship is known.
  const unknown = ready ? " " : t(PHASE_LABELS[snapshot.phase]);
  const standing = relationship ? t(relationshipLine(relationship)) : unknown;
  const secondary = [styles.line, { color: theme.secondary }];
  return (
    <View style={styles.head}>
      <Avatar name={originalTitle} userId={userId} size={122} readEnabled={active} refresh />
      <UnbrokenText
        role="heading"
        aria-level={1}
        style={[s.profileName, styles.title, { color: theme.text }]}
      >
        {title}
      </UnbrokenText>
      {title !== originalTitle || (isClaimed && !isOriginalKnown) ? (
        <Text style={secondary}>{own}</Text>
      ) : null}
      <Text style={secondary}>{standing}</Text>
    </View>
  );
}

function relationshipLine({ isFriend, isBlocked }: PeerRelationship): string {
  if (isBlocked) return "已加入黑名单";
  return isFriend ? "当前服务器的好友" : "当前不是好友";
}

const styles = StyleSheet.create({
  head: { alignItems: "center", paddingHorizontal: 24, gap: 2 },
  title: { marginTop: 14 },
  line: { maxWidth: "100%", fontSize: 14, lineHeight: 20, textAlign: "center" },
});
