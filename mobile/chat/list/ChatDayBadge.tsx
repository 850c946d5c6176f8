import { memo } from "react";
import { Pressable, StyleSheet } from "react-native";
import { useLocale } from "../../i18n/LocaleContext";
import { useVisibleKey } from "../../ui/lists/rowVisibility";
import type { VisibleKeyStore } from "../../ui/lists/VisibleKeyStore";
import { useToday } from "../../ui/page/useToday";
import type { DayRow } from "../state/rowKinds";
import { chatCalendar } from "./chatCalendar";
import { TimelineBadge } from "./TimelineBadge";

/** In the store while the badge at the top would cover a notice. */
export const COVERED_STICKY_DATE = "covered-sticky-date";

export interface ChatDayBadgeProps {
  readonly day: DayRow;
  /** Drawn as the one that stays at the top. */
  readonly pinned: boolean;
  /** Holds the key of the one badge that is hidden: of two copies of a day only one shows. */
  readonly store: VisibleKeyStore;
  readonly onOpen: (dayStart: number) => void;
}

export const ChatDayBadge = memo(function ChatDayBadge({
  day,
  pinned,
  store,
  onOpen,
}: ChatDayBadgeProps) {
  const { language } = useLocale();
  const hidden = useVisibleKey(store, pinned ? COVERED_STICKY_DATE : day.clientMsgId);
  const isThisYear = new Date(day.sentAtMs).getFullYear() === new Date(useToday()).getFullYear();
  const text = chatCalendar(language)[isThisYear ? "day" : "yearDay"].format(day.sentAtMs);
  return (
    <Pressable
      role="button"
      aria-label={text}
      aria-hidden={hidden}
      tabIndex={hidden ? -1 : 0}
      importantForAccessibility={hidden ? "no-hide-descendants" : "auto"}
      onPress={() => onOpen(day.sentAtMs)}
      style={[styles.day, hidden && styles.hidden]}
    >
      <TimelineBadge text={text} />
    </Pressable>
  );
});

const styles = StyleSheet.create({
  day: { alignSelf: "center", paddingVertical: 4 },
  hidden: { opacity: 0, pointerEvents: "none" },
});
