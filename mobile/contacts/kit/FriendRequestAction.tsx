import { useState } from "react";
import { StyleSheet, View } from "react-native";
import { bilingual } from "../../../core/i18n/localizedText";
import {
  readNativeGroupProfile,
  readNativePeerProfile,
} from "../../../core/social/workflows/profilePreviews";
import { groupFriendRequestAllowed } from "../../groups/workflow/groupFriendRequest";
import type { NativeGroupWorkflowHandle } from "../../groups/workflow/useNativeGroupWorkflow";
import { useLocale } from "../../i18n/LocaleContext";
import { Action } from "../../ui/Action";
import { Feedback } from "../../ui/feedback/feedback";
import { usePrompt } from "../../ui/feedback/prompt";
import { useProduct } from "../../ui/page/productContext";
import { errorText } from "../../ui/page/texts";
import { useAction } from "../../ui/page/useAction";
import { useKeptReading } from "../../ui/page/useKeptReading";

export interface MemberFriendRequestActionProps {
  readonly userId: string;
  readonly name: string;
  /** The group that the person was met in. */
  readonly groupId?: string | undefined;
  readonly group: NativeGroupWorkflowHandle;
}

export interface FriendRequestActionProps extends MemberFriendRequestActionProps {
  readonly disabled?: boolean;
}

/** Asks a person for friendship; not there while the group that they were met in does not allow it. */
export function FriendRequestAction({
  userId,
  name,
  disabled = false,
  groupId,
  group,
}: FriendRequestActionProps) {
  const { choose } = useLocale();
  const { session, snapshot, ready } = useProduct();
  const prompt = usePrompt();
  const action = useAction(userId);
  const { details } = group;
  const target = `${snapshot.generation}:${userId}`;
  const [sentTo, setSentTo] = useState<string>();
  const sent = sentTo === target;
  if (!groupFriendRequestAllowed(groupId, details)) return null;

  const send = async (): Promise<boolean> => {
    if (groupId !== undefined) {
      const latest = await readNativeGroupProfile(session, groupId);
      const isSameGroup = latest.createdAtMs === details?.createdAtMs;
      if (!isSameGroup || !groupFriendRequestAllowed(groupId, latest)) {
        void group.refresh();
        return false;
      }
    }
    await session.requestFriend({ userId, message: "" });
    return true;
  };
  const confirm = () =>
    action.run(send, (isSent) => {
      if (!isSent) return;
      setSentTo(target);
      action.setNotice(bilingual("好友申请已发送", "Friend request sent"));
    });
  const ask = () =>
    prompt(
      choose("添加好友", "Add Friend"),
      choose("向「{value0}」发送好友申请？", "Send a friend request to “{value0}”?", {
        value0: name,
      }),
      [
        { text: choose("取消", "Cancel"), style: "cancel" },
        { text: choose("确认", "Confirm"), onPress: () => void confirm() },
      ],
    );
  return (
    <View style={styles.block}>
      <Action
        title={sent ? choose("申请已发送", "Request Sent") : choose("添加好友", "Add Friend")}
        disabled={!ready || disabled || action.busy || sent}
        onPress={ask}
      />
      <Feedback {...action} success />
    </View>
  );
}

/** The same for a member of a group: looks first whether the two are friends already. */
export function MemberFriendRequestAction(props: MemberFriendRequestActionProps) {
  const { userId, groupId, group } = props;
  const { api, session, snapshot, user, active, ready } = useProduct();
  const { language } = useLocale();
  const { scope, generation, contactsRevision, recoveryRevision } = snapshot;
  const allowed = groupFriendRequestAllowed(groupId, group.details) && userId !== user.openImUserId;
  const {
    value: relationship,
    failure,
    busy,
    reading,
  } = useKeptReading({
    key: JSON.stringify([scope?.scopeKey ?? null, generation, userId]),
    revision: active && ready && allowed ? `${contactsRevision}:${recoveryRevision}` : undefined,
    read: () => readNativePeerProfile(api, session, userId),
  });
  if (!allowed) return null;
  const isStranger = relationship && !relationship.isFriend && !relationship.isBlocked;
  return (
    <>
      <Feedback
        readError={failure && errorText(failure.cause, language)}
        onRetry={() => void reading.refresh()}
        busy={busy}
      />
      {isStranger ? <FriendRequestAction {...props} /> : null}
    </>
  );
}

const styles = StyleSheet.create({ block: { paddingHorizontal: 20, paddingTop: 8 } });
