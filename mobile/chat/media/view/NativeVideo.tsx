/*
 * Wraps the platform's video view: active and autoPlay become an order to pause, to play, or none
 * at all, and a failure reaches the caller only while the film is active.
 */
import { useEffect, useEffectEvent, useState } from "react";
import { StyleSheet } from "react-native";
import { VideoView } from "../../../../platform/VideoView";

export interface NativeVideoProps {
  /** None while it is fetched. */
  readonly uri: string | undefined;
  /** Plays only while true. */
  readonly active: boolean;
  /** Starts whenever it becomes active. */
  readonly autoPlay?: boolean;
  /** Fills its container. */
  readonly expanded?: boolean;
  readonly compact?: boolean;
  readonly onError?: (() => void) | undefined;
}

/** A film to play. */
export function NativeVideo({
  uri,
  active,
  autoPlay = false,
  expanded = false,
  compact = false,
  onError,
}: NativeVideoProps) {
  const [failed, setFailed] = useState(false);
  // Reads the newest onError, so a new callback from the caller does not run the effect again.
  const tell = useEffectEvent(() => onError?.());
  // A failure while inactive is kept and told once active turns true. If it still stands when
  // active goes off and on, it is told again.
  const isToldOf = active && failed;
  useEffect(() => {
    if (isToldOf) tell();
  }, [isToldOf]);
  return (
    <VideoView
      uri={uri}
      order={!active ? "pause" : autoPlay ? "play" : undefined}
      onFailed={setFailed}
      style={expanded ? styles.expanded : compact ? styles.compact : styles.standard}
    />
  );
}

const styles = StyleSheet.create({
  standard: { width: "100%", height: 280 },
  compact: { width: "100%", height: 180 },
  expanded: { width: "100%", flex: 1, minHeight: 0 },
});
