const READING_MS = 3000;
/** Only what comes into a region that was there before is read out. */
const REGION_MS = 100;

let region: HTMLElement | undefined;

export function announce(text: string): void {
  region ??= addRegion();
  const line = document.createElement("p");
  line.textContent = text;
  setTimeout(() => region?.append(line), REGION_MS);
  // Whoever goes through the page would meet it again.
  setTimeout(() => line.remove(), READING_MS);
}

function addRegion(): HTMLElement {
  const added = document.createElement("div");
  added.setAttribute("aria-live", "polite");
  added.style.cssText =
    "position:fixed;top:0;width:1px;height:1px;overflow:hidden;clip-path:inset(50%);white-space:nowrap";
  document.body.append(added);
  return added;
}
