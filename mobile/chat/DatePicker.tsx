import { useEffect, useEffectEvent, useMemo, useState } from "react";
import { Pressable, StyleSheet, Text, View } from "react-native";
import { localDayBounds } from "../../core/i18n/messageTime";
import type { ChatMessage, TimedMessage } from "../../core/messages/chatMessage";
import { useLocale } from "../i18n/LocaleContext";
import { Action } from "../ui/Action";
import { DialogWindow } from "../ui/feedback/DialogWindow";
import { FeedbackCard } from "../ui/feedback/FeedbackCard";
import { useTextsAlone } from "../ui/theme/narrowWindow";
import { s } from "../ui/theme/styles";
import { useTheme } from "../ui/theme/ThemeContext";
import { UnbrokenText } from "../ui/theme/UnbrokenText";
import { loadedChatDays } from "./list/chatCalendar";
import { monthGrid, monthStart, pickerCalendar, weekdayNames } from "./monthGrid";
import type { ChatHistory } from "./state/ChatHistory";
import type { ChatState } from "./state/chatState";
import type { ChatTimeline } from "./state/chatTimeline";
import type { ChatDateActions } from "./useChatDates";

export interface ChatDatesProps {
  readonly state: ChatState;
  readonly messages: readonly ChatMessage[];
  readonly timeline: ChatTimeline;
  readonly history: ChatHistory;
  readonly dates: ChatDateActions;
}

/** The calendar over the chat, while it is open. */
export function ChatDates({ state, messages, timeline, history, dates }: ChatDatesProps) {
  const { choose } = useLocale();
  const { picker, olderCursor, historyInitialized, bridging } = state;
  if (!picker) return null;
  // The timeline knows its days already, unless it shows something else than the whole chat.
  const isWholeChat = timeline.messages === messages;
  return (
    <ChatDatePicker
      initial={picker.day}
      messages={isWholeChat ? timeline.rows : messages}
      dateHeaders={isWholeChat ? timeline.stickyHeaderIndices : undefined}
      hasEarlierHistory={olderCursor !== undefined}
      canLoad={historyInitialized && !bridging}
      busy={picker.busy}
      notice={
        picker.failed
          ? choose("历史消息加载失败，请重试。", "History could not load. Please try again.")
          : ""
      }
      onSelect={dates.jump}
      onMonthChange={history.loadUntil}
      close={dates.close}
    />
  );
}

interface ChatDatePickerProps {
  /** Local midnight of the day that opened it. */
  readonly initial: number;
  /** The timeline with its day rows, or plain messages without `dateHeaders`. */
  readonly messages: readonly TimedMessage[];
  readonly dateHeaders?: readonly number[] | undefined;
  readonly hasEarlierHistory: boolean;
  /** Not while the chat reads what it missed: a month is loaded after that. */
  readonly canLoad: boolean;
  readonly busy: boolean;
  readonly notice: string;
  readonly onSelect: (dayStart: number) => void;
  readonly onMonthChange: (monthStart: number) => void;
  readonly close: () => void;
}

/** A month of the chat: days with loaded messages can be gone to. */
function ChatDatePicker(props: ChatDatePickerProps) {
  const { initial, messages, dateHeaders, hasEarlierHistory, busy, notice, onMonthChange } = props;
  const theme = useTheme();
  const { choose, language, rowDirection, rtl } = useLocale();
  const [month, setMonth] = useState(() => monthStart(initial));
  const tellMonth = useEffectEvent(onMonthChange);
  useEffect(() => {
    if (props.canLoad) tellMonth(month);
  }, [month, props.canLoad]);

  const { activeDays, minLoadedDay } = useMemo(
    () => loadedChatDays(messages, dateHeaders),
    [messages, dateHeaders],
  );
  const today = localDayBounds(Date.now()).start;
  const nextMonth = monthStart(month, 1);
  const textsAlone = useTextsAlone();
  const calendar = pickerCalendar(language);
  const hasPrevious = hasEarlierHistory || (minLoadedDay !== undefined && minLoadedDay < month);
  return (
    <DialogWindow visible label={calendar.month.format(month)} onClose={props.close}>
      <FeedbackCard>
        <View style={[styles.header, textsAlone && styles.wide, { flexDirection: rowDirection }]}>
          <MonthButton
            label={choose("上个月", "Previous month")}
            sign={rtl ? "›" : "‹"}
            reachable={hasPrevious}
            busy={busy}
            onPress={() => setMonth(monthStart(month, -1))}
          />
          <UnbrokenText role="heading" style={[styles.title, { color: theme.text }]}>
            {calendar.month.format(month)}
          </UnbrokenText>
          <MonthButton
            label={choose("下个月", "Next month")}
            sign={rtl ? "‹" : "›"}
            reachable={nextMonth <= today}
            busy={busy}
            onPress={() => setMonth(nextMonth)}
          />
        </View>
        <View style={[styles.week, { flexDirection: rowDirection }]}>
          {weekdayNames(language).map(({ day, name }) => (
            <Text key={day} style={[styles.weekday, { color: theme.secondary }]}>
              {name}
            </Text>
          ))}
        </View>
        {monthGrid(month).map((week) => (
          <View
            key={week.find((day) => day !== undefined)}
            style={[styles.week, { flexDirection: rowDirection }]}
          >
            {week.map((day, index) =>
              day === undefined ? (
                // biome-ignore lint/suspicious/noArrayIndexKey: an empty cell is its place
                <View key={index} style={styles.cell} />
              ) : (
                <DayCell
                  key={day}
                  day={day}
                  label={calendar.fullDay.format(day)}
                  selected={day === initial}
                  active={activeDays.has(day)}
                  enabled={!busy && day <= today && activeDays.has(day)}
                  onPress={props.onSelect}
                />
              ),
            )}
          </View>
        ))}
        <Text aria-live="polite" style={[styles.notice, { color: theme.secondary }]}>
          {busy ? choose("正在加载该月记录…", "Loading month history…") : notice}
        </Text>
        <Action title={choose("关闭", "Close")} secondary onPress={props.close} />
      </FeedbackCard>
    </DialogWindow>
  );
}

interface MonthButtonProps {
  readonly label: string;
  readonly sign: string;
  readonly reachable: boolean;
  readonly busy: boolean;
  readonly onPress: () => void;
}

function MonthButton({ label, sign, reachable, busy, onPress }: MonthButtonProps) {
  const theme = useTheme();
  return (
    <Pressable
      role="button"
      aria-label={label}
      disabled={busy || !reachable}
      onPress={onPress}
      style={({ pressed }) => [styles.step, pressed && s.dim, !reachable && styles.unreachable]}
    >
      <Text style={[styles.sign, { color: reachable ? theme.text : theme.secondary }]}>{sign}</Text>
    </Pressable>
  );
}

interface DayCellProps {
  readonly day: number;
  readonly label: string;
  readonly selected: boolean;
  readonly active: boolean;
  readonly enabled: boolean;
  readonly onPress: (day: number) => void;
}

function DayCell({ day, label, selected, active, enabled, onPress }: DayCellProps) {
  const theme = useTheme();
  const isFilled = selected && active;
  const color = isFilled ? theme.onAccent : active ? theme.text : theme.secondary;
  return (
    <Pressable
      role="button"
      aria-label={label}
      // A browser has no such state for buttons.
      accessibilityState={{ selected, disabled: !enabled }}
      disabled={!enabled}
      onPress={() => onPress(day)}
      style={({ pressed }) => [styles.cell, pressed && s.dim, !enabled && styles.disabled]}
    >
      <View style={[styles.day, isFilled && { backgroundColor: theme.accent }]}>
        <Text style={[styles.number, { color }, active && styles.bold]}>
          {new Date(day).getDate()}
        </Text>
        {active && !selected ? (
          <View style={[styles.dot, { backgroundColor: theme.accent }]} />
        ) : null}
      </View>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  header: { alignItems: "center", marginTop: -16 },
  wide: { marginHorizontal: -16 },
  title: { flex: 1, fontSize: 16, lineHeight: 22, fontWeight: "600", textAlign: "center" },
  step: { width: 44, height: 44, alignItems: "center", justifyContent: "center" },
  sign: { fontSize: 26, lineHeight: 30 },
  unreachable: { opacity: 0.4 },
  week: { alignItems: "center" },
  weekday: { flex: 1, fontSize: 12, lineHeight: 24, textAlign: "center" },
  cell: { flex: 1, height: 44, alignItems: "center", justifyContent: "center" },
  disabled: { opacity: 0.32 },
  day: {
    width: "100%",
    maxWidth: 38,
    height: 38,
    borderRadius: 19,
    alignItems: "center",
    justifyContent: "center",
  },
  number: { fontSize: 15, lineHeight: 20, fontVariant: ["tabular-nums"] },
  bold: { fontWeight: "700" },
  dot: { position: "absolute", bottom: 4, width: 4, height: 4, borderRadius: 2 },
  notice: { minHeight: 20, marginTop: 6, fontSize: 13, lineHeight: 20, textAlign: "center" },
});
