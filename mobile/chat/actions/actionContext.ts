import type { ChatMessage } from "../../../core/messages/chatMessage";
import type { ChatPage } from "../state/ChatPage";
import type { MessageActionContext, MessageActionKey } from "../state/messageActionRules";

/** What an action checks when it runs, read fresh: what it was offered for may have changed since. */
export function messageActionContext(page: ChatPage, clientMsgId: string): MessageActionContext {
  const { value, session, conversation, ownUserId } = page;
  const { phase, generation, scope, messages } = session.snapshot;
  const { window } = page.pins.getSnapshot();
  const inWindow = window?.items.find(
    (item) => item.conversationId === conversation.id && item.clientMsgId === clientMsgId,
  );
  const live = inWindow && session.messageById(conversation.id, clientMsgId, inWindow.sentAtMs);
  return {
    active: value.active && page.isInFront(),
    ready: value.ready && phase === "ready",
    generation,
    scopeKey: scope?.scopeKey,
    conversationId: conversation.id,
    ownUserId,
    messages: window ? (live ? [live] : []) : messages,
  };
}

export const messageActionKey = (page: ChatPage, message: ChatMessage): MessageActionKey => ({
  scopeKey: message.scopeKey,
  generation: page.generation,
  conversationId: message.conversationId,
  sentAtMs: message.sentAtMs,
});
