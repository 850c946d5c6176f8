/** The interface languages, in the order in which the settings list them. */
export const accountLanguages = [
  "zh-CN",
  "en",
  "zh-TW",
  "ja",
  "ko",
  "th",
  "es",
  "pt",
  "ar",
  "fr",
  "de",
  "ru",
  "vi",
  "id",
] as const;

export type AccountLanguage = (typeof accountLanguages)[number];
export type LanguagePreference = "system" | AccountLanguage;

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
