import { useLayoutEffect, useRef } from "react";
import { StyleSheet, Text } from "react-native";
import type { FittedTextProps } from "./doors";

/** Browsers shrink no text by themselves: measured at its full size, then set to what fits. */
export function FittedText({ smallest, wraps = false, ...text }: FittedTextProps) {
  const line = useRef<Text>(null);
  const { children } = text;
  const { fontSize, fontWeight } = StyleSheet.flatten(text.style) ?? {};
  useLayoutEffect(() => {
    const element = line.current as unknown as HTMLElement;
    const parent = element.parentElement;
    const shrink = () => {
      const { style } = element;
      style.fontSize = "";
      style.hyphens = "";
      // A text that wraps is as wide as its longest word then.
      if (wraps) style.overflowWrap = "normal";
      const [room, needed] = wraps
        ? [element.getBoundingClientRect().width, widestLine(element)]
        : [element.clientWidth, element.scrollWidth];
      style.overflowWrap = "";
      // Some are rounded: half a point too much ends the text in dots.
      let share = needed <= room ? 1 : (room - 1) / needed;
      const size = ownSize(element);
      const draw = () => {
        if (share < 1) style.fontSize = `${size * Math.max(smallest, share)}px`;
      };
      draw();
      if (share < smallest) style.hyphens = "auto";
      // It may have more lines than it is allowed.
      while (share > smallest && element.scrollHeight > element.clientHeight + size / 2) {
        share -= 0.1;
        draw();
      }
    };
    shrink();
    const observer = new ResizeObserver(shrink);
    if (parent) observer.observe(parent);
    return () => observer.disconnect();
  }, [children, fontSize, fontWeight, smallest, wraps]);
  return <Text {...text} {...(wraps ? undefined : { numberOfLines: 1 })} ref={line} />;
}

/** Its size as it can be set: a browser with larger letters enlarges what is set once more. */
function ownSize(element: HTMLElement): number {
  const drawnSize = () => Number.parseFloat(getComputedStyle(element).fontSize);
  const size = drawnSize();
  element.style.fontSize = `${size}px`;
  const enlarged = drawnSize() / size;
  element.style.fontSize = "";
  return size / enlarged;
}

/** Not rounded: a word that is a little too long is broken as well. */
function widestLine(element: HTMLElement): number {
  const text = document.createRange();
  text.selectNodeContents(element);
  return Math.max(0, ...Array.from(text.getClientRects(), ({ width }) => width));
}
