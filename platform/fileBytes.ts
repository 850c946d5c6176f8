import { File } from "expo-file-system";

/** The whole content of a file on the device. */
export const readFileBytes = async (uri: string): Promise<Uint8Array> =>
  new Uint8Array(await new File(uri).arrayBuffer());
