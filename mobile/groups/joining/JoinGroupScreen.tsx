import { ScrollView, StyleSheet, Text, View } from "react-native";
import { renderLocalizedText } from "../../../core/i18n/localizedText";
import { showGroupAdmissionReceipt } from "../../../core/social/workflows/groupReceiptVisibility";
import { useLocale } from "../../i18n/LocaleContext";
import { Action } from "../../ui/Action";
import { Avatar } from "../../ui/Avatar";
import { Feedback } from "../../ui/feedback/feedback";
import { Header } from "../../ui/Header";
import { HeaderButton } from "../../ui/HeaderButton";
import { PullToRefresh } from "../../ui/lists/refresh";
import { useProduct } from "../../ui/page/productContext";
import { Row } from "../../ui/Row";
import { Section } from "../../ui/Section";
import { s } from "../../ui/theme/styles";
import { useTheme } from "../../ui/theme/ThemeContext";
import { UnbrokenText } from "../../ui/theme/UnbrokenText";
import { AdmissionAvailability, WorkflowReadState } from "./AdmissionNotices";
import { AdmissionOperationState } from "./AdmissionOperationState";
import { APPLICATION_LABELS, JOIN_RULES } from "./admissionTexts";
import { GroupLookup } from "./GroupLookup";
import { isClosed } from "./joinRules";
import { MessageField } from "./MessageField";
import { type JoinGroup, useJoinGroup } from "./useJoinGroup";

/** The way into a group: found by its id, or already known. */
export function JoinGroupScreen({ groupId }: { readonly groupId?: string }) {
  const { push, back } = useProduct();
  const { choose } = useLocale();
  return (
    <View style={s.screen}>
      <Header
        title={
          groupId === undefined ? choose("加入群聊", "Join Group") : choose("群资料", "Group Info")
        }
        literalTitle
        back={back}
        right={
          <HeaderButton
            title={choose("我的申请", "Requests")}
            onPress={() => push({ kind: "group-applications", direction: "outgoing" })}
          />
        }
      />
      {groupId === undefined ? (
        <ScrollView contentContainerStyle={s.listContent} keyboardShouldPersistTaps="handled">
          <GroupLookup />
          <AdmissionAvailability />
        </ScrollView>
      ) : (
        <GroupMatch key={groupId} groupId={groupId} />
      )}
    </View>
  );
}

function GroupMatch({ groupId }: { readonly groupId: string }) {
  const { active, ready } = useProduct();
  const { choose } = useLocale();
  const join = useJoinGroup(groupId);
  const { workflow, draft, action, details, hasChanged } = join;
  const { joinOperationId } = draft;
  return (
    <ScrollView
      contentContainerStyle={s.listContent}
      keyboardShouldPersistTaps="handled"
      refreshControl={
        <PullToRefresh
          onRefresh={join.refresh}
          disabled={!ready || !active || join.busy || workflow.loading}
        />
      }
    >
      <AdmissionAvailability />
      <Feedback {...action} />
      {hasChanged ? (
        <Feedback
          readError={
            joinOperationId === undefined
              ? choose("群邀请已失效。", "This group invitation is no longer valid.")
              : choose(
                  "原入群申请对应的群组已变化，请先核对原操作。",
                  "The group has changed since the original join request. Check the original operation first.",
                )
          }
        />
      ) : null}
      <WorkflowReadState workflow={workflow} />
      {details ? (
        <>
          <GroupFacts join={join} groupId={groupId} />
          <LatestRequest join={join} groupId={groupId} />
          {details.membership === "joined" ? (
            <View style={styles.form}>
              <Action
                title={choose("打开群聊", "Open Group Chat")}
                disabled={!join.isReadable || join.busy}
                onPress={join.openGroupChat}
              />
            </View>
          ) : (
            <JoinForm join={join} />
          )}
        </>
      ) : null}
      <AdmissionOperationState
        workflow={workflow}
        operationId={joinOperationId}
        receipt={showGroupAdmissionReceipt(workflow.operation, {
          groupId,
          operationId: joinOperationId,
          page: "join",
        })}
        onContinue={join.continueJoin}
      />
    </ScrollView>
  );
}

interface JoinPartProps {
  readonly join: JoinGroup;
  readonly groupId: string;
}

function GroupFacts({ join: { details, isReadable }, groupId }: JoinPartProps) {
  const { instance } = useProduct();
  const { choose, language } = useLocale();
  const theme = useTheme();
  if (!details) return null;
  const rule = JOIN_RULES.find((known) => known.rule === details.joinRule);
  const membership =
    details.membership === "joined"
      ? choose("已在群内", "Member")
      : choose("尚未加入", "Not a Member");
  const facts = [
    [choose("当前服务器", "Current Server"), instance.name],
    [choose("群号", "Group ID"), groupId],
    [
      choose("入群方式", "Join Rule"),
      rule
        ? renderLocalizedText(rule.title, language)
        : choose("入群方式待确认", "Join Rule Unverified"),
    ],
    [
      choose("当前成员关系", "Current Membership"),
      isReadable ? membership : choose("待核对", "Unverified"),
    ],
    [choose("群公告", "Announcement"), details.announcement],
  ] as const;
  return (
    <>
      <View style={styles.group}>
        <Avatar name={details.name} identity={details.id} size={80} />
        <UnbrokenText
          role="heading"
          aria-level={2}
          style={[s.profileName, styles.name, { color: theme.text }]}
        >
          {details.name}
        </UnbrokenText>
        <Text style={{ color: theme.secondary }}>
          {choose("{value0} 名成员", "{value0} members", { value0: details.memberCount })}
        </Text>
      </View>
      <Section title={choose("群资料", "Group Info")} literalTitle>
        {facts
          .filter(([, value]) => value)
          .map(([title, value]) => (
            <Row key={title} title={title} literalTitle subtitle={value} literalSubtitle />
          ))}
      </Section>
    </>
  );
}

function LatestRequest({ join: { own, draft, workflow }, groupId }: JoinPartProps) {
  const { user, active, ready, push } = useProduct();
  const { choose, language } = useLocale();
  const { value, loading, error, refresh } = own;
  return (
    <>
      {error ? (
        <>
          <Feedback readError={error} />
          <Action
            title={choose("重新加载我的申请", "Reload My Request")}
            secondary
            disabled={!ready || !active || loading}
            onPress={() => void refresh()}
          />
        </>
      ) : null}
      {value ? (
        <Section title={choose("最近申请", "Latest Request")} literalTitle>
          <Row
            title={renderLocalizedText(APPLICATION_LABELS[value.status], language)}
            literalTitle
            subtitle={
              value.requestId
                ? choose(
                    "申请状态与当前成员关系分别核对。",
                    "Request status and current membership are checked separately.",
                  )
                : choose(
                    "这是旧申请；重新提交后才能安全审核。",
                    "This is a legacy request. Submit a new request for review.",
                  )
            }
            literalSubtitle
            onPress={() => {
              draft.review = value;
              workflow.touch();
              push({ kind: "group-application", groupId, applicantUserId: user.openImUserId });
            }}
          />
        </Section>
      ) : null}
    </>
  );
}

function JoinForm({ join }: { readonly join: JoinGroup }) {
  const { choose } = useLocale();
  const { details, draft, own, waits, blocked } = join;
  if (!details) return null;
  const isEditable =
    join.isAvailable && own.value !== undefined && !own.error && !join.busy && !blocked && !waits;
  return (
    <>
      <MessageField
        label={choose("申请说明（可选）", "Request Message (Optional)")}
        value={draft.message}
        onChange={join.editMessage}
        editable={isEditable}
      />
      {waits ? (
        <Feedback
          inlineNotice={choose(
            "申请正在等待审核，无需重复提交。",
            "Your request is awaiting approval. There is no need to submit it again.",
          )}
        />
      ) : null}
      {details.joinRule === undefined ? (
        <Feedback
          inlineNotice={choose(
            "入群方式尚未确认，暂时不能提交。",
            "The join rule is unverified. Submission is unavailable.",
          )}
        />
      ) : null}
      {isClosed(details) ? (
        <Feedback
          inlineNotice={choose(
            "当前群已停用，不能申请加入。",
            "This group is unavailable and cannot be joined.",
          )}
        />
      ) : null}
      <View style={styles.form}>
        <Action
          title={
            details.joinRule === "direct"
              ? choose("加入群聊", "Join Group")
              : choose("提交入群申请", "Send Join Request")
          }
          disabled={!join.canSubmit}
          working={join.busy}
          onPress={join.prepareJoin}
        />
      </View>
    </>
  );
}

const styles = StyleSheet.create({
  group: { alignItems: "center", paddingHorizontal: 24, paddingTop: 20, gap: 6 },
  name: { marginTop: 6 },
  form: { marginTop: 16, marginHorizontal: 20 },
});
