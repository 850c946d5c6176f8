import type { z } from "zod";
import { CoreError } from "../kernel/CoreError";
import { withDeadline } from "../kernel/deadline";
import type { ApiCore, SignInSession } from "./ApiCore";
import type { StartedHook } from "./contract";
import type { ApiResponse } from "./http";
import {
  type AuthorizationMode,
  assertAnsweredBy,
  readResponse,
  requestContext,
} from "./readResponse";

/** One request, as an operation describes it. */
export interface SessionCall<Schema extends z.ZodTypeAny> {
  readonly method: "GET" | "POST";
  /** With its query, if any. */
  readonly path: string;
  readonly schema: Schema;
  readonly body?: unknown;
  readonly signal?: AbortSignal | undefined;
  readonly timeoutMs?: number | undefined;
  /** The only server instance whose answer counts. */
  readonly expectedInstance?: string | undefined;
  readonly started?: StartedHook | undefined;
  readonly onHeaders?: ((headers: ApiResponse["headers"]) => void) | undefined;
}

export interface ApiCall<Schema extends z.ZodTypeAny> extends SessionCall<Schema> {
  readonly token?: string | undefined;
}

/** Sends one request and gives its checked result. */
export function request<Schema extends z.ZodTypeAny>(
  core: ApiCore,
  call: ApiCall<Schema>,
): Promise<z.infer<Schema>> {
  const context = requestContext(core, call);
  const { signal, token, started, expectedInstance } = call;

  let body: Promise<unknown> | undefined;
  const exchange = async (deadline: AbortSignal): Promise<z.infer<Schema>> => {
    const answer = await send(core, call, deadline);
    // Read at once, so that the end of the request can be told whatever becomes of the answer.
    if (started && answer.status !== 204) body = answer.json();
    const earlyInstance = instanceToCheckFirst(call, answer.status, context.expectedInstance);
    if (earlyInstance !== undefined) assertAnsweredBy(answer, earlyInstance);
    const result = await readResponse(core, answer, {
      schema: call.schema,
      token,
      signal,
      deadline,
      authorization: authorizationOf(call),
      context,
      json: body,
    });
    if (expectedInstance !== undefined) {
      assertAnsweredBy(answer, expectedInstance, "刚才的注册或登录可能已在实际服务器完成。");
    }
    call.onHeaders?.(answer.headers);
    return result;
  };

  return withDeadline(
    (deadline) => {
      const outcome = exchange(deadline);
      if (!started) return outcome;
      const ended = hasEnded(outcome).then(() => hasEnded(body));
      started(ended);
      // The hook's listeners come first: whoever gets the outcome can send the next request at once.
      return ended.then(() => outcome);
    },
    { signal, timeoutMs: call.timeoutMs ?? core.timeoutMs },
  );
}

/** Resolves when the promise has settled, whatever became of it. */
async function hasEnded(promise: Promise<unknown> | undefined): Promise<void> {
  try {
    await promise;
  } catch {
    // Only the end counts here; the failure goes to whoever awaits the promise itself.
  }
}

/**
 * A request of the signed-in account. `build` runs once somebody is known to be signed in, so that a missing
 * sign-in is told before a fault of the input. An answer that arrives after the sign-in has ended is dropped;
 * `check` refuses one that does not belong to the question.
 */
export async function sessionRequest<Schema extends z.ZodTypeAny>(
  core: ApiCore,
  staleText: string,
  build: (session: SignInSession) => SessionCall<Schema>,
  check?: (result: z.infer<Schema>, session: SignInSession) => void,
): Promise<z.infer<Schema>> {
  const session = core.requireSession();
  const { generation } = core;
  const result = await request(core, { ...build(session), token: session.accessToken });
  core.assertGeneration(generation, staleText);
  check?.(result, session);
  return result;
}

export function requestHeaders(
  core: ApiCore,
  token: string | undefined,
  accept = "application/json",
): Record<string, string> {
  const headers: Record<string, string> = { Accept: accept, "X-Velmar-Platform": core.platform };
  if (token !== undefined) headers.Authorization = `Bearer ${token}`;
  return headers;
}

async function send(
  core: ApiCore,
  call: ApiCall<z.ZodTypeAny>,
  signal: AbortSignal,
): Promise<ApiResponse> {
  const headers = requestHeaders(core, call.token);
  const hasBody = call.body !== undefined;
  if (hasBody) headers["Content-Type"] = "application/json";
  try {
    return await core.fetch(core.serverOrigin + call.path, {
      method: call.method,
      headers,
      ...(hasBody && { body: JSON.stringify(call.body) }),
      redirect: "error",
      credentials: "omit",
      signal,
    });
  } catch (failure) {
    if (
      call.path === "/v1/instance" &&
      core.serverOrigin.startsWith("https:") &&
      isCertificateFailure(failure)
    ) {
      throw new CoreError(
        "SERVER_CERTIFICATE_INVALID",
        "无法验证服务器证书。请核对地址，或联系服务器管理员。",
      );
    }
    throw unreachable();
  }
}

export function unreachable(): CoreError {
  return new CoreError("NETWORK_ERROR", "无法连接服务器，请检查地址和网络。");
}

function isCertificateFailure(failure: unknown): boolean {
  return (
    typeof failure === "object" &&
    failure !== null &&
    "code" in failure &&
    failure.code === "ERR_FETCH_SERVER_CERTIFICATE"
  );
}

/** Some answers must come from the right instance before a word of them is read. */
function instanceToCheckFirst(
  call: ApiCall<z.ZodTypeAny>,
  status: number,
  contextInstance: string | undefined,
): string | undefined {
  if (call.started) return contextInstance;
  const isRefusal = call.token !== undefined && (status === 401 || status === 403);
  return call.path === "/v1/safety/policy" || isRefusal ? call.expectedInstance : undefined;
}

function authorizationOf(call: ApiCall<z.ZodTypeAny>): AuthorizationMode {
  if (call.path === "/v1/auth/im-token") return "off";
  return call.method === "POST" && call.path === "/v1/safety/deletion"
    ? "except-deletion-password"
    : "on";
}
