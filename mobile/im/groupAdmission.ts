import {
  applicationPagination,
  canManageGroup,
  GROUP_RESPONSE_KIND,
  type GroupApplication,
  type GroupApplicationLookup,
  GroupApplicationLookupSchema,
  type GroupApplicationPage,
  type GroupApplicationsRequest,
  GroupApplicationsRequestSchema,
  GroupJoinSource,
  type GroupOperationReading,
  groupItems,
  groupOperationAllowed,
  groupOperationTargetIds,
  type ImLoginRequest,
  parseApplicationLookup,
  parseGroupApplication,
  type RequestJoinGroupInput,
  RequestJoinGroupInputSchema,
  type RespondGroupApplicationInput,
  RespondGroupApplicationInputSchema,
  waitForGroupMutationConfirmation,
  withDeadline,
} from "../../core";
import { type AdapterCore, NATIVE_CALL_TIMEOUT_MS } from "./AdapterCore";
import { assertUnchanged, lookupGroupMembers } from "./groupMembers";
import { getGroupDetails } from "./groups";
import { groupRequest } from "./libraryRequest";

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
  if (!core.admissionSession) throw new Error("会话已结束。");
  const revision = core.groupRevision;
  if (applicantUserId !== imUserId) {
    await assertManager(core, groupId, "当前没有查询此申请的权限。");
  }
  const application = await lookupGroupApplication(
    core,
    core.admissionSession,
    groupId,
    applicantUserId,
  );
  core.assertCurrent(generation);
  assertUnchanged(core, revision);
  return application;
}

/** Read from the service: the library only keeps the applications that it was told of. */
async function lookupGroupApplication(
  core: AdapterCore,
  { endpoints, im }: ImLoginRequest,
  groupID: string,
  userID: string,
): Promise<GroupApplication | null> {
  const url = `${endpoints.apiUrl.replace(/\/$/, "")}/group/get_specified_user_group_request_info`;
  try {
    return await withDeadline(
      async (ownSignal) => {
        const response = await core.device.fetch(url, {
          method: "POST",
          redirect: "error",
          credentials: "omit",
          cache: "no-store",
          signal: ownSignal,
          headers: {
            "Content-Type": "application/json",
            token: im.token,
            operationID: "velmar.group.application.read",
          },
          body: JSON.stringify({ groupID, userID }),
        });
        const isAnswer = response.ok && !response.redirected;
        if (!isAnswer || (response.url && response.url !== new URL(url).href)) {
          throw new Error("Unexpected answer");
        }
        return parseApplicationLookup(await response.json(), groupID, userID, im.userId);
      },
      {
        timeoutMs: NATIVE_CALL_TIMEOUT_MS,
        // Aborted with the login's own signal too.
        signal: core.groupConfirmationAbort.signal,
      },
    );
  } catch {
    throw new Error("申请信息暂未确认，请重试查询。");
  }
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
  if (!groupOperationAllowed(request, await read())) {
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
  const details = await getGroupDetails(core, groupId);
  const userIds = groupOperationTargetIds(request);
  const canLookup = details.membership === "joined" && details.status !== "dismissed";
  const members =
    userIds.length > 0 && canLookup ? await lookupGroupMembers(core, { groupId, userIds }) : [];
  const applicantUserId =
    request.kind === "join" ? imUserId : request.input.application.applicantUserId;
  const application = await getGroupApplication(core, { groupId, applicantUserId });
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
