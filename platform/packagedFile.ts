import { cacheDirectory, copyAsync, downloadAsync, getInfoAsync } from "expo-file-system/legacy";
import { Image } from "react-native";
import type { PackagedFile } from "./packagedFileDoor";

export const packagedFile: PackagedFile = async (picture) => {
  const { uri } = Image.resolveAssetSource(picture);
  const file = uri.startsWith("file:") ? uri : await copyOut(uri);
  const info = file === undefined ? undefined : await getInfoAsync(file);
  return info?.exists ? { uri: info.uri, byteLength: info.size } : undefined;
};

/** In a finished app a picture is a resource without a file; in development it comes from the bundler. */
async function copyOut(from: string): Promise<string | undefined> {
  if (cacheDirectory === null) return undefined;
  const name = from.replace(/[?#].*$/, "").replace(/^.*\//, "");
  const to = `${cacheDirectory}packaged-${name}`;
  if (/^https?:/.test(from)) await downloadAsync(from, to);
  else await copyAsync({ from, to });
  return to;
}
