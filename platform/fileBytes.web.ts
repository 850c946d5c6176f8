/** Files of a page are addresses that the page made for bytes it holds, or for a file that was chosen. */
export const readFileBytes = async (uri: string): Promise<Uint8Array> =>
  new Uint8Array(await (await fetch(uri)).arrayBuffer());

/** For an upload. */
export const fileToSend = readFileBytes;

export async function readFileBase64(uri: string): Promise<string> {
  let text = "";
  for (const byte of await readFileBytes(uri)) text += String.fromCharCode(byte);
  return btoa(text);
}

export const removeFile = async (uri: string): Promise<void> => URL.revokeObjectURL(uri);

export async function writeMedia(name: string, bytes: Uint8Array, type: string): Promise<string> {
  return URL.createObjectURL(new File([new Uint8Array(bytes)], name, { type }));
}
