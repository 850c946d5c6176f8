/*
 * Follows one press of the voice button from touch to result as a small state machine. A press
 * that lasts starts the recorder; the release, or the recorder ending by itself, stops it, and the
 * result is then sent or disposed. Phase changes go through `#enter`, which also tells the io,
 * while `#held` and `#discarded` carry what the finger did across the awaits.
 */
import { CoreError } from "../../kernel/CoreError";

const PRESS_MS = 250;
/**
 * Reaching the distance is enough: pressed at 500, a finger at 436 cancels and one at 437 does
 * not.
 */
const CANCEL_DISTANCE = 64;

export interface HoldRecordingState {
  readonly phase: "idle" | "pressing" | "starting" | "recording" | "stopping" | "held";
  /** The finger is far enough above where it pressed: letting go throws the recording away. */
  readonly cancelling: boolean;
}

export interface HoldRecordingIo<Recording> {
  changed(state: HoldRecordingState): void;
  /** Resolves once it records; fails when the signal aborts. */
  start(signal: AbortSignal): Promise<void>;
  stop(): Promise<Recording>;
  send(recording: Recording): void;
  dispose(recording: Recording): void;
  error(failure: unknown): void;
}

/** The press-and-hold voice button. Every recording that was collected is sent or disposed, once. */
export class HoldRecording<Recording> {
  readonly #io: HoldRecordingIo<Recording>;
  #phase: HoldRecordingState["phase"] = "idle";
  #cancelling = false;
  #held = false;
  /**
   * Stays set until the next press, unlike `#cancelling`, which is taken back when the finger
   * slides down again.
   */
  #discarded = false;
  #startY = 0;
  #timer: ReturnType<typeof setTimeout> | undefined;
  #starting: AbortController | undefined;
  /**
   * Wrapped in an object, so that a falsy recording still counts as collected.
   */
  #result: { readonly recording: Recording } | undefined;

  constructor(io: HoldRecordingIo<Recording>) {
    this.#io = io;
  }

  press(y: number): void {
    if (this.#phase !== "idle") return;
    this.#held = true;
    this.#discarded = false;
    this.#startY = y;
    this.#timer = setTimeout(() => void this.#start(), PRESS_MS);
    this.#enter("pressing", false);
  }

  move(y: number): void {
    if (this.#held) this.#enter(this.#phase, this.#startY - y >= CANCEL_DISTANCE);
  }

  release(): void {
    if (!this.#held) return;
    this.#held = false;
    clearTimeout(this.#timer);
    // Must be read before `#enter("idle", false)` clears the flag.
    this.#discarded ||= this.#cancelling;
    switch (this.#phase) {
      case "pressing":
        this.#enter("idle", false);
        break;
      case "starting":
        this.#discarded = true;
        // The phase stays "starting" until `io.start` settles. A rejection leads to idle without
        // an error; if it resolves all the same, `#start` stops the recorder.
        this.#starting?.abort();
        break;
      case "recording":
        void this.#stop();
        break;
      case "held":
        this.#deliver();
    }
  }

  cancel(): void {
    this.#discarded = true;
    this.#starting?.abort();
    this.release();
  }

  /** The recorder ended by itself; `failed` when its recording could not be saved. */
  completed(failed = false): void {
    if (this.#phase !== "recording") return;
    if (failed) {
      this.#discarded = true;
      this.#io.error(new CoreError("IM_FAILURE", "录音未能保存，请重新录制。"));
    }
    void this.#stop();
  }

  async #start(): Promise<void> {
    const starting = new AbortController();
    this.#starting = starting;
    this.#enter("starting");
    try {
      await this.#io.start(starting.signal);
    } catch (failure) {
      this.#fail(failure);
      return;
    } finally {
      this.#starting = undefined;
    }
    this.#enter("recording");
    // `changed` runs inside `#enter` and may itself release the button, so the phase is looked at
    // again to avoid a second stop.
    if (this.#phase === "recording" && (this.#discarded || !this.#held)) await this.#stop();
  }

  async #stop(): Promise<void> {
    this.#enter("stopping");
    try {
      this.#result = { recording: await this.#io.stop() };
    } catch (failure) {
      this.#fail(failure);
      return;
    }
    // The recorder ended while the finger is still down: the result waits for the release, which
    // may yet discard it.
    if (this.#held && !this.#discarded) this.#enter("held");
    else this.#deliver();
  }

  #deliver(): void {
    this.#held = false;
    const result = this.#result;
    // Cleared before the callbacks run, so that the recording cannot be handed over twice.
    this.#result = undefined;
    if (result && this.#discarded) this.#io.dispose(result.recording);
    else if (result) this.#io.send(result.recording);
    this.#enter("idle", false);
  }

  #fail(failure: unknown): void {
    if (!this.#discarded) this.#io.error(failure);
    this.#held = false;
    this.#enter("idle", false);
  }

  #enter(phase: HoldRecordingState["phase"], cancelling = this.#cancelling): void {
    this.#phase = phase;
    this.#cancelling = cancelling;
    this.#io.changed({ phase, cancelling });
  }
}
