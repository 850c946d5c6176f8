import type { PrivateDownloadsDoor } from "./doors";

/** A page has no cache directory: the bytes stay in its memory, under an address of their own. */
export const privateDownloads: PrivateDownloadsDoor = {
  available: true,
  create() {
    let uri: string | undefined;
    return {
      async download(url, signal) {
        const answer = await fetch(url, { signal, cache: "no-store", credentials: "omit" });
        const content = await answer.blob();
        signal.throwIfAborted();
        uri = URL.createObjectURL(content);
        return { uri, status: answer.status, size: content.size };
      },
      async remove() {
        if (uri !== undefined) URL.revokeObjectURL(uri);
        uri = undefined;
      },
    };
  },
};
