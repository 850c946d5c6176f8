const OTHER_COLOR = "#6c7a89";
const COLORS: readonly (readonly [color: string, extensions: readonly string[]])[] = [
  ["#f0863a", ["zip", "rar", "7z", "tar", "gz", "bz2"]],
  ["#e05a4f", ["pdf", "ppt", "pptx"]],
  ["#2ea868", ["xls", "xlsx", "csv"]],
  [
    "#3598db",
    ["ipa", "apk", "doc", "docx", "txt", "md", "patch", "plist", "json", "xml", "dmg", "exe"],
  ],
];

/**
 * A file's name as it is drawn. With a mark that turns writing around, "fdp.exe" would read "exe.pdf"; many blanks
 * would push an ending out of sight.
 */
export const shownFileName = (fileName: string): string =>
  fileName.replace(/\p{Bidi_Control}/gu, "").replace(/\s+/gu, " ");

/** Of a long name the last letters, which are always shown, and what may be cut before them. */
export function splitFileName(name: string): { readonly start: string; readonly ending: string } {
  const atEnd = FROM_THE_RIGHT.test(name) ? MARKS_AT_END : WORDS_AT_END;
  const [found = ""] = atEnd.exec(name) ?? LETTERS_AT_END.exec(name) ?? [];
  const ending = found.trimStart();
  // A plain blank would have no width at the end of a line.
  const start = name.slice(0, name.length - ending.length).replace(/ $/, "\u00a0");
  return { start, ending };
}

/** From the first blank or mark on: the letters of some scripts change where they are parted. */
const WORDS_AT_END = /(?:^|[ ._()-]).{0,15}$/u;
/** Words that are written from the right have to stay together. */
const MARKS_AT_END = /(?:^|[._()-]).{0,15}$/u;
const FROM_THE_RIGHT = /[\u0590-\u08ff]/;
const LETTERS_AT_END = /.{0,12}$/u;

/** The text and background colour of a file's badge; a name without an extension has no text. */
export function fileTypeBadgeMeta(fileName: string): { ext: string; color: string } {
  const dot = fileName.lastIndexOf(".");
  const ext =
    dot > 0
      ? fileName
          .slice(dot + 1)
          .toLowerCase()
          .slice(0, 5)
      : "";
  const color = COLORS.find(([, extensions]) => extensions.includes(ext))?.[0] ?? OTHER_COLOR;
  return { ext, color };
}

export function formatFileSize(bytes: number, locale = "zh-CN"): string {
  if (bytes <= 0) return "0 B";
  if (bytes < 1024 * 1024) return `${Math.ceil(bytes / 1024).toLocaleString(locale)} KB`;
  const mebibytes = (bytes / (1024 * 1024)).toLocaleString(locale, {
    minimumFractionDigits: 1,
    maximumFractionDigits: 1,
  });
  return `${mebibytes} MB`;
}
