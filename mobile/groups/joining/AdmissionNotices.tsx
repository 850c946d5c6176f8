import { StyleSheet, Text, View } from "react-native";
import { useLocale } from "../../i18n/LocaleContext";
import { Action } from "../../ui/Action";
import { Feedback } from "../../ui/feedback/feedback";
import { useProduct } from "../../ui/page/productContext";
import { useTheme } from "../../ui/theme/ThemeContext";
import type { NativeGroupWorkflowHandle } from "../workflow/useNativeGroupWorkflow";

/** Why nothing can be sent now. */
export function AdmissionAvailability() {
  const { instance, active, ready } = useProduct();
  const { choose } = useLocale();
  return (
    <>
      {instance.capabilities?.groupAdmissionProtocol === 1 ? null : (
        <Feedback
          inlineNotice={choose(
            "此服务器暂未开放安全入群申请与审核，暂时不能提交操作。",
            "This server has not enabled secure group admission. Changes are unavailable.",
          )}
        />
      )}
      {ready && active ? null : (
        <Feedback
          inlineNotice={choose(
            "连接恢复后可更新状态和提交操作，未发送的说明会保留。",
            "Reconnect to update the status or submit changes. Unsent text is retained.",
          )}
        />
      )}
    </>
  );
}

export function WorkflowReadState({ workflow }: { readonly workflow: NativeGroupWorkflowHandle }) {
  const { active, ready } = useProduct();
  const { choose } = useLocale();
  const { readError, loading, refresh } = workflow;
  if (!readError) return null;
  return (
    <View>
      <Feedback readError={readError} />
      <Action
        title={choose("重新加载群资料", "Reload Group Info")}
        secondary
        disabled={!ready || !active || loading}
        onPress={() => void refresh()}
      />
    </View>
  );
}

export function AdmissionNote({ text }: { readonly text: string }) {
  const theme = useTheme();
  const { textAlign } = useLocale();
  return <Text style={[styles.note, { color: theme.secondary, textAlign }]}>{text}</Text>;
}

const styles = StyleSheet.create({
  note: { marginHorizontal: 20, marginVertical: 12, fontSize: 14, lineHeight: 20 },
});
