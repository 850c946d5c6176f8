import {
  cacheDirectory,
  deleteAsync,
  EncodingType,
  getInfoAsync,
  readAsStringAsync,
} from "expo-file-system/legacy";
import { launchImageLibraryAsync } from "expo-image-picker";
import type { PhotoLibraryDoor } from "./photoLibraryDoor";

export const photoLibrary: PhotoLibraryDoor = {
  async pick() {
    const { assets } = await launchImageLibraryAsync({ mediaTypes: ["images"], quality: 1 });
    const photo = assets?.[0];
    if (!photo) return undefined;
    const { uri, fileName, mimeType, fileSize } = photo;
    const info = fileSize === undefined ? await getInfoAsync(uri) : undefined;
    return {
      uri,
      fileName: fileName ?? undefined,
      contentType: mimeType,
      byteLength: fileSize ?? (info?.exists ? info.size : 0),
      isCopy: cacheDirectory !== null && uri.startsWith(cacheDirectory),
    };
  },
  readBase64: (uri) => readAsStringAsync(uri, { encoding: EncodingType.Base64 }),
  remove: (uri) => deleteAsync(uri, { idempotent: true }),
};
