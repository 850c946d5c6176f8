import { cacheDirectory, getInfoAsync, readDirectoryAsync } from "expo-file-system/legacy";
import {
  getCameraPermissionsAsync,
  launchCameraAsync,
  requestCameraPermissionsAsync,
} from "expo-image-picker";
import type { CameraDoor, ChatCapture } from "./cameraDoor";
import { pickedAsset } from "./pickedAsset";
import type { PickedFile } from "./pickedFile";
import { secureStore } from "./secureStore";

/** Says what the open camera is for. */
const OPEN_CAMERA = "velmar.open-camera";

export const camera: CameraDoor = {
  async allow() {
    const known = await getCameraPermissionsAsync();
    if (known.granted || !known.canAskAgain) return known.granted;
    return (await requestCameraPermissionsAsync()).granted;
  },
  async capture(wanted) {
    // A phone that can't keep it still takes photos.
    const ignore = () => undefined;
    await secureStore.set(OPEN_CAMERA, JSON.stringify(wanted)).catch(ignore);
    try {
      const { assets } = await launchCameraAsync({
        mediaTypes: wanted.kind === "image" ? ["images"] : ["videos"],
        quality: 1,
      });
      const taken = assets?.[0];
      return taken && (await pickedAsset(taken));
    } finally {
      await secureStore.remove(OPEN_CAMERA).catch(ignore);
    }
  },
  async interrupted() {
    const wanted = await secureStore.get(OPEN_CAMERA);
    if (wanted === null) return undefined;
    await secureStore.remove(OPEN_CAMERA);
    const file = await newestCapture();
    return file && { ...(JSON.parse(wanted) as ChatCapture), file };
  },
};

/**
 * The package makes a file for the camera when it opens it. Its own `getPendingResultAsync` has nothing after the
 * system has ended the app: it keeps what it needs for that only when its screen closes in an orderly way.
 */
async function newestCapture(): Promise<PickedFile | undefined> {
  const folder = `${cacheDirectory}ImagePicker/`;
  const names = await readDirectoryAsync(folder);
  const files = await Promise.all(names.map((name) => getInfoAsync(`${folder}${name}`)));
  const [newest] = files
    .filter((file) => file.exists)
    .sort((a, b) => b.modificationTime - a.modificationTime);
  // Empty until something is taken.
  if (!newest?.size) return undefined;
  const { uri, size } = newest;
  return { uri, fileName: undefined, contentType: undefined, byteLength: size, isCopy: true };
}
