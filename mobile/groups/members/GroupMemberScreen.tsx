/*
 * Shows one group member and offers the changes that the account may make, either as a page of its
 * own or at the foot of another page. One view object from the member hook feeds everything: the
 * frame takes its refresh and busy flags from it, the content its readings, and the change and
 * nickname hooks work on it. Changes are enabled only when the readings have no error, nothing
 * else is running and the membership is the one that was reviewed. A mute goes through a card for
 * its length before it is confirmed.
 */
import { type ReactNode, useState } from "react";
import { ScrollView, StyleSheet, Text, View } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { canSetGroupMemberNickname } from "../../../core/social/groupPermissions";
import { showGroupMutationReceipt } from "../../../core/social/workflows/groupReceiptVisibility";
import { MemberFriendRequestAction } from "../../contacts/kit/FriendRequestAction";
import { useLocale } from "../../i18n/LocaleContext";
import { Action } from "../../ui/Action";
import { Empty } from "../../ui/Empty";
import { Feedback } from "../../ui/feedback/feedback";
import { Header } from "../../ui/Header";
import { PullToRefresh } from "../../ui/lists/refresh";
import { useProduct } from "../../ui/page/productContext";
import { s } from "../../ui/theme/styles";
import { useTheme } from "../../ui/theme/ThemeContext";
import { WorkflowFeedback } from "../WorkflowFeedback";
import { GroupOperationFeedback } from "../workflow/GroupOperationFeedback";
import { ChoiceCard } from "./ChoiceCard";
import { MemberHead } from "./MemberHead";
import { MemberSections } from "./MemberSections";
import { DEFAULT_MUTE_SECONDS, MEMBER_MUTE_DURATIONS, type MuteDuration } from "./muteDurations";
import { type GroupMemberView, useGroupMember } from "./useGroupMember";
import { useMemberChanges } from "./useMemberChanges";
import { useMemberNickname } from "./useMemberNickname";

export interface GroupMemberScreenProps {
  readonly groupId: string;
  readonly userId: string;
  /** Lies at the foot of the person's own page. */
  readonly embedded?: boolean;
}

/** One member of a group, and what the account may change about them. */
export function GroupMemberScreen({ groupId, userId, embedded = false }: GroupMemberScreenProps) {
  // Made here and not in the content, so that the page frame and the content share the same
  // readings and busy flags.
  const view = useGroupMember(groupId, userId, embedded);
  const content = <MemberContent view={view} embedded={embedded} />;
  return embedded ? content : <MemberPage view={view}>{content}</MemberPage>;
}

interface MemberPageProps {
  readonly view: GroupMemberView;
  readonly children: ReactNode;
}

function MemberPage({ view, children }: MemberPageProps) {
  const { choose } = useLocale();
  const insets = useSafeAreaInsets();
  const { active, ready, back } = useProduct();
  const { workflow, preparation, page, refresh } = view;
  // Any of the four kinds of work disables pulling to refresh, so that a new reading does not
  // start in the middle of one.
  const isBusy = workflow.loading || workflow.busy || page.busy || preparation.busy;
  return (
    <View style={s.screen}>
      <Header title={choose("成员资料", "Member Info")} literalTitle back={back} />
      <ScrollView
        keyboardShouldPersistTaps="handled"
        automaticallyAdjustKeyboardInsets
        contentContainerStyle={[styles.content, { paddingBottom: insets.bottom + 32 }]}
        refreshControl={
          <PullToRefresh onRefresh={refresh} disabled={!active || !ready || isBusy} />
        }
      >
        {children}
      </ScrollView>
    </View>
  );
}

interface MemberContentProps {
  readonly view: GroupMemberView;
  readonly embedded: boolean;
}

function MemberContent({ view, embedded }: MemberContentProps) {
  const { choose } = useLocale();
  const { session, instance, user, active, ready } = useProduct();
  const { groupId, userId, workflow, preparation, page, presence, member, reviewed } = view;
  const { details, operation } = workflow;
  const nickname = useMemberNickname(view);
  const { confirmMemberAction, saveNickname } = useMemberChanges(view, nickname);
  const [chosen, setChosen] = useState<MuteDuration>(DEFAULT_MUTE_SECONDS);
  const [isChoosing, setChoosing] = useState(false);

  // The receipt is matched against the person it was about. Once they are no longer a member, the
  // last reviewed membership takes the place of the current one; after a failed reading there is
  // no target at all.
  const isReceiptVisible = showGroupMutationReceipt(operation, {
    groupId,
    page: "member",
    groupCreatedAtMs: details?.createdAtMs,
    target: page.error ? undefined : presence?.state === "not-member" ? reviewed : member,
  });
  // At the foot of another page, an account that does not manage the group sees nothing, except
  // the feedback of the operation while isHandingOver is set and the members are readable. This
  // return has to stay below the hooks above, which must run in the same order at each drawing.
  if (embedded && !view.isManager) {
    return view.isHandingOver && view.isReadable ? (
      <GroupOperationFeedback workflow={workflow} visible={isReceiptVisible} />
    ) : null;
  }

  // Every change reads anew what it needs: no button waits for the readings that events lead to.
  const isSettled =
    active &&
    ready &&
    !workflow.readError &&
    !workflow.busy &&
    !workflow.blocked &&
    !preparation.busy &&
    !page.error &&
    reviewed !== undefined &&
    !view.isRejoined;
  // Stricter than isSettled, since it also asks for a manager and a present member. Saving a
  // nickname goes by isSettled and its own permission instead, so it does not depend on isManager
  // here.
  const actionsAllowed = isSettled && view.isManager && member !== undefined;
  // Capabilities that are missing or silent on the matter count as permission; an explicit false
  // refuses. The session has to agree in either case.
  const mayBePermanent =
    instance.capabilities?.allowPermanentMemberMute !== false && session.allowsPermanentMemberMute;
  // If "permanent" was chosen and is then no longer allowed, the default length is shown and used.
  // The choice itself is kept, so it applies again if the permission returns.
  const duration = chosen === "permanent" && !mayBePermanent ? DEFAULT_MUTE_SECONDS : chosen;
  return (
    <>
      <WorkflowFeedback
        workflow={workflow}
        preparation={preparation}
        receiptVisible={isReceiptVisible}
        memberPage
      />
      <Feedback readError={page.error} onRetry={page.refresh} busy={page.busy} />
      {details && !view.isReadable && !workflow.loading && !workflow.readError ? (
        <Feedback
          inlineNotice={choose(
            "当前身份或群状态不允许查看成员。",
            "Your current membership or the group status does not allow viewing members.",
          )}
        />
      ) : null}
      {member && !embedded ? (
        <>
          <MemberHead member={member} />
          {userId === user.openImUserId ? null : (
            <MemberFriendRequestAction
              userId={userId}
              name={member.displayName}
              groupId={groupId}
              group={workflow}
            />
          )}
        </>
      ) : null}
      {presence?.state === "not-member" ? (
        <Empty icon="group" title={choose("该成员已不在群内", "This Member Has Left")} />
      ) : null}
      {page.error ? (
        <Action
          title={choose("重新加载成员", "Reload Member")}
          secondary
          disabled={!active || !ready || !view.isReadable || page.busy}
          onPress={() => void page.refresh()}
        />
      ) : null}
      {view.isRejoined ? <RejoinedNotice view={view} /> : null}
      {details && member && !view.isRejoined ? (
        <MemberSections
          details={details}
          member={member}
          embedded={embedded}
          now={view.now}
          actionsAllowed={actionsAllowed}
          nickname={nickname}
          maySaveNickname={isSettled && canSetGroupMemberNickname(details, member)}
          saveNickname={saveNickname}
          mute={() => setChoosing(true)}
          change={confirmMemberAction}
        />
      ) : null}
      <ChoiceCard
        visible={isChoosing && active}
        title={choose("禁言时长", "Mute duration")}
        options={MEMBER_MUTE_DURATIONS.filter(
          ({ value }) => value !== "permanent" || mayBePermanent,
        ).map(({ value, label }) => ({ value, label: choose(...label) }))}
        value={duration}
        disabled={!actionsAllowed}
        onChange={setChosen}
        onClose={() => setChoosing(false)}
        onConfirm={() => {
          // The card closes first, so that it does not lie over the confirmation that follows.
          setChoosing(false);
          // Passes duration and not chosen, so a permanent mute that is no longer offered cannot
          // be requested.
          confirmMemberAction({ kind: "mute", duration }, true);
        }}
      />
    </>
  );
}

/** The person has left and come back: what was begun for the earlier membership ends here. */
function RejoinedNotice({ view }: { readonly view: GroupMemberView }) {
  const theme = useTheme();
  const { choose, textAlign } = useLocale();
  const { active, ready } = useProduct();
  const { workflow, preparation, page, member, review } = view;
  // The membership cannot be accepted while its reading has failed, the workflow is blocked or a
  // change is being prepared.
  const isBlocked = page.error !== "" || workflow.blocked || preparation.busy;
  return (
    <View style={styles.rejoined}>
      <Text role="alert" style={[styles.warning, { color: theme.danger, textAlign }]}>
        {choose(
          "该成员已重新加入。旧身份下的操作不会用于新身份，请核对以上资料。",
          "This member has rejoined. Actions for the previous membership cannot apply to the new membership. Review the info above.",
        )}
      </Text>
      <Action
        title={choose("使用当前成员身份", "Use Current Membership")}
        secondary
        disabled={!member || isBlocked || !active || !ready}
        onPress={() => {
          // Makes the membership on display the reviewed one. The button is disabled without a
          // member; the test here also satisfies the type.
          if (member) review(member);
          // An error left by a change for the earlier membership would say nothing about the new
          // one.
          preparation.setError("");
        }}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  content: { gap: 8 },
  rejoined: { padding: 20, gap: 8 },
  warning: { fontSize: 14, lineHeight: 20 },
});
