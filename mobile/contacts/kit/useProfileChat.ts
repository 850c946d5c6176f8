import { bilingual } from "../../../core/i18n/localizedText";
import type { ConversationSummary } from "../../../core/messages/chats/ConversationSummary";
import type { ImRecipient } from "../../../core/messages/recipient";
import { useLocale } from "../../i18n/LocaleContext";
import { usePrompt } from "../../ui/feedback/prompt";
import { useProduct } from "../../ui/page/productContext";
import type { useAction } from "../../ui/page/useAction";

/** What a profile does with the chat of its person or group, which may not be there yet. */
export function useProfileChat(
  target: ImRecipient,
  conversation: ConversationSummary | undefined,
  action: ReturnType<typeof useAction>,
) {
  const { session, clearChatMemory } = useProduct();
  const { t, choose } = useLocale();
  const prompt = usePrompt();

  const clearChat = async () => {
    const { id } = conversation ?? (await session.openConversation(target));
    await session.deleteConversation(id);
    clearChatMemory(id);
  };
  const clearHistory = () =>
    void action.run(clearChat, () =>
      action.setNotice(bilingual("已清理所有历史消息", "All chat history cleared")),
    );
  return {
    clearChat,
    /** Does something with the chat, opening it first where there is none yet. */
    withChat(go: (chat: ConversationSummary) => void) {
      if (conversation) go(conversation);
      else void action.run(() => session.openConversation(target), go);
    },
    askToClearHistory: () =>
      prompt(
        choose("清理所有历史消息？", "Clear all chat history?"),
        choose(
          "将从你的所有设备清空此聊天的全部历史消息，对方记录保留。此操作无法撤销。",
          "Clear all chat history from all your devices? Other participants keep their copy. This cannot be undone.",
        ),
        [
          { text: t("取消"), style: "cancel" },
          { text: choose("清理", "Clear"), style: "destructive", onPress: clearHistory },
        ],
      ),
  };
}
