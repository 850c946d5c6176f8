import type { PickedFile } from "./pickedFile";

/**
 * Safari before 16.4 and Chrome before 113 say nothing when the dialog is closed: there the next touch of the page
 * does. They lack this function too.
 */
const tellsOfCancel = "fromAsync" in Array;

/** The browser's file dialog. Chosen files are not read yet: each gets an address. */
export function pickBrowserFiles(accept: string, most: number): Promise<readonly PickedFile[]> {
  return new Promise((resolve) => {
    const input = document.createElement("input");
    input.type = "file";
    input.accept = accept;
    input.multiple = most > 1;
    input.hidden = true;
    const end = () => {
      input.remove();
      resolve([...(input.files ?? [])].map(browserFile));
    };
    input.onchange = end;
    input.oncancel = end;
    if (!tellsOfCancel) addEventListener("pointerdown", () => setTimeout(end, 300), { once: true });
    // Safari forgets an input that is in no page, and what was chosen with it.
    document.body.append(input);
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
