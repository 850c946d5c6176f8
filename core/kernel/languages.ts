/**
 * The languages of the interface, in the order in which the settings list them. The texts in `core/i18n/tables/` have
 * a column for each but the first two, in the same order.
 */
export const LANGUAGES = [
  { id: "zh-CN", name: "简体中文", direction: "ltr" },
  { id: "en", name: "English", direction: "ltr" },
  { id: "zh-TW", name: "繁體中文", direction: "ltr" },
  { id: "ja", name: "日本語", direction: "ltr" },
  { id: "ko", name: "한국어", direction: "ltr" },
  { id: "th", name: "ไทย", direction: "ltr" },
  { id: "es", name: "Español", direction: "ltr" },
  { id: "pt", name: "Português", direction: "ltr" },
  { id: "ar", name: "العربية", direction: "rtl" },
  { id: "fr", name: "Français", direction: "ltr" },
  { id: "de", name: "Deutsch", direction: "ltr" },
  { id: "ru", name: "Русский", direction: "ltr" },
  { id: "vi", name: "Tiếng Việt", direction: "ltr" },
  { id: "id", name: "Bahasa Indonesia", direction: "ltr" },
] as const;

export type AccountLanguage = (typeof LANGUAGES)[number]["id"];
export type LanguagePreference = "system" | AccountLanguage;

export const accountLanguages = LANGUAGES.map(({ id }) => id);

/** Each language's name in itself. */
export const LANGUAGE_NAMES = Object.fromEntries(
  LANGUAGES.map(({ id, name }) => [id, name]),
) as Readonly<Record<AccountLanguage, string>>;

export function isRtlLanguage(language: string): boolean {
  return LANGUAGES.some(({ id, direction }) => id === language && direction === "rtl");
}

/** The language to show for a preference, given the device's locale tags in order of preference. */
export function resolveAccountLanguage(
  preference: LanguagePreference,
  systemLocales: readonly string[],
): AccountLanguage {
  if (preference !== "system") return preference;
  const tag = systemLocales.find((locale) => locale !== "");
  if (tag === undefined) return "en";
  const locale = tag.replaceAll("_", "-").toLowerCase();
  const base = locale.split("-", 1)[0];
  if (base === "zh") {
    return /-hant|-(tw|hk|mo)(-|$)/.test(locale) ? "zh-TW" : "zh-CN";
  }
  return accountLanguages.find((language) => language === base) ?? "en";
}
