import { StyleSheet, Text } from "react-native";
import type { GroupDetails } from "../../../core/social/groupRecords";
import { useLocale } from "../../i18n/LocaleContext";
import { useTheme } from "../../ui/theme/ThemeContext";
import { ChatGlassPill } from "./GlassPill";

interface WritingNoticeProps {
  /** The person deleted this contact. */
  readonly deletedPeer: boolean;
  readonly group: GroupDetails | undefined;
  readonly groupWritable: boolean;
}

/** Why nothing can be written here. */
export function WritingNotice({ deletedPeer, group, groupWritable }: WritingNoticeProps) {
  const theme = useTheme();
  const { choose, t, textAlign } = useLocale();
  const reason = deletedPeer
    ? choose(
        "已删除该好友，添加好友后可继续聊天。",
        "Contact deleted. Add as a friend again to chat.",
      )
    : group && !groupWritable
      ? t("当前无法在此群发送消息。请查看群资料。")
      : undefined;
  if (!reason) return null;
  return (
    <ChatGlassPill radius={18} style={styles.notice}>
      <Text aria-live="polite" style={[styles.noticeText, { color: theme.text, textAlign }]}>
        {reason}
      </Text>
    </ChatGlassPill>
  );
}

const styles = StyleSheet.create({
  notice: { paddingHorizontal: 14, paddingVertical: 9 },
  noticeText: { fontSize: 13, lineHeight: 19 },
});
