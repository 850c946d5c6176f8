import type { ListRenderItem } from "@shopify/flash-list";
import { memo, type Ref, useCallback, useImperativeHandle, useMemo, useRef } from "react";
import { Platform } from "react-native";
import { useKeptPosition, useRowsInPlace } from "./keptPosition";
import type { Edges, KeptPosition, MessageListHandle, MessageListProps } from "./messageListTypes";
import { MovingRowList, type RowListRef } from "./RowList";
import { useScrollDrags } from "./scrollDrags";
import { type ScrollEvent, scrollReport } from "./scrollReport";

/** Rows are drawn this far outside the screen. */
const DRAW_DISTANCE = 560;
/** Farther down than any list is tall. */
const BEYOND_END = 1e7;
const VISIBLE = { itemVisiblePercentThreshold: 5, minimumViewTime: 0 };

/** A long list of rows of any height that stays where the reader is while rows come at both ends. */
export const MessageList = memo(PlainMessageList) as typeof PlainMessageList;

function PlainMessageList<Row>(props: MessageListProps<Row>) {
  const kept = useRef<KeptPosition>(null);
  return <DrawnList {...useRowsInPlace(props, kept)} place={kept} />;
}

interface DrawnListProps<Row> extends MessageListProps<Row> {
  readonly place: Ref<KeptPosition>;
}

const DrawnList = memo(PlainDrawnList) as typeof PlainDrawnList;

function PlainDrawnList<Row>(props: DrawnListProps<Row>) {
  const { handle, renderRow, initialTop, opensAt, pinnedOffset } = props;
  const list = useRef<RowListRef<Row>>(null);
  const node = useCallback(() => list.current?.getScrollableNode(), []);
  const kept = useKeptPosition({
    rows: props.rows,
    keyOf: props.keyOf,
    canAnchor: props.canAnchor,
    initialIndex: props.initialIndex,
    initialTop,
    opensAt,
    followWithin: props.followWithin,
    layout: (index) => list.current?.getLayout(index),
    firstItemOffset: () => list.current?.getFirstItemOffset() ?? 0,
    scroller: node,
    keepViews: () => list.current?.prepareForLayoutAnimationRender(),
  });
  useImperativeHandle(props.place, () => kept, [kept]);
  useImperativeHandle(handle, () => listHandle(() => list.current, kept), [kept]);
  const { onDragBegin, onDragEnd } = props;
  const drags = useScrollDrags(node, props.scrollEnabled, {
    onDragBegin(report) {
      kept.drag();
      onDragBegin(report);
    },
    onDragEnd(report) {
      kept.rest();
      onDragEnd(report);
    },
  });
  const renderItem = useCallback<ListRenderItem<Row>>(
    ({ item, index, target }) => renderRow({ item, index, pinned: target === "StickyHeader" }),
    [renderRow],
  );
  // The list itself shows the top of that row, which may be taller than the screen.
  const viewOffset = opensAt === "end" ? BEYOND_END : -initialTop;
  const initial = useMemo(() => ({ viewOffset }), [viewOffset]);
  const pinned = useMemo(
    () => ({ offset: pinnedOffset, useNativeDriver: Platform.OS !== "web" }),
    [pinnedOffset],
  );
  return (
    <MovingRowList
      ref={list}
      data={props.rows}
      keyExtractor={props.keyOf}
      getItemType={props.typeOf}
      renderItem={renderItem}
      // The list only reads them.
      stickyHeaderIndices={props.pinnedIndices as number[]}
      stickyHeaderConfig={pinned}
      onChangeStickyIndex={props.onPinnedIndex}
      initialScrollIndex={props.initialIndex}
      initialScrollIndexParams={initial}
      {...kept.listProps}
      drawDistance={DRAW_DISTANCE}
      viewabilityConfig={VISIBLE}
      onViewableItemsChanged={({ viewableItems }) =>
        props.onVisibleRows(
          viewableItems.flatMap(({ item, index }) => (index === null ? [] : { item, index })),
        )
      }
      contentContainerStyle={props.contentStyle}
      ListFooterComponent={props.footer}
      scrollEnabled={props.scrollEnabled}
      showsVerticalScrollIndicator={false}
      bounces={false}
      overScrollMode="auto"
      keyboardShouldPersistTaps="handled"
      scrollEventThrottle={32}
      onScroll={(event: ScrollEvent) => {
        if (!kept.isAhead()) props.onScroll(scrollReport(event));
      }}
      {...drags}
      onLayout={({ nativeEvent }) => props.onLayout(nativeEvent.layout.height)}
      onContentSizeChange={(_width, height) => props.onContentHeight(height)}
      onLoad={() => {
        kept.opened();
        props.onLoad();
      }}
      onCommitLayoutEffect={() => {
        kept.commit();
        props.onCommit();
      }}
    />
  );
}

function listHandle<Row>(
  current: () => RowListRef<Row> | null,
  kept: KeptPosition,
): MessageListHandle {
  return {
    scrollToEnd(animated) {
      if (!animated && kept.showEnd()) return;
      kept.release(animated);
      void current()?.scrollToEnd({ animated });
    },
    scrollToOffset(offset) {
      kept.release(false);
      current()?.scrollToOffset({ offset, animated: false });
    },
    scrollToIndex(index, viewPosition, viewOffset = 0) {
      if (kept.showRow(index, viewPosition, viewOffset)) return;
      void current()?.scrollToIndex({ index, viewPosition, viewOffset, animated: false });
    },
    layout: (index) => current()?.getLayout(index),
    firstItemOffset: () => current()?.getFirstItemOffset() ?? 0,
    scrollOffset: () => current()?.getAbsoluteLastScrollOffset() ?? 0,
    visibleRange: () => {
      const { startIndex, endIndex } = current()?.computeVisibleIndices() ?? {
        startIndex: 0,
        endIndex: -1,
      };
      return { first: startIndex, last: endIndex };
    },
    prepareRemoval: () => current()?.prepareForLayoutAnimationRender(),
    edges: () => {
      const container = current()?.getNativeScrollRef() as Scroller | null | undefined;
      const content = container?.getInnerViewRef?.();
      const box = isMeasurable(container) ? container : container?.getScrollableNode();
      return isMeasurable(content) && isMeasurable(box)
        ? { content: content.getBoundingClientRect(), container: box.getBoundingClientRect() }
        : undefined;
    },
  };
}

/** Every scroll view gives its content; the library's types leave that out. */
type Scroller = ReturnType<RowListRef<unknown>["getNativeScrollRef"]> & {
  getInnerViewRef?: () => unknown;
};

interface Measurable {
  getBoundingClientRect(): Edges;
}

const isMeasurable = (view: unknown): view is Measurable =>
  typeof view === "object" && view !== null && "getBoundingClientRect" in view;
