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
