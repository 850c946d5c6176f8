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
      const { clientWidth, scrollWidth } = element;
      style.overflowWrap = "";
      if (scrollWidth <= clientWidth) return;
      // Both are rounded: half a point too much ends the text in dots.
      const share = (clientWidth - 1) / scrollWidth;
      const size = Number.parseFloat(getComputedStyle(element).fontSize);
      style.fontSize = `${size * Math.max(smallest, share)}px`;
      if (share < smallest) style.hyphens = "auto";
    };
    shrink();
    const observer = new ResizeObserver(shrink);
    if (parent) observer.observe(parent);
    return () => observer.disconnect();
  }, [children, fontSize, fontWeight, smallest, wraps]);
  return <Text {...text} {...(wraps ? undefined : { numberOfLines: 1 })} ref={line} />;
}
