import { memo, useMemo } from "react";
import { Pressable, StyleSheet, View } from "react-native";
import type {
  AttachmentMessage,
  ChatMessage,
  ImageMessage,
} from "../../../core/messages/chatMessage";
import type { ImRecipient } from "../../../core/messages/recipient";
import type { Store } from "../../../lib/subscribable";
import { useLocale } from "../../i18n/LocaleContext";
import { NativeIcon } from "../../ui/icons/NativeIcon";
import type {
  ChatRowHighlights,
  RowHighlight,
  RowSnapshot,
} from "../../ui/lists/ChatRowHighlights";
import type { ChatViewValue, VisibleKeyStore } from "../../ui/lists/VisibleKeyStore";
import type { ProductRoute } from "../../ui/page/contracts";
import { messageText } from "../../ui/page/texts";
import { useStore } from "../../ui/page/useStore";
import { decoration } from "../../ui/theme/hidden";
import { useTheme } from "../../ui/theme/ThemeContext";
import type { ChatCell, ChatCellSource } from "../state/chatCellSource";
import type { MediaDraft } from "../state/NativeMediaDraftStore";
import { type ChatItem, isMessageRow } from "../state/rowKinds";
import type { BubblePaint } from "./bubblePaint";
import { ExitingRow } from "./ExitingRow";
import { MessageRow } from "./MessageRow";
import { rowLabel } from "./rowLabel";
import { TimelineBadge } from "./TimelineBadge";

export interface BubbleRect {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

/** What rows ask of their page. */
export interface ChatRowEvents {
  readonly push: (route: ProductRoute) => void;
  /** The rectangle of the bubble is in the window. */
  readonly actions: (message: ChatMessage, anchor: BubbleRect) => void;
  readonly toggleSelect: (clientMsgId: string, sentAtMs: number) => void;
  /** Opens the message over the whole page. */
  readonly viewer: (message: ImageMessage | AttachmentMessage) => void;
  readonly retry: (message: ChatMessage) => void;
}

export interface ChatRowProps {
  readonly item: ChatItem;
  readonly position: number;
  readonly source: ChatCellSource;
  readonly rowId: string;
  /** The upload whose file on this device shows the GIF of this row. */
  readonly localGif: MediaDraft | undefined;
  readonly recipient: ImRecipient;
  readonly ownUserId: string;
  /** The own name of the person or group, not the private one. */
  readonly originalTitle: string;
  readonly highlights: ChatRowHighlights;
  readonly selectMode: boolean;
  readonly visibleStore: VisibleKeyStore;
  readonly actionBusy: ChatViewValue<boolean>;
  /** Only some rows look different while an action runs. */
  readonly watchBusy: boolean;
  /** Given to the row that was just sent, until it stands in its place. */
  readonly sendVisibility?: ChatViewValue<boolean> | undefined;
  readonly active: boolean;
  readonly ready: boolean;
  readonly canSend: boolean;
  /** Media of this chat may be shown now. */
  readonly mediaReadable: boolean;
  readonly messageSize: number;
  readonly paint: BubblePaint;
  /** Counts the invitations that were tapped in this chat; only the newest tap leads anywhere. */
  readonly latestInvitation: { current: number };
  /** Always holds the newest handlers. */
  readonly events: { readonly current: ChatRowEvents };
}

/** One message in the timeline. It follows its own message, highlight and visibility, and nothing else. */
export const ChatRow = memo(function ChatRow(props: ChatRowProps) {
  const { item, position, source, highlights, selectMode, ownUserId } = props;
  const { language } = useLocale();
  const cell = useMemo(() => source.at(position, item), [source, position, item]);
  const message = useShownMessage(cell);
  const { highlight, deleting } = useHighlight(highlights, item.clientMsgId);
  const isVisible = useFlag(props.sendVisibility, true);
  const busy = useFlag(props.watchBusy ? props.actionBusy : undefined, false);

  if (message.kind === "system" || message.kind === "revoked") {
    return (
      <View style={styles.notice}>
        <TimelineBadge text={messageText(message, language)} />
      </View>
    );
  }
  return (
    <ExitingRow exiting={deleting} own={message.senderId === ownUserId}>
      <Highlighted highlight={highlight} hidden={!isVisible}>
        {selectMode ? <SelectionMark selected={highlight === "selected"} /> : null}
        <MessageRow {...props} message={message} cell={cell} busy={busy} deleting={deleting} />
        {selectMode ? (
          <SelectionTouch {...props} message={message} selected={highlight === "selected"} />
        ) : null}
      </Highlighted>
    </ExitingRow>
  );
});

function useHighlight(highlights: ChatRowHighlights, key: string) {
  const row = useMemo<Store<RowSnapshot>>(
    () => ({
      getSnapshot: highlights.rowSnapshot(key),
      subscribe: (listener) => highlights.subscribe(key, listener),
    }),
    [highlights, key],
  );
  return useStore(row);
}

function useFlag(value: ChatViewValue<boolean> | undefined, otherwise: boolean): boolean {
  return useStore(value, value?.get ?? (() => otherwise));
}

interface HighlightedProps {
  readonly highlight: RowHighlight;
  readonly hidden: boolean;
  readonly children: React.ReactNode;
}

function Highlighted({ highlight, hidden, children }: HighlightedProps) {
  const { dark, accent } = useTheme();
  const { rowDirection } = useLocale();
  const tints = { selected: dark ? "2e" : "22", menu: dark ? "1f" : "1a", focus: "30" };
  return (
    <View
      style={[
        styles.row,
        { flexDirection: rowDirection },
        highlight && { backgroundColor: `${accent}${tints[highlight]}` },
        hidden && styles.hidden,
      ]}
    >
      {children}
    </View>
  );
}

function SelectionMark({ selected }: { readonly selected: boolean }) {
  const theme = useTheme();
  const fill = selected
    ? { backgroundColor: theme.accent, borderColor: theme.accent }
    : { borderColor: theme.secondary };
  return (
    <View {...decoration} style={[styles.mark, fill]}>
      {selected ? <NativeIcon name="check" size={14} color={theme.onAccent} /> : null}
    </View>
  );
}

interface SelectionTouchProps extends ChatRowProps {
  readonly message: ChatItem;
  readonly selected: boolean;
}

/** Lies over the whole row, so that a tap anywhere selects it. */
function SelectionTouch({
  message,
  selected,
  events,
  ownUserId,
  originalTitle,
}: SelectionTouchProps) {
  const locale = useLocale();
  return (
    <Pressable
      role="checkbox"
      aria-label={rowLabel(message, { ownUserId, originalTitle, locale })}
      aria-checked={selected}
      disabled={!isMessageRow(message)}
      onPress={() => events.current.toggleSelect(message.clientMsgId, message.sentAtMs)}
      style={StyleSheet.absoluteFill}
    />
  );
}

/** The message of a row as far as the row must know it: its read state concerns only the receipt. */
function useShownMessage(cell: ChatCell): ChatItem {
  const read = useMemo(() => {
    let shown = cell.get();
    return () => {
      const next = cell.get();
      if (changesRow(shown, next)) shown = next;
      return shown;
    };
  }, [cell]);
  return useStore(cell, read);
}

function changesRow(shown: ChatItem, next: ChatItem): boolean {
  if (shown.status !== next.status) return true;
  if (!isMessageRow(shown) || !isMessageRow(next)) return false;
  return (
    shown.serverMsgId !== next.serverMsgId ||
    shown.sequence !== next.sequence ||
    shown.editOperationId !== next.editOperationId
  );
}

const styles = StyleSheet.create({
  notice: { paddingVertical: 6, paddingHorizontal: "7%" },
  row: { alignItems: "center", paddingVertical: 3, borderRadius: 16 },
  hidden: { opacity: 0 },
  mark: {
    width: 22,
    height: 22,
    borderRadius: 11,
    borderWidth: 1.5,
    marginHorizontal: 8,
    alignItems: "center",
    justifyContent: "center",
  },
});
