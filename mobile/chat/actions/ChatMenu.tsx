import { useEffect } from "react";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import type { ChatMessage } from "../../../core/messages/chatMessage";
import { useChatKeyboard } from "../composer/keyboardArea";
import type { ChatPage } from "../state/ChatPage";
import type { ChatState } from "../state/chatState";
import { findMessageNearTime } from "../state/messageActionRules";
import { MessageContextMenu, type MessageMenuItem } from "./MessageContextMenu";

export interface ChatMenuProps {
  readonly page: ChatPage;
  readonly menu: ChatState["menu"];
  readonly shown: readonly ChatMessage[];
  readonly itemsOf: (message: ChatMessage) => readonly MessageMenuItem[];
}

/** The menu of one message, as long as that message is there. */
export function ChatMenu({ page, menu, shown, itemsOf }: ChatMenuProps) {
  const { top, bottom } = useSafeAreaInsets();
  const keyboard = useChatKeyboard();
  const message =
    menu &&
    findMessageNearTime(shown, menu.sentAtMs, ({ clientMsgId }) => clientMsgId === menu.messageId);
  const isLost = menu !== undefined && !message;
  useEffect(() => {
    if (isLost) page.change({ menu: undefined });
  }, [page, isLost]);
  if (!menu || !message) return null;
  return (
    <MessageContextMenu
      key={menu.messageId}
      anchor={menu.anchor}
      own={message.senderId === page.ownUserId}
      items={itemsOf(message)}
      containerWidth={menu.containerWidth}
      containerHeight={menu.containerHeight}
      topSafe={top + 8}
      bottomSafe={Math.max(bottom, keyboard.height)}
      onClose={() => page.change({ menu: undefined })}
    />
  );
}
