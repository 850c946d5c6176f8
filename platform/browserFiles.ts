import type { PickedFile } from "./pickedFile";

/** The browser's file dialog. Chosen files are not read yet: each gets an address. */
export function pickBrowserFiles(accept: string, most: number): Promise<readonly PickedFile[]> {
  return new Promise((resolve) => {
    const input = document.createElement("input");
    input.type = "file";
    input.accept = accept;
    input.multiple = most > 1;
    input.onchange = () => resolve([...(input.files ?? [])].slice(0, most).map(browserFile));
    input.oncancel = () => resolve([]);
    input.click();
  });
}

export const browserFile = (file: File): PickedFile => ({
  uri: URL.createObjectURL(file),
  fileName: file.name,
  contentType: file.type || undefined,
  byteLength: file.size,
  isCopy: true,
});
