import type { ConversationSummary } from "../../core/messages/chats/ConversationSummary";
import type { SessionController } from "../../core/session/SessionController";
import type { SessionSnapshot } from "../../core/session/state/SessionSnapshot";
import type { NotificationChat, ProductContextValue } from "../ui/page/contracts";
import type { NavigationStore } from "./NavigationStore";

type Account = Pick<ProductContextValue, "accountPreferences" | "deletedFriends">;

/** Whether a tapped notification may lead to its page now; one that may not waits. */
export function mayOpenNotification(
  target: NotificationChat,
  conversation: ConversationSummary | undefined,
  { scope, generation, phase }: Pick<SessionSnapshot, "scope" | "generation" | "phase">,
  { accountPreferences, deletedFriends }: Account,
): boolean {
  const isHere = target.scopeKey === scope?.scopeKey && target.generation === generation;
  if (!isHere || phase !== "ready") return false;
  if (!target.local) return true;
  if (!accountPreferences?.notifications.enabled) return false;
  if (!conversation) return true;
  const { historyCleared, notificationsMuted, recipient } = conversation;
  const isDeleted = recipient.kind === "user" && deletedFriends.has(recipient.id);
  return !historyCleared && !notificationsMuted && !isDeleted;
}

/** Opens what tapped notifications name, once for every tap. */
export class NotificationOpening {
  readonly #navigation: Pick<NavigationStore, "dispatch">;
  readonly #reportIssue: (issue: string) => void;
  #handled: string | undefined;

  constructor(navigation: Pick<NavigationStore, "dispatch">, reportIssue: (issue: string) => void) {
    this.#navigation = navigation;
    this.#reportIssue = reportIssue;
  }

  /** A chat that is not listed yet is loaded first, and opened by the call that finds it in the list. */
  open(
    session: Pick<SessionController, "loadConversationById">,
    { key, inbox, conversationId }: NotificationChat,
    conversation: ConversationSummary | undefined,
  ): (() => void) | undefined {
    if (key === this.#handled) return undefined;
    if (inbox) {
      this.#handled = key;
      const groupId = inbox.kind === "group-requests" ? inbox.groupId : undefined;
      this.#navigation.dispatch({ type: "open-incoming-requests", ...(groupId && { groupId }) });
      return undefined;
    }
    if (conversation) {
      this.#handled = key;
      this.#navigation.dispatch({ type: "open-chat", conversation });
      return undefined;
    }
    let isCurrent = true;
    void this.#isLoadable(session, conversationId).then((isLoadable) => {
      if (isLoadable || !isCurrent) return;
      this.#handled = key;
      this.#reportIssue("通知对应的聊天暂不可访问，请在聊天列表中核对。");
    });
    return () => {
      isCurrent = false;
    };
  }

  async #isLoadable(
    session: Pick<SessionController, "loadConversationById">,
    conversationId: string | undefined,
  ): Promise<boolean> {
    if (conversationId === undefined) return false;
    try {
      return (await session.loadConversationById(conversationId)) !== undefined;
    } catch {
      return false;
    }
  }
}
