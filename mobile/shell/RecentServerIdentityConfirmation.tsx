import { StyleSheet, Text, View } from "react-native";
import type { RecentServer } from "../../core/kernel/recentServers";
import { useLocale } from "../i18n/LocaleContext";
import { Action } from "../ui/Action";
import { useTheme } from "../ui/theme/ThemeContext";

export interface RecentServerIdentityConfirmationProps {
  readonly previous: RecentServer;
  readonly discovered: RecentServer;
  readonly disabled: boolean;
  readonly onCancel: () => void;
  readonly onConfirm: () => void;
}

/** A known address answers as another server: its accounts may not be the person's own any more. */
export function RecentServerIdentityConfirmation({
  previous,
  discovered,
  disabled,
  onCancel,
  onConfirm,
}: RecentServerIdentityConfirmationProps) {
  const theme = useTheme();
  const { choose, textAlign } = useLocale();
  return (
    <View style={styles.block}>
      <Text role="alert" style={[styles.title, { color: theme.text, textAlign }]}>
        {choose("服务器身份已变化", "Server Identity Changed")}
      </Text>
      <Text selectable style={[styles.text, { color: theme.text, textAlign }]}>
        {discovered.serverOrigin}
      </Text>
      <Text style={[styles.text, { color: theme.secondary, textAlign }]}>
        {choose(
          "此地址返回了新的服务器身份。请向部署方核对后再继续，旧账号可能不适用。",
          "This address now identifies a different server. Check with its operator before continuing. Your previous account may not apply.",
        )}
      </Text>
      <View style={[styles.card, { backgroundColor: theme.surface, borderColor: theme.line }]}>
        <Identity title={choose("之前的服务器", "Previous Server")} server={previous} />
        <Identity title={choose("当前检测到的服务器", "Discovered Server")} server={discovered} />
      </View>
      <Action secondary title="取消" disabled={disabled} onPress={onCancel} />
      <Action
        title={choose("确认连接新实例", "Connect to This New Server")}
        disabled={disabled}
        onPress={onConfirm}
      />
    </View>
  );
}

function Identity({ title, server }: { readonly title: string; readonly server: RecentServer }) {
  const theme = useTheme();
  const { textAlign } = useLocale();
  return (
    <View>
      <Text style={[styles.small, { color: theme.secondary, textAlign }]}>{title}</Text>
      <Text style={[styles.text, { color: theme.text, textAlign }]}>{server.name}</Text>
      <Text selectable style={[styles.small, { color: theme.secondary, textAlign }]}>
        {server.instanceId}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  block: { gap: 16 },
  title: { fontSize: 20, lineHeight: 26, fontWeight: "600" },
  text: { fontSize: 15, lineHeight: 22 },
  small: { fontSize: 13, lineHeight: 19 },
  card: { gap: 16, padding: 16, borderWidth: StyleSheet.hairlineWidth, borderRadius: 20 },
});
