import { getRecordingPermissionsAsync, requestRecordingPermissionsAsync } from "expo-audio";
import type { MicrophoneDoor } from "./microphoneDoor";

export const microphone: MicrophoneDoor = {
  isAllowed: async () => (await getRecordingPermissionsAsync()).granted,
  request: async () => (await requestRecordingPermissionsAsync()).granted,
};
