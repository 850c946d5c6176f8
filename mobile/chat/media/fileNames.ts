const LONGEST_NAME = 160;
const UNSAFE = /[\u0000-\u001f\u007f\\/]/g;

/** A name that every device can save, cut before its extension. */
export function safeName(name: string): string {
  const clean = name.replace(UNSAFE, "_").trim();
  const dot = clean.lastIndexOf(".");
  const extension = dot > 0 && clean.length - dot < LONGEST_NAME ? clean.slice(dot) : "";
  const base = clean
    .slice(0, clean.length - extension.length)
    .slice(0, LONGEST_NAME - extension.length)
    // Half of a character that the cut went through.
    .replace(/[\ud800-\udbff]$/, "");
  const safe = (base + extension).trim();
  return safe === "" || safe === "." || safe === ".." ? "attachment" : safe;
}
