import {
  deleteAsync,
  documentDirectory,
  getInfoAsync,
  makeDirectoryAsync,
  moveAsync,
  readAsStringAsync,
  writeAsStringAsync,
} from "expo-file-system/legacy";
import type { FilesDoor } from "./doors";

export const files: FilesDoor = {
  documentDirectory: documentDirectory ?? undefined,
  async info(path) {
    const info = await getInfoAsync(path);
    return info.exists ? { size: info.size, isDirectory: info.isDirectory } : undefined;
  },
  async readText(path) {
    return (await getInfoAsync(path)).exists ? readAsStringAsync(path) : undefined;
  },
  writeText: (path, text) => writeAsStringAsync(path, text),
  makeDirectory: (path) => makeDirectoryAsync(path, { intermediates: true }),
  // The system puts it in the place of the target in one step.
  move: (from, to) => moveAsync({ from, to }),
  remove: (path) => deleteAsync(path, { idempotent: true }),
};
