import { isRtlLanguage } from "../kernel/languages";
import { countedEnglish } from "./englishForOne";
import { textAliases } from "./textAliases";
import { translationSource } from "./translationSource";

/** What a placeholder such as "{value0}" is filled with; a pair is put into the language first. */
export type TextValues = Readonly<Record<string, string | number | LocalizedText>>;

/** A text of the interface before its language is known. */
export interface LocalizedText {
  readonly zh: string;
  readonly en: string;
  readonly values?: TextValues;
}

/** The text to show in a language; one without a translation stays English. */
export function localize(zh: string, en: string, language: string, values?: TextValues): string {
  if (!values) return textIn(zh, en, language);
  const counted = language === "en" ? countedEnglish(en, values) : en;
  return fillPlaceholders(textIn(zh, counted, language), language, values);
}

function textIn(zh: string, en: string, language: string): string {
  return language === "zh-CN" ? zh : language === "en" ? en : translate(en, language);
}

function translate(text: string, language: string): string {
  return (
    findTranslation(text, language) ??
    translateCore(text, splitWhiteSpace(text), language) ??
    translateCore(text, splitMarks(text), language) ??
    text
  );
}

function findTranslation(text: string, language: string): string | undefined {
  const key = text.toLowerCase();
  return translationSource.lookup(textAliases.get(key) ?? key, language);
}

/** Where the core of a text begins and ends; what lies around it is kept as it stands. */
interface CoreBounds {
  readonly start: number;
  readonly end: number;
}

function translateCore(text: string, { start, end }: CoreBounds, language: string) {
  const translation = findTranslation(text.slice(start, end), language);
  return translation === undefined
    ? undefined
    : text.slice(0, start) + translation + text.slice(end);
}

function splitWhiteSpace(text: string): CoreBounds {
  const start = text.length - text.trimStart().length;
  return { start, end: Math.max(start, text.trimEnd().length) };
}

const leadingMarks = "·,:";
const trailingMarks = ".!?:…";

// Scans inward from both ends: one pattern over the whole text would take quadratic time.
function splitMarks(text: string): CoreBounds {
  let { start, end } = splitWhiteSpace(text);
  if (start < end && leadingMarks.includes(text.charAt(start))) {
    const rest = text.slice(start + 1);
    start = text.length - rest.trimStart().length;
  }
  while (end > start && trailingMarks.includes(text.charAt(end - 1))) end--;
  return { start, end: Math.max(start, end) };
}

/**
 * Keeps a name, an identifier or a number with its unit in one piece where the text around it runs from right to
 * left: its parts would change places otherwise. The mark before it says so where it begins the text.
 */
export function isolate(text: string, language: string): string {
  return isRtlLanguage(language) ? `\u200f\u2068${text}\u2069` : text;
}

function fillPlaceholders(text: string, language: string, values: TextValues): string {
  return text.replace(/\{(\w+)\}/g, (placeholder, name: string) => {
    if (!Object.hasOwn(values, name)) return placeholder;
    const value = values[name];
    if (typeof value === "object") return localize(value.zh, value.en, language, value.values);
    return typeof value === "string" ? isolate(value, language) : String(value);
  });
}
