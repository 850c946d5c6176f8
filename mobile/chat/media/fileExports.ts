import { CoreError } from "../../../core/kernel/CoreError";
import type { FileExportsDoor } from "../../../platform/fileExportsDoor";
import { sharedFileName } from "./fileNames";
import { MediaCacheScope } from "./MediaCacheScope";
import type { PrivateDownload } from "./privateDownloads";

export interface FileExportsDevice {
  readonly exports: FileExportsDoor;
  readonly download: PrivateDownload;
  readonly sha256Hex: (text: string) => Promise<string>;
  readonly randomUuid: () => string;
}

/** A file that can't be removed hides neither the failure before it nor the success. */
const leave = () => undefined;

/** How received media leave the app. */
export function createFileExports({ exports, download, sha256Hex, randomUuid }: FileExportsDevice) {
  return {
    /** Saves a picture in a folder that the person chooses; false when they choose none. */
    async saveImageToDevice(uri: string, signal: AbortSignal): Promise<boolean> {
      if (signal.aborted) return false;
      const folder = await exports.chooseFolder();
      if (!folder || signal.aborted) return false;
      const content = await folder.read(uri);
      if (signal.aborted) return false;
      const file = await folder.create(`Pelio Chat-${Date.now()}.webp`, "image/webp");
      try {
        if (signal.aborted) throw new CoreError("REQUEST_CANCELLED", "已取消保存。");
        await file.write(content);
      } catch (error) {
        await file.remove().catch(leave);
        throw error;
      }
      return true;
    },

    /** Fetches a file and hands it to another app, which may read its copy until this one starts again. */
    async downloadAndShareFile(
      url: string,
      fileName: string,
      byteLength: number,
      signal: AbortSignal,
      scopeKey: string,
    ): Promise<void> {
      const refuseAborted = () => {
        if (signal.aborted) throw new CoreError("REQUEST_CANCELLED", "已取消下载。");
      };
      refuseAborted();
      if (!(await exports.canShare())) {
        throw new CoreError("INVALID_MESSAGE", "此设备没有可用的文件打开方式。");
      }
      const scope = new MediaCacheScope(scopeKey, sha256Hex);
      const file = await download(url, fileName, byteLength, signal, scope);
      try {
        refuseAborted();
        const folder = `velmar-${await scope.hash()}-${randomUuid()}-share/`;
        const copy = exports.copyToShare(folder, sharedFileName(fileName));
        try {
          await copy.fill(file.uri);
          refuseAborted();
          await copy.open(fileName);
        } catch (error) {
          await copy.remove().catch(leave);
          throw error;
        }
      } finally {
        await file.cleanup().catch(leave);
      }
    },
  };
}
