import { shareFile } from "./browserDownload";
import type { PictureSharingDoor } from "./pictureSharingDoor";

const files = new Map<string, Uint8Array<ArrayBuffer>>();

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
    files.delete(path);
    const file = new File([bytes], path, { type: contentType });
    await shareFile(file);
  },
  async remove(path) {
    files.delete(path);
  },
};
