import { digest } from "../../../platform/digest";
import { fileExports } from "../../../platform/fileExports";
import { mediaCache } from "../../../platform/mediaCache";
import { privateDownloads } from "../../../platform/privateDownloads";
import { createFileExports } from "./fileExports";
import { createPreviewCaches } from "./previewCaches";
import { createPrivateDownload } from "./privateDownloads";

export const downloadPrivateToCache = createPrivateDownload(privateDownloads, digest);

const device = { ...digest, download: downloadPrivateToCache };

export const { chatPreviewFiles, clearChatPreviewFiles, clearAbandonedPreviews } =
  createPreviewCaches({
    ...device,
    cache: mediaCache,
  });

export const { saveImageToDevice, downloadAndShareFile } = createFileExports({
  ...device,
  exports: fileExports,
});
