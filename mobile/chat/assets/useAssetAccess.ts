import { useEffect, useMemo, useState } from "react";
import type { ConversationSummary } from "../../../core/messages/chats/ConversationSummary";
import { canReadGroupMedia } from "../../../core/social/groupPermissions";
import { readNativeGroupProfile } from "../../../core/social/workflows/profilePreviews";
import { useProduct } from "../../ui/page/productContext";
import { useAction } from "../../ui/page/useAction";
import { MediaPreviewGrants, sharedMediaPreviewGrants } from "../media/view/MediaPreviewGrants";

interface GroupPermission {
  /** Of the sign-in and the state of the groups that it was read for. */
  readonly identity: string;
  readonly allowed: boolean;
  readonly membership:
    | { readonly groupId: string; readonly createdAtMs: number; readonly joinedAtMs: number }
    | undefined;
}

/** Whether what a chat holds may be read now. A group is asked each time; a direct chat is open to both. */
export function useAssetAccess({ id, recipient }: ConversationSummary) {
  const { session, snapshot, ready, active } = useProduct();
  const { scope, generation, groupsRevision, recoveryRevision } = snapshot;
  const action = useAction();
  const isGroup = recipient.kind === "group";
  const identity = JSON.stringify([generation, id, groupsRevision, recoveryRevision]);
  const [known, setKnown] = useState<GroupPermission>();
  const permission = known?.identity === identity ? known : undefined;

  const { runRead } = action;
  const checkPermission = () =>
    runRead(
      () => readNativeGroupProfile(session, recipient.id),
      (details) => {
        const { createdAtMs, selfMember } = details;
        setKnown({
          identity,
          allowed: canReadGroupMedia(details),
          membership: selfMember
            ? {
                groupId: recipient.id,
                createdAtMs,
                joinedAtMs: selfMember.joinedAtMs,
              }
            : undefined,
        });
      },
    );
  const isDue = isGroup && ready && active;
  // biome-ignore lint/correctness/useExhaustiveDependencies: read again for every identity
  useEffect(() => {
    if (isDue) void checkPermission();
  }, [isDue, identity]);

  const allowed = ready && (!isGroup || permission?.allowed === true);
  const membership = permission?.membership;
  const accountKey = JSON.stringify([scope?.scopeKey, generation]);
  // The very key that the open chat has: both then share the addresses.
  const ownerKey = JSON.stringify([
    scope?.scopeKey,
    generation,
    id,
    membership?.createdAtMs ?? null,
    membership?.joinedAtMs ?? null,
  ]);
  const grants = useMemo(
    () =>
      allowed
        ? sharedMediaPreviewGrants(accountKey, ownerKey, isGroup ? membership : "direct")
        : new MediaPreviewGrants(),
    [allowed, accountKey, ownerKey, isGroup, membership],
  );
  return {
    allowed,
    isRefused: ready && permission?.allowed === false,
    grants,
    checkPermission,
    ...{ busy: action.busy, readError: action.readError },
  };
}
