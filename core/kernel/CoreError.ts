import { REFUSAL_TEXTS, refusalTexts } from "./refusalTexts";

export type CoreErrorCode =
  | "INVALID_RESPONSE"
  | "INVALID_MESSAGE"
  | "STALE_SESSION"
  | "REQUEST_CANCELLED"
  | "REQUEST_TIMEOUT"
  | "NETWORK_ERROR"
  | "HTTP_ERROR"
  | "AUTH_REQUIRED"
  | "IM_NOT_READY"
  | "IM_FAILURE"
  | "INVALID_GROUP"
  | "INVALID_CONTACT"
  | "INVALID_SERVER_ORIGIN"
  | "INSECURE_ENDPOINT"
  | "INCOMPATIBLE_INSTANCE"
  | "CLEANUP_FAILED"
  | "GROUP_MEMBER_PAGE_CHANGED"
  | "GROUP_JOIN_RULE_CHANGED"
  | "GROUP_INVITATION_READ_FAILED"
  | "CHAT_ORGANIZATION_LIMIT_EXCEEDED"
  | "INVALID_CHAT_ORGANIZATION"
  | "CHAT_ORGANIZATION_CONFLICT"
  | "REDIRECT_REJECTED"
  | "REGISTRATION_UNCONFIRMED"
  | "MEDIA_PREPARATION_EXPIRED"
  | "SERVER_CERTIFICATE_INVALID";

export interface CoreErrorDetails {
  readonly status?: number | undefined;
  readonly serverCode?: string | undefined;
  readonly requestId?: string | undefined;
}

/** The one failure type of the program. `message` is shown to the user as it stands. */
export class CoreError extends Error {
  readonly code: CoreErrorCode;
  readonly status: number | undefined;
  readonly serverCode: string | undefined;
  readonly requestId: string | undefined;

  constructor(code: CoreErrorCode, message: string, details: CoreErrorDetails = {}) {
    super(message);
    this.name = "CoreError";
    this.code = code;
    this.status = details.status;
    this.serverCode = details.serverCode;
    this.requestId = details.requestId;
  }
}

export class GroupSendNotAllowedError extends CoreError {
  constructor() {
    super("INVALID_GROUP", "当前无法在此群发送消息。请查看群资料。");
  }
}

/** Any failure as a `CoreError`. Nothing of a foreign failure survives, so no raw text reaches the user. */
export function toCoreError(failure: unknown, code: CoreErrorCode = "IM_FAILURE"): CoreError {
  if (failure instanceof CoreError) return failure;
  return (
    toldRefusal(failure) ??
    new CoreError(
      code,
      code === "CLEANUP_FAILED"
        ? "会话清理失败，请重试退出。"
        : "暂时无法确认通讯操作结果，请先核对后再重试。",
    )
  );
}

/**
 * What a server has refused for a reason that people are told. A change was not made then; after any other failure it may
 * have been.
 */
export function toldRefusal(failure: unknown): CoreError | undefined {
  if (!(failure instanceof CoreError)) {
    return contentPublicationRefusal(failure) ?? notFriendRefusal(failure) ?? plainRefusal(failure);
  }
  const { status = 0, serverCode } = failure;
  const isRefused = status < 500 ? refusalTexts(serverCode) : isContentPublicationRefusal(failure);
  return isRefused ? failure : undefined;
}

const CASE_ID = "cf:[1-9][0-9]{0,15}:[A-Za-z0-9_-]{1,48}";
const CASE_ID_TEXT = new RegExp(`^${CASE_ID}$`);
const FILTERED_WITH_CASE = new RegExp(`^17001 CONTENT_FILTERED (${CASE_ID})$`);

export function contentPublicationRefusal(value: unknown): CoreError | undefined {
  const refusal = readRefusal(value);
  if (!refusal) return undefined;
  const { text } = refusal;
  const named = typeof text === "string" ? FILTERED_WITH_CASE.exec(text)?.[1] : undefined;
  if (isCode(refusal.code, 17001) && (text === "CONTENT_FILTERED" || named !== undefined)) {
    const candidate = named ?? refusal.detail;
    return new CoreError("HTTP_ERROR", REFUSAL_TEXTS.CONTENT_FILTERED[0], {
      status: 403,
      serverCode: "CONTENT_FILTERED",
      requestId:
        typeof candidate === "string" && CASE_ID_TEXT.test(candidate) ? candidate : undefined,
    });
  }
  if (
    isCode(refusal.code, 17002) &&
    (text === "CONTENT_FILTER_UNAVAILABLE" ||
      text === "17002 CONTENT_FILTER_UNAVAILABLE CONTENT_FILTER_UNAVAILABLE")
  ) {
    return new CoreError("HTTP_ERROR", REFUSAL_TEXTS.CONTENT_FILTER_UNAVAILABLE[0], {
      status: 503,
      serverCode: "CONTENT_FILTER_UNAVAILABLE",
    });
  }
  return undefined;
}

export function notFriendRefusal(value: unknown): CoreError | undefined {
  const refusal = readRefusal(value);
  if (!refusal) return undefined;
  const refused =
    isCode(refusal.code, 1304) ||
    (isCode(refusal.code, 17003) &&
      typeof refusal.text === "string" &&
      /^(17003 )?NOT_FRIEND( NOT_FRIEND)?$/.test(refusal.text.trim()));
  if (!refused) return undefined;
  return new CoreError("HTTP_ERROR", REFUSAL_TEXTS.NOT_FRIEND[0], {
    status: 403,
    serverCode: "NOT_FRIEND",
  });
}

/** What the messaging service refuses with a code of the home server. */
const PLAIN_REFUSALS = [
  [1001, "VALIDATION_ERROR", 400],
  [1002, "BLOCKED_BY_PEER", 403],
  [1003, "DISPLAY_NAME_TAKEN", 409],
  [17005, "RATE_LIMITED", 429],
] as const;

function plainRefusal(value: unknown): CoreError | undefined {
  const refusal = readRefusal(value);
  const known = PLAIN_REFUSALS.find(
    ([code, serverCode]) => isCode(refusal?.code, code) && refusal?.text === serverCode,
  );
  if (!known) return undefined;
  const [, serverCode, status] = known;
  return new CoreError("HTTP_ERROR", REFUSAL_TEXTS[serverCode][0], { status, serverCode });
}

export function isContentPublicationRefusal(value: unknown): boolean {
  const error = value instanceof CoreError ? value : contentPublicationRefusal(value);
  if (error?.code !== "HTTP_ERROR") return false;
  return (
    (error.serverCode === "CONTENT_FILTERED" && error.status === 403) ||
    (error.serverCode === "CONTENT_FILTER_UNAVAILABLE" && error.status === 503)
  );
}

export function isOpenImDuplicateKey(value: unknown): boolean {
  const refusal = readRefusal(value);
  return (
    refusal !== undefined && isCode(refusal.code, 1003) && refusal.text === "DuplicateKeyError"
  );
}

export function isRegistrationPreparationFailure(value: unknown): boolean {
  return (
    value instanceof CoreError &&
    value.code === "HTTP_ERROR" &&
    ((value.serverCode === "IM_UNAVAILABLE" && value.status === 503) ||
      (value.serverCode === "IM_TIMEOUT" && value.status === 504))
  );
}

export function isRegistrationResultUnknown(value: unknown): boolean {
  return (
    value instanceof CoreError &&
    (value.code === "REGISTRATION_UNCONFIRMED" ||
      value.code === "REQUEST_TIMEOUT" ||
      value.code === "NETWORK_ERROR")
  );
}

/** The same request may succeed in a moment. */
export function isPassingFailure(value: unknown): boolean {
  if (!(value instanceof CoreError)) return false;
  const { code, status = 0 } = value;
  return (
    code === "NETWORK_ERROR" ||
    code === "REQUEST_TIMEOUT" ||
    (code === "HTTP_ERROR" && (status === 429 || status >= 500))
  );
}

export function isGroupMemberPageChanged(value: unknown): boolean {
  return isStructured(value) && value.code === "GROUP_MEMBER_PAGE_CHANGED";
}

interface Refusal {
  readonly code: unknown;
  readonly text: unknown;
  readonly detail: unknown;
}

/** The service answers {errCode, errMsg}; its client library fails with {code, message}. The first shape wins. */
function readRefusal(value: unknown): Refusal | undefined {
  if (!isStructured(value)) return undefined;
  return "errCode" in value || "errMsg" in value
    ? { code: value.errCode, text: value.errMsg, detail: value.errDlt }
    : { code: value.code, text: value.message, detail: value.errDlt };
}

function isStructured(value: unknown): value is Readonly<Record<string, unknown>> {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

function isCode(code: unknown, expected: number): boolean {
  return code === expected || code === String(expected);
}
