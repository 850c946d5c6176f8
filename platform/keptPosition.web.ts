import { useEffect, useRef, useState } from "react";
import type { KeptPosition, KeptPositionSource } from "./messageListTypes";

interface Anchor {
  readonly key: string;
  readonly index: number;
  readonly rowCount: number;
  /** The row's top edge in the content, and how far the content was scrolled then. */
  readonly top: number;
  readonly scrollTop: number;
}

/** How long a scroll that the program asked for may take. */
const RELEASE_MS = 300;

/**
 * While rows above are being measured, the list component corrects its place in a browser from numbers
 * that are one step old, and ends up to a screen away. This puts back the row that was at the top.
 */
export function useKeptPosition<Row>(source: KeptPositionSource<Row>): KeptPosition {
  const latest = useRef(source);
  useEffect(() => {
    latest.current = source;
  });
  const [keeper] = useState(() => new PositionKeeper<Row>(() => latest.current));
  useEffect(() => {
    const element = latest.current.scroller();
    element?.addEventListener("scroll", keeper.remember, { passive: true });
    return () => element?.removeEventListener("scroll", keeper.remember);
  }, [keeper]);
  return keeper;
}

class PositionKeeper<Row> implements KeptPosition {
  readonly #source: () => KeptPositionSource<Row>;
  #anchor: Anchor | undefined;
  #releasedUntil = 0;
  /** Until then the row that the list opens at is held where it belongs. */
  #opensUntil = Number.POSITIVE_INFINITY;

  constructor(source: () => KeptPositionSource<Row>) {
    this.#source = source;
  }

  readonly commit = (): void => {
    const { rows, scroller, initialIndex = -1, initialTop } = this.#source();
    const element = scroller();
    if (element && performance.now() < this.#opensUntil) {
      const top = this.#topOf(initialIndex);
      if (top !== undefined) element.scrollTop = top - initialTop;
      this.remember();
      return;
    }
    const anchor = this.#anchor;
    if (!element || !anchor || performance.now() < this.#releasedUntil) {
      this.remember();
      return;
    }
    const index = this.#find(anchor);
    const top = this.#topOf(index);
    if (top === undefined || Math.abs(top - anchor.top) <= 0.5) return;
    const scrollTop = anchor.scrollTop + top - anchor.top;
    element.scrollTop = scrollTop;
    // The same row as before: the heights of its neighbours may still be those of other rows.
    this.#anchor = { ...anchor, index, rowCount: rows.length, top, scrollTop };
  };

  readonly opened = (): void => {
    if (this.#opensUntil > 0) this.#opensUntil = performance.now() + RELEASE_MS;
  };

  readonly drag = (): void => {
    this.#opensUntil = 0;
  };

  readonly release = (): void => {
    this.#opensUntil = 0;
    this.#anchor = undefined;
    this.#releasedUntil = performance.now() + RELEASE_MS;
  };

  readonly remember = (): void => {
    const { rows, keyOf, canAnchor, scroller } = this.#source();
    const scrollTop = scroller()?.scrollTop ?? 0;
    let index = this.#firstBelow(scrollTop);
    let row = rows[index];
    while (row && !canAnchor(row)) {
      index += 1;
      row = rows[index];
    }
    const top = this.#topOf(index);
    this.#anchor =
      row && top !== undefined
        ? { key: keyOf(row), index, rowCount: rows.length, top, scrollTop }
        : undefined;
  };

  #topOf(index: number): number | undefined {
    const { layout, firstItemOffset } = this.#source();
    const row = layout(index);
    return row && firstItemOffset() + row.y;
  }

  /** The first row that ends below a line in the content. */
  #firstBelow(line: number): number {
    const { rows, layout, firstItemOffset } = this.#source();
    const offset = firstItemOffset();
    let low = 0;
    let high = rows.length - 1;
    while (low < high) {
      const middle = (low + high) >>> 1;
      const row = layout(middle);
      if (row && offset + row.y + row.height <= line) low = middle + 1;
      else high = middle;
    }
    return low;
  }

  /** Rows mostly come at one end, so the row is where it was or moved by their number. */
  #find({ key, index, rowCount }: Anchor): number {
    const { rows, keyOf } = this.#source();
    const isAt = (place: number) => {
      const row = rows[place];
      return row !== undefined && keyOf(row) === key;
    };
    if (isAt(index)) return index;
    const moved = index + rows.length - rowCount;
    return isAt(moved) ? moved : rows.findIndex((row) => keyOf(row) === key);
  }
}
