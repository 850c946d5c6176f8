/** Tells browsers and screen readers which language the page speaks. */
export function showPageLanguage(language: string, rtl: boolean): void {
  const { documentElement: page } = document;
  page.lang = language;
  page.dir = rtl ? "rtl" : "ltr";
}
