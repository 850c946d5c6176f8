/** The last ones are no such code points, but leave no trace either. */
const INVISIBLE = /[\p{Default_Ignorable_Code_Point}\ufff9-\ufffc\u{1d159}]/gu;
/** Not among the blanks of Unicode, but drawn as such. */
const BLANK_LETTERS = /[\u1160\u2800]/g;

/** Names that look alike are one name. Joined emoji and some scripts need the marks that nobody sees. */
export function folded(name: string): string {
  const shown = name.normalize("NFKC").replace(BLANK_LETTERS, " ").replace(INVISIBLE, "");
  return shown.replace(/\s+/g, " ").trim().toLowerCase();
}

/** Marks that turn the direction of what follows, and control characters: a name shows as it is written. */
const MISLEADING = /[\p{Cc}\u202a-\u202e\u2066-\u2069]/u;

export const isMisleading = (name: string): boolean => MISLEADING.test(name);
