import { StyleSheet, Text, View } from "react-native";
import type { AttachmentMessage } from "../../../../core/messages/chatMessage";
import { formatFileSize } from "../../../../core/messages/fileDisplay";
import { useLocale } from "../../../i18n/LocaleContext";
import { IconBadge } from "../../../ui/icons/IconBadge";
import { useBubbleWindowMetric } from "../../../ui/lists/windowMetric";
import { useChatPage } from "../../../ui/page/productContext";
import { useTextsAlone } from "../../../ui/theme/narrowWindow";
import { useTheme } from "../../../ui/theme/ThemeContext";
import { FileName } from "./FileName";

export interface FileCardProps {
  readonly message: AttachmentMessage;
}

/** A file or a recording in a bubble. */
export function FileCard({ message }: FileCardProps) {
  const { user } = useChatPage();
  const theme = useTheme();
  const { t, language, rowDirection, textAlign } = useLocale();
  const windowWidth = useBubbleWindowMetric("width");
  const { attachment, senderId } = message;
  const isOwn = senderId === user.openImUserId;
  const color = isOwn ? theme.outgoingText : theme.text;
  const secondary = isOwn ? theme.outgoingSecondary : theme.secondary;
  const isVoice = attachment.kind === "voice";
  const textsAlone = useTextsAlone();
  const width = Math.min(248, Math.floor(0.62 * windowWidth));
  return (
    <View style={[styles.card, { width, flexDirection: rowDirection }]}>
      {textsAlone ? null : <IconBadge name={isVoice ? "play" : "file"} />}
      <View style={styles.texts}>
        {isVoice ? (
          <Text numberOfLines={2} style={[styles.title, { color, textAlign }]}>
            {t("语音消息")}
          </Text>
        ) : (
          <FileName fileName={attachment.fileName} style={[styles.title, { color }]} />
        )}
        <Text numberOfLines={1} style={[styles.detail, { color: secondary, textAlign }]}>
          {isVoice ? duration(message) : formatFileSize(attachment.byteLength, language)}
        </Text>
      </View>
    </View>
  );
}

/** The same in a cell of a grid. */
export function FileTile({ message }: FileCardProps) {
  const theme = useTheme();
  const { attachment } = message;
  const isVoice = attachment.kind === "voice";
  return (
    <View style={[styles.tile, { backgroundColor: theme.field }]}>
      <IconBadge name={isVoice ? "play" : "file"} />
      {isVoice ? (
        <Text style={[styles.detail, { color: theme.text }]}>{duration(message)}</Text>
      ) : (
        <FileName fileName={attachment.fileName} style={[styles.detail, { color: theme.text }]} />
      )}
    </View>
  );
}

function duration({ attachment }: AttachmentMessage): string {
  return attachment.kind === "voice" ? `${Math.ceil(attachment.durationMs / 1000)} s` : "";
}

const styles = StyleSheet.create({
  card: { maxWidth: "100%", minHeight: 48, alignItems: "center", gap: 12 },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  title: { fontSize: 15, lineHeight: 20, fontWeight: "500" },
  detail: { fontSize: 13, lineHeight: 18, fontVariant: ["tabular-nums"] },
  tile: { flex: 1, alignItems: "center", justifyContent: "center", gap: 6, padding: 8 },
});
