import {
  applicationPagination,
  GROUP_RESPONSE_KIND,
  parseGroupApplication,
} from "../../../core/openim/groupApplications";
import { groupItems } from "../../../core/openim/groupRecords";
import { lookupGroupApplication } from "../../../core/openim/groupService";
import { GroupJoinSource } from "../../../core/openim/library/values";
import {
  type GroupOperationReading,
  groupOperationAllowed,
  groupOperationTargetIds,
} from "../../../core/social/groupAdmission";
import {
  type GroupApplication,
  type GroupApplicationLookup,
  GroupApplicationLookupSchema,
  type GroupApplicationPage,
  type GroupApplicationsRequest,
  GroupApplicationsRequestSchema,
  type RequestJoinGroupInput,
  RequestJoinGroupInputSchema,
  type RespondGroupApplicationInput,
  RespondGroupApplicationInputSchema,
} from "../../../core/social/groupApplicationRecords";
import { canManageGroup } from "../../../core/social/groupPermissions";
import { readSettled, waitForGroupMutationConfirmation } from "../../../core/social/groupReadRaces";
import type { AdapterCore } from "../state/AdapterCore";
import { groupRequest } from "../state/libraryRequest";
import { serviceAccess } from "../state/serviceRequest";
import { assertUnchanged, readGroupWithMembers } from "./groupMembers";
import { getGroupDetails } from "./groups";

export const CONFIRMATION_TIMEOUT_MS = 5000;

export async function listGroupApplications(
  core: AdapterCore,
  input: GroupApplicationsRequest,
): Promise<GroupApplicationPage> {
  const request = GroupApplicationsRequestSchema.parse(input);
  const { direction, groupId } = request;
  const { generation, imUserId, scope } = core.requireSession();
  const revision = core.groupRevision;
  if (direction === "incoming" && groupId !== undefined) {
    await assertManager(core, groupId, "当前没有审核此群申请的权限。");
  }
  const { params, page } = applicationPagination(request, scope.scopeKey);
  const applications = await groupRequest(core, "read", (sdk) =>
    direction === "incoming"
      ? sdk.getGroupApplicationListAsRecipient(params)
      : sdk.getGroupApplicationListAsApplicant(params),
  );
  core.assertCurrent(generation);
  assertUnchanged(core, revision);
  return page(
    groupItems(applications).map((raw) => parseGroupApplication(raw, imUserId, direction, groupId)),
  );
}

async function assertManager(core: AdapterCore, groupId: string, failure: string): Promise<void> {
  if (!canManageGroup(await getGroupDetails(core, groupId))) throw new Error(failure);
}

export async function getGroupApplication(
  core: AdapterCore,
  input: GroupApplicationLookup,
): Promise<GroupApplication | null> {
  const { groupId, applicantUserId } = GroupApplicationLookupSchema.parse(input);
  const { generation, imUserId } = core.requireSession();
  const revision = core.groupRevision;
  if (applicantUserId !== imUserId) {
    await assertManager(core, groupId, "当前没有查询此申请的权限。");
  }
  const application = await lookupGroupApplication(
    serviceAccess(core),
    groupId,
    applicantUserId,
    core.groupConfirmationAbort.signal,
  );
  core.assertCurrent(generation);
  assertUnchanged(core, revision);
  return application;
}

type AdmissionRequest =
  | { kind: "join"; input: RequestJoinGroupInput }
  | { kind: "respond-application"; input: RespondGroupApplicationInput };

export async function requestJoinGroup(
  core: AdapterCore,
  input: RequestJoinGroupInput,
): Promise<void> {
  await manageAdmission(core, { kind: "join", input: RequestJoinGroupInputSchema.parse(input) });
}

export async function respondGroupApplication(
  core: AdapterCore,
  input: RespondGroupApplicationInput,
): Promise<void> {
  const answer = RespondGroupApplicationInputSchema.parse(input);
  await manageAdmission(core, { kind: "respond-application", input: answer });
}

/** Reads, checks, acts once, and resolves when a fresh reading shows what was asked for. */
async function manageAdmission(core: AdapterCore, request: AdmissionRequest): Promise<void> {
  const { generation } = core.requireSession();
  if (core.admissionSession?.capabilities?.groupAdmissionProtocol !== 1) {
    throw new Error("当前服务器尚未启用安全入群申请。");
  }
  const read = () => readAdmission(core, request);
  if (!groupOperationAllowed(request, await readSettled(read))) {
    throw new Error("当前权限、群规则或申请代次已变化，请重新检查。");
  }
  const timing: { startedAtMs: number; settledAtMs?: number } = { startedAtMs: core.now() };
  try {
    await actOnAdmission(core, request);
  } finally {
    timing.settledAtMs = core.now();
  }
  core.assertCurrent(generation);
  await waitForGroupMutationConfirmation(request, timing, {
    read,
    signal: core.groupConfirmationAbort.signal,
    timeoutMs: CONFIRMATION_TIMEOUT_MS,
    assertCurrent: () => core.assertCurrent(generation),
  });
}

async function readAdmission(
  core: AdapterCore,
  request: AdmissionRequest,
): Promise<GroupOperationReading> {
  const { generation, imUserId, scope } = core.requireSession();
  const revision = core.groupRevision;
  const { groupId } = request.input;
  const applicantUserId =
    request.kind === "join" ? imUserId : request.input.application.applicantUserId;
  const [{ details, members }, application] = await Promise.all([
    readGroupWithMembers(core, groupId, groupOperationTargetIds(request)),
    getGroupApplication(core, { groupId, applicantUserId }),
  ]);
  core.assertCurrent(generation);
  assertUnchanged(core, revision);
  return { details, members, application, actorUserId: imUserId, instanceId: scope.instanceId };
}

async function actOnAdmission(core: AdapterCore, request: AdmissionRequest): Promise<void> {
  const { imUserId, scope } = core.requireSession();
  if (request.kind === "join") {
    const { groupId, clientOperationId, message } = request.input;
    const binding = {
      schemaVersion: 1,
      kind: "velmar.group.join",
      instanceId: scope.instanceId,
      applicantUserId: imUserId,
      clientOperationId,
    };
    const join = {
      groupID: groupId,
      reqMsg: message,
      joinSource: GroupJoinSource.Search,
      ex: JSON.stringify(binding),
    };
    await groupRequest(core, "change", (sdk) => sdk.joinGroup(join, clientOperationId));
    return;
  }
  const { groupId, clientOperationId, application, decision, message = "" } = request.input;
  const response = {
    schemaVersion: 1,
    kind: GROUP_RESPONSE_KIND,
    requestId: application.requestId,
    requestedAtMs: application.requestedAtMs,
    clientOperationId,
    message,
  };
  const answer = {
    groupID: groupId,
    fromUserID: application.applicantUserId,
    handleMsg: JSON.stringify(response),
  };
  await groupRequest(core, "change", (sdk) =>
    decision === "accept"
      ? sdk.acceptGroupApplication(answer, clientOperationId)
      : sdk.refuseGroupApplication(answer, clientOperationId),
  );
}
