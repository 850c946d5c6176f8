import type { MessageReceptionReceipt } from "../../../core/notifications/MessageReceptionGate";

/** A new friend request or a new request to join a group. */
export interface ApplicationReceipt {
  scopeKey: string;
  target: { kind: "friend-requests" } | { kind: "group-requests"; groupId: string };
  applicantId: string;
  requestedAtMs: number;
}

/** What the notification layer listens to. Its listeners outlive sessions. */
export interface MessageReceptionSource {
  subscribeLiveMessages(listener: (receipt: MessageReceptionReceipt) => void): () => void;
  subscribeRecoveredMessages?(listener: (receipt: MessageReceptionReceipt) => void): () => void;
  subscribeApplications?(listener: (receipt: ApplicationReceipt) => void): () => void;
}
