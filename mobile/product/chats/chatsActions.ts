import type { Locale } from "../../../core/i18n/locale";
import { bilingual } from "../../../core/i18n/localizedText";
import type { ConversationSummary } from "../../../core/messages/chats/ConversationSummary";
import {
  conversationReadOperation,
  markAllConversationsRead,
  markConversationBatchRead,
} from "../../../core/messages/chats/conversationBatchRead";
import { deleteConversationBatch } from "../../../core/session/chat/deleteConversationBatch";
import { againWhenBack } from "../../../core/session/comingBack";
import type { SessionController } from "../../../core/session/SessionController";
import { bindSession } from "../../../core/social/workflows/sessionBinding";
import type { Prompt } from "../../ui/feedback/prompt";
import { errorText } from "../../ui/page/texts";
import type { useAction } from "../../ui/page/useAction";
import type { ChatsHomeState } from "./ChatsHomeState";

export interface ChatsPage {
  readonly active: boolean;
  readonly ready: boolean;
}

export interface ChatsActionsInput {
  readonly session: SessionController;
  readonly state: ChatsHomeState;
  readonly action: ReturnType<typeof useAction>;
  readonly prompt: Prompt;
  readonly locale: Locale;
  /** The page as it is now, for steps that come after a wait. */
  readonly page: () => ChatsPage;
  /** The selected chats that the list shows, in its order. */
  readonly selected: readonly ConversationSummary[];
}

const PAGE = 30;

/** What can be done with chats from their list, one thing at a time. */
export function chatsActions({
  session,
  state,
  action,
  prompt,
  locale,
  page,
  selected,
}: ChatsActionsInput) {
  const { choose, t } = locale;

  /** Nothing happens when the person has left the page before the answer. */
  const askToDelete = (title: string, message: string, remove: () => void) => {
    const { isCurrent } = bindSession(session);
    prompt(title, message, [
      { text: t("取消"), style: "cancel" },
      {
        text: choose("删除", "Delete"),
        style: "destructive",
        onPress: () => {
          if (page().active && isCurrent()) remove();
        },
      },
    ]);
  };

  /** Nobody has seen what comes while the line is away: after a break the rest waits for another press. */
  const reading = () => {
    const { recoveryRevision } = session.snapshot;
    const operation = conversationReadOperation(session, bindSession(session).isCurrent);
    return {
      ...operation,
      async read(id: string) {
        if (session.snapshot.recoveryRevision === recoveryRevision) await operation.read(id);
      },
    };
  };

  const deleteOne = (conversation: ConversationSummary) =>
    action.run(
      () => session.deleteConversation(conversation.id),
      () =>
        action.setNotice(
          bilingual(
            "已从你的所有设备删除聊天，对方记录保留。",
            "Chat deleted from all your devices. The other person keeps their copy.",
          ),
        ),
    );

  const deleteSelected = () =>
    action.run(
      () =>
        deleteConversationBatch(
          selected.map(({ id }) => id),
          {
            current: bindSession(session).isCurrent,
            remove: (id) =>
              againWhenBack(session, undefined, async () => {
                const seen = selected.find((chat) => chat.id === id);
                // Asked for: when a broken line is back, the list tells a little later what came meanwhile.
                const chat = seen && (await session.openConversation(seen.recipient));
                // People go on meanwhile: a chat where something has come since the question stays.
                if (newestOf(chat) > newestOf(seen)) throw new Error("收到一条新消息");
                await session.deleteConversation(id);
              }),
          },
        ),
      ({ completed, failed, cancelled }) => {
        if (cancelled) return;
        state.keepSelected(
          failed.map(({ id }) => id),
          state.getSnapshot().selecting,
        );
        action.setNotice(
          bilingual(
            "已从你的所有设备删除 {value0} 个聊天，对方记录保留。",
            "Deleted {value0} chats from all your devices. Other participants keep their records.",
            { value0: completed.length },
          ),
        );
        const [first] = failed;
        if (first) {
          action.setError(
            bilingual(
              "其余聊天未完成：{value0}",
              "Remaining chats could not be deleted: {value0}",
              {
                value0: causeText(first.cause),
              },
            ),
          );
        }
      },
    );

  return {
    updateConversation(conversation: ConversationSummary, change: "pin" | "mute") {
      state.closeSwipe();
      const { id, isPinned, notificationsMuted } = conversation;
      const option =
        change === "pin" ? { isPinned: !isPinned } : { notificationsMuted: !notificationsMuted };
      void action.run(() => session.setConversationOptions({ conversationId: id, ...option }));
    },

    confirmDelete(conversation: ConversationSummary, title: string) {
      state.closeSwipe();
      askToDelete(
        choose("删除聊天", "Delete Chat"),
        choose(
          "要删除与“{value0}”的聊天吗？从你的所有设备删除，对方记录保留。",
          "Delete the chat with “{value0}” from all your devices? The other person keeps their copy.",
          { value0: title },
        ),
        () => void deleteOne(conversation),
      );
    },

    readAll() {
      state.closeMenu();
      void action.run(
        () =>
          markAllConversationsRead({
            ...reading(),
            list: (cursor) =>
              againWhenBack(session, undefined, () =>
                session.listConversations({ limit: PAGE, ...(cursor !== undefined && { cursor }) }),
              ),
          }),
        ({ completed, pending, failed, cancelled }) => {
          if (cancelled) return;
          if (pending.length + failed.length === 0) {
            action.setNotice(choose("已全部标记为已读", "All chats marked as read"));
            return;
          }
          action.setError(
            choose(
              "已完成 {value0} 个聊天，其余尚未确认，请重试。",
              "{value0} chats updated. Retry the remaining chats.",
              { value0: completed.length },
            ),
          );
        },
      );
    },

    readSelected() {
      const epoch = state.selectionEpoch;
      const ids = selected.filter(({ unreadCount }) => unreadCount > 0).map(({ id }) => id);
      void action.run(
        () => markConversationBatchRead(ids, reading()),
        ({ completed, pending, failed, cancelled }) => {
          if (cancelled || state.selectionEpoch !== epoch) return;
          const rest = [...pending, ...failed.map(({ id }) => id)];
          state.keepSelected(rest, rest.length > 0);
          if (completed.length > 0 && rest.length === 0) {
            action.setNotice(
              bilingual("已将 {value0} 个会话标记已读。", "{value0} chats marked as read.", {
                value0: completed.length,
              }),
            );
          }
          const [first] = failed;
          if (first) {
            action.setError(
              bilingual("其余会话未完成：{value0}", "Remaining chats could not update: {value0}", {
                value0: causeText(first.cause),
              }),
            );
          } else if (pending.length > 0) {
            action.setError(
              bilingual(
                "仍有未读消息，请稍后重试。",
                "Some messages are still unread. Retry later.",
              ),
            );
          }
        },
      );
    },

    confirmDeleteSelected() {
      if (selected.length === 0 || action.busy || !page().active || !page().ready) return;
      askToDelete(
        choose("删除选中的聊天？", "Delete selected chats?"),
        choose(
          "从你的所有设备删除，对方记录保留。此操作无法撤销。",
          "Delete from all your devices. Other participants keep their records. This cannot be undone.",
        ),
        () => void deleteSelected(),
      );
    },
  };
}

const newestOf = (chat: ConversationSummary | undefined) => chat?.latestMessage?.sequence ?? 0;

const causeText = (cause: unknown) => bilingual(errorText(cause, "zh-CN"), errorText(cause, "en"));
