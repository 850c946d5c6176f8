import { Pressable, StyleSheet, Text } from "react-native";
import type { AttachmentMessage, ImageMessage } from "../../../../core/index";
import { useLocale } from "../../../i18n/LocaleContext";
import { useChatPage } from "../../../ui/page/productContext";
import { messageText } from "../../../ui/page/texts";
import { useTheme } from "../../../ui/theme/ThemeContext";

export interface MediaBubbleProps {
  readonly message: ImageMessage | AttachmentMessage;
  /** On the screen now. */
  readonly visible: boolean;
  /** Media of this chat may be read now. */
  readonly allowed: boolean;
  /** Opens the viewer. */
  readonly onOpen?: (() => void) | undefined;
  readonly onLongPress?: (() => void) | undefined;
  readonly inMessageBubble?: boolean;
  /** Fills a cell of a grid. */
  readonly tile?: boolean;
}

/** A message with media, as the line of text that names it. */
export function MediaBubble({ message, onLongPress }: MediaBubbleProps) {
  const { user } = useChatPage();
  const theme = useTheme();
  const { language, textAlign } = useLocale();
  const color = message.senderId === user.openImUserId ? theme.outgoingText : theme.text;
  return (
    <Pressable delayLongPress={400} onLongPress={onLongPress} style={styles.box}>
      <Text style={[styles.text, { color, textAlign }]}>{messageText(message, language)}</Text>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  box: { minWidth: 120, minHeight: 48, justifyContent: "center" },
  text: { fontSize: 15, lineHeight: 21 },
});
