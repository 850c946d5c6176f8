const INVISIBLE = /\p{Default_Ignorable_Code_Point}/gu;
/** Not among the blanks of Unicode, but drawn as such. */
const BLANK_LETTERS = /[\u1160\u2800]/g;

/** Names that look alike are one name. Joined emoji and some scripts need the marks that nobody sees. */
export function folded(name: string): string {
  const shown = name.normalize("NFKC").replace(BLANK_LETTERS, " ").replace(INVISIBLE, "");
  return shown.replace(/\s+/g, " ").trim().toLowerCase();
}
