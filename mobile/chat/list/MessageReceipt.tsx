import { memo } from "react";
import { Pressable, View } from "react-native";
import type { AccountLanguage } from "../../../core/kernel/languages";
import { useLocale } from "../../i18n/LocaleContext";
import { usePrompt } from "../../ui/feedback/prompt";
import { lineIconSource } from "../../ui/icons/iconSources";
import { NativeIcon } from "../../ui/icons/NativeIcon";
import { NativeImage } from "../../ui/icons/NativeImage";
import { useBubbleWindowMetric } from "../../ui/lists/windowMetric";
import { useStore } from "../../ui/page/useStore";
import { decoration } from "../../ui/theme/hidden";
import { useTheme } from "../../ui/theme/ThemeContext";
import type { ChatCell } from "../state/chatCellSource";
import type { ChatItem } from "../state/rowKinds";
import { SEND_STATUS_LABELS } from "./sendStatusLabels";

export interface NativeMessageReceiptProps {
  readonly source: ChatCell;
  /** In a group nobody's reading is told. */
  readonly group: boolean;
  readonly color: string;
  /** Holding the mark is holding its message. */
  readonly onHold: () => void;
}

/** A finger opens the menu of a message after this time. */
export const HOLD_MS = 260;
/** The text stands right above. */
const BESIDE_TEXT = { left: 4, right: 10, bottom: 10 };

/** Tells how far an own message came. It follows its message by itself: the row need not redraw. */
export const NativeMessageReceipt = memo(function NativeMessageReceipt({
  source,
  group,
  color,
  onHold,
}: NativeMessageReceiptProps) {
  const message = useStore(source, source.get);
  const theme = useTheme();
  const { t, choose, language } = useLocale();
  const prompt = usePrompt();
  const size = 15 * useBubbleWindowMetric("fontScale");
  const { status } = message;

  if (status !== "server-confirmed") {
    const failed = status === "failed";
    return (
      <View
        role="img"
        aria-label={t(SEND_STATUS_LABELS[status])}
        // Red can hardly be told from the colour of some bubbles.
        style={failed && { backgroundColor: theme.surface, borderRadius: size }}
      >
        <NativeIcon
          name={failed ? "alert" : "clock"}
          size={size}
          color={failed ? theme.danger : color}
        />
      </View>
    );
  }
  if (group || !("isRead" in message) || !message.isRead) {
    return (
      <View role="img" aria-label={choose("已发送", "Sent")}>
        <ReceiptCheck read={false} color={color} size={size} />
      </View>
    );
  }
  const tellTime = () => {
    const time = readTime(message, language);
    prompt(choose("已读时间", "Read Time"), time ?? choose("时间未记录", "Time was not recorded"));
  };
  return (
    <Pressable
      role="button"
      aria-label={choose("已读，点按查看时间", "Read. Tap for the read time.")}
      hitSlop={BESIDE_TEXT}
      onPress={tellTime}
      delayLongPress={HOLD_MS}
      onLongPress={onHold}
    >
      <ReceiptCheck read color={color} size={size} />
    </Pressable>
  );
});

function readTime(message: ChatItem, language: AccountLanguage): string | undefined {
  if (!("readAtMs" in message) || !message.readAtMs) return undefined;
  return new Date(message.readAtMs).toLocaleString(language, {
    year: "numeric",
    month: "numeric",
    day: "numeric",
    hour: "numeric",
    minute: "numeric",
    second: "numeric",
  });
}

const SINGLE = '<polyline points="20 6 9 17 4 12"/>';
const DOUBLE = '<polyline points="18 6 7 17 2 12"/><polyline points="22 10 14.5 17.5 13 16"/>';

interface ReceiptCheckProps {
  /** Two ticks in place of one. */
  readonly read: boolean;
  readonly color: string;
  readonly size: number;
}

const ReceiptCheck = memo(function ReceiptCheck({ read, color, size }: ReceiptCheckProps) {
  return (
    <View {...decoration}>
      <NativeImage
        source={lineIconSource(read ? DOUBLE : SINGLE, 2, size, color)}
        style={{ width: size, height: size }}
        memoryCache
      />
    </View>
  );
});
