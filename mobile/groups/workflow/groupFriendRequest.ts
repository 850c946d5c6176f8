import { canReadGroupMembers } from "../../../core/social/groupPermissions";
import type { GroupDetails } from "../../../core/social/groupRecords";

/** Whether people may ask each other for friendship here: always outside a group, in one as it allows it. */
export function groupFriendRequestAllowed(
  groupId: string | undefined,
  details: GroupDetails | undefined,
): boolean {
  if (groupId === undefined) return true;
  return (
    details?.id === groupId &&
    canReadGroupMembers(details) &&
    details.disableGroupFriendRequests !== true
  );
}
