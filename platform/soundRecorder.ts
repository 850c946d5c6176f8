import {
  AudioModule,
  type NativeAudioModule,
  RecordingPresets,
  setAudioModeAsync,
} from "expo-audio";
import { fileSizeOf } from "./pickedAsset";
import type { OpenSoundRecorder } from "./soundRecorderDoor";

const OPTIONS = { ...RecordingPresets.HIGH_QUALITY, extension: ".m4a", isMeteringEnabled: true };

// The library gives its module the type that it has in a browser.
const { AudioRecorder } = AudioModule as unknown as NativeAudioModule;

export const openSoundRecorder: OpenSoundRecorder = (onEnded) => {
  const { extension, isMeteringEnabled } = OPTIONS;
  const recorder = new AudioRecorder({ extension, isMeteringEnabled });
  recorder.addListener("recordingStatusUpdate", ({ isFinished, hasError }) => {
    if (isFinished || hasError) onEnded(hasError);
  });
  return {
    allowRecording: (allowsRecording) =>
      setAudioModeAsync({
        allowsRecording,
        playsInSilentMode: true,
        interruptionMode: "doNotMix",
        shouldRouteThroughEarpiece: false,
        shouldPlayInBackground: false,
        allowsBackgroundRecording: false,
      }),
    // Only here are the options read in the form that each system wants.
    prepare: () => recorder.prepareToRecordAsync(OPTIONS),
    record: (longestMs) => recorder.record({ forDuration: longestMs / 1000 }),
    getState: () => recorder.getStatus(),
    pause: () => recorder.pause(),
    async stop() {
      // The library's types leave out its answer, which has no address when nothing could be saved.
      const answer = (await recorder.stop()) as { readonly url?: string } | undefined;
      if (!answer?.url) throw new Error("The recording was not saved");
    },
    async getSound() {
      const { uri } = recorder;
      // A recording that was stopped too soon leaves an empty file or none.
      const byteLength = uri ? await fileSizeOf(uri) : 0;
      return uri && byteLength ? { uri, contentType: "audio/mp4", byteLength } : undefined;
    },
    release: () => recorder.release(),
  };
};
