import { useEffect, useEffectEvent, useMemo } from "react";
import { canReadGroupMedia } from "../../core/social/groupPermissions";
import { readSettled } from "../../core/social/groupReadRaces";
import type { GroupDetails } from "../../core/social/groupRecords";
import { nativeProfilePreview } from "../../core/social/workflows/ProfilePreviewCache";
import { readNativeGroupProfile } from "../../core/social/workflows/profilePreviews";
import { useMuteClock } from "../groups/useMuteClock";
import { useChatOrganization } from "../product/folders/OrganizationProvider";
import type { ChatPageValue } from "../ui/page/contracts";
import { useKeptReading } from "../ui/page/useKeptReading";
import { useStore } from "../ui/page/useStore";
import type { ChatMemory } from "./state/ChatMemory";

export interface GroupReading {
  /**
   * Undefined for a chat with one person. They stay while the group is read again, and while the connection is away:
   * only a later answer, or word that the account has left, takes their place.
   */
  readonly details: GroupDetails | undefined;
  /** Something is known of the group. */
  readonly isCurrent: boolean;
}

/** The group of a chat. Reads it anew whenever it may have changed. */
export function useGroupDetails(
  { session, ready, active, snapshot }: ChatPageValue,
  conversation: { readonly id: string; readonly recipient: { kind: string; id: string } },
  memory: ChatMemory,
  appActive: boolean,
  onUnreadable: () => void,
): GroupReading {
  const { generation, groupsRevision, recoveryRevision } = snapshot;
  const { kind, id: groupId } = conversation.recipient;
  const isGroup = kind === "group";
  const revision = JSON.stringify([conversation.id, generation, groupsRevision, recoveryRevision]);
  const { value } = useKeptReading({
    key: JSON.stringify([conversation.id, generation]),
    revision: isGroup && ready && active && appActive ? revision : undefined,
    read: async () => {
      const { entryGroup } = memory;
      memory.entryGroup = undefined;
      const begun = entryGroup?.owner === revision ? await entryGroup.read : undefined;
      return begun ?? readSettled(() => readNativeGroupProfile(session, groupId));
    },
    first: () => (isGroup ? nativeProfilePreview(session).groups.get(groupId) : undefined),
  });

  const changes = useMemo(
    () => ({ subscribe: (listener: () => void) => session.subscribe(listener) }),
    [session],
  );
  const hasLeft = useStore(
    changes,
    () => isGroup && session.snapshot.leftGroupIds?.has(groupId) === true,
  );
  const details = hasLeft && value?.membership === "joined" ? undefined : value;
  useMuteClock(details?.selfMember?.muteUntilMs);

  const { store } = useChatOrganization();
  const name = details?.name;
  useEffect(() => {
    if (name === undefined) return;
    store?.rememberTargets([{ target: { kind: "group", id: groupId }, originalTitle: name }]);
  }, [store, groupId, name]);
  const tellUnreadable = useEffectEvent(onUnreadable);
  const isUnreadable = isGroup && (details ? !canReadGroupMedia(details) : hasLeft);
  useEffect(() => {
    if (isUnreadable) tellUnreadable();
  }, [isUnreadable]);
  return { details, isCurrent: details !== undefined };
}
