import { File, Paths } from "expo-file-system";
import { deleteAsync, EncodingType, readAsStringAsync } from "expo-file-system/legacy";

import type { DeviceFile } from "../core/api/http";
import { fileSizeOf } from "./pickedAsset";

/** The whole content of a file on the device. */
export const readFileBytes = async (uri: string): Promise<Uint8Array> =>
  new Uint8Array(await new File(uri).arrayBuffer());

/** For an upload: the file itself, with the size that it has now. */
export const fileToSend = async (uri: string): Promise<DeviceFile> => ({
  uri,
  byteLength: await fileSizeOf(uri),
});

export const readFileBase64 = (uri: string): Promise<string> =>
  readAsStringAsync(uri, { encoding: EncodingType.Base64 });

/** Succeeds when nothing is there. */
export const removeFile = (uri: string): Promise<void> => deleteAsync(uri, { idempotent: true });

/** What the package's types for browsers leave out. */
interface NewFile {
  readonly uri: string;
  create(options: { readonly overwrite: boolean }): void;
  write(bytes: Uint8Array): void;
}

/** Keeps a picture or film in the cache and returns its address. A phone knows the type by the name. */
export async function writeMedia(name: string, bytes: Uint8Array, _type: string): Promise<string> {
  const file = new File(Paths.cache, name) as unknown as NewFile;
  file.create({ overwrite: true });
  file.write(bytes);
  return file.uri;
}
