<<<<<<< HEAD
/** A player with one clip. Times are in seconds and may be no numbers while the clip loads. */
export interface NativeAudio {
  readonly status: {
    readonly playing: boolean;
    readonly isLoaded: boolean;
    readonly currentTime: number;
    readonly duration: number;
  };
  readonly play: () => Promise<void>;
  readonly pause: () => Promise<void>;
  readonly seek: (seconds: number) => Promise<void>;
  /** Begins anew after the end. */
  readonly toggle: () => Promise<void>;
}

const NOT_LOADED = { playing: false, isLoaded: false, currentTime: 0, duration: 0 };
const nothing = async () => undefined;
const silence: NativeAudio = {
  status: NOT_LOADED,
  play: nothing,
  pause: nothing,
  seek: nothing,
  toggle: nothing,
};

/** The place of the player that belongs to a screen. Until there is one, no clip ever loads. */
export const useNativeAudio = (_uri: string): NativeAudio => silence;
=======
import { useCallback, useEffect, useMemo, useRef, useState } from "react";
import { openSound } from "../../../platform/soundPlayer";
import type { SoundStatus } from "../../../platform/soundPlayerDoor";
import { type AudioControls, NOT_LOADED, type OpenedAudio, openNativeAudio } from "./NativeAudio";

export interface NativeAudio extends AudioControls {
  /** Times are in seconds and may be no numbers while the clip loads. */
  readonly status: SoundStatus;
}

/** The player of a screen, with one clip at a time. */
export function useNativeAudio(uri: string): NativeAudio {
  const player = useRef<OpenedAudio>(undefined);
  const [status, setStatus] = useState(NOT_LOADED);
  useEffect(() => {
    const opened = openNativeAudio(openSound, uri, setStatus);
    player.current = opened;
    return () => {
      player.current = undefined;
      opened.release();
      setStatus(NOT_LOADED);
    };
  }, [uri]);

  const order = useCallback(
    async (give: (to: OpenedAudio) => Promise<void>) => player.current && give(player.current),
    [],
  );
  return useMemo(
    () => ({
      status,
      play: () => order((to) => to.play()),
      pause: () => order((to) => to.pause()),
      seek: (seconds) => order((to) => to.seek(seconds)),
      toggle: () => order((to) => to.toggle()),
    }),
    [status, order],
  );
}
>>>>>>> main
