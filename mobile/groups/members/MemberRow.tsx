/*
 * Draws one member in the directory's list, and reads the picture only while the row is on screen.
 */
import { memo } from "react";
import { StyleSheet, View } from "react-native";
import type { GroupMember } from "../../../core/social/groupMembers";
import { useLocale } from "../../i18n/LocaleContext";
import { Avatar } from "../../ui/Avatar";
import { useVisibleKey } from "../../ui/lists/rowVisibility";
import type { VisibleKeyStore } from "../../ui/lists/VisibleKeyStore";
import { Row } from "../../ui/Row";
import { ROLE_NAMES } from "./MemberHead";

export interface MemberRowProps {
  readonly member: GroupMember;
  readonly divider: boolean;
  readonly disabled: boolean;
  readonly visibleKeys: VisibleKeyStore;
  /** Always the same function. */
  readonly onOpen: (userId: string) => void;
}

/**
 * memo compares the props one by one, so a row is spared a redraw only if member, visibleKeys and
 * onOpen keep their identity between renders of the list.
 */
export const MemberRow = memo(function MemberRow({
  member: { userId, displayName, role },
  divider,
  disabled,
  visibleKeys,
  onOpen,
}: MemberRowProps) {
  const { choose } = useLocale();
  // Looks up this row's own id, which must match the key that the list gives it.
  const isVisible = useVisibleKey(visibleKeys, userId);
  // An ordinary member gets no role label; only owners and admins are marked.
  return (
    <View style={styles.row}>
      <Row
        title={displayName}
        literalTitle
        value={role === "member" ? undefined : choose(...ROLE_NAMES[role])}
        leading={<Avatar name={displayName} userId={userId} size={56} readEnabled={isVisible} />}
        chevron={false}
        dividerBefore={divider}
        disabled={disabled}
        onPress={() => onOpen(userId)}
      />
    </View>
  );
});

/** The pictures fill a row and would touch each other. */
const styles = StyleSheet.create({ row: { paddingVertical: 4 } });
