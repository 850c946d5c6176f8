import { useEffect } from "react";
import type { UserPresence } from "../../core/api/presenceRecords";
import type { ImRecipient } from "../../core/messages/recipient";
import { rememberPeerProfile } from "../../core/social/workflows/profilePreviews";
import { useChatOrganization } from "../product/folders/OrganizationProvider";
import { useOrganizationFriendNames } from "../product/folders/useOrganizationFriendNames";
import { usePresence } from "../ui/PresenceProvider";
import type { ChatPageValue } from "../ui/page/contracts";

export interface PeerDetails {
  readonly chatTitle: string;
  readonly originalTitle: string;
  readonly presence: UserPresence | undefined;
  readonly nameFailed: boolean;
}

/** What the page tells of the other side of a chat. `canRead` lets it ask the server. */
export function usePeerDetails(
  { api, session, snapshot }: ChatPageValue,
  recipient: ImRecipient,
  sourceTitle: string,
  canRead: boolean,
): PeerDetails {
  const { generation, contactsRevision, recoveryRevision } = snapshot;
  const peerId = recipient.kind === "user" ? recipient.id : undefined;
  const presence = usePresence(peerId, canRead);

  // Either revision may change the relationship.
  useEffect(() => {
    if (peerId === undefined || !canRead) return;
    const abort = new AbortController();
    api.getPeerRelationship(peerId, abort.signal).then(
      (relationship) => {
        if (abort.signal.aborted || session.snapshot.generation !== generation) return;
        rememberPeerProfile(session, peerId, relationship);
      },
      () => {
        // The profile page reads it again when it is opened.
      },
    );
    return () => abort.abort();
  }, [api, session, generation, peerId, canRead, contactsRevision, recoveryRevision]);

  const organization = useChatOrganization();
  // A note without a label means that the friend's own name is shown: it has to be known.
  const needsName =
    peerId !== undefined && organization.lookup?.noteLabel({ kind: "user", id: peerId }) === "";
  const names = useOrganizationFriendNames(
    session,
    needsName ? [peerId] : [],
    canRead,
    `${contactsRevision}:${recoveryRevision}`,
  );
  return {
    chatTitle: organization.title(recipient, sourceTitle),
    originalTitle: organization.originalTitle(recipient, sourceTitle),
    presence,
    nameFailed: names.failed,
  };
}
