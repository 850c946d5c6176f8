import { useCallback, useEffect, useEffectEvent, useLayoutEffect, useMemo, useState } from "react";
import { useWindowDimensions, View, type ViewStyle } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { MessageList } from "../../../platform/MessageList";
import type { MessageListProps, RowInfo } from "../../../platform/messageListTypes";
import { useChatPage } from "../../ui/page/productContext";
import { useLatest } from "../../ui/page/useLatest";
import { useReducedEffects } from "../../ui/theme/reducedEffects";
import { useTheme } from "../../ui/theme/ThemeContext";
import type { ChatPage } from "../state/ChatPage";
import type { ChatScroll } from "../state/ChatScroll";
import type { ChatSending } from "../state/ChatSending";
import { CHAT_HEADER_HEIGHT } from "../state/chatLayout";
import type { ChatState } from "../state/chatState";
import { fittingRowsHeight } from "../state/chatTimeline";
import type { MediaDraft } from "../state/NativeMediaDraftStore";
import { nextFrame } from "../state/nextFrame";
import { NEAR_BOTTOM_DISTANCE } from "../state/readingPosition";
import { type ChatItem, type ChatTimelineRow, chatRowId, hasMedia } from "../state/rowKinds";
import { chatBubblePaint } from "./bubblePaint";
import { ChatDayBadge } from "./ChatDayBadge";
import { ChatRow, type ChatRowEvents } from "./ChatRow";
import type { RowStores } from "./RowStores";

const TOP_PADDING = 12;
/** Room that the bar of pins will take: rows do not jump when it comes. */
const PINS_BAR_HEIGHT = 45;
/** The row of a day moves up when older messages of that day come. */
const isInOrder = (row: ChatTimelineRow) => row.kind !== "day";
const NO_INDICES: readonly number[] = [];

export interface ChatMessageListProps {
  readonly page: ChatPage;
  readonly state: ChatState;
  readonly rows: RowStores;
  readonly scroll: ChatScroll;
  readonly sending: ChatSending;
  readonly canSend: boolean;
  /** Media of this chat may be shown now. */
  readonly mediaAuthorized: boolean;
  readonly originalTitle: string;
  readonly closedComposerBottom: number;
  readonly events: { readonly current: ChatRowEvents };
  readonly onOpenDay: (dayStart: number) => void;
  readonly closePickers: () => void;
}

export function ChatMessageList(props: ChatMessageListProps) {
  const { page, state, rows, scroll, sending, closedComposerBottom, closePickers } = props;
  const value = useChatPage();
  const { reduceMotion } = useReducedEffects();
  const { top } = useSafeAreaInsets();
  const { timeline } = rows;

  const pinnedOffset = top + CHAT_HEADER_HEIGHT + state.pinsHeight;
  const hasPins = value.instance.capabilities?.messagePinProtocol === 1;
  const topPadding = TOP_PADDING + (hasPins ? Math.max(0, PINS_BAR_HEIGHT - state.pinsHeight) : 0);
  const bottomPadding = state.dockHeight + closedComposerBottom + 10;
  // The list fills the window, and is told its height a moment after its first rows are drawn.
  const { height: windowHeight } = useWindowDimensions();
  const space = (state.listHeight || windowHeight) - pinnedOffset - topPadding - bottomPadding;
  useLayoutEffect(() => {
    page.readingLine = pinnedOffset;
    page.rowsSpace = space;
  }, [page, pinnedOffset, space]);
  const keepEnd = useEffectEvent(() =>
    scroll.isPinnedToBottom ? nextFrame(() => page.list?.scrollToEnd(false)) : undefined,
  );
  // The dock grows over the end of the list, with a reply or a long text.
  useEffect(() => {
    return keepEnd();
  }, [bottomPadding]);
  const { fittingHeight } = state;
  const fill = fittingHeight > 0 ? Math.max(0, space - fittingHeight) : 0;
  const contentStyle = useMemo<ViewStyle>(
    () => ({ paddingHorizontal: 16, paddingTop: topPadding + fill, paddingBottom: bottomPadding }),
    [topPadding, fill, bottomPadding],
  );

  const measureRows = () => {
    const last = page.list?.layout(timeline.rows.length - 1);
    const height = last ? fittingRowsHeight(last.y + last.height, space) : 0;
    page.change({ fittingHeight: height });
  };
  // The list lays out its rows before its own height is known, and not again for another height.
  const measureAgain = useEffectEvent(measureRows);
  useLayoutEffect(() => {
    measureAgain();
  }, [space]);
  const listEvents = useChatListEvents({
    onLayout: (height) => {
      scroll.onLayout(height);
      sending.recheckBubble();
    },
    onContentHeight: (height) => {
      scroll.onContentHeight(height);
      sending.recheckBubble();
    },
    onDragBegin: (report) => {
      sending.unfollow();
      closePickers();
      scroll.onDragBegin(report);
    },
    onDragEnd: scroll.onDragEnd,
    onScroll: (report) => {
      scroll.onScroll(report);
      sending.recheckBubble();
      if (timeline.friendNoticeIndices.length > 0) rows.updateStickyDay(report.offset);
    },
    onCommit: () => {
      measureRows();
      rows.updateVisible();
      rows.updateStickyDay();
      sending.scrollToSentRow(!reduceMotion);
      sending.recheckBubble();
    },
  });

  const isWindow = page.hasPinnedWindow;
  const hasEdge = value.active && !isWindow && !reduceMotion;
  useLayoutEffect(() => {
    if (isWindow) page.hasShownWindow = true;
  }, [page, isWindow]);
  const opening = openingPlace(props, isWindow);
  return (
    <MessageList
      // The history around a pin is another list: it opens anew, and follows no end.
      key={isWindow ? "window" : "chat"}
      handle={useCallback(
        (handle) => {
          page.list = handle;
        },
        [page],
      )}
      rows={timeline.rows}
      keyOf={rows.keyOf}
      typeOf={rows.typeOf}
      canAnchor={isInOrder}
      renderRow={useRenderRow(props)}
      pinnedIndices={fittingHeight > 0 ? NO_INDICES : timeline.stickyHeaderIndices}
      pinnedOffset={pinnedOffset}
      onPinnedIndex={rows.onPinnedIndex}
      {...opening}
      followWithin={isWindow ? 0 : NEAR_BOTTOM_DISTANCE}
      scrollEnabled={fittingHeight === 0}
      contentStyle={contentStyle}
      footer={useMemo(
        () => (hasEdge ? <View nativeID="pelio-chat-input-edge" /> : null),
        [hasEdge],
      )}
      {...listEvents}
      onLoad={useCallback(() => page.change({ listLoaded: true }), [page])}
      onVisibleRows={rows.trackVisibleRows}
    />
  );
}

/** Where a list begins: at the pinned message, at the reader's place, or at the newest message. */
function openingPlace(
  { page, rows, scroll }: ChatMessageListProps,
  isWindow: boolean,
): OpeningPlace {
  const { rows: all } = rows.timeline;
  const { focusId } = page.pins.getSnapshot();
  if (isWindow && focusId !== undefined) {
    const initialTop = page.getSnapshot().listHeight / 2;
    return { initialIndex: scroll.indexOf(focusId, all), initialTop, opensAt: "middle" };
  }
  const { openingRow } = scroll;
  if (openingRow && !page.hasShownWindow) {
    const initialIndex = scroll.indexOf(openingRow.id, all);
    return { initialIndex, initialTop: openingRow.screenTop, opensAt: "top" };
  }
  return page.openedAtBottom || page.hasShownWindow
    ? { initialIndex: all.length - 1, initialTop: 0, opensAt: "end" }
    : { initialIndex: undefined, initialTop: 0, opensAt: "top" };
}

type OpeningPlace = Pick<
  MessageListProps<ChatTimelineRow>,
  "initialIndex" | "initialTop" | "opensAt"
>;

/** Another function for another look or other places: then, and only then, every row is drawn anew. */
function useRenderRow({
  page,
  rows,
  state,
  canSend,
  mediaAuthorized,
  originalTitle,
  events,
  onOpenDay,
}: ChatMessageListProps) {
  const { active, ready, preferences } = useChatPage();
  const theme = useTheme();
  const { reduceTransparency, screenReader } = useReducedEffects();
  const paint = useMemo(
    () => chatBubblePaint(theme, reduceTransparency),
    [theme, reduceTransparency],
  );
  const latestInvitation = useMemo(() => ({ current: 0 }), []);
  const { selectMode } = state;
  const { messageSize } = preferences;
  const { source } = rows;
  // Rows that move bring another list of days. For another index alone, the list draws no row anew.
  const { prependedRows, stickyHeaderIndices: days } = rows.timeline;
  return useCallback(
    ({ item, index, pinned }: RowInfo<ChatTimelineRow>) => {
      if (item.kind === "day") {
        return (
          <ChatDayBadge day={item} pinned={pinned} store={rows.hiddenDay} onOpen={onOpenDay} />
        );
      }
      if (pinned) return null;
      const rowId = chatRowId(item, page.ownUserId, page.memory.media);
      const { sentRow } = page.getSnapshot();
      return (
        <ChatRow
          item={item}
          position={index - prependedRows}
          source={source}
          rowId={rowId}
          localGif={localGif(item, page)}
          recipient={page.conversation.recipient}
          ownUserId={page.ownUserId}
          originalTitle={originalTitle}
          highlights={rows.highlights}
          selectMode={selectMode}
          visibleStore={rows.visible}
          actionBusy={rows.busy}
          watchBusy={screenReader || item.status === "failed"}
          sendVisibility={sentRow?.id === rowId ? sentRow.visibility : undefined}
          active={active}
          ready={ready}
          canSend={canSend}
          mediaReadable={mediaAuthorized && hasMedia(item)}
          messageSize={messageSize}
          paint={paint}
          latestInvitation={latestInvitation}
          events={events}
        />
      );
    },
    [
      page,
      rows,
      prependedRows,
      days,
      source,
      originalTitle,
      selectMode,
      screenReader,
      active,
      ready,
      canSend,
      mediaAuthorized,
      messageSize,
      paint,
      latestInvitation,
      events,
      onOpenDay,
    ],
  );
}

/** An own GIF goes on being shown from the device for as long as its upload is remembered. */
function localGif(item: ChatItem, { ownUserId, memory }: ChatPage): MediaDraft | undefined {
  if (item.kind === "gif-upload") return item.draft;
  const isOwnGif =
    item.kind === "attachment" && item.attachment.kind === "gif" && item.senderId === ownUserId;
  return isOwnGif ? memory.media.gifForMessage(item.attachment.mediaId) : undefined;
}

type ChatListHandlers = Pick<
  MessageListProps<never>,
  "onLayout" | "onContentHeight" | "onScroll" | "onDragBegin" | "onDragEnd" | "onCommit"
>;

/** The same functions for the page's life, which call the newest handlers: the list never redraws for them. */
function useChatListEvents(handlers: ChatListHandlers): ChatListHandlers {
  const latest = useLatest(handlers);
  const [events] = useState<ChatListHandlers>(() => ({
    onLayout: (height) => latest.current.onLayout(height),
    onContentHeight: (height) => latest.current.onContentHeight(height),
    onScroll: (report) => latest.current.onScroll(report),
    onDragBegin: (report) => latest.current.onDragBegin(report),
    onDragEnd: (report) => latest.current.onDragEnd(report),
    onCommit: () => latest.current.onCommit(),
  }));
  return events;
}
