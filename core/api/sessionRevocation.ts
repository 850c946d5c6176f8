import { z } from "zod";
import { type AccountScope, createAccountScope } from "../kernel/accountScope";
import { CoreError } from "../kernel/CoreError";
import { withDeadline } from "../kernel/deadline";
import type { ApiCore, SessionAuthority, SignInSession } from "./ApiCore";
import type {
  PushDeviceSessionPort,
  SessionRevocationCapture,
  SessionRevocationProof,
} from "./contract";
import type { ApiResponse } from "./http";
import { INSTANCE_HEADER, readResponse, requestContext } from "./readResponse";
import { requestHeaders, unreachable } from "./transport";

interface Origin {
  readonly authority: SessionAuthority;
  readonly scope: AccountScope;
}

// Only what this client made is found here, so a copy of a capture, port or proof proves nothing.
const clientIdentities = new WeakMap<object, object>();
const captures = new WeakMap<object, Origin>();
const proofs = new WeakMap<object, Origin>();
const pushPorts = new WeakMap<object, SessionAuthority>();

export function registerClient(client: object, core: ApiCore): void {
  clientIdentities.set(client, core.identity);
}

export function registerPushPort(port: PushDeviceSessionPort, authority: SessionAuthority): void {
  pushPorts.set(port, authority);
}

/** Whether the value is a capture that this client made for this account. */
export function isSessionRevocationCaptureFor(
  value: unknown,
  client: object,
  scope: AccountScope,
): value is SessionRevocationCapture {
  const origin = originOf(captures, value);
  return (
    origin !== undefined &&
    origin.authority.client === clientIdentities.get(client) &&
    sameScope(origin.scope, scope)
  );
}

/** Whether the value is a capture of the very sign-in that the port belongs to. */
export function isSessionRevocationCaptureForPort(
  value: unknown,
  port: PushDeviceSessionPort,
  scope: AccountScope,
): value is SessionRevocationCapture {
  return belongsToPort(originOf(captures, value), port, scope);
}

/** Whether the value proves that the sign-in of the port has ended on the server. */
export function isSessionRevocationProofFor(
  value: unknown,
  port: PushDeviceSessionPort,
  scope: AccountScope,
): value is SessionRevocationProof {
  return belongsToPort(originOf(proofs, value), port, scope);
}

export function captureSessionRevocation(
  core: ApiCore,
  scope: AccountScope,
): SessionRevocationCapture {
  const session = core.requireSession();
  const { authority } = session;
  const rebuilt = createAccountScope(scope, core.endpoints);
  if (
    !sameScope(rebuilt, scope) ||
    authority.instanceId === undefined ||
    authority.instanceId !== core.instanceId ||
    scope.serverOrigin !== core.serverOrigin ||
    scope.instanceId !== authority.instanceId ||
    scope.userId !== authority.userId
  ) {
    throw new CoreError("STALE_SESSION", "服务器与登录归属未确认，不能捕获退出操作。");
  }
  session.revocation ??= new Revocation(core, session, {
    authority,
    scope: rebuilt,
  }).capture();
  return session.revocation;
}

class Revocation {
  readonly #core: ApiCore;
  readonly #session: SignInSession;
  readonly #origin: Origin;
  #proof: SessionRevocationProof | undefined;
  #attempt: Promise<SessionRevocationProof> | undefined;

  constructor(core: ApiCore, session: SignInSession, origin: Origin) {
    this.#core = core;
    this.#session = session;
    this.#origin = origin;
  }

  capture(): SessionRevocationCapture {
    const capture = Object.freeze({
      scope: this.#origin.scope,
      revoke: (signal?: AbortSignal) => this.#revoke(signal),
    });
    captures.set(capture, this.#origin);
    return capture;
  }

  #revoke(signal: AbortSignal | undefined): Promise<SessionRevocationProof> {
    if (this.#proof) return Promise.resolve(this.#proof);
    this.#attempt ??= this.#start(signal);
    return this.#attempt;
  }

  #start(signal: AbortSignal | undefined): Promise<SessionRevocationProof> {
    const core = this.#core;
    // Signed out here before the server hears of it.
    if (core.session === this.#session) core.resetSession();
    // A logout that timed out may still be running: until it has ended too, no second one is sent.
    let unfinished = 1;
    const finish = () => {
      unfinished -= 1;
      if (unfinished === 0) this.#attempt = undefined;
    };
    return withDeadline(
      (deadline) => {
        unfinished += 1;
        return this.#logOut(signal, deadline).finally(finish);
      },
      { signal, timeoutMs: core.timeoutMs },
    )
      .then(() => this.#prove())
      .finally(finish);
  }

  async #logOut(signal: AbortSignal | undefined, deadline: AbortSignal): Promise<void> {
    const core = this.#core;
    const token = this.#session.accessToken;
    const path = "/v1/auth/logout";
    let answer: ApiResponse;
    try {
      answer = await core.fetch(core.serverOrigin + path, {
        method: "POST",
        headers: requestHeaders(core, token),
        redirect: "error",
        credentials: "omit",
        signal: deadline,
        keepalive: true,
      });
    } catch {
      throw unreachable();
    }
    await readResponse(core, answer, {
      schema: z.undefined(),
      token,
      signal,
      deadline,
      authorization: "off",
      context: requestContext(core, { method: "POST", path, token }),
    });
    const { instanceId } = this.#origin.authority;
    if (answer.status !== 204 || answer.headers.get(INSTANCE_HEADER) !== instanceId) {
      throw new CoreError("INVALID_RESPONSE", "服务器未确认原登录的退出结果。");
    }
  }

  #prove(): SessionRevocationProof {
    const proof = Object.freeze({ kind: "business-session-revoked" as const });
    proofs.set(proof, this.#origin);
    this.#proof = proof;
    return proof;
  }
}

function originOf(registry: WeakMap<object, Origin>, value: unknown): Origin | undefined {
  return typeof value === "object" && value !== null ? registry.get(value) : undefined;
}

function belongsToPort(
  origin: Origin | undefined,
  port: PushDeviceSessionPort,
  scope: AccountScope,
): boolean {
  return (
    origin !== undefined &&
    origin.authority === pushPorts.get(port) &&
    sameScope(origin.scope, scope)
  );
}

function sameScope(a: AccountScope, b: AccountScope): boolean {
  return (
    a.scopeKey === b.scopeKey &&
    a.serverOrigin === b.serverOrigin &&
    a.instanceId === b.instanceId &&
    a.userId === b.userId
  );
}
