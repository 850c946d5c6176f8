export type * from "./identity";
export {
  NotificationIdentitySchema,
  notificationIdentity,
  notificationIdentityKey,
  parseNotificationIdentity,
  parseRemoteMessageNotification,
} from "./identity";
export type * from "./MessageReceptionGate";
export {
  MessageReceptionGate,
  MessageReceptionReceiptSchema,
  messageReceptionKey,
  parseMessageReceptionReceipt,
} from "./MessageReceptionGate";
export type * from "./NotificationDeduplicator";
export { NotificationDeduplicator } from "./NotificationDeduplicator";
export { notificationSlotEventId, notificationSlotInput } from "./notificationSlot";
export type * from "./PushDeviceLifecycle";
export { PushDeviceLifecycle } from "./PushDeviceLifecycle";
export type * from "./remoteApplications";
export { RemoteApplicationNotificationSchema } from "./remoteApplications";
