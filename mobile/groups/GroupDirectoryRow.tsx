import { memo } from "react";
import { StyleSheet, View } from "react-native";
import type { GroupSummary } from "../../core/social/groupRecords";
import { useLocale } from "../i18n/LocaleContext";
import { Avatar } from "../ui/Avatar";
import { Row } from "../ui/Row";

export interface GroupDirectoryRowProps {
  readonly item: GroupSummary;
  readonly divider: boolean;
  /** The picture may be read now. */
  readonly avatarEnabled: boolean;
  readonly onOpen: (groupId: string) => void;
  /** What the person calls the group; absent where groups are listed that are not theirs. */
  readonly titleFor?: (item: GroupSummary) => string;
}

/** One group in a list. All functions must stay the same, or every row is drawn anew. */
export const GroupDirectoryRow = memo(function GroupDirectoryRow({
  item,
  divider,
  avatarEnabled,
  onOpen,
  titleFor,
}: GroupDirectoryRowProps) {
  const { choose } = useLocale();
  const { id, name, memberCount, avatar } = item;
  const title = titleFor?.(item) ?? name;
  const own =
    title === name ? "" : choose("原名：{value0} · ", "Original: {value0} · ", { value0: name });
  const count = choose("{value0} 名成员", "{value0} members", { value0: memberCount });
  return (
    <View style={titleFor && styles.joined}>
      <Row
        title={title}
        literalTitle
        subtitle={`${own}${count}`}
        literalSubtitle
        leading={
          <Avatar
            name={name}
            groupId={id}
            size={56}
            enabled={avatar !== undefined}
            readEnabled={avatar !== undefined && avatarEnabled}
          />
        }
        chevron={false}
        dividerBefore={divider}
        onPress={() => onOpen(id)}
      />
    </View>
  );
});

const styles = StyleSheet.create({ joined: { paddingVertical: 4 } });
