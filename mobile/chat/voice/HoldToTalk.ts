import { CoreError } from "../../../core/kernel/CoreError";
import { HoldRecording, type HoldRecordingState } from "../../../core/session/chat/HoldRecording";
import { Subscribable } from "../../../lib/subscribable";
import type { AppStateDoor } from "../../../platform/doors";
import type { MediaSelection } from "../media/MediaSelection";
import { advanceWaveform, silentWaveform } from "./recordingLevels";
import { VoiceRecorder, type VoiceRecorderIo } from "./VoiceRecorder";

export interface HoldToTalkState extends HoldRecordingState {
  readonly durationMillis: number;
  readonly levels: readonly number[];
  /** Until the next press, or until the person leaves. */
  readonly failure?: { readonly cause: unknown } | undefined;
}

export interface HoldToTalkIo extends Omit<VoiceRecorderIo, "onEnded"> {
  readonly requestNativeRecordingPermission: (signal: AbortSignal) => Promise<void>;
  readonly appState: AppStateDoor;
}

/** Whether a recording ends with a change of the app's state. The question for the microphone also covers the app. */
export const shouldCancelNativeRecordingForAppState = (
  _platform: "android",
  state: "active" | "background",
  asking: boolean,
): boolean => state !== "active" && !asking;

const IDLE: HoldToTalkState = {
  phase: "idle",
  cancelling: false,
  durationMillis: 0,
  levels: silentWaveform,
};

/** What the voice button does: ties the finger that holds it to the recorder. */
export class HoldToTalk extends Subscribable<HoldToTalkState> {
  readonly #io: HoldToTalkIo;
  readonly #recorder: VoiceRecorder;
  readonly #hold: HoldRecording<MediaSelection>;
  #isShown = false;
  #isAllowed = true;
  #isAsking = false;
  /** The recording is to be sent, also when the person leaves before it is ready. */
  #isLetGo = false;
  #lastDuration = 0;
  #stopObserving: (() => void) | undefined;

  /** `onRecorded` gets each finished recording, and owns its file. */
  constructor(io: HoldToTalkIo, onRecorded: (selection: MediaSelection) => void) {
    super(IDLE);
    this.#io = io;
    this.#recorder = new VoiceRecorder({
      ...io,
      onEnded: (failed) => this.#hold.completed(failed),
    });
    this.#hold = new HoldRecording<MediaSelection>({
      start: (signal) => this.#start(signal),
      stop: () => this.#stop(),
      dispose: io.disposeSelection,
      send: onRecorded,
      changed: (state) => this.#follow(state),
      error: (cause) => this.#change({ failure: { cause } }),
    });
  }

  /** The button is on the screen until the returned function is called. */
  show(): () => void {
    this.#isShown = true;
    const unsubscribe = this.#io.appState.subscribe((isActive) => {
      const state = isActive ? "active" : "background";
      if (shouldCancelNativeRecordingForAppState("android", state, this.#isAsking)) this.cancel();
    });
    return () => {
      this.#isShown = false;
      unsubscribe();
      this.cancel();
    };
  }

  setAllowed(allowed: boolean): void {
    this.#isAllowed = allowed;
    if (allowed) return;
    this.cancel();
    this.#change({ failure: undefined });
  }

  press(y: number): void {
    this.#change({ failure: undefined });
    this.#hold.press(y);
  }

  move(y: number): void {
    this.#hold.move(y);
  }

  release(): void {
    this.#io.recordingBoundary("release");
    this.#isLetGo = true;
    this.#hold.release();
  }

  /** The system took the finger away. */
  terminate(): void {
    this.#io.recordingBoundary("responder-terminate");
    this.cancel();
  }

  cancel(): void {
    if (!this.#isLetGo) this.#hold.cancel();
  }

  get #isUsable(): boolean {
    return this.#isShown && this.#isAllowed;
  }

  async #start(signal: AbortSignal): Promise<void> {
    this.#lastDuration = 0;
    this.#change({ durationMillis: 0, levels: silentWaveform });
    this.#isAsking = true;
    try {
      await this.#io.requestNativeRecordingPermission(signal);
    } finally {
      this.#isAsking = false;
    }
    await this.#recorder.start(() => {
      if (signal.aborted || !this.#isUsable || !this.#io.appState.isActive()) {
        throw new CoreError("STALE_SESSION", "操作已离开当前页面。");
      }
    });
  }

  async #stop(): Promise<MediaSelection> {
    const selection = await this.#recorder.stop(this.#lastDuration);
    this.#change({ durationMillis: selection.durationMs ?? 0 });
    return selection;
  }

  #follow({ phase, cancelling }: HoldRecordingState): void {
    if (phase === "pressing") this.#isLetGo = false;
    if (phase === "recording") {
      this.#stopObserving ??= this.#recorder.observeLevels(({ durationMillis, metering }) => {
        this.#lastDuration = durationMillis;
        const levels = advanceWaveform(this.getSnapshot().levels, metering);
        this.#change({ durationMillis, levels });
      });
    } else {
      this.#stopObserving?.();
      this.#stopObserving = undefined;
    }
    this.#change({ phase, cancelling });
  }

  #change(change: Partial<HoldToTalkState>): void {
    const state = this.getSnapshot();
    const keys = Object.keys(change) as (keyof HoldToTalkState)[];
    if (keys.some((key) => change[key] !== state[key])) this.publish({ ...state, ...change });
  }
}
