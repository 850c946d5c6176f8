import type { MediaCacheDoor } from "../../../platform/mediaCacheDoor";
import { createPreviewCaches } from "./previewCaches";
import type { PreviewDescriptor } from "./previewFile";

const MIB = 1024 * 1024;

/** A device with a cache directory, and a server that gives whatever is asked for when it is told to. */
export function previewDevice() {
  const files = new Map<string, string>();
  const asked: string[] = [];
  let holds = false;
  const waiting: (() => void)[] = [];
  let downloads = 0;

  const cache: MediaCacheDoor = {
    available: true,
    list: async (folder) =>
      [...files.keys()].flatMap((path) =>
        path.startsWith(folder) ? [path.slice(folder.length)] : [],
      ),
    async adopt(uri, path) {
      files.set(path, uri);
      return `file:///${path}`;
    },
    addressOf: async (path) => (files.has(path) ? `file:///${path}` : undefined),
    async remove(path) {
      files.delete(path);
    },
    async clear(folder) {
      for (const path of [...files.keys()]) if (path.startsWith(folder)) files.delete(path);
    },
    isFile: (uri) => uri.startsWith("file:"),
  };
  const access = async (id: string, variant: string) => {
    asked.push(`${id} ${variant}`);
    return { url: `https://chat.test/${id}`, expiresAtMs: 0 };
  };
  const device = {
    cache,
    sha256Hex: async (text: string) =>
      Buffer.from(text).toString("hex").padStart(64, "0").slice(-64),
    async download(url: string, _name: string, _size: number, signal: AbortSignal) {
      downloads += 1;
      if (holds) await new Promise<void>((go) => waiting.push(go));
      signal.throwIfAborted();
      return { uri: url, cleanup: async () => undefined };
    },
  };
  return {
    files,
    /** What the server was asked for, in order. */
    asked,
    api: { getPrivateImageAccess: access, getPrivateAttachmentAccess: access },
    downloads: () => downloads,
    hold(isHeld: boolean) {
      holds = isHeld;
      if (!isHeld) for (const go of waiting.splice(0)) go();
    },
    /** The app starts: what lies on the device is there, nothing else. */
    start: () => createPreviewCaches(device),
  };
}

export const preview = (id: string, mebibytes = 0.001): PreviewDescriptor => ({
  key: `key of ${id}`,
  size: Math.round(mebibytes * MIB),
  variant: "full",
  id,
});
