import { memo, type RefObject, useMemo } from "react";
import { StyleSheet, Text, View } from "react-native";
import type { GroupInvitation } from "../../../core/social/contacts/groupInvitationLink";
import { parseMessageCard } from "../../../core/social/contacts/shareLinks";
import { openGroupInvitation } from "../../../core/social/workflows/openGroupInvitation";
import { digest } from "../../../platform/digest";
import { FluentEmojiText } from "../../chat/composer/emoji/EmojiText";
import { useGroupWorkflowStore } from "../../groups/workflow/NativeGroupWorkflowProvider";
import { useLocale } from "../../i18n/LocaleContext";
import { Feedback } from "../../ui/feedback/feedback";
import { NativeIcon } from "../../ui/icons/NativeIcon";
import { NativeImage } from "../../ui/icons/NativeImage";
import { useChatPage } from "../../ui/page/productContext";
import { useAction } from "../../ui/page/useAction";
import { ContactShareCard } from "./ContactShareCard";
import { MessageCardFrame } from "./MessageCardFrame";
import { qrImage } from "./qrImage";

export interface GroupInvitationMessageProps {
  readonly text: string;
  /** Of the bubble's text. */
  readonly color: string;
  readonly messageSize: number;
  /** Rises with each tap on an invitation of the chat: only the last tap leads anywhere. */
  readonly latestInvitation: RefObject<number>;
  readonly onLongPress: () => void;
}

/** What a text message says: a card where the text is a link of this app, else the text. */
export const GroupInvitationMessage = memo(function GroupInvitationMessage(
  props: GroupInvitationMessageProps,
) {
  const { text, color, messageSize, onLongPress } = props;
  const card = useMemo(() => parseMessageCard(text), [text]);
  if (!card) {
    const size = { fontSize: messageSize, lineHeight: messageSize + 6 };
    return <FluentEmojiText text={text} style={{ color, ...size }} />;
  }
  return "userId" in card ? (
    <ContactShareCard card={card} color={color} onLongPress={onLongPress} />
  ) : (
    <InvitationCard {...props} invitation={card} />
  );
});

interface InvitationCardProps extends GroupInvitationMessageProps {
  readonly invitation: GroupInvitation;
}

function InvitationCard(props: InvitationCardProps) {
  const { text, color, invitation, latestInvitation, onLongPress } = props;
  const { session, active, ready, openChat, push } = useChatPage();
  const { choose, rowDirection, textAlign } = useLocale();
  const workflow = useGroupWorkflowStore();
  const action = useAction(text);
  const isQr = invitation.presentation === "qr";
  // Anyone can send a link that is too long for a code; the card works without it.
  const qr = useMemo(() => (isQr ? qrImage(text) : undefined), [isQr, text]);

  const open = () => {
    latestInvitation.current += 1;
    const tap = latestInvitation.current;
    const isLatest = () => latestInvitation.current === tap;
    void action.run(
      async () => {
        try {
          return await openGroupInvitation(session, invitation, digest.randomUuid(), isLatest);
        } catch (failure) {
          // The page of the group offers the check of a join whose outcome was not seen.
          workflow.hydratePendingJoins();
          if (isLatest()) throw failure;
          return undefined;
        }
      },
      (result) => {
        if (!result || !isLatest()) return;
        if (result.kind === "chat") {
          openChat(result.conversation);
          return;
        }
        const { admission, touch } = workflow;
        admission.targetId = result.groupId;
        admission.search = result.groupId;
        admission.invitation = invitation;
        touch();
        push({ kind: "group-match", groupId: result.groupId });
      },
    );
  };
  return (
    <>
      <MessageCardFrame
        label={invitation.name}
        caption={choose("群组邀请 · 查看并加入", "Group invitation · View and join")}
        color={color}
        disabled={!active || !ready || action.busy}
        busy={action.busy}
        onPress={open}
        onLongPress={onLongPress}
      >
        <View style={[styles.group, { flexDirection: rowDirection }]}>
          <NativeIcon name="group" size={24} color={color} />
          <Text style={[styles.name, { color, textAlign }]}>{invitation.name}</Text>
        </View>
        {qr ? <NativeImage source={qr} style={styles.qr} /> : null}
      </MessageCardFrame>
      <Feedback error={action.error} />
    </>
  );
}

const styles = StyleSheet.create({
  group: { alignItems: "center", gap: 10 },
  name: { flex: 1, minWidth: 0, fontSize: 15, lineHeight: 20, fontWeight: "700" },
  qr: { width: 190, height: 190, maxWidth: "100%", backgroundColor: "#fff", borderRadius: 8 },
});
