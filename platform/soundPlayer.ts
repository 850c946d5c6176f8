import { type AudioStatus, createAudioPlayer } from "expo-audio";
import type { OpenSound, PlaysType, PrepareSound } from "./soundPlayerDoor";

export const openSound: OpenSound = (uri, report) => {
  const player = createAudioPlayer({ uri }, { updateInterval: 250 });
  const tell = ({ error, playbackState, ...status }: AudioStatus) =>
    report({ ...status, failed: Boolean(error) || playbackState === "failed" });
  player.addListener("playbackStatusUpdate", tell);
  return {
    play: async () => player.play(),
    pause: () => player.pause(),
    seek: (seconds) => player.seekTo(seconds),
    release() {
      // One that pauses lets the music of other apps go on; one that just ends keeps them silent.
      player.pause();
      player.remove();
      player.release();
    },
  };
};

export const prepareSound: PrepareSound = () => openSound;

export const playsType: PlaysType = () => true;
