import { SerialQueue } from "../../../lib/serialQueue";
import type { OpenSound, SoundStatus } from "../../../platform/soundPlayerDoor";
import { type OpenedAudio, openNativeAudio } from "../media/NativeAudio";
import type { VoiceClock } from "./voiceClock";

/** The bar of the clip that plays; both take a fraction from 0 to 1. */
export interface ProgressBar {
  readonly set: (fraction: number) => void;
  /** Gets there at an even pace by the next report. */
  readonly glide: (fraction: number) => void;
}

export interface VoiceEngineIo {
  readonly openSound: OpenSound;
  readonly clock: VoiceClock;
  readonly progress: ProgressBar;
  readonly onEnded: () => void;
  readonly onFailed: () => void;
}

export interface VoiceEngineClip {
  readonly uri: string;
  /** As the message tells. */
  readonly durationMs: number;
  readonly startFraction: number;
}

const REPORT_SECONDS = 0.25;

/** Plays one clip from its loading to its end. */
export class VoiceEngine {
  readonly #io: VoiceEngineIo;
  readonly #declared: number;
  readonly #audio: OpenedAudio;
  readonly #orders = new SerialQueue();
  #startFraction: number;
  /** In seconds. */
  #length: number;
  #hasStarted = false;
  #isHeldBack = false;
  #isClosed = false;

  constructor({ uri, durationMs, startFraction }: VoiceEngineClip, io: VoiceEngineIo) {
    this.#io = io;
    this.#declared = durationMs / 1000;
    this.#length = this.#declared;
    this.#startFraction = startFraction;
    this.#audio = openNativeAudio(io.openSound, uri, (status) => this.#follow(status));
  }

  toggle(): void {
    this.#order(() => this.#audio.toggle());
  }

  /** Also keeps a clip that is still loading from playing by itself. */
  pause(): void {
    this.#isHeldBack = true;
    this.#order(() => this.#audio.pause());
  }

  seek(fraction: number): void {
    this.#startFraction = fraction;
    if (this.#hasStarted) this.#order(() => this.#audio.seek(fraction * this.#length));
  }

  close(): void {
    this.#isClosed = true;
    this.#audio.release();
  }

  /** One after the other, so that a clip never plays from where it should have left. */
  #order(give: () => Promise<void>): void {
    this.#orders
      .run(() => (this.#isClosed ? undefined : give()))
      .catch(() => {
        if (!this.#isClosed) this.#io.onFailed();
      });
  }

  #follow(status: SoundStatus): void {
    const { playing, isBuffering, isLoaded, didJustFinish, duration, failed } = status;
    if (failed) {
      this.#io.onFailed();
      return;
    }
    if (this.#hasStarted && didJustFinish) {
      this.#io.onEnded();
      return;
    }
    this.#length = Number.isFinite(duration) && duration > 0 ? duration : this.#declared;
    // Until it plays, the bar stands where it will begin.
    const reported = this.#hasStarted ? status.currentTime : this.#startFraction * this.#length;
    const position = Number.isFinite(reported) ? Math.max(0, reported) : 0;
    const currentTime = Math.floor(position);
    this.#io.clock.set({ currentTime, duration: this.#declared, playing, isLoaded });
    const length = this.#length;
    const fractionAt = (seconds: number) => (length > 0 ? Math.min(1, seconds / length) : 0);
    this.#io.progress.set(fractionAt(position));
    if (playing && !isBuffering) this.#io.progress.glide(fractionAt(position + REPORT_SECONDS));
    if (isLoaded && !this.#hasStarted) this.#start();
  }

  #start(): void {
    this.#hasStarted = true;
    this.#order(async () => {
      if (this.#startFraction > 0) await this.#audio.seek(this.#startFraction * this.#length);
      if (!this.#isClosed && !this.#isHeldBack) await this.#audio.play();
    });
  }
}
