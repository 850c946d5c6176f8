import {
  VideoView as ExpoVideoView,
  type VideoViewProps as ExpoVideoViewProps,
  useVideoPlayer,
  type VideoPlayer,
} from "expo-video";
import { type ComponentType, useEffect, useEffectEvent } from "react";
import type { VideoViewProps } from "./videoViewDoor";

/** The types of the package lose what its class has from the one below it. */
interface PlayerEvents {
  addListener(name: "statusChange", listener: () => void): { remove(): void };
}

/** Its types change with the platform that they are checked for. */
const PlayerView = ExpoVideoView as unknown as ComponentType<ExpoVideoViewProps>;

/** A film with the controls of the system. */
export function VideoView({ uri, ...view }: VideoViewProps) {
  return uri === undefined ? null : <Film uri={uri} {...view} />;
}

function Film({ uri, order, onFailed, style }: VideoViewProps & { readonly uri: string }) {
  const player = useVideoPlayer({ uri, useCaching: false }, (made) => {
    made.loop = false;
    made.timeUpdateEventInterval = 0;
  });
  const report = useEffectEvent((watched: VideoPlayer) => onFailed(watched.status === "error"));
  useEffect(() => {
    report(player);
    const listener = () => report(player);
    const subscription = (player as unknown as PlayerEvents).addListener("statusChange", listener);
    return () => subscription.remove();
  }, [player]);
  useEffect(() => {
    if (order === "play") player.play();
    else if (order === "pause") player.pause();
  }, [player, order]);
  return <PlayerView player={player} nativeControls contentFit="contain" style={style} />;
}
