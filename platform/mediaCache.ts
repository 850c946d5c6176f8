import {
  cacheDirectory,
  deleteAsync,
  makeDirectoryAsync,
  moveAsync,
  readDirectoryAsync,
} from "expo-file-system/legacy";
import type { MediaCacheDoor } from "./mediaCacheDoor";

const uriOf = (path: string) => `${cacheDirectory}${path}`;

export const mediaCache: MediaCacheDoor = {
  available: cacheDirectory !== null,
  async list(folder) {
    await makeDirectoryAsync(uriOf(folder), { intermediates: true });
    return readDirectoryAsync(uriOf(folder));
  },
  async adopt(uri, path) {
    await moveAsync({ from: uri, to: uriOf(path) });
    return uriOf(path);
  },
  addressOf: async (path) => uriOf(path),
  remove: (path) => deleteAsync(uriOf(path), { idempotent: true }),
  clear: (folder) => deleteAsync(uriOf(folder), { idempotent: true }),
  isFile: (uri) => uri.startsWith("file:"),
};
