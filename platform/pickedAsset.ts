import { cacheDirectory, getInfoAsync } from "expo-file-system/legacy";
import type { ImagePickerAsset } from "expo-image-picker";
import type { PickedFile } from "./pickedFile";

/** What the system's photo library or camera gave. */
export async function pickedAsset(asset: ImagePickerAsset): Promise<PickedFile> {
  const { uri, fileName, mimeType } = asset;
  return {
    uri,
    fileName: fileName ?? undefined,
    contentType: mimeType,
    // What another app tells of its file may be wrong.
    byteLength: await fileSizeOf(uri),
    isCopy: cacheDirectory !== null && uri.startsWith(cacheDirectory),
  };
}

export async function fileSizeOf(uri: string): Promise<number> {
  const info = await getInfoAsync(uri);
  return info.exists ? info.size : 0;
}
