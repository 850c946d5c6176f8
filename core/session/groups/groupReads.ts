/*
 * Reads groups, applications and members through the im client, and passes an answer on only if it
 * fits the request and no group change came in between. The list and look-up functions note the
 * lease and the groups revision before their first await, check the input, and go through
 * readGroups, which parses the answer and compares the revision. Then they check that the items
 * are the ones asked for. getGroupDetails also records the account's join time, by which a new
 * membership is noticed, and the checks of a manager's rights are built on it.
 */
import type { z } from "zod";
import { jsonKey } from "../../../lib/jsonKey";
import { CoreError } from "../../kernel/CoreError";
import type { SessionLease } from "../../kernel/SessionScope";
import {
  type GroupApplication,
  type GroupApplicationLookup,
  GroupApplicationLookupSchema,
  type GroupApplicationPage,
  GroupApplicationPageSchema,
  GroupApplicationSchema,
  type GroupApplicationsRequest,
  GroupApplicationsRequestSchema,
} from "../../social/groupApplicationRecords";
import { matchesGroupMemberFilter, matchesGroupMemberQuery } from "../../social/groupMemberPages";
import {
  GroupIdSchema,
  type GroupMemberLookupRequest,
  GroupMemberLookupRequestSchema,
  type GroupMemberPage,
  GroupMemberPageSchema,
  type GroupMemberPresence,
  GroupMemberPresenceListSchema,
  type GroupMembersRequest,
  GroupMembersRequestSchema,
} from "../../social/groupMembers";
import { canManageGroup } from "../../social/groupPermissions";
import { GroupReadRaceError } from "../../social/groupReadRaces";
import {
  type GroupDetails,
  GroupDetailsSchema,
  type GroupPage,
  type GroupPageRequest,
  GroupPageRequestSchema,
  GroupPageSchema,
} from "../../social/groupRecords";
import { repeatOvertaken } from "../state/repeatOvertaken";
import type { SessionCore } from "../state/SessionCore";
import { invalidateGroupHistory, restoreJoinedGroup } from "./groupMembership";
import { groupInput, groupResponse } from "./groupRecordChecks";

/** A group change during a read makes its result a mixture of old and new: the caller reads again. */
export function assertGroupRevision(
  core: SessionCore,
  lease: SessionLease,
  revision: number,
): void {
  // Comes first, because a revision says something only within the session it was taken from.
  core.scope.assertCurrent(lease);
  if (core.current.groupsRevision === revision) return;
  throw new GroupReadRaceError("群组资料已变化，请重新加载后再操作。");
}

/** A message that is deleted meanwhile says nothing about groups: it must not stop what is done in one. */
export function runGroupRead<Result>(
  core: SessionCore,
  lease: SessionLease,
  read: () => Result | PromiseLike<Result>,
): Promise<Result> {
  // The read may run more than once, so it must be free of side effects. The first callback ties a
  // repetition to the session still being ready.
  return repeatOvertaken(
    () => core.current.phase === "ready",
    () => core.runRead(lease, read),
  );
}

/**
 * The revision is handed in and not taken here, because a caller may have awaited something
 * before. If it noted revision 4, then checked the rights, and the groups are at 5 when the answer
 * is in, the result is refused even though the read itself ran undisturbed.
 */
async function readGroups<Output>(
  core: SessionCore,
  lease: SessionLease,
  revision: number,
  schema: z.ZodType<Output, z.ZodTypeDef, unknown>,
  read: () => Promise<unknown>,
): Promise<Output> {
  // The answer is parsed before the revision is compared, so a malformed one is reported as such
  // even if the groups changed as well. Nothing is awaited after the comparison, so the result
  // belongs to the revision that was checked.
  const result = groupResponse(schema, await runGroupRead(core, lease, read));
  assertGroupRevision(core, lease, revision);
  return result;
}

export async function listJoinedGroups(
  core: SessionCore,
  given: GroupPageRequest,
): Promise<GroupPage> {
  const lease = core.requireReady();
  // Must be taken before the first await. Taken later, it would already include a change that the
  // read should be refused for.
  const { groupsRevision } = core.current;
  // The parsed request, not the given one, goes to the client and into the checks below, so both
  // work from the same values.
  const request = groupInput(GroupPageRequestSchema, given);
  const page = await readGroups(core, lease, groupsRevision, GroupPageSchema, () =>
    core.im.listJoinedGroups(request),
  );
  // A shorter page is fine, and so is an empty one. With a limit of 10, an eleventh item or an id
  // that occurs twice is refused.
  if (page.items.length > request.limit || repeats(page.items, ({ id }) => id)) {
    throw new CoreError("INVALID_RESPONSE", "群组列表不符合请求的分页范围。");
  }
  return page;
}

export async function listGroupApplications(
  core: SessionCore,
  given: GroupApplicationsRequest,
): Promise<GroupApplicationPage> {
  const lease = core.requireReady();
  // Noted before the rights are checked, so the rights and the page have to come from the same
  // state of the groups.
  const { groupsRevision } = core.current;
  const request = groupInput(GroupApplicationsRequestSchema, given);
  const { direction, groupId, status, limit } = request;
  // Without a group there is no single one to check the rights in, so the request goes out as it
  // is. Outgoing requests need no rights, but their answers must be the account's own.
  if (direction === "incoming" && groupId !== undefined) {
    await assertManages(core, groupId, "当前没有审核此群申请的权限。");
  }
  const page = await readGroups(core, lease, groupsRevision, GroupApplicationPageSchema, () =>
    core.im.listGroupApplications(request),
  );
  // A condition that was not asked for accepts any value. An outgoing page for g1 without a status
  // takes the account's own applications to g1, whatever their state, and nothing else.
  const fits = (item: GroupApplication) =>
    (groupId === undefined || item.groupId === groupId) &&
    (direction === "incoming" || item.applicant.userId === core.ownOpenImUserId) &&
    (status === undefined || item.status === status);
  if (
    page.items.length > limit ||
    !page.items.every(fits) ||
    repeats(page.items, (item) => jsonKey(item.groupId, item.applicant.userId))
  ) {
    throw new CoreError("INVALID_RESPONSE", "申请不属于当前账号、群组或分页范围。");
  }
  return page;
}

/** One's own application needs no rights; another user's is for the group's managers. */
export async function getGroupApplication(
  core: SessionCore,
  given: GroupApplicationLookup,
): Promise<GroupApplication | null> {
  const lease = core.requireReady();
  const { groupsRevision } = core.current;
  const request = groupInput(GroupApplicationLookupSchema, given);
  const { groupId, applicantUserId } = request;
  if (applicantUserId !== core.ownOpenImUserId) {
    await assertManages(core, groupId, "当前没有查询此申请的权限。");
  }
  // Null means that there is no such application. It passes the schema and skips the comparison
  // below.
  const schema = GroupApplicationSchema.nullable();
  const application = await readGroups(core, lease, groupsRevision, schema, () =>
    core.im.getGroupApplication(request),
  );
  if (
    application &&
    (application.groupId !== groupId || application.applicant.userId !== applicantUserId)
  ) {
    throw new CoreError("INVALID_RESPONSE", "申请精查返回了其他账号或群组。");
  }
  return application;
}

/**
 * Reads the details anew for each check and does not rely on an earlier answer. Failures of that
 * read, a group change among them, reach the caller unchanged; the given refusal stands only for
 * missing rights. As a side effect the join time is recorded.
 */
async function assertManages(core: SessionCore, groupId: string, refusal: string): Promise<void> {
  if (canManageGroup(await getGroupDetails(core, groupId))) return;
  throw new CoreError("INVALID_GROUP", refusal);
}

export async function getGroupDetails(core: SessionCore, given: string): Promise<GroupDetails> {
  const lease = core.requireReady();
  const { groupsRevision } = core.current;
  const groupId = groupInput(GroupIdSchema, given);
  const details = await readGroups(core, lease, groupsRevision, GroupDetailsSchema, () =>
    core.im.getGroupDetails(groupId),
  );
  // Has to come before the membership is remembered. Otherwise the details of another group or
  // user could write a wrong join time and drop a history that is still valid.
  assertOwnDetails(core, groupId, details);
  rememberMembership(core, details);
  return details;
}

/**
 * Details without an own member entry are accepted, since one may look at a group without being in
 * it. If there is an entry, it must be the account's.
 */
export function assertOwnDetails(core: SessionCore, groupId: string, details: GroupDetails): void {
  const { selfMember } = details;
  if (details.id === groupId && (!selfMember || selfMember.userId === core.ownOpenImUserId)) return;
  throw new CoreError("INVALID_RESPONSE", "群资料或成员身份不属于当前请求。");
}

/** Another join time is another membership, which may read another part of the history. */
function rememberMembership(core: SessionCore, details: GroupDetails): void {
  const { id, membership, selfMember, status } = details;
  // In any other state the noted time is left as it was. So a group joined at 1000, left, and
  // joined again at 9000 is still recognised as joined again.
  if (membership !== "joined" || status === "dismissed" || !selfMember) return;
  const { membershipTimes } = core.connection;
  const known = membershipTimes.get(id);
  // A first sighting is not a new membership: with no time noted there is nothing to compare, and
  // the history stays.
  const joinedAgain = known !== undefined && known !== selfMember.joinedAtMs;
  // A group marked as left counts as joined again even if no time was noted or the time is the
  // same.
  if (joinedAgain || core.current.leftGroupIds?.has(id)) invalidateGroupHistory(core, id);
  membershipTimes.set(id, selfMember.joinedAtMs);
  restoreJoinedGroup(core, id);
}

export async function listGroupMembers(
  core: SessionCore,
  given: GroupMembersRequest,
): Promise<GroupMemberPage> {
  const lease = core.requireReady();
  const { groupsRevision } = core.current;
  const request = groupInput(GroupMembersRequestSchema, given);
  const page = await readGroups(core, lease, groupsRevision, GroupMemberPageSchema, () =>
    core.im.listGroupMembers(request),
  );
  // The filter and the query are applied here once more, to each member. One who does not match
  // makes the whole page invalid and is not just left out, because a page with gaps would look
  // complete.
  if (
    page.items.length > request.limit ||
    repeats(page.items, ({ userId }) => userId) ||
    !page.items.every(
      (member) =>
        member.groupId === request.groupId &&
        matchesGroupMemberFilter(member, request.filter) &&
        matchesGroupMemberQuery(member, request.query),
    )
  ) {
    throw new CoreError("INVALID_RESPONSE", "群成员不属于当前群组或请求的分页范围。");
  }
  return page;
}

export async function lookupGroupMembers(
  core: SessionCore,
  given: GroupMemberLookupRequest,
): Promise<GroupMemberPresence[]> {
  const lease = core.requireReady();
  const { groupsRevision } = core.current;
  const request = groupInput(GroupMemberLookupRequestSchema, given);
  const { groupId, userIds } = request;
  const members = await readGroups(core, lease, groupsRevision, GroupMemberPresenceListSchema, () =>
    core.im.lookupGroupMembers(request),
  );
  // Entries are compared by position, so the answer must keep the order of the request. Someone
  // outside the group still needs an entry, with the state "not-member"; that one carries no group
  // to compare.
  const fits = (presence: GroupMemberPresence, position: number) =>
    presence.userId === userIds[position] &&
    (presence.state === "not-member" || presence.member.groupId === groupId);
  // The length is checked on its own, because a list that is too short could fit in each entry it
  // has: one right answer to two ids would pass.
  if (members.length !== userIds.length || !members.every(fits)) {
    throw new CoreError("INVALID_RESPONSE", "成员精查缺少目标或返回了其他群组的信息。");
  }
  return members;
}

/**
 * Equal keys fall together in the set: a, b, a leaves two for three items. An empty list has no
 * repeats.
 */
function repeats<Item>(items: readonly Item[], key: (item: Item) => string): boolean {
  return new Set(items.map(key)).size !== items.length;
}
