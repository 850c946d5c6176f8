import { useMemo } from "react";
import { Keyboard } from "react-native";
import { bilingual } from "../../../core/i18n/localizedText";
import { type ChatMessage, createReplyReference } from "../../../core/messages/chatMessage";
import { pinnableMessage } from "../../../core/messages/pinRecords";
import { isForwardableMessage } from "../../../core/session/forwarding";
import { clipboard } from "../../../platform/clipboard";
import { useLocale } from "../../i18n/LocaleContext";
import { copyFailed } from "../../ui/feedback/copyFailed";
import { usePrompt } from "../../ui/feedback/prompt";
import { errorText } from "../../ui/page/texts";
import type { useAction } from "../../ui/page/useAction";
import { useReducedEffects } from "../../ui/theme/reducedEffects";
import type { BubbleRect } from "../list/ChatRow";
import type { ForwardOutcome } from "../media/view/ForwardSheet";
import { forwardTrouble } from "../media/view/forwardTexts";
import type { ChatPage } from "../state/ChatPage";
import type { ChatScroll } from "../state/ChatScroll";
import {
  copyNativeMessageText,
  nativeMessageActionTarget,
  nativeMessageCanEdit,
  nativeMessageReportTarget,
} from "../state/messageActionRules";
import { messageActionContext, messageActionKey } from "./actionContext";
import { type DeletionResult, deleteMessages, isDeletable } from "./deleteMessages";
import type { MessageMenuItem } from "./MessageContextMenu";
import type { ChatSelection } from "./useSelection";

export interface MessageActionsInput {
  readonly page: ChatPage;
  readonly scroll: ChatScroll;
  readonly selection: ChatSelection;
  readonly action: ReturnType<typeof useAction>;
  /** Closes the composer's panels. */
  readonly closePickers: () => void;
  readonly showToast: (text: string) => void;
}

const CONTAINER = { width: 360, height: 640 };

/** What can be done with the messages of a chat. */
export function useMessageActions(input: MessageActionsInput) {
  const { page, scroll, selection, action, closePickers, showToast } = input;
  const { choose, language } = useLocale();
  const { reduceMotion } = useReducedEffects();
  const prompt = usePrompt();
  const { setError, run, busy } = action;

  const tellDeletion = ({ deleted, failed, lastError }: DeletionResult) => {
    if (failed > 0) {
      setError(
        lastError === undefined
          ? bilingual(
              "有 {value0} 条消息当前无法删除。",
              "{value0} messages could not be deleted.",
              { value0: failed },
            )
          : bilingual(
              "部分消息未能删除：{value0}",
              "Some messages could not be deleted: {value0}",
              { value0: errorText(lastError, language) },
            ),
      );
    } else if (deleted > 0) {
      showToast(
        deleted === 1
          ? choose("已删除消息", "Message deleted")
          : choose("已删除 {value0} 条消息", "Deleted {value0} messages", { value0: deleted }),
      );
    }
  };
  const remove = async (messages: readonly ChatMessage[]) => {
    const result = await deleteMessages(page, messages, reduceMotion);
    if (result) tellDeletion(result);
  };

  const resolve = (message: ChatMessage) =>
    nativeMessageActionTarget(
      messageActionContext(page, message.clientMsgId),
      messageActionKey(page, message),
      message.clientMsgId,
    );
  const closeMenu = () => page.change({ menu: undefined });

  const copy = (message: ChatMessage) => {
    const key = messageActionKey(page, message);
    closeMenu();
    void run(
      () =>
        copyNativeMessageText(
          key,
          message.clientMsgId,
          () => messageActionContext(page, message.clientMsgId),
          clipboard.copySensitive,
        ),
      (outcome) => {
        if (outcome === "copied") showToast(choose("已拷贝文字", "Text copied"));
        else if (outcome === "unavailable") {
          setError(
            bilingual(
              "原消息已不可用，请重新查看聊天。",
              "This message is no longer available. Check the chat again.",
            ),
          );
        } else setError(copyFailed);
      },
    );
  };

  const edit = (message: ChatMessage) => {
    const live = resolve(message);
    closeMenu();
    const { instance, push } = page.value;
    const protocol = instance.capabilities?.messageMutationProtocol;
    if (live?.kind !== "text" || !nativeMessageCanEdit(live, page.ownUserId, protocol)) return;
    Keyboard.dismiss();
    push({ kind: "message-edit", conversation: page.conversation, message: live });
  };

  const reportTarget = (message: ChatMessage) =>
    nativeMessageReportTarget(message, page.ownUserId, {
      conversationId: page.conversation.id,
      recipient: page.conversation.recipient,
    });
  const report = (message: ChatMessage) => {
    const live = resolve(message);
    closeMenu();
    const target = live && reportTarget(live);
    if (!target) return;
    Keyboard.dismiss();
    page.value.push({ kind: "report", target });
  };

  /** The menu of one message, in the order shown. */
  const menuItems = (message: ChatMessage): readonly MessageMenuItem[] => {
    const { capabilities } = page.value.instance;
    const { canManageShared, busy: pinsBusy } = page.pins.getSnapshot();
    const isGroup = page.conversation.recipient.kind === "group";
    const items: (MessageMenuItem | false)[] = [
      message.kind === "text" &&
        message.status === "server-confirmed" && {
          key: "reply",
          label: choose("回复", "Reply"),
          icon: "reply",
          disabled: busy,
          onPress: () => {
            page.memory.drafts.setReply(createReplyReference(message));
            closeMenu();
            page.input?.focus();
          },
        },
      message.kind === "text" && {
        key: "copy",
        label: choose("拷贝", "Copy"),
        icon: "copy",
        disabled: busy,
        onPress: () => copy(message),
      },
      nativeMessageCanEdit(message, page.ownUserId, capabilities?.messageMutationProtocol) && {
        key: "edit",
        label: choose("编辑消息", "Edit Message"),
        icon: "edit",
        disabled: busy,
        onPress: () => edit(message),
      },
      capabilities?.messagePinProtocol === 1 &&
        pinnableMessage(message) &&
        (!isGroup || canManageShared) && {
          key: "pin",
          label: choose("置顶", "Pin"),
          icon: "pin",
          disabled: pinsBusy,
          onPress: () => {
            Keyboard.dismiss();
            page.change({ menu: undefined, pinTarget: message });
          },
        },
      isForwardableMessage(message) && {
        key: "forward",
        label: choose("转发", "Forward"),
        icon: "forward",
        disabled: busy,
        onPress: () => {
          Keyboard.dismiss();
          closePickers();
          page.change({ menu: undefined, forwarding: [message] });
        },
      },
      reportTarget(message) !== undefined && {
        key: "report",
        label: choose("举报消息", "Report message"),
        icon: "report",
        danger: true,
        disabled: busy,
        onPress: () => report(message),
      },
      isDeletable(message) && {
        key: "delete",
        label: choose("删除", "Delete"),
        icon: "delete",
        danger: true,
        disabled: busy,
        confirmation: {
          title: choose("删除消息？", "Delete Message?"),
          message:
            message.status === "failed"
              ? choose("发送失败，结果待确认", "Sending failed; result unconfirmed")
              : choose(
                  "从你的所有设备删除，对方记录保留。",
                  "Delete from all your devices. The other person keeps their copy.",
                ),
        },
        onPress: () => void remove([message]),
      },
    ];
    const offered = items.filter((item) => item !== false);
    return [
      ...offered,
      {
        key: "select",
        label: choose("选择", "Select"),
        icon: "select",
        dividerBefore: offered.length > 0,
        onPress: () => {
          Keyboard.dismiss();
          closePickers();
          page.change({
            menu: undefined,
            selectMode: true,
            selection: new Map([[message.clientMsgId, message.sentAtMs]]),
          });
        },
      },
    ];
  };

  const deleteSelected = () => {
    const messages = selection.messages.filter(isDeletable);
    if (messages.length === 0) return;
    Keyboard.dismiss();
    const confirm = () => {
      selection.exit();
      void remove(messages);
    };
    prompt(
      choose("删除选中的 {value0} 条消息？", "Delete {value0} selected messages?", {
        value0: messages.length,
      }),
      choose(
        "从你的所有设备删除，对方记录保留。",
        "Delete from all your devices. The other person keeps their copy.",
      ),
      [
        { text: choose("取消", "Cancel"), style: "cancel" },
        { text: choose("删除", "Delete"), style: "destructive", onPress: confirm },
      ],
    );
  };

  const forwarded: ForwardOutcome = (target, title, result) => {
    if (target) {
      page.change({ forwarding: [] });
      selection.exit();
    }
    const trouble = forwardTrouble(result, title, language);
    if (trouble) setError(trouble);
    const { sent } = result;
    if (trouble || sent === 0) return;
    if (target && target.id !== page.conversation.id) {
      page.value.openChat(target);
      return;
    }
    if (target) scroll.goBottom();
    showToast(choose("已转发 {value0} 条消息", "Forwarded {value0} messages", { value0: sent }));
  };

  /** Opens the menu beside a bubble, whose rectangle is in the window. */
  const showActions = useMemo(
    () => (message: ChatMessage, anchor: BubbleRect) => {
      const { selectMode } = page.getSnapshot();
      const target = nativeMessageActionTarget(
        messageActionContext(page, message.clientMsgId),
        messageActionKey(page, message),
        message.clientMsgId,
      );
      if (selectMode || busy || !target) return;
      const open = (x: number, y: number, width: number, height: number) => {
        if (!page.mounted || !page.value.active) return;
        page.change({
          menu: {
            messageId: message.clientMsgId,
            sentAtMs: message.sentAtMs,
            anchor: { ...anchor, x: anchor.x - x, y: anchor.y - y },
            containerWidth: width || CONTAINER.width,
            containerHeight: height || CONTAINER.height,
          },
        });
      };
      if (page.surface) page.surface.measureInWindow(open);
      else open(0, 0, CONTAINER.width, CONTAINER.height);
    },
    [page, busy],
  );

  return { menuItems, showActions, remove, deleteSelected, forwarded, closeMenu };
}
