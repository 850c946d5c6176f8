import { clientTexts } from "./clientTexts";
import { type LocalizedText, localize, type TextValues } from "./localize";

/** Keeps a text in both base languages until a screen shows it. */
export function bilingual(zh: string, en: string, values?: TextValues): LocalizedText {
  return values ? { zh, en, values } : { zh, en };
}

/** Shows a Chinese text in a language; one that is not in the table stays Chinese. */
export function translateClientText(text: string, language: string): string {
  return localize(text, clientTexts.get(text) ?? text, language);
}

export function translate(text: string, language: string): string {
  return translateClientText(text, language);
}

/** The caption of a control; a literal one (a person's, group's or language's name) stays as it is. */
export function translateLabel(text: string, language: string, literal = false): string {
  return literal ? text : translateClientText(text, language);
}

export function renderLocalizedText(text: string | LocalizedText, language: string): string {
  return typeof text === "string"
    ? translateClientText(text, language)
    : localize(text.zh, text.en, language, text.values);
}
