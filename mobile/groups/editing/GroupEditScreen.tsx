import { ScrollView, StyleSheet, Text, View } from "react-native";
import { MAX_ANNOUNCEMENT_LENGTH } from "../../../core/kernel/limits";
import { groupInfoDirty } from "../../../core/social/workflows/groupDraftRules";
import { useLocale } from "../../i18n/LocaleContext";
import { Action } from "../../ui/Action";
import { Field } from "../../ui/Field";
import { Feedback } from "../../ui/feedback/feedback";
import { Header } from "../../ui/Header";
import { HeaderButton } from "../../ui/HeaderButton";
import { useProduct } from "../../ui/page/productContext";
import { Row } from "../../ui/Row";
import { Section } from "../../ui/Section";
import { s } from "../../ui/theme/styles";
import { useTheme } from "../../ui/theme/ThemeContext";
import { WorkflowFeedback } from "../WorkflowFeedback";
import { useGroupInfoEdit } from "./useGroupInfoEdit";

const MAX_NAME = 128;

/** The group's name and announcement. */
export function GroupEditScreen({ groupId }: { readonly groupId: string }) {
  const { back } = useProduct();
  const { choose, textAlign } = useLocale();
  const theme = useTheme();
  const edit = useGroupInfoEdit(groupId);
  const { workflow, preparation, draft, details, isEditable, hasConflict } = edit;
  const note = [styles.note, { color: theme.secondary, textAlign }];
  return (
    <View style={s.screen}>
      <Header
        title={choose("编辑群资料", "Edit Group Info")}
        literalTitle
        back={back}
        right={
          <HeaderButton
            title="保存"
            disabled={!isEditable || !groupInfoDirty(draft) || hasConflict}
            onPress={edit.save}
          />
        }
      />
      <ScrollView
        contentContainerStyle={s.listContent}
        keyboardShouldPersistTaps="handled"
        keyboardDismissMode="on-drag"
      >
        <WorkflowFeedback
          workflow={workflow}
          preparation={preparation}
          receiptVisible={edit.isReceiptVisible}
        />
        {draft ? (
          <View style={styles.form}>
            {edit.isAwaitingReview ? (
              <>
                <Text style={note}>
                  {choose(
                    "请先核对这份编辑对应的操作与当前群资料，再明确继续。文字会保留。",
                    "Review this draft’s operation and the current group info before starting a new intent. Your text is kept.",
                  )}
                </Text>
                <Action
                  title={choose("继续编辑", "Continue Editing")}
                  secondary
                  disabled={!edit.isGateOpen}
                  onPress={() => edit.change({})}
                />
              </>
            ) : null}
            <Field
              label={choose("群名称", "Group Name")}
              value={draft.name}
              onChangeText={(name) => edit.change({ name })}
              maxLength={MAX_NAME}
              editable={edit.canWrite}
            />
            <Field
              label={choose("群公告", "Announcement")}
              value={draft.announcement}
              onChangeText={(announcement) => edit.change({ announcement })}
              multiline
              maxLength={MAX_ANNOUNCEMENT_LENGTH}
              editable={edit.canWrite}
              style={styles.announcement}
            />
            <Text style={note}>
              {choose(
                "公告 {value0}/16384 字。留空并保存可清除公告；只保存已修改的字段。",
                "Announcement {value0}/16384 characters. Save an empty announcement to clear it. Only edited fields are saved.",
                { value0: draft.announcement.length },
              )}
            </Text>
          </View>
        ) : null}
        {edit.hasServerChanged && details ? (
          <>
            <Feedback
              readError={choose(
                "群资料已有更新，请选择如何继续。",
                "Group info has changed. Choose how to continue.",
              )}
            />
            <Section>
              <Row
                title={details.name}
                literalTitle
                subtitle={details.announcement || choose("暂无公告", "No announcement")}
                literalSubtitle
              />
            </Section>
            <Action
              title={choose("保留我的编辑", "Keep My Changes")}
              secondary
              disabled={!isEditable}
              onPress={edit.keepOwn}
            />
            <Action
              title={choose("使用服务器版本", "Use Server Version")}
              secondary
              disabled={!isEditable}
              onPress={edit.takeServers}
            />
          </>
        ) : null}
        {draft ? (
          <Text style={[note, styles.form]}>
            {choose("返回会保留未提交的编辑。", "Going back keeps your unsaved changes.")}
          </Text>
        ) : null}
      </ScrollView>
    </View>
  );
}

const styles = StyleSheet.create({
  form: { marginTop: 16, marginHorizontal: 20, gap: 16 },
  note: { fontSize: 13, lineHeight: 19 },
  announcement: { minHeight: 160 },
});
