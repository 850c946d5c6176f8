import { bilingual } from "../../../core/i18n/localizedText";

export const copyFailed = bilingual(
  "文字未能复制，请重试。（MOBILE-CLIPBOARD-01）",
  "Text could not be copied. Try again. (MOBILE-CLIPBOARD-01)",
);
