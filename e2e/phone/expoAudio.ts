import { mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { Mp4OutputFormat } from "mediabunny";
import { record } from "../../server/recordingFixtures";
import type { SharedObject } from "./expoFetch";
import type { Outside } from "./expoModules";

/** Expo's sounds. */
export function expoAudio(SharedObject: SharedObject, folder: string, outside: Outside) {
  const { sounding, microphone, turn } = outside;
  class AudioPlayer extends SharedObject {
    constructor() {
      super();
      // It has loaded.
      setImmediate(() => this.#tell(false));
    }
    #tell(playing: boolean) {
      const status = { playing, currentTime: 0, duration: 1, playbackState: "ready", error: null };
      const more = { isLoaded: true, isBuffering: false, didJustFinish: false };
      this.emit("playbackStatusUpdate", { ...status, ...more });
    }
    play() {
      sounding.add(this);
      this.#tell(true);
    }
    pause() {
      sounding.delete(this);
      this.#tell(false);
    }
    async seekTo() {}
  }

  class AudioRecorder extends SharedObject {
    uri = "";
    #isPrepared = false;
    #since: number | undefined;
    async prepareToRecordAsync({ extension }: { extension: string }) {
      const directory = join(folder, "cache/Audio");
      await mkdir(directory, { recursive: true });
      this.uri = pathToFileURL(join(directory, `recording-${Date.now()}${extension}`)).href;
      this.#isPrepared = true;
    }
    record() {
      this.#since = Date.now();
    }
    getStatus() {
      const isRecording = this.#since !== undefined;
      const durationMillis = isRecording ? Date.now() - (this.#since ?? 0) : 0;
      const levels = isRecording && { metering: -20 };
      return { canRecord: this.#isPrepared, isRecording, durationMillis, url: this.uri, ...levels };
    }
    async stop() {
      const { durationMillis } = this.getStatus();
      await writeFile(new URL(this.uri), await record(new Mp4OutputFormat(), 1, { sound: "aac" }));
      this.#isPrepared = false;
      this.#since = undefined;
      const news = { isFinished: true, hasError: false, error: null, url: this.uri };
      setImmediate(() => this.emit("recordingStatusUpdate", news));
      return { canRecord: false, isRecording: false, durationMillis, url: this.uri };
    }
  }

  return {
    AudioPlayer,
    AudioRecorder,
    ...microphone.calls("Recording", turn),
    setAudioModeAsync: async () => undefined,
  };
}
