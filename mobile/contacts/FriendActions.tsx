import type { Ref } from "react";
import { StyleSheet, View } from "react-native";
import type { ConversationSummary } from "../../core/messages/chats/ConversationSummary";
import type { ImRecipient } from "../../core/messages/recipient";
import { useLocale } from "../i18n/LocaleContext";
import type { ContactRouteTarget } from "../ui/page/contracts";
import { useProduct } from "../ui/page/productContext";
import { ProfileAction } from "./kit/ProfileAction";
import { ProfileChatActions } from "./kit/ProfileChatActions";

export interface FriendActionsProps {
  readonly target: ImRecipient;
  /** The friend under their own name, for sharing: the private one stays private. */
  readonly contact: ContactRouteTarget;
  readonly conversation: ConversationSummary | undefined;
  /** An action of the page runs. */
  readonly busy: boolean;
  readonly withChat: (go: (chat: ConversationSummary) => void) => void;
  readonly onError: (text: string) => void;
  readonly moreRef: Ref<View>;
  readonly onMore: () => void;
}

/** What is done most with a friend's chat, in one row under their name. */
export function FriendActions({
  target,
  contact,
  conversation,
  busy,
  withChat,
  onError,
  moreRef,
  onMore,
}: FriendActionsProps) {
  const { choose, rowDirection } = useLocale();
  const { ready, push } = useProduct();
  const disabled = !ready || busy;
  return (
    <View style={[styles.row, { flexDirection: rowDirection }]}>
      <ProfileChatActions
        target={target}
        conversation={conversation}
        busy={busy}
        withChat={withChat}
        onError={onError}
      />
      <ProfileAction
        title={choose("分享", "Share")}
        icon="share"
        disabled={disabled}
        onPress={() => push({ kind: "contact-share", contact })}
      />
      <ProfileAction
        title={choose("更多", "More")}
        icon="more"
        disabled={busy}
        buttonRef={moreRef}
        onPress={onMore}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  row: { paddingHorizontal: 16, paddingTop: 20, gap: 10, flexWrap: "wrap" },
});
