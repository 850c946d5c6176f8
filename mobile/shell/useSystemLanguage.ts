import { useMemo } from "react";
import {
  type AccountLanguage,
  type LanguagePreference,
  resolveAccountLanguage,
} from "../../core/kernel/languages";
import { deviceFacts } from "../../platform/deviceFacts";
import { useStore } from "../ui/page/useStore";

/** The interface language by the device's list of languages; follows that list. */
export function useSystemLanguage(preference: LanguagePreference = "system"): AccountLanguage {
  const tags = useStore(deviceFacts.locales);
  return useMemo(() => resolveAccountLanguage(preference, tags), [preference, tags]);
}
