import { createContext, useContext } from "react";
import { type AccountLanguage, type Locale, localeOf, resolveAccountLanguage } from "../../core";

/** The interface language of the screens below. */
export const LocaleContext = createContext<AccountLanguage>(resolveAccountLanguage("system", []));

export function useLocale(): Locale {
  return localeOf(useContext(LocaleContext));
}
