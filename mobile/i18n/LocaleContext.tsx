import { createContext, use, useContext, useDeferredValue, useEffect, useState } from "react";
import { type Locale, localeOf } from "../../core/i18n/locale";
import { loadTranslations } from "../../core/i18n/translationSource";
import { type AccountLanguage, resolveAccountLanguage } from "../../core/kernel/languages";
import { showPageLanguage } from "../../platform/pageLanguage";

/** How long nothing is drawn because the texts of the first language are still on their way. */
const FIRST_WAIT_MS = 1500;

/** The interface language of the screens below. */
export const LocaleContext = createContext<AccountLanguage>(resolveAccountLanguage("system", []));

export function useLocale(): Locale {
  return localeOf(useContext(LocaleContext));
}

/** For the screens that are in front whole: the page around them speaks their language. */
export function usePageLanguage(): void {
  const { language, rtl } = useLocale();
  useEffect(() => {
    showPageLanguage(language, rtl);
  }, [language, rtl]);
}

/**
 * The language to show: the wanted one as soon as its texts are there. Until then the last one stays, and English
 * stands in where there was none.
 */
export function useLoadedLanguage(language: AccountLanguage): AccountLanguage {
  const [firstWait] = useState(() => shortWait(language));
  if (firstWait) use(firstWait);

  const loading = loadTranslations(language);
  const [shown, setShown] = useState<AccountLanguage>(loading ? "en" : language);
  useEffect(() => {
    let isWanted = true;
    const show = () => {
      if (isWanted) setShown(language);
    };
    if (loading) void loading.then(show);
    else show();
    return () => {
      isWanted = false;
    };
  }, [language, loading]);
  return useDeferredValue(loading ? shown : language);
}

/** One promise for each language: a drawing that waited begins anew and must find the same one. */
const shortWaits = new Map<AccountLanguage, Promise<unknown>>();

function shortWait(language: AccountLanguage): Promise<unknown> | undefined {
  const loading = loadTranslations(language);
  if (!loading) return undefined;
  let wait = shortWaits.get(language);
  if (!wait) {
    const timeout = new Promise((resolve) => setTimeout(resolve, FIRST_WAIT_MS));
    wait = Promise.race([loading, timeout]);
    shortWaits.set(language, wait);
  }
  return wait;
}
