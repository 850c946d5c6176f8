/*
 * Reads applications to join a group from untyped records, and pages through lists of them.
 * Library records go straight to parseGroupApplication; a lookup answer is first reshaped and then
 * takes the same path. The record's own fields are strict and throw when wrong, while the JSON
 * inside `ex` is an extra: if it is unreadable or contradictory, what depends on it is left out.
 * Paging gives query parameters together with a function that checks the parsed results against
 * the same request and makes the next cursor.
 */
import { z } from "zod";
import {
  boundedUnicodePreview,
  isWithinUnicodeLength,
  isWithinUtf8ByteLimit,
} from "../kernel/textBounds";
import {
  type GroupApplication,
  GroupApplicationEnvelopeSchema,
  type GroupApplicationPage,
  GroupApplicationSchema,
  type GroupApplicationsRequest,
  GroupJoinBindingSchema,
} from "../social/groupApplicationRecords";
import { ApplicationHandleResult } from "./library/values";
import { shownAvatar, shownName } from "./people";
import { isWireRecord } from "./wireChecks";

const ApplicationWireSchema = z.object({
  groupID: z.string().min(1),
  groupName: z.string(),
  userID: z.string().min(1),
  nickname: z.string(),
  userFaceURL: z.string(),
  reqMsg: z.string(),
  reqTime: z.number().int().min(0),
  handleResult: z.union([z.literal(0), z.literal(1), z.literal(-1)]),
  ex: z.string(),
  inviterUserID: z.string().optional(),
  handledMsg: z.string().optional(),
  handleUserID: z.string().optional(),
  handledTime: z.number().int().optional(),
});

type ApplicationWire = z.infer<typeof ApplicationWireSchema>;
type Status = GroupApplication["status"];

const MAX_MESSAGE = 1024;
const MAX_EX_BYTES = 65_536;

/**
 * The inverse of statusOf, used to filter queries by status. The two must stay in step, or a
 * filtered page would be refused for holding the wrong status.
 */
const HANDLE_RESULTS: Readonly<Record<Status, number>> = {
  pending: ApplicationHandleResult.Unprocessed,
  accepted: ApplicationHandleResult.Agree,
  rejected: ApplicationHandleResult.Reject,
};

export const GROUP_RESPONSE_KIND = "velmar.group.application.response";

export function parseGroupApplication(
  value: unknown,
  ownUserId: string,
  direction?: "incoming" | "outgoing",
  groupId?: string,
): GroupApplication {
  const raw = ApplicationWireSchema.parse(value);
  // The record names no recipient, so "incoming" adds no check of its own; the account's id is
  // compared only for "outgoing". Without a `groupId`, applications of different groups are
  // accepted.
  const isForeign =
    (direction === "outgoing" && raw.userID !== ownUserId) ||
    (groupId !== undefined && raw.groupID !== groupId);
  if (isForeign) throw new Error("申请不属于当前账号或群组。");

  const status = statusOf(raw.handleResult);
  // Only the shown text is cut. readEnvelope measures the raw one, so a message of 1025 characters
  // is shown shortened and without its request id.
  const { text, truncated } = boundedUnicodePreview(raw.reqMsg, MAX_MESSAGE);
  const envelope = readEnvelope(raw, status);
  const joinBinding = envelope && readJoinBinding(envelope.clientEx, raw.userID);
  const handledMessage = envelope?.response && readHandledMessage(raw, envelope.response);
  // Absent extras are left out as keys, not set to undefined. An empty inviter id counts as
  // absent.
  return GroupApplicationSchema.parse({
    groupId: raw.groupID,
    groupName: shownName(raw.groupName, raw.groupID),
    applicant: {
      userId: raw.userID,
      displayName: shownName(raw.nickname, raw.userID),
      ...shownAvatar(raw.userFaceURL),
    },
    requestedAtMs: raw.reqTime,
    status,
    message: text,
    ...(truncated && { messageTruncated: true }),
    ...(raw.inviterUserID && { inviterUserId: raw.inviterUserID }),
    ...(envelope && { requestId: envelope.requestId }),
    ...(joinBinding && { joinBinding }),
    ...(envelope?.response && { response: envelope.response }),
    ...(handledMessage !== undefined && { handledMessage }),
  });
}

function statusOf(handleResult: number): Status {
  if (handleResult === ApplicationHandleResult.Agree) return "accepted";
  return handleResult === ApplicationHandleResult.Reject ? "rejected" : "pending";
}

/** What the service wrote around the applicant's own text. One that contradicts the record is dropped. */
function readEnvelope(raw: ApplicationWire, status: Status) {
  // The size is checked before any parsing, so an oversized `ex` never reaches JSON.parse.
  const isReadable =
    isWithinUtf8ByteLimit(raw.ex, MAX_EX_BYTES) &&
    isWithinUnicodeLength(raw.reqMsg, MAX_MESSAGE) &&
    isWithinUnicodeLength(raw.handledMsg ?? "", MAX_MESSAGE);
  if (!isReadable) return undefined;
  const envelope = GroupApplicationEnvelopeSchema.safeParse(parseJson(raw.ex)).data;
  const decision = envelope?.response?.decision;
  // "accept" becomes "accepted" to compare with the record's status; if that is "rejected", the
  // whole envelope goes, request id included. An envelope without a response has nothing to
  // contradict and is kept.
  const decided = decision && (decision === "accept" ? "accepted" : "rejected");
  return decided && decided !== status ? undefined : envelope;
}

function readJoinBinding(clientEx: string, applicantUserId: string) {
  const binding = GroupJoinBindingSchema.safeParse(parseJson(clientEx)).data;
  // A binding that names another applicant is ignored, and the application is still listed without
  // it.
  return binding?.applicantUserId === applicantUserId ? binding : undefined;
}

/** The answer's own record is for programs; only a plain text is shown. */
function readHandledMessage(
  raw: ApplicationWire,
  response: { actorUserId: string; handledAtMs: number },
): string | undefined {
  // Actor and time must both match, or the text could belong to a different answer than the
  // response beside it.
  const isOfResponse =
    raw.handleUserID === response.actorUserId && raw.handledTime === response.handledAtMs;
  if (!isOfResponse || raw.handledMsg === undefined) return undefined;
  // Plain text such as "Welcome" is not JSON, so it gives undefined here and is shown. JSON of
  // another kind is shown as text too.
  const record = parseJson(raw.handledMsg);
  return isWireRecord(record) && record.kind === GROUP_RESPONSE_KIND ? undefined : raw.handledMsg;
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    // Text that others wrote freely: no record, then.
    return undefined;
  }
}

/**
 * Both halves belong to one request: `params` goes into the query, and `page` takes the parsed
 * results of that same query.
 */
export interface ApplicationPagination {
  params: { offset: number; count: number; groupIDs: string[]; handleResults: number[] };
  page: (items: GroupApplication[]) => GroupApplicationPage;
}

/**
 * Every field is required, because readOffset compares only the fields it finds in the cursor; an
 * optional one could be omitted to escape the comparison.
 */
const CursorSchema = z.strictObject({
  version: z.literal(1),
  scopeKey: z.string(),
  direction: z.enum(["incoming", "outgoing"]),
  groupId: z.string(),
  status: z.string(),
  limit: z.number().int(),
  offset: z.number().int().min(0).max(2_147_483_647),
});

/** The cursor holds for one account and one question only. */
export function applicationPagination(
  request: GroupApplicationsRequest,
  scopeKey: string,
): ApplicationPagination {
  const { direction, groupId = "", status, limit } = request;
  // A missing group or status is stored as "", since JSON would drop undefined and the cursor
  // schema requires strings.
  const key = { version: 1, scopeKey, direction, groupId, status: status ?? "", limit };
  const offset = request.cursor === undefined ? 0 : readOffset(request.cursor, key);
  return {
    params: {
      offset,
      count: limit,
      groupIDs: groupId ? [groupId] : [],
      handleResults: status ? [HANDLE_RESULTS[status]] : [],
    },
    page: (items) => {
      // Group and applicant together identify an application. Encoding the pair as JSON keeps the
      // two ids apart whatever characters they hold; a repeated pair makes the set smaller than
      // the list, and the page is refused.
      const names = new Set(
        items.map((item) => JSON.stringify([item.groupId, item.applicant.userId])),
      );
      const isAsked =
        items.length <= limit &&
        names.size === items.length &&
        items.every((item) => !status || item.status === status);
      if (!isAsked) throw new Error("申请分页结果无效。");
      // A short page is the last one. A full page gets a cursor even if nothing follows: offset 20
      // with limit 20 leads to 40, where an empty page ends the paging.
      if (items.length < limit) return { items };
      return { items, nextCursor: JSON.stringify({ ...key, offset: offset + limit }) };
    },
  };
}

function readOffset(cursor: string, key: Readonly<Record<string, unknown>>): number {
  const { offset, ...given } = CursorSchema.parse(parseJson(cursor));
  const isSame = Object.entries(given).every(([field, value]) => key[field] === value);
  // Offsets must fall on whole pages: with limit 20, offset 40 passes and 30 is refused.
  if (!isSame || offset % given.limit !== 0) throw new Error("申请分页条件已变化，请重新加载。");
  return offset;
}

const LookupResponseSchema = z.object({
  errCode: z.literal(0),
  data: z.object({
    total: z.number().int().min(0).max(1).optional(),
    groupRequests: z
      .array(
        z.object({
          userInfo: z.object({ userID: z.string(), nickname: z.string(), faceURL: z.string() }),
          groupInfo: z.object({ groupID: z.string(), groupName: z.string() }),
          handleResult: z.number(),
          reqMsg: z.string(),
          reqTime: z.number(),
          ex: z.string(),
          handleMsg: z.string().optional(),
          handleTime: z.number().optional(),
          handleUserID: z.string().optional(),
          inviterUserID: z.string().optional(),
        }),
      )
      .max(1)
      .nullish(),
  }),
});

/** The service's answer about one application, as the record that the library would give; null for none. */
export function parseApplicationLookup(
  response: unknown,
  groupId: string,
  userId: string,
  ownUserId: string,
): GroupApplication | null {
  const { total, groupRequests } = LookupResponseSchema.parse(response).data;
  const requests = groupRequests ?? [];
  // A total of 1 with a null list throws here; otherwise it would pass for "no application".
  if (total !== undefined && total !== requests.length) throw new Error("Inconsistent total");
  const [found] = requests;
  if (!found) return null;
  const { userInfo, groupInfo, handleMsg, handleTime, ...request } = found;
  // The applicant must be checked here, because parseGroupApplication compares the user only for
  // "outgoing" and is called without a direction. It does check the group.
  if (userInfo.userID !== userId) throw new Error("Another applicant");
  const raw = {
    ...request,
    groupID: groupInfo.groupID,
    groupName: groupInfo.groupName,
    userID: userInfo.userID,
    nickname: userInfo.nickname,
    userFaceURL: userInfo.faceURL,
    ...(handleMsg !== undefined && { handledMsg: handleMsg }),
    ...(handleTime !== undefined && { handledTime: handleTime }),
  };
  return parseGroupApplication(raw, ownUserId, undefined, groupId);
}
