import { useEffect } from "react";
import { ScrollView, StyleSheet, View } from "react-native";
import { bilingual, renderLocalizedText } from "../../../core/i18n/localizedText";
import { canManageGroup } from "../../../core/social/groupPermissions";
import type { GroupDetails, GroupJoinRule } from "../../../core/social/groupRecords";
import {
  type GroupJoinRuleDraft,
  newJoinRuleDraft,
} from "../../../core/social/workflows/GroupAdmissionDrafts";
import { showGroupAdmissionReceipt } from "../../../core/social/workflows/groupReceiptVisibility";
import { digest } from "../../../platform/digest";
import { useLocale } from "../../i18n/LocaleContext";
import { Action } from "../../ui/Action";
import { Feedback } from "../../ui/feedback/feedback";
import { Header } from "../../ui/Header";
import { PullToRefresh } from "../../ui/lists/refresh";
import { useProduct } from "../../ui/page/productContext";
import { useAction } from "../../ui/page/useAction";
import { useLatest } from "../../ui/page/useLatest";
import { Row } from "../../ui/Row";
import { Section } from "../../ui/Section";
import { s } from "../../ui/theme/styles";
import { runOperation } from "../runOperation";
import { useNativeGroupWorkflow } from "../workflow/useNativeGroupWorkflow";
import { AdmissionAvailability, WorkflowReadState } from "./AdmissionNotices";
import { AdmissionOperationState } from "./AdmissionOperationState";
import { JOIN_RULES } from "./admissionTexts";

/** How people join the group from now on. */
export function GroupJoinRuleScreen({ groupId }: { readonly groupId: string }) {
  const { active, ready, back } = useProduct();
  const { choose, language } = useLocale();
  const rule = useJoinRule(groupId);
  const { workflow, edit, action, enabled, hasConflict, busy, blocked } = rule;
  const { operation } = workflow;
  return (
    <View style={s.screen}>
      <Header title={choose("入群方式", "Join Rule")} literalTitle back={back} />
      <ScrollView
        contentContainerStyle={s.listContent}
        refreshControl={
          <PullToRefresh
            onRefresh={workflow.refresh}
            disabled={!ready || !active || busy || workflow.loading}
          />
        }
      >
        <AdmissionAvailability />
        <WorkflowReadState workflow={workflow} />
        <Feedback {...action} success />
        {edit ? (
          <Section
            title={choose("选择入群方式", "Choose a Join Rule")}
            literalTitle
            footer={choose(
              "只影响后续入群方式，不会自动处理现有申请。",
              "This changes future admission rules and does not automatically handle existing requests.",
            )}
          >
            {JOIN_RULES.map(({ rule: value, title, detail }) => (
              <Row
                key={value}
                title={renderLocalizedText(title, language)}
                literalTitle
                subtitle={renderLocalizedText(detail, language)}
                literalSubtitle
                expandSubtitle
                selected={edit.value === value}
                disabled={!enabled}
                onPress={() => rule.change({ value })}
              />
            ))}
          </Section>
        ) : null}
        {hasConflict ? (
          <>
            <Feedback
              inlineNotice={choose(
                "入群方式已在其他位置更改。请明确选择保留当前编辑，或采用最新方式。",
                "The join rule changed elsewhere. Choose whether to keep your selection or use the current rule.",
              )}
            />
            <Action
              title={choose("保留我的选择", "Keep My Selection")}
              secondary
              disabled={!enabled}
              onPress={() => rule.settle("own")}
            />
            <Action
              title={choose("采用当前方式", "Use Current Rule")}
              secondary
              disabled={!enabled}
              onPress={() => rule.settle("current")}
            />
          </>
        ) : null}
        {ready && !rule.canChange && !workflow.loading ? (
          <Feedback
            inlineNotice={choose(
              "当前群状态或身份不允许更改入群方式。",
              "The current group state or your role does not allow changing the join rule.",
            )}
          />
        ) : null}
        <View style={styles.save}>
          <Action title="保存" disabled={!rule.canSave} working={busy} onPress={rule.save} />
        </View>
        {!busy && (blocked || operation?.state === "unconfirmed") ? (
          <AdmissionOperationState
            workflow={workflow}
            operationId={edit?.submittedOperationId}
            receipt={rule.hasReceipt}
            onContinue={async () => {
              if (edit) edit.submittedOperationId = undefined;
            }}
          />
        ) : null}
      </ScrollView>
    </View>
  );
}

const CHANGED = bilingual(
  "入群方式或当前权限已变化，请先核对。",
  "The join rule or your permission changed. Review it first.",
);

/** Until somebody chooses another one, the rule is the server's. An edit outlives the page. */
function shownEdit(kept: GroupJoinRuleDraft | undefined, details: GroupDetails | undefined) {
  if (!details) return kept;
  const isUsed =
    kept?.groupCreatedAtMs === details.createdAtMs &&
    (kept.submittedOperationId !== undefined || kept.value !== kept.base);
  return isUsed ? kept : newJoinRuleDraft(details);
}

function useJoinRule(groupId: string) {
  const { instance, active, ready } = useProduct();
  const { choose } = useLocale();
  const workflow = useNativeGroupWorkflow(groupId);
  const { details, readError, operation, admission, touch } = workflow;
  const action = useAction(groupId);
  const newest = useLatest(workflow);
  const drafts = admission.get(groupId);
  const edit = shownEdit(drafts.rule, details);

  const operationId = edit?.submittedOperationId;
  const isConfirmed =
    operationId !== undefined &&
    operation?.state === "confirmed" &&
    operation.request.input.clientOperationId === operationId;
  const isSettled = isConfirmed && details?.joinRule === edit?.value;
  // What was saved is what the next edit begins with, and its operation binds the page no more.
  useEffect(() => {
    if (!isSettled || !edit) return;
    edit.base = edit.value;
    edit.submittedOperationId = undefined;
    touch();
  }, [isSettled, edit, touch]);

  const canChange =
    ready && active && details !== undefined && !readError && canManageGroup(details);
  const blocked = workflow.blocked || (operationId !== undefined && !isConfirmed);
  const busy = workflow.busy || action.busy;
  const enabled =
    instance.capabilities?.groupAdmissionProtocol === 1 &&
    canChange &&
    details.joinRule !== undefined &&
    edit?.groupCreatedAtMs === details.createdAtMs &&
    !busy &&
    !blocked;
  const hasConflict =
    edit !== undefined &&
    details?.joinRule !== undefined &&
    !busy &&
    !blocked &&
    !isSettled &&
    details.joinRule !== edit.base;
  const canSave = enabled && !hasConflict && edit?.value !== undefined && edit.value !== edit.base;

  const change = (next: {
    value?: GroupJoinRule | undefined;
    base?: GroupJoinRule | undefined;
  }) => {
    if (!edit) return;
    drafts.rule = Object.assign(edit, next, { submittedOperationId: undefined });
    touch();
  };
  const settle = (choice: "own" | "current") => {
    const current = details?.joinRule;
    change(choice === "own" ? { base: current } : { base: current, value: current });
    action.setError("");
  };
  const save = () => {
    if (!canSave || !edit) return;
    const { value, base, groupCreatedAtMs } = edit;
    void action.run(
      async () => {
        const fresh = await newest.current.refresh();
        if (!fresh) return false;
        const isUnchanged =
          canManageGroup(fresh) &&
          fresh.createdAtMs === groupCreatedAtMs &&
          fresh.joinRule !== undefined &&
          fresh.joinRule === base &&
          edit.value === value &&
          edit.base === base;
        if (!isUnchanged || value === undefined) {
          action.setError(CHANGED);
          return false;
        }
        const clientOperationId = digest.randomUuid();
        edit.submittedOperationId = clientOperationId;
        touch();
        const input = { groupId, groupCreatedAtMs, clientOperationId, joinRule: value };
        const label = choose("更改入群方式", "Change Join Rule");
        const outcome = await runOperation(newest, { kind: "update-info", input }, label);
        if (outcome === "refused" && edit.submittedOperationId === clientOperationId) {
          // Nothing was sent.
          edit.submittedOperationId = undefined;
          touch();
        }
        return outcome === "confirmed";
      },
      (isSaved) => {
        if (isSaved) action.setNotice("已保存。");
      },
    );
  };

  return {
    ...{ workflow, edit, action, canChange, blocked, busy, enabled, hasConflict, canSave },
    hasReceipt: showGroupAdmissionReceipt(operation, { groupId, operationId, page: "rule" }),
    ...{ change, settle, save },
  };
}

const styles = StyleSheet.create({ save: { marginTop: 20, marginHorizontal: 20 } });
