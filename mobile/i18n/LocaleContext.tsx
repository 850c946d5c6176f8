import { createContext, use, useContext, useDeferredValue } from "react";
import {
  type AccountLanguage,
  type Locale,
  loadTranslations,
  localeOf,
  resolveAccountLanguage,
} from "../../core";

/** The interface language of the screens below. */
export const LocaleContext = createContext<AccountLanguage>(resolveAccountLanguage("system", []));

export function useLocale(): Locale {
  return localeOf(useContext(LocaleContext));
}

/**
 * The language to show. Nothing is drawn before the translations of the first one are there; the next
 * one takes over when its own are.
 */
export function useLoadedLanguage(language: AccountLanguage): AccountLanguage {
  const shown = useDeferredValue(language);
  const loading = loadTranslations(shown);
  if (loading) use(loading);
  return shown;
}
