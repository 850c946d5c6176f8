import type { PictureSharingDoor } from "./pictureSharingDoor";

const files = new Map<string, Uint8Array<ArrayBuffer>>();
/** A download reads its address a moment later. */
const DOWNLOAD_MS = 60_000;

/** Browsers without a share sheet save the picture instead. */
export const pictureSharing: PictureSharingDoor = {
  available: async () => true,
  pathOf: (name) => name,
  async write(path, base64) {
    files.set(
      path,
      Uint8Array.from(atob(base64), (character) => character.charCodeAt(0)),
    );
  },
  async share(path, contentType) {
    const bytes = files.get(path);
    if (!bytes) throw new Error(`Nothing to share at ${path}`);
    const file = new File([bytes], path, { type: contentType });
    if (navigator.canShare?.({ files: [file] })) {
      await navigator.share({ files: [file] }).catch((failure: unknown) => {
        // The person has closed the sheet.
        if (!(failure instanceof DOMException && failure.name === "AbortError")) throw failure;
      });
      return;
    }
    const link = document.createElement("a");
    link.href = URL.createObjectURL(file);
    link.download = path;
    link.click();
    setTimeout(() => URL.revokeObjectURL(link.href), DOWNLOAD_MS);
  },
  async remove(path) {
    files.delete(path);
  },
};
