export type * from "./MessageReceptionGate";
export {
  MessageReceptionGate,
  MessageReceptionReceiptSchema,
  messageReceptionKey,
  parseMessageReceptionReceipt,
} from "./MessageReceptionGate";
export type * from "./notificationIdentity";
export {
  NotificationDeduplicator,
  NotificationIdentitySchema,
  notificationIdentity,
  notificationIdentityKey,
  parseNotificationIdentity,
  parseRemoteMessageNotification,
} from "./notificationIdentity";
