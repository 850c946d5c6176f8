export * from "./identity";
export * from "./NotificationDeduplicator";
