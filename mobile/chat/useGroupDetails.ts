import { useEffect, useEffectEvent } from "react";
import { canReadGroupMedia } from "../../core/social/groupPermissions";
import type { GroupDetails } from "../../core/social/groupRecords";
import { useMuteClock } from "../groups/workflow/useMuteClock";
import { useChatOrganization } from "../product/folders/OrganizationProvider";
import type { ChatPageValue } from "../ui/page/contracts";
import { useMemberGroup } from "../ui/page/useKeptGroup";
import type { ChatMemory } from "./state/ChatMemory";

/**
 * The group of a chat, undefined for a chat with one person. It stays while it is read again, and while the connection
 * is away: only a later answer, or word that the account has left, takes its place.
 */
export function useGroupDetails(
  value: ChatPageValue,
  conversation: { readonly id: string; readonly recipient: { kind: string; id: string } },
  memory: ChatMemory,
  appActive: boolean,
  onUnreadable: () => void,
): GroupDetails | undefined {
  const { ready, active, snapshot } = value;
  const { kind, id } = conversation.recipient;
  const groupId = kind === "group" ? id : undefined;
  const { details, hasLeft } = useMemberGroup(value, {
    groupId,
    isReadable: ready && active && appActive,
    begun() {
      const { entryGroup } = memory;
      memory.entryGroup = undefined;
      const { generation, groupsRevision, recoveryRevision } = snapshot;
      const owner = [conversation.id, generation, groupsRevision, recoveryRevision];
      return entryGroup?.owner === JSON.stringify(owner) ? entryGroup.read : undefined;
    },
  });
  useMuteClock(details?.selfMember?.muteUntilMs);

  const { store } = useChatOrganization();
  // Also when the name is the same: every event has the store forget the names of groups.
  useEffect(() => {
    if (!details) return;
    store?.rememberTargets([{ target: { kind: "group", id }, originalTitle: details.name }]);
  }, [store, id, details]);

  const tellUnreadable = useEffectEvent(onUnreadable);
  const isUnreadable = hasLeft || (details !== undefined && !canReadGroupMedia(details));
  useEffect(() => {
    if (isUnreadable) tellUnreadable();
  }, [isUnreadable]);
  return details;
}
