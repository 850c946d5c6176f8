export * from "./i18n/public";
export * from "./openim/library";
