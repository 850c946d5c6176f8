import type { ReactNode } from "react";
import { StyleSheet, View, type ViewStyle } from "react-native";

export interface MenuPlaceProps {
  /** Where the menu begins when there is room for it below. */
  readonly top: number;
  /** The room that it may take: its top edge, and how far from the foot it ends. */
  readonly highest: number;
  readonly bottom: number;
  readonly side: Pick<ViewStyle, "left" | "right">;
  /** One view, at most as high as its parent, whose rows scroll. */
  readonly children: ReactNode;
}

/** A place for a menu whose height nobody knows, as texts may be large: it moves up rather than beyond the screen. */
export function MenuPlace({ top, highest, bottom, side, children }: MenuPlaceProps) {
  return (
    <View style={[styles.room, { top: highest, bottom }, side]}>
      <View style={[styles.above, { height: Math.max(0, top - highest) }]} />
      {children}
    </View>
  );
}

const styles = StyleSheet.create({
  room: { position: "absolute", pointerEvents: "box-none" },
  above: { flexShrink: 1, pointerEvents: "none" },
});
