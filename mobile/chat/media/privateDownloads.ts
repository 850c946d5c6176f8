import { CoreError } from "../../../core/kernel/CoreError";
import type { DigestDoor, PrivateDownloadsDoor } from "../../../platform/doors";
import { MediaCacheScope } from "./MediaCacheScope";

export interface PrivateFile {
  readonly uri: string;
  readonly cleanup: () => Promise<void>;
}

export type PrivateDownload = (
  url: string,
  fileName: string,
  byteLength: number,
  signal: AbortSignal,
  scope: string | MediaCacheScope,
) => Promise<PrivateFile>;

/** Fetches private media into files of their own, which the caller deletes when done. */
export function createPrivateDownload(
  downloads: PrivateDownloadsDoor,
  { sha256Hex, randomUuid }: DigestDoor,
): PrivateDownload {
  return async (url, fileName, byteLength, signal, scope) => {
    const refuseAborted = () => {
      if (signal.aborted) throw new CoreError("REQUEST_CANCELLED", "已取消下载。");
    };
    refuseAborted();
    if (!downloads.available) {
      throw new CoreError("INVALID_MESSAGE", "本机临时文件目录不可用。");
    }
    const owner = typeof scope === "string" ? new MediaCacheScope(scope, sha256Hex) : scope;
    const name = `velmar-${await owner.hash()}-${randomUuid()}.${extensionOf(fileName)}`;
    refuseAborted();

    const file = downloads.create(name);
    try {
      const result = await file.download(url, signal);
      refuseAborted();
      if (result.status !== 200) {
        throw new CoreError("INVALID_MESSAGE", "文件下载失败，请重新获取。");
      }
      if (result.size !== byteLength) {
        throw new CoreError("INVALID_MESSAGE", "文件下载未完成，请重新获取。");
      }
      return { uri: result.uri, cleanup: file.remove };
    } catch (error) {
      // What is left of it lies in the cache directory, which the system clears.
      await file.remove().catch(() => undefined);
      refuseAborted();
      throw error;
    }
  };
}

const extensionOf = (fileName: string): string =>
  /\.([A-Za-z0-9]{1,12})$/.exec(fileName)?.[1] ?? "bin";
