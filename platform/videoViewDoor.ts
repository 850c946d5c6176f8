import type { StyleProp, ViewStyle } from "react-native";

export interface VideoViewProps {
  /** None while the film is fetched: a browser lets only that player play which was there when the person pressed. */
  readonly uri: string | undefined;
  /** What the player is told to do; without it the person alone decides. */
  readonly order: "play" | "pause" | undefined;
  /** Tells whether the film can't be played. */
  readonly onFailed: (failed: boolean) => void;
  readonly style: StyleProp<ViewStyle>;
}
