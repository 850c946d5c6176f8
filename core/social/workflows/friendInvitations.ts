import { CoreError } from "../../kernel/CoreError";
import { againWhenBack } from "../../session/comingBack";
import type { SessionController } from "../../session/SessionController";
import type { GroupInvitation } from "../contacts/groupInvitationLink";
import { bindSession } from "./sessionBinding";
import {
  type InvitationSendStatus,
  type InvitedChat,
  shareGroupInvitation,
} from "./shareGroupInvitation";

/** Sends the invitation into the direct chats with some friends; true when all of them got it. */
export async function sendFriendInvitations(
  session: Pick<
    SessionController,
    "snapshot" | "subscribe" | "getGroupDetails" | "sendText" | "openConversation"
  >,
  invitation: GroupInvitation,
  friendIds: readonly string[],
  onStatus: (friendId: string, status: InvitationSendStatus) => void,
): Promise<boolean> {
  const { scope, isCurrent } = bindSession(session);
  const isWanted = () => scope?.instanceId === invitation.instanceId && isCurrent();
  const assertWanted = () => {
    if (!isWanted()) throw new CoreError("REQUEST_CANCELLED", "操作已取消。");
  };
  const chats = new Map<string, InvitedChat>();
  for (const id of friendIds) {
    assertWanted();
    try {
      const chat = await againWhenBack(session, undefined, () =>
        session.openConversation({ kind: "user", id }, { isCurrent: isWanted }),
      );
      assertWanted();
      chats.set(chat.id, chat);
    } catch (cause) {
      assertWanted();
      onStatus(id, { status: "not-sent", cause });
    }
  }
  if (chats.size === 0) return false;
  const results = await shareGroupInvitation(session, invitation, [...chats.values()], (result) =>
    onStatus(chats.get(result.conversationId)?.recipient.id ?? "", result),
  );
  return (
    results.length === friendIds.length && results.every(({ status }) => status === "confirmed")
  );
}

/** An unconfirmed invitation may have arrived, so it is not sent again blindly. */
export function canSendFriendInvite(status: InvitationSendStatus | undefined): boolean {
  return !status || status.status === "not-sent" || status.status === "rejected";
}

export function friendInvitationSelection(
  selected: readonly string[],
  statuses: ReadonlyMap<string, InvitationSendStatus>,
): { recipients: string[]; unresolved: boolean } {
  return {
    recipients: selected.filter((id) => canSendFriendInvite(statuses.get(id))),
    unresolved: selected.some((id) => statuses.get(id)?.status === "unconfirmed"),
  };
}
