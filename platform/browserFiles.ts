import type { PickedFile } from "./pickedFile";

/** Safari before 16.4 and Chrome before 113 say nothing when the dialog is closed. They lack this function too. */
const tellsOfCancel = "fromAsync" in Array;
/** Such a Safari hands over photos only once it has turned them into another type. */
const LONGEST_TURNING_MS = 5000;

/** The browser's file dialog. Chosen files are not read yet: each gets an address. */
export function pickBrowserFiles(accept: string, most: number): Promise<readonly PickedFile[]> {
  return new Promise((resolve) => {
    const input = document.createElement("input");
    input.type = "file";
    input.accept = accept;
    input.multiple = most > 1;
    input.hidden = true;
    const end = () => {
      if (!input.isConnected) return;
      input.remove();
      resolve([...(input.files ?? [])].map(browserFile));
    };
    input.onchange = end;
    input.oncancel = end;
    if (!tellsOfCancel) {
      // Whoever touches the page has left the dialog.
      addEventListener("pointerdown", () => setTimeout(end, LONGEST_TURNING_MS), { once: true });
    }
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
