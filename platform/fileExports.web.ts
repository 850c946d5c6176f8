import { downloadFile, shareFile } from "./browserDownload";
import type { FileExportsDoor } from "./fileExportsDoor";

const blobAt = async (uri: string) => (await fetch(uri)).blob();

/** A browser has a folder of its own for what is saved, and says itself what becomes of it. */
export const fileExports: FileExportsDoor = {
  chooseFolder: async () => ({
    read: async (uri) => uri,
    create: async (fileName, type) => ({
      write: async (uri) => downloadFile(new File([await blobAt(uri)], fileName, { type })),
      remove: async () => undefined,
    }),
  }),
  canShare: async () => true,
  copyToShare(_folder, fileName) {
    let copy: File | undefined;
    return {
      async fill(uri) {
        const content = await blobAt(uri);
        copy = new File([content], fileName, { type: content.type });
      },
      async open() {
        if (copy) await shareFile(copy);
      },
      async remove() {
        copy = undefined;
      },
    };
  },
};
