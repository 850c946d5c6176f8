import { Pressable, StyleSheet, View } from "react-native";
import type { ChatOrganizationFolder } from "../../../core/messages/organizationRecords";
import { useLocale } from "../../i18n/LocaleContext";
import { Avatar } from "../../ui/Avatar";
import { UnreadBadge } from "../../ui/icons/UnreadBadge";
import { GlassMaterial } from "../../ui/theme/GlassMaterial";
import { decoration } from "../../ui/theme/hidden";
import { useTheme } from "../../ui/theme/ThemeContext";
import { UnbrokenText } from "../../ui/theme/UnbrokenText";
import { folderName } from "../folders/folderName";
import { ChatRowTitle } from "./HomeConversationRow";

export interface FolderRowViewProps {
  readonly folder: ChatOrganizationFolder;
  /** Absent while a chat of the folder is not loaded. */
  readonly unread: number | undefined;
  readonly divider: boolean;
  readonly disabled: boolean;
  readonly onPress: () => void;
}

export function FolderRowView({ folder, unread, divider, disabled, onPress }: FolderRowViewProps) {
  const theme = useTheme();
  const { choose, rowDirection, textAlign } = useLocale();
  const { targets, icon } = folder;
  const name = folderName(folder, choose);
  const count = targets.length;
  return (
    <Pressable
      role="button"
      aria-label={choose(
        "{value0}，{value1} 个聊天，{value2}",
        "{value0}, {value1} chats, {value2}",
        {
          value0: name,
          value1: count,
          value2:
            unread === undefined
              ? choose("未读数待更新", "Unread count unavailable")
              : choose("{value0} 条未读", "{value0} unread", { value0: unread }),
        },
      )}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [
        styles.row,
        { flexDirection: rowDirection },
        pressed && { backgroundColor: theme.field },
      ]}
    >
      {unread ? <GlassMaterial tone="row-unread" /> : null}
      <Avatar folder folderIcon={icon} name={name} size={56} />
      <View
        {...decoration}
        style={[
          styles.texts,
          { flexDirection: rowDirection },
          divider && [styles.divider, { borderTopColor: theme.line }],
        ]}
      >
        <View style={styles.lines}>
          <View style={{ flexDirection: rowDirection }}>
            <ChatRowTitle title={name} />
          </View>
          <UnbrokenText style={[styles.count, { color: theme.secondary, textAlign }]}>
            {choose("{value0} 个聊天", "{value0} chats", { value0: count })}
          </UnbrokenText>
        </View>
        <UnreadBadge count={unread} />
      </View>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  row: { minHeight: 78, paddingHorizontal: 16, alignItems: "center", gap: 12 },
  texts: { flex: 1, minWidth: 0, minHeight: 78, alignItems: "center", gap: 8 },
  lines: { flex: 1, minWidth: 0, gap: 4 },
  divider: { borderTopWidth: StyleSheet.hairlineWidth },
  count: { fontSize: 14, lineHeight: 24 },
});
