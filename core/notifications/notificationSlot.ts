import { jsonKey } from "../../lib/jsonKey";

/**
 * A relay and the app may both show a message. Under one name the system keeps one notification of the two. The
 * name is made from this text: its SHA-256 digest goes to `notificationSlotEventId`.
 */
export function notificationSlotInput(
  instanceId: string,
  bindingId: string,
  revision: number,
  conversationId: string,
  clientMsgId: string,
): string {
  const isValid =
    isText(instanceId, 128) &&
    isText(bindingId, 128) &&
    Number.isSafeInteger(revision) &&
    revision >= 1 &&
    isText(conversationId, 512) &&
    isText(clientMsgId, 256);
  if (!isValid) throw new RangeError("Invalid notification slot identity");
  const slot = "velmar-notification-slot";
  return jsonKey(slot, 1, instanceId, bindingId, revision, conversationId, clientMsgId);
}

function isText(value: unknown, longest: number): boolean {
  return typeof value === "string" && value.length > 0 && value.length <= longest;
}

/** A UUID of version 8 out of the digest. */
export function notificationSlotEventId(digest: string): string {
  if (typeof digest !== "string" || !/^[0-9a-f]{64}$/.test(digest)) {
    throw new RangeError("Invalid notification slot digest");
  }
  const variant = "89ab"[Number.parseInt(digest.charAt(16), 16) & 3];
  return [
    digest.slice(0, 8),
    digest.slice(8, 12),
    `8${digest.slice(13, 16)}`,
    `${variant}${digest.slice(17, 20)}`,
    digest.slice(20, 32),
  ].join("-");
}
