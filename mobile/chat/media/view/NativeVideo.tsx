import { StyleSheet, View } from "react-native";
import { IconBadge } from "../../../ui/icons/IconBadge";

export interface NativeVideoProps {
  readonly uri: string;
  /** Plays only while true. */
  readonly active: boolean;
  /** Starts whenever it becomes active. */
  readonly autoPlay?: boolean;
  /** Fills its container. */
  readonly expanded?: boolean;
  readonly compact?: boolean;
  readonly onError?: (() => void) | undefined;
}

/** The frame of a film, without the film. */
export function NativeVideo({ expanded = false, compact = false }: NativeVideoProps) {
  return (
    <View style={[styles.frame, expanded ? styles.expanded : { height: compact ? 180 : 280 }]}>
      <IconBadge name="play" size={52} />
    </View>
  );
}

const styles = StyleSheet.create({
  frame: { width: "100%", alignItems: "center", justifyContent: "center" },
  expanded: { flex: 1 },
});
