import { StyleSheet, Text, View } from "react-native";
import { shortMessageText } from "../../../core/i18n/messageTexts";
import type { ReplyReference } from "../../../core/messages/replyReference";
import { useLocale } from "../../i18n/LocaleContext";
import { HeaderButton } from "../../ui/HeaderButton";
import { useTextsAlone } from "../../ui/theme/narrowWindow";
import { useTheme } from "../../ui/theme/ThemeContext";
import { ChatGlassPill } from "./GlassPill";

export interface ReplyBarProps {
  readonly reply: ReplyReference;
  readonly onCancel: () => void;
}

/** The message that the draft answers. */
export function ReplyBar({ reply, onCancel }: ReplyBarProps) {
  const theme = useTheme();
  const textsAlone = useTextsAlone();
  const { choose, language, t, rowDirection, textAlign } = useLocale();
  const name = reply.senderName || choose("消息", "Message");
  return (
    <ChatGlassPill radius={18} style={[styles.bar, { flexDirection: rowDirection }]}>
      <View style={[styles.line, { backgroundColor: theme.accentText }]} />
      <View style={styles.texts}>
        <Text
          numberOfLines={textsAlone ? 2 : 1}
          style={[styles.title, { color: theme.accentText, textAlign }]}
        >
          {choose("回复 {value0}", "Reply to {value0}", { value0: name })}
        </Text>
        <Text numberOfLines={1} style={[styles.quoted, { color: theme.secondary, textAlign }]}>
          {reply.state === "available" ? shortMessageText(reply.text, language) : t("原消息不可用")}
        </Text>
      </View>
      <HeaderButton title="取消" icon="close" color={theme.secondary} onPress={onCancel} />
    </ChatGlassPill>
  );
}

const styles = StyleSheet.create({
  bar: { minHeight: 48, paddingHorizontal: 12, alignItems: "center", gap: 10 },
  line: { width: 2, height: 32, borderRadius: 1 },
  texts: { flex: 1, minWidth: 0 },
  title: { fontSize: 13, lineHeight: 18, fontWeight: "600" },
  quoted: { fontSize: 13, lineHeight: 18 },
});
