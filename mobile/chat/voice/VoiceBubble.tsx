import type { ReactNode } from "react";
import { Text } from "react-native";
import type { AttachmentMessage } from "../../../core/index";
import { useLocale } from "../../i18n/LocaleContext";
import { useChatPage } from "../../ui/page/productContext";
import { useTheme } from "../../ui/theme/ThemeContext";
import type { MediaDraft } from "../state/NativeMediaDraftStore";

export interface VoiceBubbleProps {
  /** A voice message, or else the draft of an own one on its way. */
  readonly message?: AttachmentMessage | undefined;
  readonly draft?: MediaDraft | undefined;
  readonly rowId: string;
  /** Media of this chat may be read now. */
  readonly allowed: boolean;
  readonly onLongPress: () => void;
  /** The time and the receipt of the row. */
  readonly footer: ReactNode;
}

/** A voice message, as the line of text that names it. */
export function VoiceBubble({ message, footer }: VoiceBubbleProps) {
  const { user } = useChatPage();
  const theme = useTheme();
  const { choose, textAlign } = useLocale();
  const isOwn = !message || message.senderId === user.openImUserId;
  const color = isOwn ? theme.outgoingText : theme.text;
  return (
    <>
      <Text style={{ color, textAlign }}>{choose("语音消息", "Voice message")}</Text>
      {footer}
    </>
  );
}
