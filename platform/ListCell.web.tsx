import { useFlashListContext } from "@shopify/flash-list";
import { type RefObject, useLayoutEffect } from "react";
import { type LayoutChangeEvent, type PointerEvent, View, type ViewProps } from "react-native";
import { beginRowTouch, endRowTouch } from "./stillRows";

export interface ListCellProps extends ViewProps {
  readonly ref: RefObject<View | null>;
  readonly index: number;
  readonly onLayout: (event: LayoutChangeEvent) => void;
}

/** The place of a row in a list. The list reuses its views; here they are put in the order of their rows. */
export function ListCell({ index, onLayout, ...props }: ListCellProps) {
  const list = useFlashListContext();
  const { ref } = props;
  useLayoutEffect(() => {
    const cell = elementOf(ref);
    cell.dataset.index = String(index);
    sortLater(cell.parentElement);
  }, [ref, index]);
  useLayoutEffect(() => {
    resized.set(elementOf(ref), (event) => {
      // The browser tells of a size a moment later: the list may have become shorter by then.
      if (list?.getRef()?.getLayout(index)) onLayout(event);
    });
  }, [ref, list, index, onLayout]);
  useLayoutEffect(() => {
    const cell = elementOf(ref);
    sizes.observe(cell);
    return () => sizes.unobserve(cell);
  }, [ref]);
  return <View {...props} onPointerDown={touch} />;
}

/** In a browser the component hands out its element. */
const elementOf = (ref: RefObject<View | null>) => ref.current as unknown as HTMLElement;

const resized = new WeakMap<Element, ListCellProps["onLayout"]>();

/** `onLayout` of the component would also look where each row is, through all that lies around it. */
const sizes = new ResizeObserver((entries) => {
  for (const { target, borderBoxSize } of entries) {
    const { inlineSize: width = 0, blockSize: height = 0 } = borderBoxSize[0] ?? {};
    const layout = { x: 0, y: 0, width, height };
    resized.get(target)?.({ nativeEvent: { layout } } as LayoutChangeEvent);
  }
});

/** The click comes a moment after the finger has lifted, and goes to what is there then. */
const LEFT_MS: Record<string, number> = { pointerup: 100, pointercancel: 0, click: 0 };
const leave = ({ type }: Event) => endRowTouch(LEFT_MS[type] ?? 0);

function touch({ nativeEvent }: PointerEvent): void {
  if (nativeEvent.button !== 0) return;
  beginRowTouch();
  // On the page: a finger may lift elsewhere. Adding the same listener again changes nothing.
  for (const name of Object.keys(LEFT_MS)) addEventListener(name, leave, true);
}

const unsorted = new Set<HTMLElement>();

/** Once for all rows of a drawing, and before it is painted. */
function sortLater(container: HTMLElement | null): void {
  if (!container) return;
  if (unsorted.size === 0) {
    queueMicrotask(() => {
      for (const each of unsorted) sortCells(each);
      unsorted.clear();
    });
  }
  unsorted.add(container);
}

/**
 * For the tab key and for screen readers, who go by the order in the page. An element that is moved loses the
 * focus and its animations: the row with the focus, or else one on the screen, stays, and others go around it.
 */
function sortCells(container: HTMLElement): void {
  const cells = [...container.children] as HTMLElement[];
  cells.sort((a, b) => Number(a.dataset.index) - Number(b.dataset.index));
  const focused = cells.findIndex((cell) => cell.contains(document.activeElement));
  const fixed = focused >= 0 ? focused : cells.length >> 1;
  for (let at = fixed; at > 0; at -= 1) {
    const [cell, next] = [cells[at - 1], cells[at]];
    if (cell && cell.nextSibling !== next) next?.before(cell);
  }
  for (let at = fixed + 1; at < cells.length; at += 1) {
    const [before, cell] = [cells[at - 1], cells[at]];
    if (cell && cell.previousSibling !== before) before?.after(cell);
  }
}
