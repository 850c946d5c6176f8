import { type AccountLanguage, isRtlLanguage } from "../kernel/languages";
import { isolate, localize, type TextValues } from "./localize";
import { translateClientText } from "./localizedText";

/** What a screen needs to show texts and lay out rows in its language. */
export interface Locale {
  readonly language: AccountLanguage;
  readonly rtl: boolean;
  readonly rowDirection: "row" | "row-reverse";
  readonly textAlign: "left" | "right";
  /** Shows a Chinese text. */
  readonly t: (text: string) => string;
  /** Shows a text that is written in Chinese and English. */
  readonly choose: (zh: string, en: string, values?: TextValues) => string;
  /** Keeps what is no text of the language, such as "17 pt", in one piece. */
  readonly isolate: (text: string) => string;
}

const locales = new Map<AccountLanguage, Locale>();

/** One record per language, so that screens may depend on it and its functions. */
export function localeOf(language: AccountLanguage): Locale {
  let locale = locales.get(language);
  if (!locale) {
    locale = createLocale(language);
    locales.set(language, locale);
  }
  return locale;
}

function createLocale(language: AccountLanguage): Locale {
  const rtl = isRtlLanguage(language);
  return {
    language,
    rtl,
    rowDirection: rtl ? "row-reverse" : "row",
    textAlign: rtl ? "right" : "left",
    t: (text) => translateClientText(text, language),
    choose: (zh, en, values) => localize(zh, en, language, values),
    isolate: (text) => isolate(text, language),
  };
}
