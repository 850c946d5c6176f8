import { createElement, type RefObject, useEffect, useLayoutEffect, useRef, useState } from "react";
import {
  type NativeScrollEvent,
  type NativeSyntheticEvent,
  ScrollView,
  type ScrollViewProps,
} from "react-native";
import type { KeptPosition, KeptPositionSource, MessageListProps } from "./messageListTypes";

/** What the list stands by: a row, or its end. */
type Place = RowPlace | EndPlace;

interface RowPlace {
  readonly key: string;
  readonly index: number;
  readonly rowCount: number;
  /** 0 for the list's top and 0.5 for its middle; the row stands `offset` above that. */
  readonly position: number;
  readonly offset: number;
}

interface EndPlace {
  /** None while the list is empty: the rows that come then are followed as well. */
  readonly lastKey: string | undefined;
  readonly distance: number;
}

/** How long a place that the program chose is held while the rows around it are measured. */
const HOLD_MS = 300;
const SMOOTH_SCROLL_MS = 1000;
/** The list component corrects its place in a browser from numbers that are one step old. */
const NO_CORRECTION = { disabled: true };

/**
 * Keeps the row that is being read in its place, or the newest one at the end, while rows come, go and
 * are measured. All of it happens before the browser paints, so that nothing is seen to move.
 */
export function useKeptPosition<Row>(source: KeptPositionSource<Row>): KeptPosition {
  const latest = useRef(source);
  useLayoutEffect(() => {
    latest.current = source;
  });
  const [keeper] = useState(() => new PositionKeeper<Row>(() => latest.current));
  useEffect(() => {
    const element = latest.current.scroller();
    if (!element) return;
    // The browser must not correct the place as well.
    element.style.overflowAnchor = "none";
    // Before the list hears of it, which may redraw at once.
    const options = { capture: true, passive: true };
    element.addEventListener("scroll", keeper.scrolled, options);
    const sizes = new ResizeObserver(keeper.resized);
    sizes.observe(element);
    return () => {
      sizes.disconnect();
      element.removeEventListener("scroll", keeper.scrolled, options);
    };
  }, [keeper]);
  return keeper;
}

/**
 * What the list draws with. Rows that come above the others move these down: the list is told so first. It would draw
 * the rows that come to its old place, in the views of those that are being read, and then draw these once more.
 */
export function useRowsInPlace<Row>(
  props: MessageListProps<Row>,
  kept: RefObject<KeptPosition | null>,
): MessageListProps<Row> {
  const [drawn, setDrawn] = useState(props);
  const added = drawn === props ? 0 : countAbove(drawn, props.rows);
  useLayoutEffect(() => {
    if (added === 0) return;
    kept.current?.expectAbove(added);
    setDrawn(props);
  });
  if (added > 0) return drawn;
  if (drawn !== props) setDrawn(props);
  return props;
}

/** How many rows more stand above the first one. */
function countAbove<Row>(
  { rows: before, canAnchor, keyOf }: MessageListProps<Row>,
  rows: readonly Row[],
): number {
  const added = rows.length - before.length;
  const first = added > 0 ? before.findIndex(canAnchor) : -1;
  const [row, moved] = [before[first], rows[first + added]];
  return row && moved && keyOf(row) === keyOf(moved) ? added : 0;
}

class PositionKeeper<Row> implements KeptPosition {
  readonly #source: () => KeptPositionSource<Row>;
  #place: Place | undefined;
  /** The list as it was last looked at. */
  #seen = { scrollTop: 0, scrollHeight: 0, clientHeight: 0 };
  #hasOpened = false;
  #isDragged = false;
  #heldUntil = 0;
  #releasedUntil = 0;
  /** While the list scrolls smoothly to its end. */
  #arrival: ReturnType<typeof setTimeout> | undefined;
  #tellList: ScrollViewProps["onScroll"];
  #toldTop = 0;
  #isAhead = false;

  constructor(source: () => KeptPositionSource<Row>) {
    this.#source = source;
  }

  readonly listProps = {
    maintainVisibleContentPosition: NO_CORRECTION,
    renderScrollComponent: (props: ScrollViewProps) => {
      this.#tellList = props.onScroll;
      return createElement(ScrollView, props);
    },
  };

  readonly isAhead = (): boolean => this.#isAhead;

  readonly expectAbove = (count: number): void => {
    const { rows, layout, scroller, keepViews } = this.#source();
    const element = scroller();
    const last = layout(rows.length - 1);
    if (!element || !last || !this.#hasOpened) return;
    // Until rows are measured, the list takes those at the same places before for as tall.
    const average = (last.y + last.height) / rows.length;
    const first = this.#firstBelow(element.scrollTop);
    const top = (index: number) =>
      layout(index)?.y ?? last.y + last.height + (index - rows.length) * average;
    keepViews();
    this.#isAhead = true;
    this.#toldTop = element.scrollTop + top(first + count) - top(first);
    this.#tellList?.(scrollEvent(element, this.#toldTop));
    this.#isAhead = false;
  };

  readonly commit = (): void => {
    if (!this.#hasOpened && this.#source().rows.length > 0) {
      this.#hasOpened = true;
      this.#place = this.#openingPlace();
      if (this.#place) this.#heldUntil = Number.POSITIVE_INFINITY;
    }
    if (performance.now() < this.#releasedUntil) this.#remember();
    else this.#settle();
  };

  /** A keyboard or a panel takes room from the list, which is drawn before the program hears of it. */
  readonly resized = (): void => {
    const isKnown = this.#source().scroller()?.clientHeight === this.#seen.clientHeight;
    if (this.#hasOpened && !isKnown) this.commit();
  };

  readonly opened = (): void => {
    if (this.#heldUntil > 0) this.#heldUntil = performance.now() + HOLD_MS;
  };

  readonly drag = (): void => {
    clearTimeout(this.#arrival);
    this.#isDragged = true;
    this.#heldUntil = 0;
    this.#releasedUntil = 0;
  };

  readonly rest = (): void => {
    this.#isDragged = false;
  };

  readonly release = (animated: boolean): void => {
    clearTimeout(this.#arrival);
    this.#heldUntil = 0;
    this.#releasedUntil = performance.now() + (animated ? SMOOTH_SCROLL_MS : HOLD_MS);
    // Rows that came on the way have moved the end.
    if (animated) this.#arrival = setTimeout(this.showEnd, SMOOTH_SCROLL_MS);
  };

  readonly showEnd = (): boolean => this.#show(this.#end(0));

  readonly showRow = (index: number, position: number, offset: number): boolean =>
    this.#show(this.#row(index, position, offset));

  readonly scrolled = (): void => {
    // Nobody scrolled a list that has another height now: the browser brought it back within its content.
    const isResized = this.#source().scroller()?.clientHeight !== this.#seen.clientHeight;
    if (isResized || performance.now() < this.#heldUntil) this.#settle();
    else this.#remember();
  };

  #openingPlace(): Place | undefined {
    const { initialIndex, initialTop, opensAt } = this.#source();
    if (opensAt === "end") return this.#end(0);
    if (initialIndex === undefined) return undefined;
    return opensAt === "middle"
      ? this.#row(initialIndex, 0.5, 0)
      : this.#row(initialIndex, 0, -initialTop);
  }

  #show(place: Place | undefined): boolean {
    clearTimeout(this.#arrival);
    this.#place = place;
    this.#releasedUntil = 0;
    this.#heldUntil = performance.now() + HOLD_MS;
    this.#settle();
    return true;
  }

  /** Brings the list back to its place, wherever that is now. */
  #settle(): void {
    const element = this.#source().scroller();
    if (!element) return;
    if (this.#isDragged) this.#follow(this.#scrolledSince(element));
    const place = this.#place && this.#find(this.#place);
    const scrollTop = place && this.#scrollTopOf(place, element);
    if (scrollTop === undefined) {
      this.#remember();
      return;
    }
    // The same row as before: the heights of its neighbours may still be those of other rows.
    this.#place = place;
    if (Math.abs(scrollTop - element.scrollTop) > 0.5) element.scrollTop = scrollTop;
    this.#look(element);
    this.#tell(element);
  }

  /** The browser tells the list of a scroll after painting; until then rows would be missing. */
  #tell(element: Scroller): void {
    if (element.scrollTop === this.#toldTop) return;
    this.#toldTop = element.scrollTop;
    this.#tellList?.(scrollEvent(element));
  }

  /** What the person has scrolled and the browser has not told yet. */
  #scrolledSince({ scrollTop, scrollHeight, clientHeight }: Scroller): number {
    const isCut =
      scrollHeight < this.#seen.scrollHeight && scrollTop >= scrollHeight - clientHeight - 1;
    return isCut ? 0 : scrollTop - this.#seen.scrollTop;
  }

  #follow(distance: number): void {
    const place = this.#place;
    if (!place || distance === 0) return;
    if (!("lastKey" in place)) this.#place = { ...place, offset: place.offset + distance };
    else if (place.distance - distance > this.#source().followWithin) this.#place = undefined;
    else this.#place = { ...place, distance: Math.max(0, place.distance - distance) };
  }

  #look({ scrollTop, scrollHeight, clientHeight }: Scroller): void {
    this.#seen = { scrollTop, scrollHeight, clientHeight };
  }

  #remember(): void {
    const { rows, canAnchor, followWithin, scroller } = this.#source();
    const element = scroller();
    if (!element) return;
    this.#look(element);
    const { scrollTop, scrollHeight, clientHeight } = element;
    const distance = scrollHeight - clientHeight - scrollTop;
    if (followWithin > 0 && distance <= followWithin) {
      this.#place = this.#end(distance);
      return;
    }
    let index = this.#firstBelow(scrollTop);
    let row = rows[index];
    while (row && !canAnchor(row)) {
      index += 1;
      row = rows[index];
    }
    const top = this.#layoutOf(index)?.top;
    this.#place = top === undefined ? undefined : this.#row(index, 0, scrollTop - top);
  }

  #row(index: number, position: number, offset: number): RowPlace | undefined {
    const { rows, keyOf } = this.#source();
    const row = rows[index];
    return row && { key: keyOf(row), index, rowCount: rows.length, position, offset };
  }

  #end(distance: number): EndPlace {
    const { rows, keyOf } = this.#source();
    const last = rows.at(-1);
    return { lastKey: last && keyOf(last), distance };
  }

  /** The place among the rows of now. A new last row is followed; a row may have moved or gone. */
  #find(place: Place): Place | undefined {
    if ("lastKey" in place) {
      const end = this.#end(place.distance);
      return end.lastKey === place.lastKey ? end : this.#end(0);
    }
    const { rows, keyOf } = this.#source();
    const isAt = (index: number) => {
      const row = rows[index];
      return row !== undefined && keyOf(row) === place.key;
    };
    // Rows mostly come at one end, so the row is where it was or moved by their number.
    const moved = place.index + rows.length - place.rowCount;
    const index = [place.index, moved].find(isAt) ?? rows.findIndex((_row, at) => isAt(at));
    return this.#row(index, place.position, place.offset);
  }

  #scrollTopOf(place: Place, { scrollHeight, clientHeight }: Scroller): number | undefined {
    if ("lastKey" in place) return Math.max(0, scrollHeight - clientHeight - place.distance);
    const layout = this.#layoutOf(place.index);
    if (!layout) return undefined;
    return layout.top - (clientHeight - layout.height) * place.position + place.offset;
  }

  /** Where a row is in the content. */
  #layoutOf(index: number): { readonly top: number; readonly height: number } | undefined {
    const { layout, firstItemOffset } = this.#source();
    const row = layout(index);
    return row && { top: firstItemOffset() + row.y, height: row.height };
  }

  /** The first row that ends below a line in the content. */
  #firstBelow(line: number): number {
    let low = 0;
    let high = this.#source().rows.length - 1;
    while (low < high) {
      const middle = (low + high) >>> 1;
      const row = this.#layoutOf(middle);
      if (row && row.top + row.height <= line) low = middle + 1;
      else high = middle;
    }
    return low;
  }
}

type Scroller = NonNullable<ReturnType<KeptPositionSource<unknown>["scroller"]>>;

const scrollEvent = (element: Scroller, scrollTop = element.scrollTop) =>
  ({
    nativeEvent: {
      contentOffset: { x: 0, y: scrollTop },
      contentSize: { width: element.scrollWidth, height: element.scrollHeight },
      layoutMeasurement: { width: element.clientWidth, height: element.clientHeight },
    },
  }) as NativeSyntheticEvent<NativeScrollEvent>;
