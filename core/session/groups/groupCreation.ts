/*
 * Creates a group under an id computed from the request, and looks that group up again when the
 * outcome was not seen. Both ways validate the input, turn down a member list that names the own
 * account, and end in confirmCreatedGroup, which compares the answer with the request. createGroup
 * runs through mutateGroup and so locks the computed id; reconcileGroupCreation only reads.
 */
import { jsonKey } from "../../../lib/jsonKey";
import { CoreError } from "../../kernel/CoreError";
import {
  type CreateGroupInput,
  CreateGroupInputSchema,
  groupIdForCreation,
} from "../../social/createGroupInput";
import { type GroupSummary, GroupSummarySchema } from "../../social/groupRecords";
import type { SessionCore } from "../state/SessionCore";
import { mutateGroup } from "./groupChange";
import { assertGroupRevision, runGroupRead } from "./groupReads";
import { groupInput, groupResponse } from "./groupRecordChecks";

/** The request fixes the group's id in advance, so a repeated creation makes one group. */
export async function createGroup(
  core: SessionCore,
  given: CreateGroupInput,
): Promise<GroupSummary> {
  const lease = core.requireReady();
  const input = groupInput(CreateGroupInputSchema, given);
  const { clientRequestId, name, memberUserIds } = input;
  if (includesOwn(core, input)) {
    throw new CoreError("INVALID_GROUP", "初始成员无需包含自己的账号。");
  }
  // Sorting a copy makes the order of members irrelevant: ["b", "a"] and ["a", "b"] join the same
  // creation. numberFormat is left out here but goes into the group id under which the change is
  // registered.
  const identity = jsonKey("create", clientRequestId, name, ...[...memberUserIds].sort());
  const create = async () => confirmCreatedGroup(core, input, await core.im.createGroup(input));
  return mutateGroup(core, lease, createdGroupId(input), identity, GroupSummarySchema, create);
}

/** Finds the group of a creation whose outcome was not seen. */
export async function reconcileGroupCreation(
  core: SessionCore,
  given: CreateGroupInput,
): Promise<GroupSummary> {
  const lease = core.requireReady();
  // Noted before the read, so that assertGroupRevision can compare it with the revision
  // afterwards.
  const { groupsRevision } = core.current;
  const input = groupInput(CreateGroupInputSchema, given);
  // A client that cannot look up creations gives the same error as a group that was not found.
  if (!core.im.findCreatedGroup || includesOwn(core, input)) throw notFound();
  const group = await runGroupRead(core, lease, () => core.im.findCreatedGroup?.(input));
  assertGroupRevision(core, lease, groupsRevision);
  if (!group) throw notFound();
  return confirmCreatedGroup(core, input, group);
}

function notFound(): CoreError {
  return new CoreError("INVALID_GROUP", "尚未确认原群，请稍后再核对。");
}

function includesOwn(core: SessionCore, { memberUserIds }: CreateGroupInput): boolean {
  return core.ownOpenImUserId !== undefined && memberUserIds.includes(core.ownOpenImUserId);
}

function createdGroupId({ clientRequestId, numberFormat }: CreateGroupInput): string {
  return groupIdForCreation(clientRequestId, numberFormat);
}

function confirmCreatedGroup(
  core: SessionCore,
  input: CreateGroupInput,
  result: unknown,
): GroupSummary {
  const group = groupResponse(GroupSummarySchema, result);
  // Id, owner and name must all fit the request. The members are not compared, and a group
  // dismissed since then does not count as created.
  if (
    group.id !== createdGroupId(input) ||
    group.ownerUserId !== core.ownOpenImUserId ||
    group.name !== input.name ||
    group.status === "dismissed"
  ) {
    throw new CoreError("INVALID_RESPONSE", "建群结果与当前账号或操作不一致。");
  }
  return group;
}
