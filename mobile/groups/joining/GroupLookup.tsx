import { useState } from "react";
import { StyleSheet, View } from "react-native";
import { bilingual } from "../../../core/i18n/localizedText";
import { typedGroupId } from "../../../core/social/createGroupInput";
import { useLocale } from "../../i18n/LocaleContext";
import { Action } from "../../ui/Action";
import { Field } from "../../ui/Field";
import { Feedback } from "../../ui/feedback/feedback";
import { useProduct } from "../../ui/page/productContext";
import { useAction } from "../../ui/page/useAction";
import { useNativeGroupDrafts } from "../workflow/NativeGroupWorkflowProvider";

const MAX_ID_LENGTH = 256;

const INVALID = bilingual(
  "请输入完整群号，最多 256 个字符。",
  "Enter the full group ID, up to 256 characters.",
);

/** Finds a group of the server by its full id. */
export function GroupLookup() {
  const { active, ready, push } = useProduct();
  const { choose } = useLocale();
  const { admission, touch } = useNativeGroupDrafts();
  const action = useAction();
  const [text, setText] = useState(admission.search);
  const isOpen = active && ready && !action.busy;

  const edit = (typed: string) => {
    setText(typed);
    admission.search = typed;
    admission.targetId = undefined;
    admission.invitation = undefined;
    touch();
    action.setError("");
  };
  const find = () => {
    if (!isOpen) return;
    const groupId = typedGroupId(text);
    if (groupId === "" || groupId.length > MAX_ID_LENGTH) {
      action.setError(INVALID);
      return;
    }
    action.setError("");
    admission.search = text;
    admission.targetId = groupId;
    touch();
    push({ kind: "group-match", groupId });
  };
  return (
    <View style={styles.form}>
      <Field
        label={choose("完整群号", "Full Group ID")}
        placeholder={choose("输入当前服务器的完整群号", "Enter a full group ID on this server")}
        value={text}
        onChangeText={edit}
        autoCapitalize="none"
        maxLength={MAX_ID_LENGTH}
        returnKeyType="search"
        onSubmitEditing={find}
        editable={!action.busy}
      />
      <Action
        title={choose("查找群聊", "Find Group")}
        disabled={!isOpen || text.trim() === ""}
        onPress={find}
      />
      <Feedback {...action} />
    </View>
  );
}

const styles = StyleSheet.create({ form: { marginTop: 20, marginHorizontal: 20, gap: 16 } });
