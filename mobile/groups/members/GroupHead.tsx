/*
 * Draws the top of a group's page: photo, title, group number and member count. Everything shown
 * comes from the details passed in, apart from the title, which may be a private name; the group's
 * own name then gets a line of its own. Pressing the number copies it through the page's shared
 * action, which also carries the notice or the error.
 */
import { Pressable, StyleSheet, Text, View } from "react-native";
import { bilingual } from "../../../core/i18n/localizedText";
import type { GroupDetails } from "../../../core/social/groupRecords";
import { clipboard } from "../../../platform/clipboard";
import { useLocale } from "../../i18n/LocaleContext";
import { Avatar } from "../../ui/Avatar";
import { copyFailed } from "../../ui/feedback/copyFailed";
import { NativeIcon } from "../../ui/icons/NativeIcon";
import { useProduct } from "../../ui/page/productContext";
import type { useAction } from "../../ui/page/useAction";
import { s } from "../../ui/theme/styles";
import { useTheme } from "../../ui/theme/ThemeContext";
import { UnbrokenText } from "../../ui/theme/UnbrokenText";

export interface GroupHeadProps {
  readonly details: GroupDetails;
  /** The private name, where there is one. */
  readonly title: string;
  /**
   * The runner belongs to the page, so the result of copying appears in the page's own feedback.
   */
  readonly action: ReturnType<typeof useAction>;
}

/** Which group it is, and how it stands. */
export function GroupHead({ details, title, action }: GroupHeadProps) {
  const theme = useTheme();
  const { choose, rowDirection, textAlign } = useLocale();
  const { active } = useProduct();
  const { id, name, memberCount, status, membership, avatar } = details;
  const isOpen = status === "active" || status === "muted";
  // A muted group still counts as open. Without an avatar, for somebody who has not joined, or in
  // a group of another status, the photo stays disabled.
  const showsPhoto = avatar !== undefined && membership === "joined" && isOpen;
  // Follows the member count directly, hence the leading space and dot: 12 members in a muted
  // group read "Members: 12 · Group-wide mute". Other statuses add nothing.
  const state =
    status === "muted"
      ? choose(" · 全员禁言", " · Group-wide mute")
      : status === "dismissed"
        ? choose(" · 已解散", " · Dismissed")
        : "";
  // The copy reports success as a value, so a false result has to be turned into an error here.
  const copyId = () =>
    action.run(
      () => clipboard.copySensitive(id),
      (isCopied) => {
        if (isCopied) action.setNotice(bilingual("已复制群号", "Group ID copied"));
        else action.setError(copyFailed);
      },
    );
  const secondary = [styles.line, { color: theme.secondary }];
  return (
    <View style={styles.head}>
      <Avatar
        name={name}
        groupId={id}
        size={112}
        enabled={showsPhoto}
        readEnabled={showsPhoto && active}
        refresh
      />
      <UnbrokenText
        role="heading"
        aria-level={2}
        style={[s.profileName, styles.title, { color: theme.text }]}
      >
        {title}
      </UnbrokenText>
      {title === name ? null : (
        <Text style={secondary}>
          {choose("原名：{value0}", "Original: {value0}", { value0: name })}
        </Text>
      )}
      <Pressable
        role="button"
        aria-label={choose("复制群号 {value0}", "Copy group ID {value0}", { value0: id })}
        onPress={() => void copyId()}
        style={({ pressed }) => [styles.id, { flexDirection: rowDirection }, pressed && s.dim]}
      >
        <NativeIcon name="hash" size={16} color={theme.secondary} />
        <Text style={[secondary, { textAlign }]}>{id}</Text>
      </Pressable>
      <Text style={secondary}>
        {choose("{value0} 名成员{value1}", "Members: {value0}{value1}", {
          value0: memberCount,
          value1: state,
        })}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  head: { alignItems: "center", paddingHorizontal: 24, paddingTop: 24, gap: 2 },
  title: { marginTop: 14 },
  line: { maxWidth: "100%", fontSize: 14, lineHeight: 20, textAlign: "center" },
  id: { minHeight: 44, alignItems: "center", gap: 4 },
});
