import { StyleSheet, View } from "react-native";
import { groupHistoryChoices } from "../../../core/social/groupHistoryRecords";
import type { GroupDetails } from "../../../core/social/groupRecords";
import { useLocale } from "../../i18n/LocaleContext";
import { Action } from "../../ui/Action";
import { Field } from "../../ui/Field";
import { Feedback } from "../../ui/feedback/feedback";
import { Row } from "../../ui/Row";
import { Section } from "../../ui/Section";
import { useHistorySetting } from "./useHistorySetting";

export interface GroupHistorySettingProps {
  readonly details: GroupDetails;
}

/** How much of the group's earlier history a new member may read. */
export function GroupHistorySetting({ details }: GroupHistorySettingProps) {
  const { choose } = useLocale();
  const { editor, state, disabled } = useHistorySetting(details);
  const { draft, problem, saved, busy } = state;
  return (
    <Section
      title={choose("新成员可见的历史消息", "Chat history for new members")}
      literalTitle
      footer={choose(
        "仅对保存后加入本群的成员生效。",
        "Applies only to members who join after you save.",
      )}
    >
      {draft
        ? groupHistoryChoices.map(({ mode, chinese, english }) => (
            <Row
              key={mode}
              title={choose(chinese, english)}
              literalTitle
              selected={draft.mode === mode}
              disabled={disabled}
              onPress={() => editor.choose(mode)}
            />
          ))
        : null}
      {draft ? (
        <View style={styles.form}>
          {draft.mode === "since" ? (
            <Field
              label={choose("起始日期（UTC，含当日）", "Start date (UTC, inclusive)")}
              placeholder="YYYY-MM-DD"
              value={draft.date}
              onChangeText={(date) => editor.edit({ mode: "since", date })}
              autoCapitalize="none"
              maxLength={10}
              editable={!disabled}
            />
          ) : null}
          <Action
            title="保存"
            disabled={disabled || !editor.canSave}
            onPress={() => void editor.save()}
          />
        </View>
      ) : null}
      <Feedback
        success
        busy={busy}
        notice={saved ? choose("保存成功", "Saved") : undefined}
        readError={
          problem === "read"
            ? choose(
                "无法读取本群的历史消息设置。",
                "Could not load the history settings for this group.",
              )
            : undefined
        }
        inlineNotice={
          problem === "save"
            ? choose(
                "保存结果未确认，请重新读取。",
                "The save result is unconfirmed. Reload to check.",
              )
            : undefined
        }
        onRetry={problem ? () => void editor.load() : undefined}
      />
    </Section>
  );
}

const styles = StyleSheet.create({ form: { padding: 16, gap: 14 } });
