import { useSyncExternalStore } from "react";
import { StyleSheet, Text, View } from "react-native";
import { useLocale } from "../../i18n/LocaleContext";
import { Action } from "../../ui/Action";
import { useTheme } from "../../ui/ThemeContext";
import type { NativeDraftStore } from "../NativeDraftStore";

export interface DraftRecoveryNoticeProps {
  readonly drafts: NativeDraftStore;
  readonly onRestore: () => void;
}

/** Tells of texts that could not be sent, and gives them back one by one. */
export function DraftRecoveryNotice({ drafts, onRestore }: DraftRecoveryNoticeProps) {
  const theme = useTheme();
  const { choose, textAlign } = useLocale();
  const { getSnapshot, subscribe } = drafts;
  const { text, reply, recoveries } = useSyncExternalStore(subscribe, getSnapshot, getSnapshot);
  if (recoveries.length === 0) return null;
  return (
    <View style={[styles.notice, { backgroundColor: theme.surface }]}>
      <Text aria-live="polite" style={[styles.text, { color: theme.text, textAlign }]}>
        {choose(
          "有 {value0} 条未发出的草稿；当前文字发送或清空后可恢复。",
          "{value0} unsent drafts. Send or clear your current text to restore one.",
          { value0: recoveries.length },
        )}
      </Text>
      <Action
        title="恢复未发送草稿"
        secondary
        disabled={text !== "" || reply !== undefined}
        onPress={onRestore}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  notice: { paddingHorizontal: 16, paddingVertical: 10, gap: 8 },
  text: { fontSize: 14, lineHeight: 20 },
});
