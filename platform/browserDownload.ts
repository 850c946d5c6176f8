/** A download reads its address a moment later. */
const DOWNLOAD_MS = 60_000;

/** Puts a file where the browser puts downloads. */
export function downloadFile(file: File): void {
  const link = document.createElement("a");
  link.href = URL.createObjectURL(file);
  link.download = file.name;
  link.click();
  setTimeout(() => URL.revokeObjectURL(link.href), DOWNLOAD_MS);
}

/** Hands a file to other apps; browsers without a share sheet save it instead. */
export async function shareFile(file: File): Promise<void> {
  if (!navigator.canShare?.({ files: [file] })) {
    downloadFile(file);
    return;
  }
  await navigator.share({ files: [file] }).catch((failure: unknown) => {
    if (!(failure instanceof DOMException)) throw failure;
    // Fetching it took longer than a browser remembers the press that asked for it.
    if (failure.name === "NotAllowedError") downloadFile(file);
    // Otherwise the person has closed the sheet.
    else if (failure.name !== "AbortError") throw failure;
  });
}
