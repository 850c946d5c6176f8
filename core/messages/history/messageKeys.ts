import { jsonKey } from "../../../lib/jsonKey";
import type { ChatMessage } from "../chatMessage";

/** One collation for every comparison, so that all lists agree on the order of messages of the same time. */
export const compareTexts = new Intl.Collator().compare;

export interface MessageKey {
  readonly scopeKey: string;
  readonly conversationId: string;
  readonly clientMsgId: string;
}

export function clientKey({ scopeKey, conversationId, clientMsgId }: MessageKey): string {
  return jsonKey(scopeKey, conversationId, "client", clientMsgId);
}

// Merges ask for the keys of the same records again and again.
const clientKeys = new WeakMap<ChatMessage, string>();
const serverKeys = new WeakMap<ChatMessage, string>();

export function messageClientKey(message: ChatMessage): string {
  let key = clientKeys.get(message);
  if (key === undefined) {
    key = clientKey(message);
    clientKeys.set(message, key);
  }
  return key;
}

export function messageServerKey(message: ChatMessage): string | undefined {
  if (!message.serverMsgId) return undefined;
  let key = serverKeys.get(message);
  if (key === undefined) {
    key = jsonKey(message.scopeKey, message.conversationId, "server", message.serverMsgId);
    serverKeys.set(message, key);
  }
  return key;
}
