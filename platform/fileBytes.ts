import { File } from "expo-file-system";
import { deleteAsync, EncodingType, readAsStringAsync } from "expo-file-system/legacy";

/** The whole content of a file on the device. */
export const readFileBytes = async (uri: string): Promise<Uint8Array> =>
  new Uint8Array(await new File(uri).arrayBuffer());

export const readFileBase64 = (uri: string): Promise<string> =>
  readAsStringAsync(uri, { encoding: EncodingType.Base64 });

/** Succeeds when nothing is there. */
export const removeFile = (uri: string): Promise<void> => deleteAsync(uri, { idempotent: true });
