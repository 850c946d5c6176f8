import {
  cacheDirectory,
  createDownloadResumable,
  deleteAsync,
  getInfoAsync,
} from "expo-file-system/legacy";
import type { PrivateDownloadsDoor } from "./doors";

export const privateDownloads: PrivateDownloadsDoor = {
  available: cacheDirectory !== null,
  create(name) {
    const uri = `${cacheDirectory}${name}`;
    return {
      async download(url, signal) {
        const task = createDownloadResumable(url, uri, {
          headers: { "Cache-Control": "no-store" },
        });
        // A transfer that ended in the meantime can't be paused, and need not be.
        const pause = () => void task.pauseAsync().catch(() => undefined);
        signal.addEventListener("abort", pause);
        const result = await task
          .downloadAsync()
          .finally(() => signal.removeEventListener("abort", pause));
        if (!result) throw new Error("The download was paused");
        const info = await getInfoAsync(uri);
        return info.exists && !info.isDirectory
          ? { uri, status: result.status, size: info.size }
          : { uri, status: result.status };
      },
      remove: () => deleteAsync(uri, { idempotent: true }),
    };
  },
};
