import { useState } from "react";
import { StyleSheet, View } from "react-native";
import { bilingual } from "../../../core/i18n/localizedText";
import type { GroupDetails } from "../../../core/social/groupRecords";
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
import { usePage } from "../../ui/lists/usePage";
import { useProduct } from "../../ui/page/productContext";
import { useAction } from "../../ui/page/useAction";
import { useHeld } from "./useHeld";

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
  const details = useCurrentDetails(group);
  const target = `${snapshot.generation}:${userId}`;
  const [sentTo, setSentTo] = useState<string>();
  const sent = sentTo === target;
  if (!groupFriendRequestAllowed(groupId, details)) return null;

  const send = async (signal: AbortSignal): Promise<boolean> => {
    if (groupId !== undefined) {
      const latest = await readNativeGroupProfile(session, groupId);
      if (signal.aborted) return false;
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
  const { api, session, snapshot, user } = useProduct();
  const { scope, generation, contactsRevision, recoveryRevision } = snapshot;
  const details = useCurrentDetails(group);
  const allowed = groupFriendRequestAllowed(groupId, details) && userId !== user.openImUserId;
  const page = usePage(
    async () => ({ items: [await readNativePeerProfile(api, session, userId)] }),
    () => userId,
    JSON.stringify([
      scope?.scopeKey ?? null,
      generation,
      groupId ?? null,
      details?.createdAtMs ?? null,
      userId,
      contactsRevision,
      recoveryRevision,
      allowed,
    ]),
    allowed,
  );
  // A sent request changes the contacts, and the button that has sent it must outlive that.
  const relationship = useHeld(page.items[0], userId);
  if (!allowed) return null;
  const isStranger = relationship && !relationship.isFriend && !relationship.isBlocked;
  return (
    <>
      <Feedback readError={page.error} onRetry={page.retry} busy={page.busy} />
      {isStranger ? <FriendRequestAction {...props} /> : null}
    </>
  );
}

/** What the group allows counts only while it has just been read. */
function useCurrentDetails(group: NativeGroupWorkflowHandle): GroupDetails | undefined {
  const { active, ready } = useProduct();
  return active && ready && !group.loading && !group.readError ? group.details : undefined;
}

const styles = StyleSheet.create({ block: { paddingHorizontal: 20, paddingTop: 8 } });
