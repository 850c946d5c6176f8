import { File } from "expo-file-system";

/** The whole content of a file on the device. */
export const readFileBytes = (uri: string): Promise<Uint8Array> => new File(uri).bytes();
