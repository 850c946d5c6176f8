import { shownFileName } from "../../../core/messages/fileDisplay";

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

/** As many bytes as a name may have in the file systems of phones. */
const MOST_BYTES = 255;

/** The name under which other apps get a file. */
export function sharedFileName(fileName: string): string {
  const safe = shownFileName(fileName).replace(UNSAFE, "_");
  const clean = [...safe].slice(0, LONGEST_NAME).join("").trim();
  return clean === "" || clean === "." || clean === ".." ? "attachment" : withinBytes(clean);
}

/** Cuts whole characters before the extension; 160 Chinese ones alone have 480 bytes. */
function withinBytes(name: string): string {
  const [, extension = ""] = /.(\.[A-Za-z0-9]{1,12})$/u.exec(name) ?? [];
  const base = [...name.slice(0, name.length - extension.length)];
  let room = MOST_BYTES - extension.length;
  const end = base.findIndex((character) => {
    room -= new TextEncoder().encode(character).length;
    return room < 0;
  });
  return end < 0 ? name : base.slice(0, end).join("") + extension;
}
