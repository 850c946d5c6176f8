import { Subscribable } from "../../../lib/subscribable";

export interface VoiceTime {
  /** Whole seconds. */
  readonly currentTime: number;
  readonly duration: number;
  readonly playing: boolean;
  readonly isLoaded: boolean;
}

export const IDLE_TIME: VoiceTime = {
  currentTime: 0,
  duration: 0,
  playing: false,
  isLoaded: false,
};

export type VoiceClock = ReturnType<typeof createVoiceClock>;

/** Where the clip that plays stands. It tells real changes only, about one a second. */
export function createVoiceClock() {
  const time = new Subscribable(IDLE_TIME);
  return {
    getSnapshot: time.getSnapshot,
    subscribe: time.subscribe,
    set(next: VoiceTime): void {
      const now = time.getSnapshot();
      const isSame = (Object.keys(next) as (keyof VoiceTime)[]).every(
        (key) => next[key] === now[key],
      );
      if (!isSame) time.publish(next);
    },
  };
}

/** As "1:05"; fractions are dropped. */
export function clockText(seconds: number): string {
  const whole = Math.floor(seconds);
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, "0")}`;
}
