import { CoreError } from "../../../core/kernel/CoreError";
import { MAX_PRIVATE_VOICE_DURATION_MS } from "../../../core/messages/mediaLimits";
import type {
  OpenSoundRecorder,
  SoundRecorder,
  SoundRecorderState,
} from "../../../platform/soundRecorderDoor";
import type { MediaSelection } from "../media/MediaSelection";

/** Recorders stop a little late; the file must not get too long to be sent. */
const LONGEST_MS = MAX_PRIVATE_VOICE_DURATION_MS - 200;
const LEVEL_MS = 100;

export interface VoiceRecorderIo {
  readonly openSoundRecorder: OpenSoundRecorder;
  readonly disposeSelection: (selection: MediaSelection) => void;
  /** The recording ended by itself: at its longest, or because it `failed`. */
  readonly onEnded: (failed: boolean) => void;
  readonly recordingBoundary: (stage: string) => void;
  readonly mediaSendTiming: (stage: string, start: number) => void;
}

/** Makes one voice message after the other, each with a recorder of its own. */
export class VoiceRecorder {
  readonly #io: VoiceRecorderIo;
  #device: SoundRecorder | undefined;

  constructor(io: VoiceRecorderIo) {
    this.#io = io;
  }

  /** `check` throws when the recording is not wanted any more. */
  async start(check: () => void): Promise<void> {
    check();
    const device = this.#io.openSoundRecorder(this.#io.onEnded);
    this.#device = device;
    try {
      await device.allowRecording(true);
      check();
      this.#io.recordingBoundary("native-prepare-start");
      await device.prepare();
      this.#io.recordingBoundary("native-prepare-complete");
      check();
      device.record(LONGEST_MS);
    } catch (failure) {
      // What there is of it is of no use, and neither is a second failure.
      await this.stop().then(this.#io.disposeSelection, () => undefined);
      throw failure instanceof CoreError
        ? failure
        : new CoreError("IM_FAILURE", "录音未能开始，请检查麦克风后重试。");
    }
  }

  /** The caller owns the file. `minimumMs` was seen of it: some recorders forget how long they ran. */
  async stop(minimumMs = 0): Promise<MediaSelection> {
    const start = performance.now();
    const device = this.#device;
    this.#device = undefined;
    const durationMs = Math.max(0, device?.getState().durationMillis ?? 0, minimumMs);
    try {
      if (device) await end(device);
      const sound = await device?.getSound();
      if (!sound) throw new CoreError("INVALID_MESSAGE", "录音没有生成可用文件，请重新录制。");
      this.#io.mediaSendTiming("record-stop", start);
      return {
        ...sound,
        fileName: sound.contentType === "audio/mp4" ? "voice.m4a" : "voice.webm",
        kind: "voice",
        owned: true,
        durationMs,
      };
    } finally {
      device?.release();
    }
  }

  /** Tells the loudness while it records, until the returned function is called. */
  observeLevels(listener: (state: SoundRecorderState) => void): () => void {
    const report = () => {
      const state = this.#device?.getState();
      if (state?.isRecording) listener(state);
    };
    report();
    const timer = setInterval(report, LEVEL_MS);
    return () => clearInterval(timer);
  }
}

async function end(device: SoundRecorder): Promise<void> {
  try {
    const { canRecord, isRecording } = device.getState();
    if (canRecord || isRecording) await device.stop();
  } catch {
    if (device.getState().isRecording) device.pause();
    throw new CoreError("IM_FAILURE", "录音未能保存，请重新录制。");
  } finally {
    // The next recording sets it again.
    await device.allowRecording(false).catch(() => undefined);
  }
}
