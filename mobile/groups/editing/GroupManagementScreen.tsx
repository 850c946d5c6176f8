import { ScrollView, View } from "react-native";
import { bilingual, renderLocalizedText } from "../../../core/i18n/localizedText";
import { isGroupSettingsSwitch } from "../../../core/social/groupAdmission";
import { canManageGroup, canTransferGroupOwner } from "../../../core/social/groupPermissions";
import type { GroupDetails } from "../../../core/social/groupRecords";
import { showGroupMutationReceipt } from "../../../core/social/workflows/groupReceiptVisibility";
import { digest } from "../../../platform/digest";
import { useLocale } from "../../i18n/LocaleContext";
import { Avatar } from "../../ui/Avatar";
import { Feedback } from "../../ui/feedback/feedback";
import { usePrompt } from "../../ui/feedback/prompt";
import { Header } from "../../ui/Header";
import { IconBadge } from "../../ui/icons/IconBadge";
import { PreferenceSwitch } from "../../ui/PreferenceSwitch";
import { useProduct } from "../../ui/page/productContext";
import { Row } from "../../ui/Row";
import { Section } from "../../ui/Section";
import { s } from "../../ui/theme/styles";
import { GroupInviteControl } from "../GroupInviteControl";
import { type GroupPreparation, useGroupPreparation } from "../useGroupPreparation";
import { WorkflowFeedback } from "../WorkflowFeedback";
import { useNativeGroupDrafts } from "../workflow/NativeGroupWorkflowProvider";
import {
  type NativeGroupWorkflowHandle,
  useNativeGroupWorkflow,
} from "../workflow/useNativeGroupWorkflow";
import { GroupHistorySetting } from "./GroupHistorySetting";
import { GROUP_SWITCHES, type GroupSwitch } from "./groupSwitches";
import { useGroupAvatarState } from "./useGroupAvatar";

/** All that an owner or admin changes about a group. */
export function GroupManagementScreen({ groupId }: { readonly groupId: string }) {
  const { active, ready, back } = useProduct();
  const { choose } = useLocale();
  const workflow = useNativeGroupWorkflow(groupId);
  const preparation = useGroupPreparation(groupId);
  const { details, readError, operation, busy, blocked } = workflow;
  const isManager = details !== undefined && canManageGroup(details);
  const isGateOpen =
    isManager && active && ready && !readError && !busy && !blocked && !preparation.busy;
  const omitReceipt = isGroupSettingsSwitch(operation?.request);
  const hasOpenSwitch =
    omitReceipt &&
    !busy &&
    !preparation.busy &&
    operation !== undefined &&
    operation.state !== "confirmed";
  return (
    <View style={s.screen}>
      <Header title={choose("群管理", "Group Management")} literalTitle back={back} />
      <ScrollView contentContainerStyle={s.listContent}>
        <WorkflowFeedback
          workflow={workflow}
          preparation={preparation}
          omitReceipt={omitReceipt}
          receiptVisible={showGroupMutationReceipt(operation, { groupId, page: "summary" })}
        />
        {details ? (
          <>
            <Section title={choose("群资料", "Group Info")} literalTitle>
              <Row
                title={details.name}
                literalTitle
                subtitle={choose("{value0} 名成员", "{value0} members", {
                  value0: details.memberCount,
                })}
                literalSubtitle
                leading={
                  <Avatar name={details.name} groupId={groupId} size={48} readEnabled={active} />
                }
              />
            </Section>
            <GroupAvatarRow details={details} disabled={!isGateOpen} />
          </>
        ) : null}
        {isManager ? (
          <>
            <ManagementSection
              details={details}
              workflow={workflow}
              preparation={preparation}
              isGateOpen={isGateOpen}
            />
            <GroupHistorySetting details={details} />
          </>
        ) : null}
        {hasOpenSwitch ? (
          <Feedback
            inlineNotice={
              workflow.operationError ||
              choose(
                "暂时无法确认群设置是否已保存。",
                "Could not confirm whether the group setting was saved.",
              )
            }
            busy={!ready || !active}
            onRetry={() => void workflow.check()}
            retryLabel={choose("重新读取", "Reload")}
          />
        ) : null}
      </ScrollView>
    </View>
  );
}

interface ManagementSectionProps {
  readonly details: GroupDetails;
  readonly workflow: NativeGroupWorkflowHandle;
  readonly preparation: GroupPreparation;
  readonly isGateOpen: boolean;
}

function ManagementSection(props: ManagementSectionProps) {
  const { details, isGateOpen } = props;
  const { active, ready, push } = useProduct();
  const { choose } = useLocale();
  const groupId = details.id;
  const toMembers = () => push({ kind: "members", groupId });
  return (
    <GroupInviteControl details={details}>
      {(invite) => (
        <Section title={choose("管理", "Manage")} literalTitle>
          <Row
            title={choose("编辑群资料", "Edit Group Info")}
            literalTitle
            subtitle={choose("群名称与公告", "Group name and announcement")}
            literalSubtitle
            leading={<IconBadge name="edit" glass />}
            disabled={!isGateOpen}
            onPress={() => push({ kind: "group-edit", groupId })}
          />
          <Row
            title={choose("邀请好友", "Invite Friends")}
            literalTitle
            leading={<IconBadge name="user-plus" glass />}
            disabled={!isGateOpen}
            onPress={invite}
          />
          <Row
            title={choose("群成员", "Group Members")}
            literalTitle
            leading={<IconBadge name="contacts" glass />}
            disabled={!active || !ready}
            onPress={toMembers}
          />
          {canTransferGroupOwner(details) ? (
            <Row
              title={choose("转让群主", "Transfer Ownership")}
              literalTitle
              subtitle={choose(
                "在成员资料中选择接任者并单独确认",
                "Choose a successor in Member Info and confirm separately",
              )}
              literalSubtitle
              expandSubtitle
              danger
              leading={<IconBadge name="shield" danger glass />}
              disabled={!isGateOpen}
              onPress={toMembers}
            />
          ) : null}
          {GROUP_SWITCHES.map((setting) => (
            <SwitchRow key={setting.key} setting={setting} {...props} />
          ))}
        </Section>
      )}
    </GroupInviteControl>
  );
}

const NOT_SAVED = bilingual(
  "部分群设置未能保存，请核对开关状态后重试。",
  "Some group settings could not be saved. Check the switches and try again.",
);

interface SwitchRowProps extends ManagementSectionProps {
  readonly setting: GroupSwitch;
}

/** Shows what the group was last read with: it turns only once the change is seen there. */
function SwitchRow({ setting, details, workflow, preparation }: SwitchRowProps) {
  const { active, ready } = useProduct();
  const { choose, t, language } = useLocale();
  const prompt = usePrompt();
  const { key, icon } = setting;
  const title = renderLocalizedText(setting.title, language);
  const isOn = setting.isOn(details);
  const isSaving = workflow.savingSetting(key);
  const isOpen =
    active &&
    ready &&
    !workflow.readError &&
    (workflow.savingSettings || (!workflow.busy && !workflow.blocked));

  const change = (value: boolean) => {
    if (!isOpen || isSaving) return;
    const isCurrent = preparation.capture();
    const question = setting.question(value);
    const label = renderLocalizedText(question.title, language);
    const save = async () => {
      if (!isCurrent()) return;
      preparation.setError("");
      const id = digest.randomUuid();
      const isSaved = await workflow.saveSetting(key, value, details.createdAtMs, id, label);
      if (!isSaved && isCurrent()) preparation.setError(NOT_SAVED);
    };
    const message = question.message.map((part) => renderLocalizedText(part, language));
    prompt(
      label,
      message.join(" → "),
      [
        { text: t("取消"), style: "cancel" },
        {
          text: choose("确认", "Confirm"),
          style: question.isDestructive ? "destructive" : "default",
          onPress: () => void save(),
        },
      ],
      { animationType: "fade" },
    );
  };
  return (
    <Row
      title={title}
      literalTitle
      chevron={false}
      leading={<IconBadge name={icon} glass />}
      trailing={
        <PreferenceSwitch
          accessibilityLabel={title}
          value={isOn}
          busy={isSaving}
          disabled={!isOpen}
          confirmBeforeChange
          onValueChange={change}
        />
      }
      disabled={!isOpen || isSaving}
      // The switch says it all; the row only gives a finger more room.
      accessible={false}
      onPress={() => change(!isOn)}
    />
  );
}

interface GroupAvatarRowProps {
  readonly details: GroupDetails;
  readonly disabled: boolean;
}

/** Leads to the group's photo. A change without a sure outcome can always be looked at. */
function GroupAvatarRow({ details, disabled }: GroupAvatarRowProps) {
  const { session, active, ready, push } = useProduct();
  const { choose } = useLocale();
  const { management } = useNativeGroupDrafts();
  const { clientOperationId, phase, busy } = useGroupAvatarState(management.get(details.id).avatar);
  const isOpen = clientOperationId !== undefined;
  if (!session.supportsGroupAvatar || !(canManageGroup(details) || isOpen)) return null;
  return (
    <Section>
      <Row
        title={
          isOpen && phase !== "confirmed"
            ? choose("查看群头像操作", "Review Group Photo Update")
            : choose("群头像", "Group Photo")
        }
        literalTitle
        leading={<IconBadge name="image" glass />}
        disabled={!active || !ready || busy || (disabled && !isOpen)}
        onPress={() => push({ kind: "group-avatar", groupId: details.id })}
      />
    </Section>
  );
}
