/*
 * Checks two questions about joining a group and answering a join request: may the operation be
 * sent now, and did it take effect according to what was read afterwards. The fixtures agree with
 * one another on group, operation id, request id and times, and each row changes one detail to see
 * which outcome it leads to. The account that acts is "me"; the applicant being answered is "u".
 */
import { describe, expect, it } from "vitest";
import {
  type GroupOperationRequest,
  groupOperationAllowed,
  groupOperationMatches,
} from "./groupAdmission";
import { type GroupApplication, GroupApplicationSchema } from "./groupApplicationRecords";
import { groupDetails, OPERATION_ID } from "./groupFixtures";
import type { GroupDetails } from "./groupRecords";

const instanceId = "11111111-1111-4111-8111-111111111111";
const requestId = "33333333-3333-4333-8333-333333333333";
const otherId = "44444444-4444-4444-8444-444444444444";

/**
 * Builds a pending request and parses it, so an inconsistent fixture fails here and not in a later
 * expectation. The given fields are spread last and replace the defaults.
 */
function application(applicant: string, fields: Partial<GroupApplication> = {}): GroupApplication {
  return GroupApplicationSchema.parse({
    groupId: "g",
    groupName: "Town hall",
    applicant: { userId: applicant, displayName: applicant },
    requestedAtMs: 5000,
    status: "pending",
    message: "",
    requestId,
    joinBinding: {
      schemaVersion: 1,
      kind: "velmar.group.join",
      instanceId,
      applicantUserId: applicant,
      clientOperationId: OPERATION_ID,
    },
    ...fields,
  });
}

/**
 * Status and response are set together because they must agree. Another operation id stands for an
 * answer that the same person gave in a different operation.
 */
function answered(by: string, operationId = OPERATION_ID) {
  return {
    status: "accepted" as const,
    response: {
      clientOperationId: operationId,
      decision: "accept" as const,
      actorUserId: by,
      handledAtMs: 6000,
    },
  };
}

/**
 * Spread over the details of a member, this turns the account into one that has not joined.
 */
const outside = { membership: "not-joined", selfMember: null } as const;
const join: GroupOperationRequest = {
  kind: "join",
  input: { groupId: "g", clientOperationId: OPERATION_ID, message: "", groupCreatedAtMs: 1000 },
};
/**
 * The applicant, request id and time repeat those of application("u"); if one differs, the answer
 * counts as superseded.
 */
const answer: GroupOperationRequest = {
  kind: "respond-application",
  input: {
    groupId: "g",
    clientOperationId: OPERATION_ID,
    application: { applicantUserId: "u", requestId, requestedAtMs: 5000 },
    decision: "accept",
  },
};

/**
 * Joins the flag and the outcome into one text, such as "done: joined". The start time can be 0
 * because joins and answers are matched without the timing.
 */
function outcomeOf(
  request: GroupOperationRequest,
  details: GroupDetails,
  found?: GroupApplication,
): string {
  const reading = { details, members: [], application: found, instanceId, actorUserId: "me" };
  const { matches, admissionOutcome } = groupOperationMatches(request, reading, { startedAtMs: 0 });
  return `${matches ? "done" : "open"}: ${admissionOutcome}`;
}

describe("a request to join", () => {
  const open = application("me");
  // Same applicant and instance but another operation, so the request on record is not the one
  // this join sent.
  const foreign = { ...open.joinBinding, clientOperationId: otherId } as typeof open.joinBinding;
  // The order of checks decides the outcome. Another group id gives "unknown" before anything else
  // is compared, creation time 9 instead of 1000 gives "superseded" although the request fits, and
  // membership wins over an accepted request.
  it.each([
    [outside, open, "done: waiting-approval"],
    [outside, application("me", answered("boss")), "done: accepted"],
    [{}, application("me", answered("boss")), "done: joined"],
    [outside, undefined, "open: unknown"],
    [outside, application("me", { joinBinding: foreign }), "open: superseded"],
    [{ ...outside, createdAtMs: 9 }, open, "open: superseded"],
    [{ ...outside, id: "h" }, open, "open: unknown"],
  ] as const)("over %j", (group, found, expected) => {
    expect(outcomeOf(join, groupDetails("member", group), found)).toBe(expected);
  });

  // A muted group still takes requests, a banned one does not. The last row fails because the
  // account is already a member.
  it.each([
    [outside, true],
    [{ ...outside, status: "muted" }, true],
    [{ ...outside, status: "banned" }, false],
    [{ ...outside, joinRule: undefined }, false],
    [{ ...outside, createdAtMs: 9 }, false],
    [{}, false],
  ] as const)("may be sent over %j: %s", (group, allowed) => {
    const details = groupDetails("member", group);
    expect(groupOperationAllowed(join, { details, members: [] })).toBe(allowed);
  });
});

describe("an answer to a request", () => {
  // A request that still waits gives "unknown", since the answer may yet arrive. An answer counts
  // as one's own when operation, decision and actor all fit, so "me" with another operation id is
  // reported as handled by other.
  it.each([
    [undefined, "open: unknown"],
    [application("u"), "open: unknown"],
    [application("u", answered("me")), "done: accepted"],
    [application("u", answered("other")), "open: handled-by-other"],
    [application("u", answered("me", otherId)), "open: handled-by-other"],
    [application("u", { requestedAtMs: 7000 }), "open: superseded"],
    [application("u", { requestId: otherId }), "open: superseded"],
  ])("%#: %s", (found, expected) => {
    expect(outcomeOf(answer, groupDetails("admin"), found)).toBe(expected);
  });

  it("is for managers, and for requests that wait", () => {
    const allowed = (role: "admin" | "member", found?: GroupApplication) =>
      groupOperationAllowed(answer, {
        details: groupDetails(role),
        members: [],
        application: found,
      });
    expect(allowed("admin", application("u"))).toBe(true);
    expect(allowed("member", application("u"))).toBe(false);
    expect(allowed("admin", application("u", answered("other")))).toBe(false);
    // Without a request that was read there is nothing to answer, even for a manager.
    expect(allowed("admin")).toBe(false);
  });
});

// For example, applicant "x" no longer fits the binding made for "u", and the status "rejected"
// contradicts the decision "accept".
it.each([
  { messageTruncated: true },
  { handledMessage: "ok" },
  { applicant: { userId: "x", displayName: "x" } },
  { ...answered("me"), status: "rejected" },
  { ...answered("me"), requestId: undefined },
])("refuses a record that contradicts itself: %#", (fields) => {
  // The changes are laid over a record that has already passed the schema, so the refusal comes
  // from them.
  const result = GroupApplicationSchema.safeParse({ ...application("u"), ...fields });
  expect(result.error?.issues[0]?.message).toBe("Invalid application identity or response");
});
