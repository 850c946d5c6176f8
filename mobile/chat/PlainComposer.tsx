import { useSyncExternalStore } from "react";
import { StyleSheet, TextInput, View } from "react-native";
import { useLocale } from "../i18n/LocaleContext";
import { HeaderButton } from "../ui/HeaderButton";
import { useTheme } from "../ui/ThemeContext";
import type { ComposerEvents } from "./ChatSending";
import type { NativeDraftStore } from "./NativeDraftStore";

interface Props {
  readonly drafts: NativeDraftStore;
  readonly canSend: boolean;
  readonly events: ComposerEvents;
  readonly input: (input: TextInput | null) => void;
}

export function PlainComposer({ drafts, canSend, events, input }: Props) {
  const theme = useTheme();
  const { choose } = useLocale();
  const draft = useSyncExternalStore(drafts.subscribe, drafts.getSnapshot, drafts.getSnapshot);
  return (
    <View style={[styles.dock, { backgroundColor: theme.surface }]}>
      <TextInput
        ref={input}
        multiline
        aria-label={choose("消息", "Message")}
        placeholder={choose("输入消息…", "Type a message…")}
        value={draft.text}
        onChangeText={drafts.setText}
        style={[styles.field, { color: theme.text }]}
      />
      <HeaderButton
        title="发送消息"
        icon="send"
        disabled={!canSend || !draft.text.trim() || draft.pending !== undefined}
        onPress={() => events.current?.send()}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  dock: { position: "absolute", left: 0, right: 0, bottom: 0, flexDirection: "row", padding: 8 },
  field: { flex: 1, minHeight: 44, padding: 10 },
});
