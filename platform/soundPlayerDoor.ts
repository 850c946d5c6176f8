export interface SoundStatus {
  readonly playing: boolean;
  /** It would play, but the next moments are not there yet. */
  readonly isBuffering: boolean;
  readonly isLoaded: boolean;
  /** True once, when the end is reached. */
  readonly didJustFinish: boolean;
  /** Both in seconds; may be no numbers while it loads. */
  readonly currentTime: number;
  readonly duration: number;
  readonly failed: boolean;
}

export interface SoundPlayer {
  readonly play: () => Promise<void>;
  readonly pause: () => void;
  readonly seek: (seconds: number) => Promise<void>;
  readonly release: () => void;
}

/** Reports every 250 ms while it plays, and whenever something changes. */
export type OpenSound = (uri: string, report: (status: SoundStatus) => void) => SoundPlayer;

/** Called while the person presses; what it gives opens one sound, which may only be fetched then. */
export type PrepareSound = () => OpenSound;

/** Whether it plays sounds, or films, of such a content type. */
export type PlaysType = (contentType: string) => boolean;
