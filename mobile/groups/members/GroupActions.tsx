import type { Ref } from "react";
import { StyleSheet, View } from "react-native";
import type { ConversationSummary } from "../../../core/messages/chats/ConversationSummary";
import type { ImRecipient } from "../../../core/messages/recipient";
import { canReadGroupMembers } from "../../../core/social/groupPermissions";
import type { GroupDetails } from "../../../core/social/groupRecords";
import { ProfileAction } from "../../contacts/kit/ProfileAction";
import { ProfileChatActions } from "../../contacts/kit/ProfileChatActions";
import { useLocale } from "../../i18n/LocaleContext";
import { useProduct } from "../../ui/page/productContext";
import { GroupInviteControl } from "../GroupInviteControl";

export interface GroupActionsProps {
  readonly details: GroupDetails;
  readonly target: ImRecipient;
  readonly conversation: ConversationSummary | undefined;
  /** An action of the page runs. */
  readonly busy: boolean;
  readonly withChat: (go: (chat: ConversationSummary) => void) => void;
  readonly onError: (text: string) => void;
  readonly moreRef: Ref<View>;
  /** Absent when there is nothing more to do. */
  readonly onMore: (() => void) | undefined;
}

/** What is done most with a group, in one row under its name. */
export function GroupActions({
  details,
  target,
  conversation,
  busy,
  withChat,
  onError,
  moreRef,
  onMore,
}: GroupActionsProps) {
  const { choose, rowDirection } = useLocale();
  const { ready } = useProduct();
  const isJoined = details.membership === "joined";
  const disabled = !ready || busy;
  return (
    <View style={[styles.row, { flexDirection: rowDirection }]}>
      {isJoined ? (
        <ProfileChatActions
          target={target}
          conversation={conversation}
          busy={busy}
          withChat={withChat}
          onError={onError}
        />
      ) : null}
      {canReadGroupMembers(details) ? (
        <GroupInviteControl details={details}>
          {(open) => (
            <ProfileAction
              title={choose("添加", "Add")}
              icon="user-plus"
              disabled={disabled}
              onPress={open}
            />
          )}
        </GroupInviteControl>
      ) : null}
      {onMore ? (
        <ProfileAction
          title={choose("更多", "More")}
          icon="more"
          disabled={busy}
          buttonRef={moreRef}
          onPress={onMore}
        />
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  row: { paddingHorizontal: 16, paddingTop: 20, gap: 10, flexWrap: "wrap" },
});
