import { useEffect, useMemo } from "react";
import { canReadGroupMedia } from "../../core/social/groupPermissions";
import type { GroupDetails } from "../../core/social/groupRecords";
import type { ChatPageValue } from "../ui/page/contracts";
import type { MediaMembership } from "./media/previewFile";
import { MediaPreviewGrants, sharedMediaPreviewGrants } from "./media/view/MediaPreviewGrants";
import type { ChatPage } from "./state/ChatPage";
import type { ChatState } from "./state/chatState";

export interface ChatMediaAccess {
  /** The person may read the media of this chat, as far as is known. */
  readonly readable: boolean;
  /** And the app is in front: they are drawn. */
  readonly authorized: boolean;
  /** And the chat is the page in front of the person. */
  readonly active: boolean;
  readonly grants: MediaPreviewGrants;
}

/**
 * Who may see the media of this chat, and the addresses that they were given. The last known rights hold while the
 * connection is away and until a group that has changed is read anew: the server checks each access anyway.
 */
export function useChatMedia(
  page: ChatPage,
  { active, snapshot, session }: ChatPageValue,
  { appActive }: ChatState,
  group: GroupDetails | undefined,
): ChatMediaAccess {
  const { conversation, memory } = page;
  const { scope, generation, messageDeletionRevision } = snapshot;
  const isGroup = conversation.recipient.kind === "group";
  const readable = !isGroup || (group !== undefined && canReadGroupMedia(group));
  const authorized = appActive && readable;

  const createdAtMs = group?.createdAtMs ?? null;
  const joinedAtMs = group?.selfMember?.joinedAtMs ?? null;
  const accountKey = JSON.stringify([scope?.scopeKey, generation]);
  const ownerKey = JSON.stringify([
    scope?.scopeKey,
    generation,
    conversation.id,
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
    () => ({ readable, authorized, active: authorized && active, grants }),
    [readable, authorized, active, grants],
  );
}
