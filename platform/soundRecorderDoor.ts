export interface SoundRecorderState {
  /** Prepared, and not stopped since. */
  readonly canRecord: boolean;
  readonly isRecording: boolean;
  readonly durationMillis: number;
  /** The loudness of the last moment in decibels; 0 is as loud as can be. */
  readonly metering?: number | undefined;
}

export interface RecordedSound {
  readonly uri: string;
  readonly contentType: "audio/mp4" | "audio/webm";
  readonly byteLength: number;
}

export interface SoundRecorder {
  /** Before it records, and after: some devices play sounds otherwise while they may record. */
  readonly allowRecording: (allowed: boolean) => Promise<void>;
  readonly prepare: () => Promise<void>;
  /** Stops by itself after so long. */
  readonly record: (longestMs: number) => void;
  readonly getState: () => SoundRecorderState;
  readonly pause: () => void;
  readonly stop: () => Promise<void>;
  /** What was recorded last; undefined when there is nothing in it. */
  readonly getSound: () => Promise<RecordedSound | undefined>;
  readonly release: () => void;
}

/** `onEnded` also hears of a stop that was asked for. */
export type OpenSoundRecorder = (onEnded: (failed: boolean) => void) => SoundRecorder;
