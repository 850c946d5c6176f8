/*
 * Turns one server answer into a validated result or a CoreError, and ends the sign-in when the
 * answer denies it. The context records the generation and expected instance at sending time, and
 * the checks later compare them with the core's current state. The status is judged first, then
 * the body is read and parsed, and a refusal passes through endSessionIfDenied before it is
 * thrown. Reading the body takes time in which the user may cancel or switch accounts, so those
 * checks are made before the wait and again after it.
 */
import type { z } from "zod";
import { CoreError } from "../kernel/CoreError";
import { type ApiError, ApiErrorSchema } from "../kernel/signInRecords";
import type { ApiCore } from "./ApiCore";
import type { ApiAnswer } from "./http";
import { isSessionDenial, refusalDetails, serverRefusal } from "./serverFailures";

/** What a request must remember of the moment it was sent, to judge its answer later. */
export interface RequestContext {
  readonly generation: number;
  readonly expectedInstance: string | undefined;
  readonly isMediaPreparation: boolean;
  readonly isAuthentication: boolean;
  readonly isRegistration: boolean;
  readonly isDeletionLookup: boolean;
  /** Concerns the account itself: a refusal of its sign-in leads back to the sign-in form. */
  readonly isAccountRequest: boolean;
}

export function requestContext(
  core: ApiCore,
  request: {
    readonly method: string;
    readonly path: string;
    readonly token?: string | undefined;
    readonly expectedInstance?: string | undefined;
  },
): RequestContext {
  const { method, token } = request;
  // The query is cut off so that the exact comparisons below hold: "/v1/attachments?a=1" counts as
  // "/v1/attachments".
  const path = request.path.split("?", 1)[0] ?? "";
  const { session } = core;
  // Without the test for undefined, a request without a token would count as live whenever nobody
  // is signed in, since both sides would be undefined.
  const isLiveToken = token !== undefined && token === session?.accessToken;
  // An instance named by the caller wins; otherwise a live token implies the instance of its
  // session. With neither, expectedInstance stays undefined and the instance checks are skipped.
  return {
    generation: core.generation,
    expectedInstance:
      request.expectedInstance ?? (isLiveToken ? session?.authority.instanceId : undefined),
    isMediaPreparation:
      method === "POST" && (path === "/v1/media/images" || path === "/v1/attachments"),
    isAuthentication: path === "/v1/auth/login" || path === "/v1/auth/register",
    isRegistration: method === "POST" && path === "/v1/auth/register",
    isDeletionLookup: path === "/v1/safety/deletion-status",
    isAccountRequest:
      path.startsWith("/v1/account/") || (token !== undefined && path.startsWith("/v1/safety/")),
  };
}

/**
 * Whether a 401 may end the sign-in. With "except-deletion-password" a wrong password typed to confirm a
 * deletion does not.
 */
export type AuthorizationMode = "on" | "off" | "except-deletion-password";

export interface ResponseReading<Schema extends z.ZodTypeAny> {
  readonly schema: Schema;
  readonly token?: string | undefined;
  readonly signal?: AbortSignal | undefined;
  readonly deadline: AbortSignal;
  readonly authorization: AuthorizationMode;
  readonly context: RequestContext;
  /** The body, when its reading has begun already. */
  readonly json?: Promise<unknown> | undefined;
}

/** Reads and judges one answer. The order of the checks decides which failure the user sees. */
export async function readResponse<Schema extends z.ZodTypeAny>(
  core: ApiCore,
  answer: ApiAnswer,
  reading: ResponseReading<Schema>,
): Promise<z.infer<Schema>> {
  const { schema, context } = reading;
  const { status } = answer;
  const isSuccess = status >= 200 && status < 300;
  assertWanted(reading);
  // A redirect that fetch was told not to follow arrives as "opaqueredirect" with status 0, so the
  // status range alone would miss it.
  if (isRedirect(answer) || (status >= 300 && status < 400)) {
    throw new CoreError("REDIRECT_REJECTED", "服务器发生重定向，请确认服务器地址。");
  }
  // There is no body to read, so the schema is asked whether it accepts undefined. An operation
  // that expects a result fails here.
  if (status === 204) {
    const nothing = schema.safeParse(undefined);
    if (!nothing.success) throw new CoreError("INVALID_RESPONSE", "服务器返回了空响应。");
    return nothing.data;
  }

  // 413 and 507 are checked for scope on each request. Other failures are checked here only for
  // authentication and deletion lookups that expect an instance: a 401 from the login path is, one
  // from an account path is left to endSessionIfDenied.
  const hasScopedFailure =
    status === 413 ||
    status === 507 ||
    (status >= 400 &&
      context.expectedInstance !== undefined &&
      (context.isAuthentication || context.isDeletionLookup));
  if (hasScopedFailure) checkPayloadErrorScope(core, answer, context);

  let body: unknown;
  try {
    body = await (reading.json ?? answer.json());
  } catch {
    // The parser's own failure says nothing to the user. Without a body, 413 still says enough.
    if (context.isRegistration && isSuccess && context.expectedInstance !== undefined) {
      // A 2xx means the account may exist although its answer cannot be read, so this gets a code
      // of its own instead of the plain INVALID_RESPONSE. Cancellation and a changed scope still
      // come first.
      assertWanted(reading);
      checkPayloadErrorScope(core, answer, context);
      throw new CoreError("REGISTRATION_UNCONFIRMED", "服务器返回了无法读取的响应。", { status });
    }
    if (status !== 413) {
      // A proxy has a page of its own for a server that is away. Below 500 a status would stand for a refusal.
      const details = status >= 500 ? { status } : {};
      throw new CoreError("INVALID_RESPONSE", "服务器返回了无法读取的响应。", details);
    }
  }
  assertWanted(reading);
  // Repeated because the generation or the instance may have changed while the body was being
  // read.
  if (hasScopedFailure) checkPayloadErrorScope(core, answer, context);

  if (isSuccess) {
    const result = schema.safeParse(body);
    if (!result.success) throw invalidResponse();
    return result.data;
  }
  // An error body of unknown shape is no failure of its own: the refusal is then built from the
  // status alone, which is also how a 413 without a readable body ends.
  const parsed = ApiErrorSchema.safeParse(body);
  const error = parsed.success ? parsed.data : undefined;
  // Has to run before the refusal is thrown. It may throw a more specific error in its place.
  endSessionIfDenied(core, answer, reading, error);
  throw serverRefusal(status, error);
}

function endSessionIfDenied(
  core: ApiCore,
  answer: ApiAnswer,
  reading: ResponseReading<z.ZodTypeAny>,
  error: ApiError | undefined,
): void {
  const { context, token, signal, authorization } = reading;
  const { status } = answer;
  const hasInstance = context.expectedInstance !== undefined;
  // An expired upload gets its own code, but only after the scope check, so that an answer for a
  // previous sign-in reports STALE_SESSION instead.
  if (
    status === 410 &&
    context.isMediaPreparation &&
    hasInstance &&
    error?.code === "MEDIA_EXPIRED"
  ) {
    checkPayloadErrorScope(core, answer, context);
    throw new CoreError(
      "MEDIA_PREPARATION_EXPIRED",
      "上传凭据已过期，请用当前文件重试。",
      refusalDetails(status, error),
    );
  }

  // All three conditions must hold. In this mode a 401 with another code can still end the
  // sign-in.
  const isWrongDeletionPassword =
    authorization === "except-deletion-password" &&
    status === 401 &&
    error?.code === "AUTH_INVALID_CREDENTIALS";
  if (isWrongDeletionPassword) checkPayloadErrorScope(core, answer, context);

  const { session } = core;
  const isLiveToken = session !== undefined && token === session.accessToken;
  // Account requests leave through this branch whatever the outcome, so the general 401 rule below
  // does not see them. The scope is checked before the session is marked, which keeps an answer of
  // another instance from expiring it.
  if (context.isAccountRequest && hasInstance) {
    if (!error || !isLiveToken || !isSessionDenial(status, error.code)) return;
    checkPayloadErrorScope(core, answer, context);
    session.rejected = true;
    core.expireSession(signal);
    return;
  }
  // The generation and the token must both still be current. A late 401 for an earlier token thus
  // leaves a newer sign-in alone.
  if (
    authorization !== "off" &&
    !isWrongDeletionPassword &&
    status === 401 &&
    context.generation === core.generation &&
    isLiveToken
  ) {
    session.rejected = true;
    core.resetSession(signal);
  }
}

/** Refuses an answer of another server instance, and one of a sign-in or instance that is no longer current. */
export function checkPayloadErrorScope(
  core: ApiCore,
  answer: ApiAnswer,
  context: RequestContext,
): void {
  const { expectedInstance } = context;
  // The header is compared first, so an answer from a foreign server yields INVALID_RESPONSE even
  // when the sign-in has changed as well.
  if (expectedInstance !== undefined) assertAnsweredBy(answer, expectedInstance);
  if (
    context.generation !== core.generation ||
    (expectedInstance !== undefined && expectedInstance !== core.instanceId)
  ) {
    throw new CoreError("STALE_SESSION", "会话已切换，已丢弃操作结果。");
  }
}

export const INSTANCE_HEADER = "X-Velmar-Instance-Id";

export function assertAnsweredBy(answer: ApiAnswer, instanceId: string, hint = ""): void {
  // A missing header differs from the expected id too, so an unconfirmed server is refused like a
  // wrong one.
  if (answer.headers.get(INSTANCE_HEADER) !== instanceId) {
    throw new CoreError(
      "INVALID_RESPONSE",
      `服务器身份已变化或未确认，请重新选择并确认服务器。${hint}`,
    );
  }
}

export function isRedirect(answer: ApiAnswer): boolean {
  return answer.redirected || answer.type === "opaqueredirect";
}

export function invalidResponse(): CoreError {
  return new CoreError("INVALID_RESPONSE", "服务器响应格式不正确。");
}

function assertWanted(reading: ResponseReading<z.ZodTypeAny>): void {
  // The caller's signal is optional, the deadline is not; either one ends the request with the
  // same error.
  if (reading.signal?.aborted || reading.deadline.aborted) {
    throw new CoreError("REQUEST_CANCELLED", "操作已取消。");
  }
}
