import type { ConversationSummary } from "../../core/messages/chats/ConversationSummary";
import type { ImRecipient } from "../../core/messages/recipient";
import { useLocale } from "../i18n/LocaleContext";
import { usePrompt } from "../ui/feedback/prompt";
import type { ContactRouteTarget } from "../ui/page/contracts";
import { useProduct } from "../ui/page/productContext";
import type { useAction } from "../ui/page/useAction";
import { useProfileChat } from "./kit/useProfileChat";

export interface ContactActionsInput {
  readonly contact: ContactRouteTarget;
  readonly conversation: ConversationSummary | undefined;
  readonly action: ReturnType<typeof useAction>;
  /** The server has accepted the change; it counts once it is read back. */
  readonly expect: (change: "block" | "unblock") => void;
}

/** What can be done to a person and to the chat with them, each after a question where it can't be undone. */
export function useContactActions({ contact, conversation, action, expect }: ContactActionsInput) {
  const { session, markDeletedFriend, closeUserChat } = useProduct();
  const { t, choose } = useLocale();
  const prompt = usePrompt();
  const { userId, displayName } = contact;
  const target: ImRecipient = { kind: "user", id: userId };
  const { clearChat, withChat, askToClearHistory } = useProfileChat(target, conversation, action);
  const name = { value0: displayName };

  const confirm = (title: string, message: string, choice: string, go: () => void) =>
    prompt(title, message, [
      { text: t("取消"), style: "cancel" },
      { text: choice, style: "destructive", onPress: go },
    ]);

  const deleteFriend = async () => {
    await session.deleteFriend(userId);
    markDeletedFriend(userId);
    // The friend is gone either way; a chat that could not be cleared is cleared by hand.
    await clearChat().catch(() => undefined);
  };
  return {
    withChat,
    askToClearHistory,
    unblock: () =>
      void action.run(
        () => session.removeBlockedUser(userId),
        () => expect("unblock"),
      ),
    askToBlock: () =>
      confirm(
        t("加入黑名单？"),
        choose(
          "将阻止「{value0}」向你发起单聊消息。",
          "Prevent “{value0}” from sending you direct messages?",
          name,
        ),
        t("加入黑名单"),
        () =>
          void action.run(
            () => session.addBlockedUser(userId),
            () => expect("block"),
          ),
      ),
    askToDelete: () =>
      confirm(
        t("删除好友？"),
        choose(
          "将从当前服务器的通讯录中删除「{value0}」，同时清空聊天记录且不再接收对方的单聊消息。",
          "Remove “{value0}” from contacts, delete chat history, and stop receiving direct messages from them?",
          name,
        ),
        t("删除"),
        () => void action.run(deleteFriend, () => closeUserChat(userId)),
      ),
  };
}
