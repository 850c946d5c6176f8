import type { PhotoLibraryDoor, PickedPhoto } from "./photoLibraryDoor";

/** The browser's file dialog. The photo stays in the page's memory, under an address of its own. */
export const photoLibrary: PhotoLibraryDoor = {
  pick: () =>
    new Promise<PickedPhoto | undefined>((resolve) => {
      const input = document.createElement("input");
      input.type = "file";
      input.accept = "image/*";
      input.onchange = () => {
        const file = input.files?.[0];
        resolve(
          file && {
            uri: URL.createObjectURL(file),
            fileName: file.name,
            contentType: file.type || undefined,
            byteLength: file.size,
            isCopy: true,
          },
        );
      };
      input.oncancel = () => resolve(undefined);
      input.click();
    }),
  async readBase64(uri) {
    const bytes = new Uint8Array(await (await fetch(uri)).arrayBuffer());
    let text = "";
    for (const byte of bytes) text += String.fromCharCode(byte);
    return btoa(text);
  },
  async remove(uri) {
    URL.revokeObjectURL(uri);
  },
};
