import { randomUUID } from "node:crypto";
import { z } from "zod";
import { GROUP_RESPONSE_KIND } from "../../core/openim/groupApplications";
import type { OpenImGroupApplication } from "../../core/openim/library/records";
import {
  ApplicationHandleResult,
  GroupVerification,
  MessageType,
} from "../../core/openim/library/values";
import { badArgument, noPermission, notFound, tooMuch } from "../failures";
import type { Hub } from "../Hub";
import { parseJson } from "../json";
import type { GroupApplicationRow } from "../store/records";
import { type Caller, type CallTable, groupID, pageFields, text, userID } from "./callTable";
import { welcome } from "./groupChanges";
import { assertManager, canManage, groupOf, isActive, managerIDs, memberOf } from "./groupMembers";
import { nextTelling } from "./requestTelling";

const list = z.object({
  ...pageFields,
  groupIDs: z.array(groupID).max(100),
  handleResults: z.array(z.number().int()).max(3),
});
const answer = z.object({ groupID, fromUserID: userID, handleMsg: text(16_384) });
/** What clients write around their message, to name the request that they answer. */
const responseRecord = z.object({
  kind: z.literal(GROUP_RESPONSE_KIND),
  requestId: z.string(),
  requestedAtMs: z.number(),
  message: z.string(),
});

export const groupApplicationCalls: CallTable<
  | "getGroupApplicationListAsRecipient"
  | "getGroupApplicationListAsApplicant"
  | "joinGroup"
  | "acceptGroupApplication"
  | "refuseGroupApplication"
> = {
  getGroupApplicationListAsRecipient: {
    argument: list,
    run(hub, { userID: own }, request) {
      const applications = managedApplications(hub, own);
      return select(
        applications.map(([id, applicant]) => groupApplicationRecord(hub, id, applicant)),
        request,
      );
    },
  },
  getGroupApplicationListAsApplicant: {
    argument: list,
    run(hub, { userID: own }, request) {
      const groups = [...hub.tables.groupApplication.firstsOf(own)];
      return select(
        groups.map((id) => groupApplicationRecord(hub, id, own)),
        request,
      );
    },
  },
  joinGroup: {
    argument: z.object({
      groupID,
      reqMsg: text(2048),
      joinSource: z.number().int(),
      ex: text(8192),
    }),
    run(hub, { userID: own }, { groupID: id, reqMsg, ex }) {
      const group = groupOf(hub, id);
      if (memberOf(hub, id, own)) return undefined;
      if (!isActive(group)) throw noPermission("GroupClosed");
      const bytes = reqMsg.length + ex.length;
      if (!hub.allowance.take(own, "records", bytes)) throw tooMuch();
      if (group.needVerification === GroupVerification.AllNot) {
        welcome(hub, id, [own], MessageType.MemberEnter, own);
      } else {
        askToJoin(hub, id, own, reqMsg, ex);
      }
      return undefined;
    },
  },
  acceptGroupApplication: {
    argument: answer,
    run(hub, caller, request) {
      if (!handle(hub, caller, request, ApplicationHandleResult.Agree)) return undefined;
      const { groupID: id, fromUserID } = request;
      const news = memberOf(hub, id, fromUserID) ? [] : [fromUserID];
      welcome(hub, id, news, MessageType.MemberEnter, fromUserID);
      const payload = groupApplicationRecord(hub, id, fromUserID);
      const concerned = [fromUserID, ...managerIDs(hub, id)];
      hub.connections.tell(concerned, "OnGroupApplicationAccepted", payload);
      return undefined;
    },
  },
  refuseGroupApplication: {
    argument: answer,
    run(hub, caller, request) {
      if (!handle(hub, caller, request, ApplicationHandleResult.Reject)) return undefined;
      const { groupID: id, fromUserID } = request;
      const payload = groupApplicationRecord(hub, id, fromUserID);
      const concerned = [fromUserID, ...managerIDs(hub, id)];
      hub.connections.tell(concerned, "OnGroupApplicationRejected", payload);
      return undefined;
    },
  },
};

/** Group and applicant of each request that an account may answer, or might have. */
export function managedApplications(hub: Hub, own: string): [id: string, applicant: string][] {
  return [...hub.tables.member.firstsOf(own)]
    .filter((id) => canManage(hub, id, own))
    .flatMap((id) =>
      [...hub.tables.groupApplication.of(id).keys()].map((applicant): [string, string] => [
        id,
        applicant,
      ]),
    );
}

/** A new request takes the place of an earlier one of the same applicant. */
function askToJoin(hub: Hub, id: string, applicant: string, reqMsg: string, ex: string): void {
  const earlier = hub.tables.groupApplication.get(id, applicant);
  const telling = nextTelling(hub, earlier?.telling);
  hub.store.put("groupApplication", id, applicant, {
    requestId: randomUUID(),
    reqMsg,
    reqTime: Math.max(hub.now(), (earlier?.reqTime ?? 0) + 1),
    clientEx: ex,
    inviterUserID: "",
    handleResult: ApplicationHandleResult.Unprocessed,
    handledMsg: "",
    handleUserID: "",
    handledTime: 0,
    telling,
  });
  if (telling === earlier?.telling) return;
  const payload = groupApplicationRecord(hub, id, applicant);
  hub.connections.tell(managerIDs(hub, id), "OnGroupApplicationAdded", payload);
}

/** Whoever came in another way, by an invitation or by a new rule, can't be refused any more. */
export function settleApplication(hub: Hub, id: string, applicant: string, actor: string): void {
  const row = hub.tables.groupApplication.get(id, applicant);
  if (row?.handleResult !== ApplicationHandleResult.Unprocessed) return;
  hub.store.put("groupApplication", id, applicant, {
    ...row,
    handleResult: ApplicationHandleResult.Agree,
    handleUserID: actor,
    handledTime: hub.now(),
  });
  const payload = groupApplicationRecord(hub, id, applicant);
  const concerned = [applicant, ...managerIDs(hub, id)];
  hub.connections.tell(concerned, "OnGroupApplicationAccepted", payload);
}

/** One answer counts, whoever gives it first; sent again it is the same answer. */
function handle(
  hub: Hub,
  { userID: own, operationID }: Caller,
  { groupID: id, fromUserID, handleMsg }: z.infer<typeof answer>,
  handleResult: number,
): boolean {
  assertManager(hub, id, own);
  const row = hub.tables.groupApplication.get(id, fromUserID);
  if (!row) throw notFound("GroupRequestNotFound");
  if (row.handleResult !== ApplicationHandleResult.Unprocessed) {
    const isRepeated =
      row.handleOperationId === operationID &&
      row.handleUserID === own &&
      row.handleResult === handleResult;
    if (isRepeated) return false;
    throw badArgument("GroupRequestHandled");
  }
  const response = responseRecord.safeParse(parseJson(handleMsg)).data;
  const isForOther =
    response && (response.requestId !== row.requestId || response.requestedAtMs !== row.reqTime);
  if (isForOther) throw badArgument("GroupRequestChanged");
  hub.store.put("groupApplication", id, fromUserID, {
    ...row,
    handleResult,
    handledMsg: response?.message ?? handleMsg,
    handleUserID: own,
    handledTime: hub.now(),
    handleOperationId: operationID,
  });
  return true;
}

export function groupApplicationRecord(
  hub: Hub,
  id: string,
  applicant: string,
): OpenImGroupApplication {
  const row = hub.tables.groupApplication.get(id, applicant);
  if (!row) throw notFound("GroupRequestNotFound");
  return {
    groupID: id,
    groupName: groupOf(hub, id).groupName,
    userID: applicant,
    nickname: hub.account(applicant)?.displayName ?? "",
    userFaceURL: "",
    reqMsg: row.reqMsg,
    reqTime: row.reqTime,
    handleResult: row.handleResult,
    ex: envelope(row),
    inviterUserID: row.inviterUserID,
    handledMsg: row.handledMsg,
    handleUserID: row.handleUserID,
    handledTime: row.handledTime,
  };
}

/** The applicant's own text inside the server's, with the receipt of the answer. */
function envelope(row: GroupApplicationRow): string {
  const response = row.handleOperationId && {
    clientOperationId: row.handleOperationId,
    decision: row.handleResult === ApplicationHandleResult.Agree ? "accept" : "reject",
    actorUserId: row.handleUserID,
    handledAtMs: row.handledTime,
  };
  return JSON.stringify({
    schemaVersion: 1,
    kind: "velmar.group.application",
    requestId: row.requestId,
    clientEx: row.clientEx,
    ...(response ? { response } : undefined),
  });
}

function select(
  applications: OpenImGroupApplication[],
  { groupIDs, handleResults, offset, count }: z.infer<typeof list>,
): OpenImGroupApplication[] {
  return applications
    .filter(({ groupID: id }) => groupIDs.length === 0 || groupIDs.includes(id))
    .filter(
      ({ handleResult }) => handleResults.length === 0 || handleResults.includes(handleResult),
    )
    .sort((a, b) => b.reqTime - a.reqTime)
    .slice(offset, offset + count);
}
