import { jsonKey } from "../../lib/jsonKey";
import type { ChatMessage } from "../messages/chatMessage";
import type { SessionCore } from "./state/SessionCore";

const MAX_LOCATED_MESSAGES = 2000;

/** Names a message among those of `locatedMessages`. */
export const locatedMessageKey = (
  message: Pick<ChatMessage, "conversationId" | "clientMsgId">,
): string => jsonKey(message.conversationId, message.clientMsgId);

/** Keeps messages that were read outside the loaded history, so that they are found and updated. */
export function rememberLocatedMessages(core: SessionCore, messages: readonly ChatMessage[]): void {
  if (messages.length === 0) return;
  const { locatedMessages } = core.connection;
  core.locatedRevision += 1;
  for (const message of messages) {
    const key = locatedMessageKey(message);
    locatedMessages.delete(key);
    locatedMessages.set(key, message);
  }
  for (const key of locatedMessages.keys()) {
    if (locatedMessages.size <= MAX_LOCATED_MESSAGES) return;
    locatedMessages.delete(key);
  }
}
