export type * from "./forwarding";
export { forwardMessages, isForwardableMessage, sortMessagesForForward } from "./forwarding";
export type * from "./SessionController";
export {
  findSnapshotConversation,
  SessionController,
  snapshotUnreadCount,
} from "./SessionController";
