import type { OpenSound, SoundStatus } from "../../../platform/soundPlayerDoor";

export const NOT_LOADED: SoundStatus = {
  playing: false,
  isBuffering: false,
  isLoaded: false,
  didJustFinish: false,
  currentTime: 0,
  duration: 0,
  failed: false,
};

/** A player with one clip. */
export interface AudioControls {
  readonly play: () => Promise<void>;
  readonly pause: () => Promise<void>;
  readonly seek: (seconds: number) => Promise<void>;
  /** Begins anew after the end. */
  readonly toggle: () => Promise<void>;
}

export interface OpenedAudio extends AudioControls {
  /** Ends the player; nothing is reported any more. */
  readonly release: () => void;
}

export function openNativeAudio(
  openSound: OpenSound,
  uri: string,
  report: (status: SoundStatus) => void,
): OpenedAudio {
  let isPlaying = false;
  let isAtEnd = false;
  let isReleased = false;
  const player = openSound(uri, (status) => {
    if (isReleased) return;
    isPlaying = status.playing;
    isAtEnd = !isPlaying && (isAtEnd || status.didJustFinish);
    report(status);
  });
  const seek = async (seconds: number) => {
    isAtEnd = false;
    await player.seek(seconds);
  };
  return {
    play: player.play,
    pause: async () => player.pause(),
    seek,
    async toggle() {
      if (isPlaying) {
        player.pause();
        return;
      }
      if (isAtEnd) await seek(0);
      await player.play();
    },
    release() {
      isReleased = true;
      player.release();
    },
  };
}
