// A module runs when one of its names is first used. That needs the names: "export *" would run them all.
export * from "./api/public";
export * from "./i18n/public";
export * from "./kernel/public";
export * from "./messages/public";
export * from "./messages/chats/public";
export * from "./messages/history/public";
export * from "./messages/pins/public";
export * from "./messages/presence/public";
export * from "./notifications/public";
export * from "./openim/public";
export * from "./openim/library/public";
export * from "./session/public";
export * from "./session/chat/public";
export * from "./session/state/public";
export * from "./social/public";
export * from "./social/contacts/public";
export * from "./social/workflows/public";
