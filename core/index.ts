// A module runs when one of its names is first used. That needs the names: "export *" would run them all.
export * from "./api/public";
export * from "./i18n/public";
export * from "./kernel/public";
export * from "./messages/public";
export * from "./notifications/public";
export * from "./openim/public";
export * from "./session/public";
export * from "./social/public";
