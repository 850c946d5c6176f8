import { StyleSheet, Text, View } from "react-native";
import type { PublicSafetyPolicy } from "../../../core/api/safetyRecords";
import { useLocale } from "../../i18n/LocaleContext";
import { useTheme } from "../../ui/theme/ThemeContext";
import { UnbrokenText } from "../../ui/theme/UnbrokenText";

/** The rules of one server, as it has published them. */
export function PolicyText({ value }: { readonly value: PublicSafetyPolicy }) {
  const theme = useTheme();
  const { choose, textAlign } = useLocale();
  const secondary = [styles.text, { color: theme.secondary, textAlign }];
  const { policy, revision } = value;
  if (!policy) {
    return (
      <UnbrokenText style={secondary}>
        {choose(
          "此服务器尚未发布使用规则和隐私政策。运营信息尚未配置。",
          "This server has not published its terms or privacy policy. Operator details are not configured.",
        )}
      </UnbrokenText>
    );
  }
  const sections = [
    [choose("使用规则", "Terms of use"), policy.terms],
    [choose("隐私政策", "Privacy policy"), policy.privacy],
    [choose("数据用途与第三方服务", "Data use and third-party services"), policy.dataDisclosure],
    [choose("数据保留与删除", "Retention and deletion"), policy.retention],
    [choose("删除账号", "Delete account"), policy.deletionInstructions],
  ] as const;
  const body = [styles.text, { color: theme.text, textAlign }];
  return (
    <View style={styles.policy}>
      <Text selectable style={body}>
        {`${policy.operator}\n${policy.contactEmail}`}
      </Text>
      {sections.map(([title, text]) => (
        <View key={title} style={styles.section}>
          <UnbrokenText
            role="heading"
            aria-level={2}
            style={[styles.heading, { color: theme.text, textAlign }]}
          >
            {title}
          </UnbrokenText>
          <Text selectable style={body}>
            {text}
          </Text>
        </View>
      ))}
      <Text selectable style={secondary}>
        {`${policy.privacyUrl}\n${policy.deletionUrl}\n${choose("政策版本", "Policy version")} ${revision}`}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  policy: { gap: 20 },
  section: { gap: 6 },
  heading: { fontSize: 17, lineHeight: 24, fontWeight: "600" },
  text: { fontSize: 15, lineHeight: 22 },
});
