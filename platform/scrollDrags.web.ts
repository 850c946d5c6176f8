import { useEffect, useRef } from "react";
import { Keyboard } from "react-native";
import type { ScrollDragHandlers, ScrollReport } from "./messageListTypes";

/** A list that did not move for this long has come to rest. */
const REST_MS = 120;

const SCROLL_KEYS = new Set(["ArrowUp", "ArrowDown", "PageUp", "PageDown", "Home", "End", " "]);

const fingerOf = (event: Event) => (event as TouchEvent).touches[0];

/** It pulls a row aside, or the whole page: the list stays. */
function isSideways(from: Touch | undefined, to: Touch | undefined): boolean {
  if (!from || !to) return false;
  return Math.abs(to.pageX - from.pageX) > Math.abs(to.pageY - from.pageY);
}

/** A browser reports only that a list scrolls, not that a person moves it: the input tells that. */
export function useScrollDrags(
  node: () => unknown,
  enabled: boolean,
  handlers: ScrollDragHandlers,
): { keyboardDismissMode: "none" } {
  const latest = useRef({ node, handlers });
  useEffect(() => {
    latest.current = { node, handlers };
  });
  useEffect(() => {
    const element = latest.current.node();
    if (!enabled || !(element instanceof HTMLElement)) return;
    let dragging = false;
    let touching = false;
    let start: Touch | undefined;
    let timer: ReturnType<typeof setTimeout> | undefined;

    const report = (): ScrollReport => ({
      offset: element.scrollTop,
      contentHeight: element.scrollHeight,
      listHeight: element.clientHeight,
    });
    const rest = () => {
      if (touching) return;
      dragging = false;
      latest.current.handlers.onDragEnd(report());
    };
    const wait = () => {
      clearTimeout(timer);
      timer = setTimeout(rest, REST_MS);
    };
    const begin = () => {
      dragging = true;
      latest.current.handlers.onDragBegin(report());
    };
    const drag = () => {
      if (!dragging) begin();
      wait();
    };
    /** The wheel turns on at an edge, where the list can't follow. */
    const isHeld = (turn: number) => {
      const { scrollTop, scrollHeight, clientHeight } = element;
      return turn < 0 ? scrollTop <= 0 : scrollTop >= scrollHeight - clientHeight - 1;
    };
    const listeners: Record<string, (event: Event) => void> = {
      // As with fingers, each turn that the list can't follow counts for itself.
      wheel: (event) => {
        if (dragging && event instanceof WheelEvent && isHeld(event.deltaY)) begin();
        drag();
      },
      touchstart: (event) => {
        start = fingerOf(event);
      },
      // Each finger drags anew, also while the list still runs on.
      touchmove: (event) => {
        if (!touching) {
          if (isSideways(start, fingerOf(event))) return;
          touching = true;
          Keyboard.dismiss();
          begin();
        }
        wait();
      },
      touchend: () => {
        touching = false;
        if (dragging) wait();
      },
      touchcancel: () => {
        touching = false;
        if (dragging) wait();
      },
      // Only the bar itself: a press on a row has that row as its target.
      pointerdown: (event) => {
        if (event.target === element) drag();
      },
      keydown: (event) => {
        if (event instanceof KeyboardEvent && SCROLL_KEYS.has(event.key)) drag();
      },
      scroll: () => {
        if (dragging) wait();
      },
    };
    for (const [name, listener] of Object.entries(listeners)) {
      element.addEventListener(name, listener, { passive: true });
    }
    return () => {
      clearTimeout(timer);
      for (const [name, listener] of Object.entries(listeners)) {
        element.removeEventListener(name, listener);
      }
    };
  }, [enabled]);
  // The browser form of the scroll view would take the keyboard away at any scrolling, the program's too.
  return { keyboardDismissMode: "none" };
}
