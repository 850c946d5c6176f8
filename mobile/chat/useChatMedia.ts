import { useEffect, useMemo } from "react";
import { canReadGroupMedia } from "../../core/social/groupPermissions";
import type { ChatPageValue } from "../ui/page/contracts";
import type { MediaMembership } from "./media/previewFile";
import { MediaPreviewGrants, sharedMediaPreviewGrants } from "./media/view/MediaPreviewGrants";
import type { ChatPage } from "./state/ChatPage";
import type { ChatState } from "./state/chatState";
import type { GroupReading } from "./useGroupDetails";

export interface ChatMediaAccess {
  /** Media of this chat may be read now. */
  readonly authorized: boolean;
  /** And the chat is the page in front of the person. */
  readonly active: boolean;
  readonly grants: MediaPreviewGrants;
}

/** Who may see the media of this chat, and the addresses that they were given. */
export function useChatMedia(
  page: ChatPage,
  { ready, active, snapshot, session }: ChatPageValue,
  { appActive }: ChatState,
  { details, isCurrent }: GroupReading,
): ChatMediaAccess {
  const { conversation, memory } = page;
  const { scope, generation, groupsRevision, recoveryRevision, messageDeletionRevision } = snapshot;
  const isGroup = conversation.recipient.kind === "group";
  const mayRead = !isGroup || (isCurrent && details !== undefined && canReadGroupMedia(details));
  const authorized = appActive && ready && mayRead;

  const createdAtMs = details?.createdAtMs ?? null;
  const joinedAtMs = details?.selfMember?.joinedAtMs ?? null;
  const accountKey = JSON.stringify([scope?.scopeKey, generation]);
  const ownerKey = JSON.stringify([
    scope?.scopeKey,
    generation,
    conversation.id,
    groupsRevision,
    recoveryRevision,
    createdAtMs,
    joinedAtMs,
  ]);
  const grants = useMemo(() => {
    if (!authorized) return new MediaPreviewGrants();
    if (memory.previews?.owner !== ownerKey) {
      const membership: MediaMembership = !isGroup
        ? "direct"
        : createdAtMs !== null && joinedAtMs !== null
          ? { groupId: conversation.recipient.id, createdAtMs, joinedAtMs }
          : undefined;
      const shared = sharedMediaPreviewGrants(accountKey, ownerKey, membership);
      memory.previews = { owner: ownerKey, grants: shared };
    }
    return memory.previews.grants;
  }, [authorized, memory, accountKey, ownerKey, isGroup, conversation, createdAtMs, joinedAtMs]);

  // A deletion takes the addresses of its messages along.
  useEffect(() => {
    grants.prune((messageId) => session.messageById(conversation.id, messageId) !== undefined);
  }, [grants, session, conversation, messageDeletionRevision]);

  return useMemo(
    () => ({ authorized, active: authorized && active, grants }),
    [authorized, active, grants],
  );
}
