import { useLayoutEffect, useRef } from "react";
import { StyleSheet, Text } from "react-native";
import type { FittedTextProps } from "./doors";

/** Browsers shrink no text by themselves: measured at its full size, then set to what fits. */
export function FittedText({ smallest, ...text }: FittedTextProps) {
  const line = useRef<Text>(null);
  const { children } = text;
  const { fontSize } = StyleSheet.flatten(text.style) ?? {};
  useLayoutEffect(() => {
    const element = line.current as unknown as HTMLElement;
    const parent = element.parentElement;
    const shrink = () => {
      element.style.fontSize = "";
      const { clientWidth, scrollWidth } = element;
      if (scrollWidth <= clientWidth) return;
      // Both are rounded: half a point too much ends the text in dots.
      const share = (clientWidth - 1) / scrollWidth;
      const size = Number.parseFloat(getComputedStyle(element).fontSize);
      element.style.fontSize = `${size * Math.max(smallest, share)}px`;
    };
    shrink();
    const observer = new ResizeObserver(shrink);
    if (parent) observer.observe(parent);
    return () => observer.disconnect();
  }, [children, fontSize, smallest]);
  return <Text {...text} ref={line} numberOfLines={1} />;
}
