import { z } from "zod";
import { timeMs, uuid } from "../kernel/fields";
import { GroupIdSchema } from "./groupMembers";
import type { GroupDetails } from "./groupRecords";

/** The most receipts of exits and other group operations that one sign-in keeps. */
export const MAX_GROUP_EXIT_RECEIPTS = 1024;

/** Ends one membership in one generation of a group; the owner's "dismiss" ends the group for everyone. */
export const GroupExitInputSchema = z
  .object({
    action: z.enum(["quit", "dismiss"]),
    groupId: GroupIdSchema,
    clientOperationId: uuid,
    groupCreatedAtMs: timeMs,
    joinedAtMs: timeMs,
  })
  .strict();
export type GroupExitInput = z.infer<typeof GroupExitInputSchema>;

/** Asks how an earlier exit ended. */
export const ReconcileGroupExitInputSchema = z
  .object({ groupId: GroupIdSchema, clientOperationId: uuid })
  .strict();
export type ReconcileGroupExitInput = z.infer<typeof ReconcileGroupExitInputSchema>;

export type GroupExitOutcome =
  "group-replaced" | "membership-changed" | "dismissed" | "still-member" | "not-member";

/** A copy in a fixed order of keys: its JSON text tells whether two requests are the same. */
export function cloneGroupExitRequest(request: GroupExitInput): GroupExitInput {
  const { action, groupId, clientOperationId, groupCreatedAtMs, joinedAtMs } = request;
  return { action, groupId, clientOperationId, groupCreatedAtMs, joinedAtMs };
}

/** Whether the exit may be sent now. Members may leave a banned group too. */
export function groupExitAllowed(
  request: GroupExitInput,
  group: GroupDetails,
  selfUserId: string,
): boolean {
  const self = group.selfMember;
  const isSameMembership =
    group.id === request.groupId &&
    group.createdAtMs === request.groupCreatedAtMs &&
    group.membership === "joined" &&
    self?.userId === selfUserId &&
    self.joinedAtMs === request.joinedAtMs;
  if (!isSameMembership || group.status === "dismissed") return false;
  return request.action === "quit"
    ? self.role !== "owner"
    : self.role === "owner" && group.ownerUserId === selfUserId;
}

/** What a group, read after the exit was sent, says about it. */
export function groupExitOutcome(request: GroupExitInput, group: GroupDetails): GroupExitOutcome {
  if (group.id !== request.groupId || group.createdAtMs !== request.groupCreatedAtMs) {
    return "group-replaced";
  }
  if (group.selfMember && group.selfMember.joinedAtMs !== request.joinedAtMs) {
    return "membership-changed";
  }
  if (group.status === "dismissed") return "dismissed";
  return group.membership === "not-joined" ? "not-member" : "still-member";
}

export function groupExitMatches({ action }: GroupExitInput, outcome: GroupExitOutcome): boolean {
  return outcome === "dismissed" || (action === "quit" && outcome === "not-member");
}
