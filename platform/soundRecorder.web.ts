import type { OpenSoundRecorder, RecordedSound } from "./soundRecorderDoor";

/** The first that the browser can write is taken: what most players know comes first. */
const FORMATS = ["audio/mp4;codecs=mp4a.40.2", "audio/mp4", "audio/webm"];

export const openSoundRecorder: OpenSoundRecorder = (onEnded) => {
  let recording: BrowserRecording | undefined;
  let isReleased = false;
  return {
    // Browsers play and record side by side.
    allowRecording: async () => undefined,
    async prepare() {
      const microphone = await navigator.mediaDevices.getUserMedia({ audio: true });
      recording = new BrowserRecording(microphone, onEnded);
      if (isReleased) recording.end();
    },
    record: (longestMs) => recording?.start(longestMs),
    getState: () => ({
      canRecord: recording?.isOpen ?? false,
      isRecording: recording?.isRunning ?? false,
      durationMillis: recording?.duration ?? 0,
      metering: recording?.level,
    }),
    pause: () => recording?.end(),
    async stop() {
      recording?.end();
      await recording?.sound;
    },
    getSound: async () => recording?.sound,
    release() {
      isReleased = true;
      recording?.end();
    },
  };
};

/** Holds the microphone until its end. */
class BrowserRecording {
  readonly #microphone: MediaStream;
  readonly #recorder: MediaRecorder;
  readonly #listener = new AudioContext();
  readonly #meter = new AnalyserNode(this.#listener, { fftSize: 4096 });
  /** Settles at the end. */
  readonly sound: Promise<RecordedSound | undefined>;
  #finish: (sound: RecordedSound | undefined) => void = () => undefined;
  #isOpen = true;
  #isEndWanted = false;
  /** Both on the monotonic clock. */
  #startedAt: number | undefined;
  #endedAt: number | undefined;
  #longest: ReturnType<typeof setTimeout> | undefined;

  constructor(microphone: MediaStream, onEnded: (failed: boolean) => void) {
    this.#microphone = microphone;
    this.#listener.createMediaStreamSource(microphone).connect(this.#meter);
    this.sound = new Promise((resolve) => {
      this.#finish = resolve;
    });
    const mimeType = FORMATS.find((format) => MediaRecorder.isTypeSupported(format));
    this.#recorder = new MediaRecorder(microphone, mimeType ? { mimeType } : {});
    const pieces: Blob[] = [];
    this.#recorder.ondataavailable = ({ data }) => pieces.push(data);
    this.#recorder.onstop = () => {
      this.#close(soundOf(pieces, this.#recorder.mimeType));
      // A microphone that is pulled out ends it too.
      onEnded(!this.#isEndWanted);
    };
  }

  get isOpen(): boolean {
    return this.#isOpen;
  }

  get isRunning(): boolean {
    return this.#recorder.state === "recording";
  }

  get duration(): number {
    if (this.#startedAt === undefined) return 0;
    return Math.round((this.#endedAt ?? performance.now()) - this.#startedAt);
  }

  /** The loudest of the last tenth of a second, as phones tell it. */
  get level(): number {
    const samples = new Float32Array(this.#meter.fftSize);
    this.#meter.getFloatTimeDomainData(samples);
    let peak = 0;
    for (const sample of samples) peak = Math.max(peak, Math.abs(sample));
    return 20 * Math.log10(peak);
  }

  start(longestMs: number): void {
    this.#recorder.start();
    this.#startedAt = performance.now();
    this.#longest = setTimeout(() => this.end(), longestMs);
  }

  end(): void {
    if (this.#isEndWanted || !this.#isOpen) return;
    this.#isEndWanted = true;
    if (this.#recorder.state === "inactive") this.#close(undefined);
    else this.#recorder.stop();
  }

  #close(sound: RecordedSound | undefined): void {
    this.#isOpen = false;
    this.#endedAt = performance.now();
    clearTimeout(this.#longest);
    for (const track of this.#microphone.getTracks()) track.stop();
    void this.#listener.close();
    this.#finish(sound);
  }
}

function soundOf(pieces: readonly Blob[], mimeType: string): RecordedSound | undefined {
  // The browser's own name also says the codecs, which are no part of the type.
  const contentType = mimeType.startsWith("audio/webm") ? "audio/webm" : "audio/mp4";
  const content = new Blob([...pieces], { type: contentType });
  return content.size > 0
    ? { uri: URL.createObjectURL(content), contentType, byteLength: content.size }
    : undefined;
}
