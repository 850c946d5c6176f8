import { digest } from "../../../platform/digest";
import { fileExports } from "../../../platform/fileExports";
import { mediaCache } from "../../../platform/mediaCache";
import { privateDownloads } from "../../../platform/privateDownloads";
import { clearChosenFiles, clearTemporaryFiles } from "../../../platform/temporaryFiles";
import { createFileExports } from "./fileExports";
import { createPreviewCaches } from "./previewCaches";
import { createPrivateDownload } from "./privateDownloads";

export const downloadPrivateToCache = createPrivateDownload(privateDownloads, digest);

const device = { ...digest, download: downloadPrivateToCache };

const previews = createPreviewCaches({ ...device, cache: mediaCache });

export const { chatPreviewFiles, clearAbandonedPreviews } = previews;

/** Deletes all media that an account has left on the device. */
export async function clearChatPreviewFiles(scopeKey: string): Promise<void> {
  await Promise.all([previews.clearChatPreviewFiles(scopeKey), clearTemporaryFiles()]);
}

// At each start of the app. What can't be removed now is the system's to clear, as everything in its cache.
Promise.all([clearTemporaryFiles(), clearChosenFiles()]).catch(() => undefined);

export const { saveImageToDevice, downloadAndShareFile } = createFileExports({
  ...device,
  exports: fileExports,
});
