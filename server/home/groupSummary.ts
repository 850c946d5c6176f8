import { GroupStatus } from "../../core/openim/library/values";
import { shownName } from "../../core/openim/people";
import { parseGroupAvatarFaceUrl } from "../../core/social/groupPhotoPointer";
import type { GroupSummary } from "../../core/social/groupRecords";
import type { Hub } from "../Hub";
import { groupOf, isActive, memberIDs } from "../im/groupMembers";
import { cutPage } from "./route";

const STATUSES: Readonly<Record<number, GroupSummary["status"]>> = {
  [GroupStatus.Normal]: "active",
  [GroupStatus.Banned]: "banned",
  [GroupStatus.Dismissed]: "dismissed",
  [GroupStatus.Muted]: "muted",
};

/** A group as the home server lists it. */
function groupSummary(hub: Hub, id: string): GroupSummary {
  const group = groupOf(hub, id);
  const avatar = parseGroupAvatarFaceUrl(group.faceURL, group.createTime);
  return {
    id,
    // One without a name that people see would be no record, and break the whole list.
    name: shownName(group.groupName, id),
    announcement: group.notification,
    ownerUserId: group.ownerUserID,
    memberCount: memberIDs(hub, id).length,
    createdAtMs: group.createTime,
    status: STATUSES[group.status] ?? "banned",
    ...(avatar ? { avatar } : undefined),
  };
}

/** Lists show only groups in which people can talk. */
export function groupPage(
  hub: Hub,
  ids: readonly string[],
  limit: number,
): { items: GroupSummary[]; nextCursor?: string } {
  const open = ids.filter((id) => isActive(groupOf(hub, id)));
  const { items, ...rest } = cutPage(open, limit, (id) => id);
  return { items: items.map((id) => groupSummary(hub, id)), ...rest };
}
