import { cacheDirectory, deleteAsync, writeAsStringAsync } from "expo-file-system/legacy";
import { isAvailableAsync, shareAsync } from "expo-sharing";
import type { PictureSharingDoor } from "./pictureSharingDoor";

const SYSTEM_TYPES: Readonly<Record<string, string>> = { "image/gif": "com.compuserve.gif" };

export const pictureSharing: PictureSharingDoor = {
  available: async () => cacheDirectory !== null && isAvailableAsync(),
  pathOf: (name) => `${cacheDirectory}${name}`,
  write: (path, base64) => writeAsStringAsync(path, base64, { encoding: "base64" }),
  share: (path, contentType) =>
    shareAsync(path, { mimeType: contentType, UTI: SYSTEM_TYPES[contentType] }),
  remove: (path) => deleteAsync(path, { idempotent: true }),
};
