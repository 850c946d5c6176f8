import { useEffect, useState } from "react";
import type { GroupMember } from "../../../core/social/groupMembers";
import { canManageGroup, canReadGroupMedia } from "../../../core/social/groupPermissions";
import { useProduct } from "../../ui/page/productContext";
import { nativeGroupMemberPresence, sameNativeGroupMember } from "../memberPresence";
import { useGroupPages } from "../useGroupPages";
import { useGroupPreparation } from "../useGroupPreparation";
import { useMuteClock } from "../workflow/useMuteClock";
import { useNativeGroupWorkflow } from "../workflow/useNativeGroupWorkflow";

export type GroupMemberView = ReturnType<typeof useGroupMember>;

/** One member of one group, as the page of that member knows them. */
export function useGroupMember(groupId: string, userId: string, embedded: boolean) {
  const { session, snapshot, active, ready } = useProduct();
  const workflow = useNativeGroupWorkflow(groupId);
  const preparation = useGroupPreparation(JSON.stringify([groupId, userId]));
  const { details, operation } = workflow;
  const identity = JSON.stringify([
    snapshot.scope?.scopeKey ?? null,
    snapshot.generation,
    groupId,
    userId,
    details?.createdAtMs ?? null,
  ]);
  const isHandingOver =
    operation?.request.kind === "transfer-owner" &&
    operation.request.input.groupId === groupId &&
    operation.request.input.userId === userId &&
    operation.request.input.groupCreatedAtMs === details?.createdAtMs;
  const isManager = details !== undefined && canManageGroup(details);
  const isReadable =
    details !== undefined &&
    canReadGroupMedia(details) &&
    (!embedded || isManager || isHandingOver);
  const page = useGroupPages(
    async () => {
      const found = await session.lookupGroupMembers({ groupId, userIds: [userId] });
      return { items: [nativeGroupMemberPresence(groupId, userId, found)] };
    },
    () => userId,
    identity,
    active && ready && isReadable,
  );
  const presence = isReadable ? page.items[0] : undefined;
  const member = presence?.state === "member" ? presence.member : undefined;

  const [seen, setSeen] = useState<{ readonly identity: string; readonly member: GroupMember }>();
  const reviewed = seen?.identity === identity ? seen.member : undefined;
  const review = (member: GroupMember) => setSeen({ identity, member });
  const current = active ? member : undefined;
  useEffect(() => {
    if (current && !reviewed) setSeen({ identity, member: current });
  }, [current, reviewed, identity]);
  const isRejoined = member && reviewed && !sameNativeGroupMember(member, reviewed);

  const refresh = () => Promise.all([workflow.refresh(), page.refresh()]);
  const now = useMuteClock(active && ready ? member?.muteUntilMs : undefined, () => void refresh());
  return {
    groupId,
    userId,
    identity,
    workflow,
    preparation,
    page,
    presence,
    member,
    reviewed,
    review,
    isRejoined: isRejoined === true,
    isManager,
    isHandingOver,
    isReadable,
    refresh,
    now,
  };
}
