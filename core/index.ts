export * from "./i18n/public";
