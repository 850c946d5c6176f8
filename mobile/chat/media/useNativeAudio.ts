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
