import type { ScrollDragHandlers } from "./messageListTypes";
import { type ScrollEvent, scrollReport } from "./scrollReport";

/** Props for the scroll view. */
export function useScrollDrags(
  _node: () => unknown,
  _enabled: boolean,
  { onDragBegin, onDragEnd }: ScrollDragHandlers,
) {
  return {
    keyboardDismissMode: "on-drag" as const,
    onScrollBeginDrag: (event: ScrollEvent) => onDragBegin(scrollReport(event)),
    onScrollEndDrag: (event: ScrollEvent) => onDragEnd(scrollReport(event)),
    onMomentumScrollEnd: (event: ScrollEvent) => onDragEnd(scrollReport(event)),
  };
}
