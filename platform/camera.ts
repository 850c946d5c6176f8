import {
  getCameraPermissionsAsync,
  launchCameraAsync,
  requestCameraPermissionsAsync,
  VideoExportPreset,
} from "expo-image-picker";
import { type CameraDoor, LONGEST_FILM_SECONDS } from "./cameraDoor";
import { pickedAsset } from "./pickedAsset";

export const camera: CameraDoor = {
  async allow() {
    const known = await getCameraPermissionsAsync();
    if (known.granted || !known.canAskAgain) return known.granted;
    return (await requestCameraPermissionsAsync()).granted;
  },
  async capture(kind) {
    const { assets } = await launchCameraAsync({
      mediaTypes: kind === "image" ? ["images"] : ["videos"],
      quality: 1,
      videoMaxDuration: LONGEST_FILM_SECONDS,
      videoExportPreset: VideoExportPreset.H264_1920x1080,
    });
    const taken = assets?.[0];
    return taken && pickedAsset(taken);
  },
};
