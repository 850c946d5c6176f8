import { useEffect, useEffectEvent, useState } from "react";
import {
  canReadGroupMedia,
  type GroupDetails,
  profilePreview,
  readGroupProfile,
  rememberGroupProfile,
} from "../../core/index";
import { useChatOrganization } from "../product/folders/OrganizationProvider";
import type { ChatPageValue } from "../ui/page/contracts";
import type { ChatMemory } from "./state/ChatMemory";

/** The group of a chat; undefined for a chat with one person. Reads it anew whenever it may have changed. */
export function useGroupDetails(
  { session, ready, active, snapshot }: ChatPageValue,
  conversation: { readonly id: string; readonly recipient: { kind: string; id: string } },
  memory: ChatMemory,
  appActive: boolean,
  onUnreadable: () => void,
): GroupDetails | undefined {
  const { generation, groupsRevision, recoveryRevision } = snapshot;
  const { kind, id: groupId } = conversation.recipient;
  const isGroup = kind === "group";
  const key = JSON.stringify([conversation.id, generation, groupsRevision, recoveryRevision]);
  const { store } = useChatOrganization();
  const [details, setDetails] = useState(() =>
    isGroup ? profilePreview(session).groups.get(groupId) : undefined,
  );

  const tellUnreadable = useEffectEvent(onUnreadable);
  // The key names all that the group depends on.
  useEffect(() => {
    if (!isGroup || !ready || !appActive || !active) return;
    let isCurrent = true;
    const { entryGroup } = memory;
    memory.entryGroup = undefined;
    const reading: Promise<GroupDetails | undefined> =
      entryGroup?.owner === key ? entryGroup.read : readGroupProfile(session, groupId);
    const fail = () => {
      if (!isCurrent) return;
      tellUnreadable();
      setDetails(undefined);
    };
    reading.then((group) => {
      if (!isCurrent) return;
      setDetails(group);
      if (!group) return;
      if (!canReadGroupMedia(group)) tellUnreadable();
      rememberGroupProfile(session, group);
      store?.rememberTargets([
        { target: { kind: "group", id: groupId }, originalTitle: group.name },
      ]);
    }, fail);
    return () => {
      isCurrent = false;
    };
  }, [isGroup, groupId, session, memory, ready, active, appActive, key, store]);

  return details;
}
