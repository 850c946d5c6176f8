import {
  cacheDirectory,
  copyAsync,
  deleteAsync,
  EncodingType,
  makeDirectoryAsync,
  readAsStringAsync,
  StorageAccessFramework,
} from "expo-file-system/legacy";
import { isAvailableAsync, shareAsync } from "expo-sharing";
import type { FileExportsDoor } from "./fileExportsDoor";

const encoding = EncodingType.Base64;

export const fileExports: FileExportsDoor = {
  async chooseFolder() {
    const { getUriForDirectoryInRoot, requestDirectoryPermissionsAsync } = StorageAccessFramework;
    // Where Android begins by itself, and among its "Downloads", the app may save nothing.
    const chosen = await requestDirectoryPermissionsAsync(getUriForDirectoryInRoot("Pictures"));
    if (!chosen.granted) return undefined;
    return {
      read: (uri) => readAsStringAsync(uri, { encoding }),
      async create(fileName, contentType) {
        const { createFileAsync, deleteAsync, writeAsStringAsync } = StorageAccessFramework;
        const uri = await createFileAsync(chosen.directoryUri, fileName, contentType);
        return {
          write: (content) => writeAsStringAsync(uri, content, { encoding }),
          remove: () => deleteAsync(uri, { idempotent: true }),
        };
      },
    };
  },
  canShare: isAvailableAsync,
  copyToShare(folder, fileName) {
    const directory = `${cacheDirectory}${folder}`;
    const copy = directory + encodeURIComponent(fileName);
    return {
      async fill(uri) {
        await makeDirectoryAsync(directory, { intermediates: true });
        await copyAsync({ from: uri, to: copy });
      },
      open: (title) => shareAsync(copy, { dialogTitle: title }),
      remove: () => deleteAsync(directory, { idempotent: true }),
    };
  },
};
