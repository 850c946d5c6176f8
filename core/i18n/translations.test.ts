import { describe, expect, it } from "vitest";
import { textAliases } from "./textAliases";
import { translationBlocks } from "./translationBlocks";
import { fixedTranslations } from "./translationFixtures";
import { translationLanguages } from "./translationLanguages";
import { translationSource } from "./translationSource";

const rows = translationBlocks
  .flatMap((block) => block.split("\n"))
  .filter((line) => line !== "")
  .map((line) => line.split("|"));
const filled = rows.filter((row) => row.length > 1);

interface Script {
  readonly letters: RegExp;
  /** What a text ends in where the English ends in one of ".?!:"; a blank stands for nothing. */
  readonly ends: string;
  readonly wrongMarks?: RegExp;
  /** An encoding that has the characters of this language, but not those of its neighbours. */
  readonly characters?: ReadonlySet<string>;
}

function charactersOf(encoding: string): ReadonlySet<string> {
  const decoder = new TextDecoder(encoding);
  const found = new Set<string>();
  for (let lead = 0x81; lead <= 0xfc; lead++) {
    for (let trail = 0x40; trail <= 0xfe; trail++) {
      found.add(decoder.decode(Uint8Array.of(lead, trail)));
    }
  }
  return found;
}

const scripts: Readonly<Record<string, Script>> = {
  "zh-TW": {
    letters: /^[\p{Script=Han}A-Za-z]$/u,
    ends: "。？！：",
    wrongMarks: /\p{Script=Han}[,;:?!]/u,
    characters: charactersOf("big5"),
  },
  ja: {
    letters: /^[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}ーA-Za-z]$/u,
    ends: "。？！：",
    wrongMarks: /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}][,;:?!]/u,
    characters: charactersOf("shift_jis"),
  },
  ko: { letters: /^[\p{Script=Hangul}A-Za-z]$/u, ends: ".?!:" },
  th: { letters: /^[\p{Script=Thai}A-Za-z]$/u, ends: "  !:" },
  es: { letters: /^[a-záéíóúüñ]$/i, ends: ".?!:" },
  pt: { letters: /^[a-záàâãéêíóôõúç]$/i, ends: ".?!:" },
  ar: { letters: /^[\p{Script=Arabic}A-Za-z]$/u, ends: ".؟!:", wrongMarks: /[,;?یکـ]/ },
  fr: { letters: /^[a-zàâäçéèêëîïôöùûüœ]$/i, ends: ".?!:", wrongMarks: /'|[^ ][?!;:]/ },
  de: { letters: /^[a-zäöüßé]$/i, ends: ".?!:", wrongMarks: /[”«»]/ },
  ru: {
    letters: /^[А-яЁёA-Za-z]$/,
    ends: ".?!:",
    wrongMarks: /[“”„]|[A-Za-z][А-яё]|[А-яё][A-Za-z]/,
  },
  vi: { letters: /^[\p{Script=Latin}]$/u, ends: ".?!:" },
  id: { letters: /^[a-z]$/i, ends: ".?!:" },
};

const keptTokens = /Pelio Chat|PNG|JPEG|WebP|WebM|MP4|GIF|MiB|HTTPS|UTC|DELETE|%/g;
const placeholders = /\{\w+\}/g;
const diagnosticCode = / \((MOBILE-[\w-]+)\)$/;
const unwanted = /[\t\r\\"`\u00a0\u2000-\u200f\u2028-\u202f\u2066-\u2069\ufeff]|\.\.\.| {2}/;

/** What is wrong with a translation, as far as a script can tell. */
function faults(english: string, translation: string, language: string): string[] {
  const found: string[] = [];
  const require = (holds: boolean, fault: string) => {
    if (!holds) found.push(fault);
  };
  const { letters, ends, wrongMarks, characters } = scripts[language] as Script;
  const code = diagnosticCode.exec(english)?.[1];
  const codeEnd = code && new RegExp(`( \\(|[（(])${code}[)）]$`);
  const text = codeEnd ? translation.replace(codeEnd, "") : translation;
  require(text !== "" && (!code || text !== translation), "is empty or lacks its code");
  require(!unwanted.test(text) && text === text.normalize("NFC"), "has an unwanted character");
  const names = (of: string) => (of.match(placeholders) ?? []).sort().join();
  require(names(text) === names(english), "has other placeholders");
  for (const token of english.match(keptTokens) ?? [])
    require(text.includes(token), `lacks ${token}`);

  const words = text.replace(placeholders, "");
  const strange = [...words].filter(
    (sign) =>
      (/\p{L}/u.test(sign) && !letters.test(sign)) ||
      (/\p{Script=Han}/u.test(sign) && !characters?.has(sign)),
  );
  require(strange.length === 0, `has foreign letters ${strange.join("")}`);
  require(!wrongMarks?.test(words), "has marks of another language");
  require(text !== english || !/[a-z] [a-z]+ [a-z]/i.test(words), "is still English");

  const englishEnd = english.replace(diagnosticCode, "").slice(-1);
  const end = englishEnd === "…" ? "…" : ends[".?!:".indexOf(englishEnd)];
  require(end && end !== " "
    ? text.endsWith(end)
    : !/[.?!:。？！：؟…,،]$/.test(text), "ends in another mark");
  return found;
}

describe("the translation tables", () => {
  it("have one row of 13 fields for each English text", () => {
    expect(filled.filter((row) => row.length !== 13).map(([key]) => key)).toEqual([]);
    const keys = rows.map(([key]) => key?.toLowerCase());
    expect(keys.filter((key, at) => keys.indexOf(key) !== at)).toEqual([]);
    expect(rows.length - filled.length).toBe(0);
  });

  it("hold every text that other wordings lead to", () => {
    const keys = new Set(rows.map(([key]) => key?.toLowerCase()));
    const lost = [...textAliases].filter(([text, key]) => keys.has(text) || !keys.has(key));
    expect(lost).toEqual([]);
  });

  it.each(translationLanguages.map((language, at) => [language, at + 1] as const))(
    "are written in %s as the language asks",
    (language, column) => {
      const found = filled.flatMap((row) => {
        const [english = "", translation = ""] = [row[0], row[column]];
        if (fixedTranslations[english]?.[language]) return [];
        return faults(english, translation, language).map((fault) => `${translation}: ${fault}`);
      });
      expect(found).toEqual([]);
    },
  );

  it("keep the texts that are fixed", () => {
    for (const [english, texts] of Object.entries(fixedTranslations)) {
      for (const [language, text] of Object.entries(texts)) {
        const found = translationSource.lookup(english.toLowerCase(), language);
        expect(found).toBe(text);
      }
    }
  });
});
