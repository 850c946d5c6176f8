import type { z } from "zod";
import { CoreError } from "../kernel/CoreError";
import { withDeadline } from "../kernel/deadline";
import {
  type AuthSession,
  AuthSessionSchema,
  ImCredentialsSchema,
  SessionResumeIdentitySchema,
  type SessionResumeTicket,
  SessionResumeTicketSchema,
} from "../kernel/signInRecords";
import type { ApiCore } from "./ApiCore";
import { type AccountDevice, AccountDevicePageSchema } from "./accountRecords";
import type { RestoredSession } from "./contract";
import { confirmInstance, readInstance } from "./discovery";
import { isSessionDenialFailure } from "./serverFailures";
import { type ApiCall, request } from "./transport";

/** Signs in again with a ticket kept on the device, after the server has confirmed all that it says. */
export async function restoreSession(
  core: ApiCore,
  storedTicket: unknown,
  signal?: AbortSignal,
): Promise<RestoredSession> {
  const ticket = readTicket(core, storedTicket);
  core.resetSession();
  const resume = new Resume(core, ticket, signal);

  const reading = await readInstance(core, signal, ticket.instanceId).finally(resume.assertCurrent);
  if (reading.instance.instanceId !== ticket.instanceId) {
    throw new CoreError("AUTH_REQUIRED", "服务器身份已变化，请重新选择服务器。");
  }

  const asked = resume.read({
    method: "GET",
    path: "/v1/auth/me?session=1&prolong=1",
    schema: SessionResumeIdentitySchema,
  });
  // Under way already; it counts, and fails, only after the identity.
  const credentials = resume.read({
    method: "POST",
    path: "/v1/auth/im-token",
    schema: ImCredentialsSchema,
  });
  credentials.catch(() => undefined);
  const identity = await asked;
  const user = "user" in identity ? identity.user : identity;
  if (user.id !== ticket.userId) {
    throw new CoreError("AUTH_REQUIRED", "保存的登录不属于当前账号。");
  }
  const { platform, expiresAt } = "user" in identity ? identity : await resume.findCurrentLogin();
  resume.assertSameLogin(platform, expiresAt);

  const im = await credentials;
  const { accessToken } = ticket;
  const assembled = AuthSessionSchema.safeParse({ accessToken, expiresAt, user, im });
  if (!assembled.success) {
    throw new CoreError("INVALID_RESPONSE", "服务器返回的账号与通讯身份不符。");
  }
  const auth: AuthSession = assembled.data;

  confirmInstance(core, reading);
  core.beginSession(
    { accessToken, expiresAt, userId: user.id, openImUserId: user.openImUserId },
    ticket.instanceId,
  );
  return { instance: reading.instance, auth };
}

function readTicket(core: ApiCore, stored: unknown): SessionResumeTicket {
  const parsed = SessionResumeTicketSchema.safeParse(stored);
  if (
    !parsed.success ||
    parsed.data.serverOrigin !== core.serverOrigin ||
    parsed.data.platform !== core.platform
  ) {
    throw new CoreError("AUTH_REQUIRED", "保存的登录状态与当前服务器或平台不符。");
  }
  if (parsed.data.expiresAt <= core.now()) throw ticketExpired();
  if (core.session) {
    throw new CoreError("STALE_SESSION", "当前已有登录，保存的登录恢复已取消。");
  }
  return parsed.data;
}

function ticketExpired(): CoreError {
  return new CoreError("AUTH_REQUIRED", "保存的登录已过期，请重新登录。");
}

/** One running resume: its reads carry the ticket's token and are worth nothing once the client has moved on. */
class Resume {
  readonly #core: ApiCore;
  readonly #ticket: SessionResumeTicket;
  readonly #signal: AbortSignal | undefined;
  readonly #generation: number;
  readonly #instanceId: string | undefined;

  constructor(core: ApiCore, ticket: SessionResumeTicket, signal: AbortSignal | undefined) {
    this.#core = core;
    this.#ticket = ticket;
    this.#signal = signal;
    this.#generation = core.generation;
    this.#instanceId = core.instanceId;
  }

  assertCurrent = (): void => {
    const core = this.#core;
    if (
      core.generation !== this.#generation ||
      core.session !== undefined ||
      core.instanceId !== this.#instanceId
    ) {
      throw new CoreError("STALE_SESSION", "登录状态已变化，已丢弃旧恢复结果。");
    }
    if (this.#signal?.aborted) throw new CoreError("REQUEST_CANCELLED", "登录恢复已取消。");
    if (this.#ticket.expiresAt <= core.now()) throw ticketExpired();
  };

  async read<Schema extends z.ZodTypeAny>(
    call: Pick<ApiCall<Schema>, "method" | "path" | "schema">,
    signal = this.#signal,
  ): Promise<z.infer<Schema>> {
    let result: z.infer<Schema>;
    try {
      result = await request(this.#core, {
        ...call,
        signal,
        token: this.#ticket.accessToken,
        expectedInstance: this.#ticket.instanceId,
      });
    } catch (failure) {
      this.assertCurrent();
      if (isSessionDenialFailure(failure)) {
        throw new CoreError("AUTH_REQUIRED", "保存的登录已失效，请重新登录。");
      }
      throw failure;
    }
    this.assertCurrent();
    return result;
  }

  /** The server may let it last longer by now. */
  assertSameLogin(platform: string, expiresAt: number): void {
    if (platform !== this.#ticket.platform || expiresAt < this.#ticket.expiresAt) {
      throw new CoreError("AUTH_REQUIRED", "当前登录的平台或期限已变化，请重新登录。");
    }
  }

  /** For servers that do not say which session asked: looks it up among the account's devices. */
  async findCurrentLogin(): Promise<{ platform: string; expiresAt: number }> {
    const { platform, expiresAtMs } = await withDeadline(
      (deadline) => this.#searchDevices(deadline),
      { signal: this.#signal, timeoutMs: this.#core.timeoutMs },
    ).finally(this.assertCurrent);
    return { platform, expiresAt: expiresAtMs };
  }

  async #searchDevices(deadline: AbortSignal): Promise<AccountDevice> {
    const ids = new Set<string>();
    const cursors = new Set<string>();
    for (let cursor: string | undefined; ; ) {
      const query = cursor === undefined ? "" : `&cursor=${encodeURIComponent(cursor)}`;
      const page = await this.read(
        {
          method: "GET",
          path: `/v1/account/sessions?limit=100${query}`,
          schema: AccountDevicePageSchema,
        },
        deadline,
      );
      if (page.items.some((item) => ids.has(item.id))) {
        throw new CoreError("INVALID_RESPONSE", "登录设备分页结果重复。");
      }
      for (const item of page.items) ids.add(item.id);
      const [device, ...others] = page.items.filter((item) => item.current);
      if (others.length > 0) {
        throw new CoreError("INVALID_RESPONSE", "服务器返回了多个当前登录。");
      }
      if (device) return device;
      if (page.nextCursor === undefined) {
        throw new CoreError("INVALID_RESPONSE", "未能核对保存的登录会话，请重新登录。");
      }
      if (cursors.has(page.nextCursor)) {
        throw new CoreError("INVALID_RESPONSE", "登录设备分页位置重复。");
      }
      cursors.add(page.nextCursor);
      cursor = page.nextCursor;
    }
  }
}
