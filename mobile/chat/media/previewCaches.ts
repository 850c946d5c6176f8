import { MediaCacheScope } from "./MediaCacheScope";
import {
  PreviewFiles,
  type PreviewFilesDevice,
  previewFolder,
  previewFolders,
} from "./PreviewFiles";

/** The preview caches of the accounts that were signed in since the app started. */
export function createPreviewCaches(device: PreviewFilesDevice) {
  const caches = new Map<string, { scope: MediaCacheScope; files: PreviewFiles }>();
  const scopeOf = (scopeKey: string) => new MediaCacheScope(scopeKey, device.sha256Hex);
  return {
    /** One for each account. */
    chatPreviewFiles(scopeKey: string): PreviewFiles {
      let cache = caches.get(scopeKey);
      if (!cache) {
        const scope = scopeOf(scopeKey);
        cache = { scope, files: new PreviewFiles(scope, device) };
        caches.set(scopeKey, cache);
      }
      return cache.files;
    },

    /** Deletes every preview of an account. */
    async clearChatPreviewFiles(scopeKey: string): Promise<void> {
      const cache = caches.get(scopeKey);
      caches.delete(scopeKey);
      await cache?.files.close();
      const folder = await previewFolder(cache?.scope ?? scopeOf(scopeKey), device.cache);
      await device.cache.clear(folder);
    },

    /** Deletes the previews of every account but these. */
    async clearAbandonedPreviews(inUse: ReadonlySet<string>): Promise<void> {
      const used = await Promise.all(
        [...inUse].map((scopeKey) => previewFolder(scopeOf(scopeKey), device.cache)),
      );
      for (const folder of await previewFolders(device.cache)) {
        if (!used.includes(folder)) await device.cache.clear(folder);
      }
    },
  };
}
