import lookAlikes from "unhomoglyph/data.json";

/** The last ones are no such code points, but leave no trace either. */
const INVISIBLE = /[\p{Default_Ignorable_Code_Point}\ufff9-\ufffc\u{1d159}]/gu;
/** Not among the blanks of Unicode, but drawn as such; the last ones by a font that many Linux systems have. */
const BLANK_LETTERS = /[\u1160\u2800\ufb37\ufb3d\ufb3f\ufb42\ufb45]/g;
const EUROPEAN = /[\p{Script=Latin}\p{Script=Greek}\p{Script=Cyrillic}]/u;
/** On a letter of Europe, marks of another script all but vanish. */
const LOST_MARKS =
  /(?<=[\p{Script=Latin}\p{Script=Greek}\p{Script=Cyrillic}]\p{M}*)(?!\p{Script=Inherited})\p{M}/gu;
/** Marks that turn the direction of what follows, control characters and halves of characters. */
const UNFIT = /[\p{Cc}\p{Cs}\u202a-\u202e\u2066-\u2069]/u;

/** Letters of all alphabets that are drawn like a Latin one. */
const TWINS = new Map<string, string>();
for (const [letter, twin] of Object.entries(lookAlikes)) {
  // Unicode's table also has what people tell apart well: "rn" and "m", some letters of Thai and Chinese.
  if (!/^[A-Za-z]$/.test(twin)) continue;
  // It calls every line a small L.
  const isLargeI = twin === "l" && letter !== letter.toLowerCase();
  TWINS.set(letter, isLargeI ? "I" : twin);
}
// What it lacks, or takes for another one. Normalized, an old Greek letter that is drawn like a C is a sigma.
for (const [letter = "", twin = ""] of ["\u04cfl", "\u051aQ", "ΣC", "ςc"]) TWINS.set(letter, twin);

/** Case, blanks and marks that nobody sees make no other name. Joined emoji and some scripts need such marks. */
export function folded(name: string): string {
  return drawn(name).replace(/\s+/g, " ").trim().toLowerCase();
}

/** What a name can be taken for: two that share one of these look alike. */
export function looksOf(name: string): string[] {
  const latin = name.normalize("NFKD").replace(/\S+/g, latinLook);
  // A large i, a small L and a one are the same line.
  return [...new Set([name, latin, latin.replace(/[Il|]/g, "1")])].map(folded);
}

/** Among letters of Europe a twin passes for one, whatever its marks. In a word of its script they tell it apart. */
function latinLook(word: string): string {
  const twins = word.replace(/./gu, (letter) => TWINS.get(letter) ?? letter);
  return EUROPEAN.test(word) ? twins.replace(LOST_MARKS, "") : twins;
}

/** Whether it shows nothing, or something else than is written: where a name is cut, many blanks hide its end. */
export function isMisleading(name: string): boolean {
  return UNFIT.test(name) || /^\s*$|\s{3}/.test(drawn(name));
}

function drawn(name: string): string {
  return name.normalize("NFKC").replace(BLANK_LETTERS, " ").replace(INVISIBLE, "");
}
