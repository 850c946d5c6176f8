import { useEffect, useState } from "react";
import {
  canReadGroupMedia,
  type GroupDetails,
  profilePreview,
  readGroupProfile,
  rememberGroupProfile,
} from "../../core/index";
import { useChatOrganization } from "../product/OrganizationProvider";
import type { ChatPageValue } from "../ui/contracts";
import type { ChatMemory } from "./ChatMemory";

interface GroupRead {
  /** Which state of the group the details are of. */
  readonly key: string;
  readonly details: GroupDetails;
}

export interface ChatGroup {
  readonly details: GroupDetails | undefined;
  /** The details are those of the group as it is now. */
  readonly isCurrent: boolean;
}

/** The group of a chat; nothing for a chat with one person. Reads it anew whenever it may have changed. */
export function useGroupDetails(
  { session, ready, active, snapshot }: ChatPageValue,
  conversation: { readonly id: string; readonly recipient: { kind: string; id: string } },
  memory: ChatMemory,
  appActive: boolean,
  onUnreadable: () => void,
): ChatGroup {
  const { generation, groupsRevision, recoveryRevision } = snapshot;
  const { kind, id: groupId } = conversation.recipient;
  const isGroup = kind === "group";
  const key = JSON.stringify([conversation.id, generation, groupsRevision, recoveryRevision]);
  const { store } = useChatOrganization();
  const [read, setRead] = useState<GroupRead | undefined>(() => {
    const details = isGroup ? profilePreview(session).groups.get(groupId) : undefined;
    return details && { key, details };
  });
  const [isAllowed, setAllowed] = useState(true);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the key names all that the group depends on
  useEffect(() => {
    if (!isGroup) return;
    const canRead = ready && appActive;
    setAllowed(canRead);
    if (!canRead || !active) return;
    let isCurrent = true;
    const { entryGroup } = memory;
    memory.entryGroup = undefined;
    const reading: Promise<GroupDetails | undefined> =
      entryGroup?.owner === key ? entryGroup.read : readGroupProfile(session, groupId);
    const fail = () => {
      if (!isCurrent) return;
      onUnreadable();
      setRead(undefined);
    };
    reading.then((details) => {
      if (!isCurrent) return;
      if (!details) {
        setRead(undefined);
        return;
      }
      if (!canReadGroupMedia(details)) onUnreadable();
      rememberGroupProfile(session, details);
      store?.rememberTargets([
        { target: { kind: "group", id: groupId }, originalTitle: details.name },
      ]);
      setRead({ key, details });
    }, fail);
    return () => {
      isCurrent = false;
    };
  }, [isGroup, groupId, session, ready, active, appActive, key, store]);

  return { details: read?.details, isCurrent: isAllowed && read?.key === key };
}
