import type { FlashListProps } from "@shopify/flash-list";
import type { ReactElement, Ref } from "react";
import type { StyleProp, ViewStyle } from "react-native";

/** What a chat needs of the list that shows its rows. All numbers are points. */

export interface RowLayout {
  /** From the first row's top edge. */
  readonly y: number;
  readonly height: number;
}

export interface ScrollReport {
  readonly offset: number;
  readonly contentHeight: number;
  readonly listHeight: number;
}

export interface MessageListHandle {
  readonly scrollToEnd: (animated: boolean) => void;
  readonly scrollToOffset: (offset: number) => void;
  /** `position` is 0 for the list's top and 0.5 for its middle; the row lands `offset` above that. */
  readonly scrollToIndex: (index: number, position: number, offset?: number) => void;
  /** Undefined for a row that was never measured. */
  readonly layout: (index: number) => RowLayout | undefined;
  /** The first row's top edge from the top of the content. */
  readonly firstItemOffset: () => number;
  readonly scrollOffset: () => number;
  readonly visibleRange: () => { readonly first: number; readonly last: number };
  /** Called before rows are taken out, so that the others can move up smoothly. */
  readonly prepareRemoval: () => void;
  /** Where the content and the list end in the window; undefined while they can't be measured. */
  readonly edges: () => { readonly content: Edges; readonly container: Edges } | undefined;
}

export interface Edges {
  readonly bottom: number;
  readonly height: number;
}

export interface RowInfo<Row> {
  readonly item: Row;
  readonly index: number;
  /** Drawn once more, as the header that stays at the top. */
  readonly pinned: boolean;
}

export interface MessageListProps<Row> {
  readonly handle: Ref<MessageListHandle>;
  readonly rows: readonly Row[];
  readonly keyOf: (row: Row) => string;
  /** Rows of one type reuse each other's views. */
  readonly typeOf: (row: Row) => string;
  /** Whether the row keeps its neighbours when rows come above it. */
  readonly canAnchor: (row: Row) => boolean;
  /** Another function draws every row anew. */
  readonly renderRow: (info: RowInfo<Row>) => ReactElement | null;
  readonly pinnedIndices: readonly number[];
  /** Where pinned rows stay; the first row begins below this line too. */
  readonly pinnedOffset: number;
  readonly onPinnedIndex: (index: number) => void;
  /** The row that the list opens at, and how far below the list's top it then stands. */
  readonly initialIndex: number | undefined;
  readonly initialTop: number;
  /** `middle` has the row in the middle, `end` the list at its very end, however tall the rows are. */
  readonly opensAt: "top" | "middle" | "end";
  /**
   * New rows at the end are followed while the list stands at most this far from it, and never when it is
   * 0. Stays the same for the list's life.
   */
  readonly followWithin: number;
  readonly scrollEnabled: boolean;
  readonly contentStyle: StyleProp<ViewStyle>;
  readonly footer: ReactElement | null;
  readonly onLayout: (height: number) => void;
  readonly onContentHeight: (height: number) => void;
  readonly onScroll: (report: ScrollReport) => void;
  readonly onDragBegin: (report: ScrollReport) => void;
  /** The finger left the list, or the list came to rest. */
  readonly onDragEnd: (report: ScrollReport) => void;
  readonly onLoad: () => void;
  /** After each layout, before it is painted. */
  readonly onCommit: () => void;
  readonly onVisibleRows: (rows: readonly { item: Row; index: number }[]) => void;
}

/** What it takes to keep a list where it is while its rows change. */
export interface KeptPositionSource<Row>
  extends Pick<
    MessageListProps<Row>,
    "rows" | "keyOf" | "canAnchor" | "initialIndex" | "initialTop" | "opensAt" | "followWithin"
  > {
  readonly layout: (index: number) => RowLayout | undefined;
  readonly firstItemOffset: () => number;
  readonly scroller: () => HTMLElement | undefined;
  /** For the next drawing: each row that stays keeps its view. */
  readonly keepViews: () => void;
}

export interface KeptPosition {
  readonly listProps: Pick<
    FlashListProps<unknown>,
    "maintainVisibleContentPosition" | "renderScrollComponent"
  >;
  /** Before the list draws with so many rows more above the others. */
  readonly expectAbove: (count: number) => void;
  /** Whether the list is being told of a place that it does not have yet. */
  readonly isAhead: () => boolean;
  /** After each layout, before it is painted. */
  readonly commit: () => void;
  /** The list has shown its first rows. */
  readonly opened: () => void;
  /** The person moves the list, until it comes to rest. */
  readonly drag: () => void;
  readonly rest: () => void;
  /** The list component scrolls on purpose. */
  readonly release: (animated: boolean) => void;
  /** Both answer false where the list component has to do it. */
  readonly showEnd: () => boolean;
  readonly showRow: (index: number, position: number, offset: number) => boolean;
}

/** How the device tells that a person moves the list. */
export interface ScrollDragHandlers {
  readonly onDragBegin: (report: ScrollReport) => void;
  readonly onDragEnd: (report: ScrollReport) => void;
}
