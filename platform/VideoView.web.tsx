import { useEffect, useRef } from "react";
import { View } from "react-native";
import type { VideoViewProps } from "./videoViewDoor";

/** A film with the controls of the browser. */
export function VideoView({ uri, order, onFailed, style }: VideoViewProps) {
  const player = useRef<HTMLVideoElement>(null);
  useEffect(() => {
    if (order === "pause") player.current?.pause();
    // A browser may want a press first: the controls are there for it.
    else if (order === "play") player.current?.play().catch(() => undefined);
  }, [uri, order]);
  return (
    <View style={uri === undefined ? { display: "none" } : [{ backgroundColor: "#000000" }, style]}>
      <video
        ref={player}
        src={uri}
        controls
        playsInline
        preload="metadata"
        onLoadStart={() => onFailed(false)}
        // Of a film that it can't decode a browser would play the sound alone: without an address it reports an error.
        onLoadedMetadata={({ currentTarget }) => {
          if (currentTarget.videoWidth === 0) currentTarget.src = "";
        }}
        onError={() => onFailed(true)}
        style={{ width: "100%", height: "100%", objectFit: "contain" }}
      />
    </View>
  );
}
