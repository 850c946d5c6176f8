import type { StyleProp, ViewStyle } from "react-native";

export interface VideoViewProps {
  readonly uri: string;
  /** What the player is told to do; without it the person alone decides. */
  readonly order: "play" | "pause" | undefined;
  /** Tells whether the film can't be played. */
  readonly onFailed: (failed: boolean) => void;
  readonly style: StyleProp<ViewStyle>;
}
