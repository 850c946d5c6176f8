import { useEffect, useEffectEvent, useState } from "react";
import { canReadGroupMedia } from "../../core/social/groupPermissions";
import type { GroupDetails } from "../../core/social/groupRecords";
import { nativeProfilePreview } from "../../core/social/workflows/ProfilePreviewCache";
import {
  readNativeGroupProfile,
  rememberGroupProfile,
} from "../../core/social/workflows/profilePreviews";
import { useChatOrganization } from "../product/folders/OrganizationProvider";
import type { ChatPageValue } from "../ui/page/contracts";
import type { ChatMemory } from "./state/ChatMemory";

export interface GroupReading {
  /** Undefined for a chat with one person. */
  readonly details: GroupDetails | undefined;
  /** The details were read since anything about the group may have changed. */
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
  const key = JSON.stringify([conversation.id, generation, groupsRevision, recoveryRevision]);
  const { store } = useChatOrganization();
  const [reading, setReading] = useState<{ details?: GroupDetails | undefined; key?: string }>(
    () => {
      const details = isGroup ? nativeProfilePreview(session).groups.get(groupId) : undefined;
      return details ? { details, key } : {};
    },
  );

  const tellUnreadable = useEffectEvent(onUnreadable);
  // The key names all that the group depends on.
  useEffect(() => {
    if (!isGroup) return;
    if (!ready || !appActive) {
      // Much may happen to the group until it is read again.
      setReading(({ details }) => ({ details }));
      return;
    }
    if (!active) return;
    let isCurrent = true;
    const { entryGroup } = memory;
    memory.entryGroup = undefined;
    const read: Promise<GroupDetails | undefined> =
      entryGroup?.owner === key ? entryGroup.read : readNativeGroupProfile(session, groupId);
    const fail = () => {
      if (!isCurrent) return;
      tellUnreadable();
      setReading({});
    };
    read.then((details) => {
      if (!isCurrent) return;
      setReading(details ? { details, key } : {});
      if (!details) return;
      if (!canReadGroupMedia(details)) tellUnreadable();
      rememberGroupProfile(session, details);
      store?.rememberTargets([
        { target: { kind: "group", id: groupId }, originalTitle: details.name },
      ]);
    }, fail);
    return () => {
      isCurrent = false;
    };
  }, [isGroup, groupId, session, memory, ready, active, appActive, key, store]);

  return { details: reading.details, isCurrent: reading.key === key };
}
