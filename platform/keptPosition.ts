import { useMemo } from "react";
import type { KeptPosition, KeptPositionSource, MessageListProps } from "./messageListTypes";

/**
 * The library measures from the last row and leaves out the space below it, which is what may lie under
 * the composer. It forgets nothing when this is switched off, so it must not change.
 */
const AT_END = 0;
const ignore = () => {};
const leaveToList = () => false;

/** On a phone the list component moves with its content by itself. */
export function useKeptPosition<Row>({ followWithin }: KeptPositionSource<Row>): KeptPosition {
  const follows = followWithin > 0;
  return useMemo(
    () => ({
      listProps: {
        maintainVisibleContentPosition: {
          autoscrollToBottomThreshold: follows ? AT_END : -1,
          animateAutoScrollToBottom: false,
        },
      },
      expectAbove: ignore,
      isAhead: leaveToList,
      commit: ignore,
      opened: ignore,
      drag: ignore,
      rest: ignore,
      release: ignore,
      showEnd: leaveToList,
      showRow: leaveToList,
    }),
    [follows],
  );
}

export const useRowsInPlace = <Row>(
  props: MessageListProps<Row>,
  _kept: unknown,
): MessageListProps<Row> => props;
