import type { GroupMember, GroupMemberPresence } from "./groupMembers";
import type { GroupDetails } from "./groupRecords";

/** An input that names no generation was prepared for whichever group has the id. */
export function isSameGeneration(
  group: Pick<GroupDetails, "createdAtMs">,
  groupCreatedAtMs: number | undefined,
): boolean {
  return groupCreatedAtMs === undefined || groupCreatedAtMs === group.createdAtMs;
}

/** The member that an input means, while that membership lasts. */
export function targetMember(
  { userId, joinedAtMs }: Pick<GroupMember, "userId" | "joinedAtMs">,
  presences: readonly GroupMemberPresence[],
): GroupMember | undefined {
  const presence = presences.find((entry) => entry.userId === userId);
  if (presence?.state !== "member") return undefined;
  return presence.member.joinedAtMs === joinedAtMs ? presence.member : undefined;
}
