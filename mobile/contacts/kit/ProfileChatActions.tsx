import type { ConversationSummary } from "../../../core/messages/chats/ConversationSummary";
import type { ImRecipient } from "../../../core/messages/recipient";
import { useLocale } from "../../i18n/LocaleContext";
import { useProduct } from "../../ui/page/productContext";
import { ProfileAction } from "./ProfileAction";
import { useProfileMute } from "./useProfileMute";

export interface ProfileChatActionsProps {
  readonly target: ImRecipient;
  readonly conversation: ConversationSummary | undefined;
  /** An action of the page runs. */
  readonly busy: boolean;
  readonly withChat: (go: (chat: ConversationSummary) => void) => void;
  readonly onError: (text: string) => void;
}

/** The buttons for the chat with a person or group: search in it, and mute it. */
export function ProfileChatActions({
  target,
  conversation,
  busy,
  withChat,
  onError,
}: ProfileChatActionsProps) {
  const { choose } = useLocale();
  const { ready, push } = useProduct();
  const { muted, toggle } = useProfileMute(target, conversation, onError);
  return (
    <>
      <ProfileAction
        title={choose("搜索", "Search")}
        icon="search"
        disabled={!ready || busy}
        onPress={() => withChat((chat) => push({ kind: "chat-search", conversation: chat }))}
      />
      <ProfileAction
        title={muted ? choose("取消静音", "Sound on") : choose("静音", "Mute")}
        icon={muted ? "bell-off" : "bell"}
        disabled={!ready}
        onPress={toggle}
      />
    </>
  );
}
