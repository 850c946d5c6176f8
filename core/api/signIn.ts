import { CoreError } from "../kernel/CoreError";
import {
  type AuthSession,
  AuthSessionSchema,
  GeneratedRegisterInputSchema,
  type ImCredentials,
  ImCredentialsSchema,
  LoginInputSchema,
  RegisterInputSchema,
  type SessionResumeTicket,
  SessionResumeTicketSchema,
  UsernameSchema,
} from "../kernel/signInRecords";
import type { ApiCore } from "./ApiCore";
import type { SignInOperations } from "./contract";
import { discover } from "./discovery";
import { isSessionDenialFailure } from "./serverFailures";
import { restoreSession } from "./sessionResume";
import { request, requestHeaders } from "./transport";

const EXPIRED_ON_ARRIVAL = "服务器返回的登录凭据已过期。";

/** A server gives credentials that last: when they are over at once, the clock of this device is wrong. */
export function isExpiredOnArrival(failure: unknown): boolean {
  return failure instanceof CoreError && failure.message === EXPIRED_ON_ARRIVAL;
}

export function signInOperations(core: ApiCore): SignInOperations {
  return {
    discover: (signal) => discover(core, signal),
    register: async (input, signal) => {
      const generated = GeneratedRegisterInputSchema.safeParse(input);
      const body = generated.success ? generated.data : RegisterInputSchema.parse(input);
      return authenticate(core, "/v1/auth/register", body, signal);
    },
    login: async (input, signal) => {
      const body = LoginInputSchema.parse(input);
      const username = core.nicknameLogin
        ? body.username
        : UsernameSchema.parse(body.username.replace(/^@/, ""));
      return authenticate(core, "/v1/auth/login", { ...body, username }, signal);
    },
    restoreSession: (ticket, signal) => restoreSession(core, ticket, signal),
    captureSessionResumeTicket: () => captureSessionResumeTicket(core),
    refreshImToken: (signal) => refreshImToken(core, signal),
    clearSession: () => core.resetSession(),
    leaveSession: (ticket) => leaveSession(core, ticket),
  };
}

async function authenticate(
  core: ApiCore,
  path: "/v1/auth/register" | "/v1/auth/login",
  body: unknown,
  signal: AbortSignal | undefined,
): Promise<AuthSession> {
  core.resetSession();
  const { generation, instanceId } = core;
  const auth = await request(core, {
    method: "POST",
    path,
    body,
    schema: AuthSessionSchema,
    signal,
    expectedInstance: instanceId,
  });
  core.assertGeneration(generation, "登录操作已失效，请重新登录。");
  if (core.instanceId !== instanceId) {
    throw new CoreError("STALE_SESSION", "服务器身份已变化，请重新确认后登录。");
  }
  if (auth.expiresAt <= core.now()) throw new CoreError("INVALID_RESPONSE", EXPIRED_ON_ARRIVAL);
  const { accessToken, expiresAt, user } = auth;
  core.beginSession(
    { accessToken, expiresAt, userId: user.id, openImUserId: user.openImUserId },
    instanceId,
  );
  return auth;
}

/** What the device keeps to resume this sign-in at the next launch. */
function captureSessionResumeTicket(core: ApiCore): SessionResumeTicket {
  const { accessToken, expiresAt, userId, authority } = core.requireSession();
  const { instanceId } = authority;
  if (instanceId === undefined || instanceId !== core.instanceId) {
    throw new CoreError("AUTH_REQUIRED", "请先确认服务器并登录。");
  }
  return SessionResumeTicketSchema.parse({
    serverOrigin: core.serverOrigin,
    instanceId,
    userId,
    accessToken,
    expiresAt,
    platform: core.platform,
  });
}

async function refreshImToken(core: ApiCore, signal?: AbortSignal): Promise<ImCredentials> {
  const session = core.requireSession();
  const { generation } = core;
  const assertCurrent = () => {
    if (core.generation !== generation || core.session !== session) {
      throw new CoreError("STALE_SESSION", "会话已切换。");
    }
    if (signal?.aborted) throw new CoreError("REQUEST_CANCELLED", "操作已取消。");
    core.requireSession();
  };

  let credentials: ImCredentials;
  try {
    credentials = await request(core, {
      method: "POST",
      path: "/v1/auth/im-token",
      schema: ImCredentialsSchema,
      signal,
      token: session.accessToken,
      expectedInstance: session.authority.instanceId,
    });
  } catch (failure) {
    assertCurrent();
    if (session.authority.instanceId !== undefined && isSessionDenialFailure(failure)) {
      core.resetSession();
      throw new CoreError("AUTH_REQUIRED", "登录已过期，请重新登录。");
    }
    throw failure;
  }
  assertCurrent();
  if (credentials.userId !== session.openImUserId) {
    throw new CoreError("INVALID_RESPONSE", "服务器返回了不同账号的通讯凭据。");
  }
  return credentials;
}

function leaveSession(core: ApiCore, { accessToken }: SessionResumeTicket): void {
  // A restoring that is still on its way would count as coming back.
  core.resetSession();
  core
    .fetch(`${core.serverOrigin}/v1/auth/logout?unless=used`, {
      method: "POST",
      headers: requestHeaders(core, accessToken),
      redirect: "error",
      credentials: "omit",
      signal: new AbortController().signal,
      keepalive: true,
    })
    .catch(() => undefined);
}
