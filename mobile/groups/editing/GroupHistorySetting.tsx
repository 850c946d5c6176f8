import { useLayoutEffect, useMemo, useRef } from "react";
import { StyleSheet, View } from "react-native";
import { groupHistoryChoices } from "../../../core/social/groupHistoryRecords";
import type { GroupDetails } from "../../../core/social/groupRecords";
import { GroupHistoryEditor } from "../../../core/social/workflows/GroupHistoryEditor";
import { useLocale } from "../../i18n/LocaleContext";
import { Action } from "../../ui/Action";
import { Field } from "../../ui/Field";
import { Feedback } from "../../ui/feedback/feedback";
import { useProduct } from "../../ui/page/productContext";
import { useStore } from "../../ui/page/useStore";
import { Row } from "../../ui/Row";
import { Section } from "../../ui/Section";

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

/**
 * What new members of the group may read. It is read on each visit of the page, and no event of a group changes it:
 * what the person chooses or types stays until it is saved, or the page is left.
 */
function useHistorySetting({ id, createdAtMs }: GroupDetails) {
  const { api, snapshot, active, ready } = useProduct();
  const { generation } = snapshot;
  // Another sign-in, or a group made anew, has another setting.
  const editor = useMemo(
    () => new GroupHistoryEditor(api, id, createdAtMs),
    [api, id, createdAtMs, generation],
  );
  const state = useStore(editor);
  const read = useRef<GroupHistoryEditor>(undefined);
  // Both before anybody can choose there: the reading would take the choice back.
  useLayoutEffect(() => {
    if (!active) return;
    return () => {
      editor.stop();
      read.current = undefined;
    };
  }, [editor, active]);
  useLayoutEffect(() => {
    if (!active || !ready) return;
    // The connection was away: only what could not be read is read again.
    if (read.current === editor && editor.snapshot.problem !== "read") return;
    read.current = editor;
    void editor.load();
  }, [editor, active, ready]);
  const disabled = !active || !ready || state.busy || state.problem !== undefined;
  return { editor, state, disabled };
}

const styles = StyleSheet.create({ form: { padding: 16, gap: 14 } });
