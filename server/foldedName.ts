const INVISIBLE = /[\p{Default_Ignorable_Code_Point}\u2800]/gu;

/** Names that look alike are one name. Joined emoji and some scripts need the marks that nobody sees. */
export function folded(name: string): string {
  return name.normalize("NFKC").replace(INVISIBLE, "").toLowerCase();
}
