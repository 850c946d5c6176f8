import { CoreError } from "../kernel/CoreError";
import { withDeadline } from "../kernel/deadline";
import type { InstanceDescriptor } from "../kernel/instance";
import { REFUSAL_TEXTS } from "../kernel/refusalTexts";
import type { ImCredentials } from "../kernel/signInRecords";
import type { ByteStream } from "./http";

const TIMEOUT_MS = 12_000;
const DEFAULT_MAX_RESPONSE_BYTES = 65_536;
const PERMANENT_MUTE_PATH = "/group/velmar_mute_member_permanently";
const PERMANENT_MUTE_DISABLED = 17004;

export interface OpenImRestOptions {
  readonly method: "POST";
  readonly headers: Readonly<Record<string, string>>;
  readonly body: string;
  readonly redirect: "error";
  readonly credentials: "omit";
  readonly cache: "no-store";
  readonly signal: AbortSignal;
}

/** What is read of an answer; every standard response fits. */
export interface OpenImRestResponse {
  readonly status: number;
  readonly redirected?: boolean | undefined;
  readonly type?: string | undefined;
  readonly url?: string | undefined;
  readonly body?: ByteStream | null | undefined;
  text(): Promise<string>;
}

export type OpenImRestTransport = (
  url: string,
  options: OpenImRestOptions,
) => Promise<OpenImRestResponse>;

/** What a call needs to know of the user's login to the messaging service. */
export interface OpenImLogin {
  readonly endpoints: InstanceDescriptor["im"];
  readonly im: ImCredentials;
  /** Aborts when the login ends. */
  readonly signal: AbortSignal;
}

export interface OpenImUserRequest {
  readonly request: OpenImLogin;
  readonly path: string;
  readonly body: unknown;
  readonly transport: OpenImRestTransport;
  /** Fails when the session of the call is no longer current. */
  readonly assertCurrent: () => void;
  readonly operationId: string;
  readonly signal?: AbortSignal | undefined;
  readonly maxResponseBytes?: number | undefined;
}

export interface OpenImRestAnswer {
  readonly errCode: 0;
  readonly errMsg?: unknown;
  readonly data?: unknown;
}

/**
 * One call of the messaging service's REST interface in the user's name. The answer's `data` is unchecked.
 * Whatever goes wrong on the way is told as an unconfirmed result: a change may have been applied.
 */
export async function requestOpenImUser(call: OpenImUserRequest): Promise<OpenImRestAnswer> {
  const { request, assertCurrent, signal } = call;
  assertCurrent();
  const url = targetAddress(request.endpoints.apiUrl, call.path);
  const controller = new AbortController();
  const abort = () => controller.abort();
  const sources = [request.signal, signal];
  for (const source of sources) {
    if (source?.aborted) abort();
    source?.addEventListener("abort", abort);
  }
  try {
    return await withDeadline(() => exchange(call, url, controller.signal), {
      signal: controller.signal,
      timeoutMs: TIMEOUT_MS,
    });
  } catch (failure) {
    assertCurrent();
    if (failure instanceof PermanentMuteRefusal) throw failure.refusal;
    throw new Error("操作结果尚未确认，请恢复连接后重新检查。");
  } finally {
    // Also ends a transfer that still runs.
    abort();
    for (const source of sources) source?.removeEventListener("abort", abort);
  }
}

/** Carries the two refusals that the user gets to see past the general text. */
class PermanentMuteRefusal extends Error {
  readonly refusal: CoreError;

  constructor(status: number, serverCode: string, message: string) {
    super(message);
    this.refusal = new CoreError("HTTP_ERROR", message, { status, serverCode });
  }
}

// The texts of the failures below stay inside; they tell a developer where a call has failed.
async function exchange(
  call: OpenImUserRequest,
  url: string,
  signal: AbortSignal,
): Promise<OpenImRestAnswer> {
  if (signal.aborted) throw new Error("消息操作已取消。");
  const response = await call.transport(url, {
    method: "POST",
    redirect: "error",
    credentials: "omit",
    cache: "no-store",
    signal,
    headers: {
      "Content-Type": "application/json; charset=utf-8",
      token: call.request.im.token,
      operationID: call.operationId,
    },
    body: JSON.stringify(call.body),
  });
  call.assertCurrent();

  const isPermanentMute = call.path === PERMANENT_MUTE_PATH;
  const isDirect =
    !response.redirected &&
    response.type !== "opaqueredirect" &&
    (!response.url || new URL(response.url).href === new URL(url).href);
  if (isPermanentMute && response.status === 404 && isDirect) {
    throw new PermanentMuteRefusal(
      404,
      "PERMANENT_MUTE_UNAVAILABLE",
      REFUSAL_TEXTS.PERMANENT_MUTE_UNAVAILABLE[0],
    );
  }
  if (!isDirect || response.status < 200 || response.status > 299) {
    throw new Error("消息服务响应地址或状态无效。");
  }
  const text = await readText(response, call.maxResponseBytes ?? DEFAULT_MAX_RESPONSE_BYTES);
  const answer: unknown = JSON.parse(text);
  call.assertCurrent();

  const errCode = typeof answer === "object" && answer && "errCode" in answer && answer.errCode;
  if (isPermanentMute && errCode === PERMANENT_MUTE_DISABLED) {
    throw new PermanentMuteRefusal(
      403,
      "PERMANENT_MUTE_DISABLED",
      REFUSAL_TEXTS.PERMANENT_MUTE_DISABLED[0],
    );
  }
  if (!isSuccess(answer)) throw new Error("消息服务操作未成功。");
  return answer;
}

function isSuccess(answer: unknown): answer is OpenImRestAnswer {
  return (
    typeof answer === "object" &&
    answer !== null &&
    !Array.isArray(answer) &&
    "errCode" in answer &&
    answer.errCode === 0
  );
}

function targetAddress(apiUrl: string, path: string): string {
  const invalid = new Error("消息服务地址无效。");
  let url: URL;
  try {
    url = new URL(apiUrl);
  } catch {
    throw invalid;
  }
  const isPlain =
    (url.protocol === "http:" || url.protocol === "https:") &&
    !url.username &&
    !url.password &&
    !/[?#]/.test(url.href);
  if (!isPlain) throw invalid;
  return url.href.replace(/\/$/, "") + path;
}

async function readText(response: OpenImRestResponse, maxBytes: number): Promise<string> {
  const tooLarge = () => new Error("消息服务响应过大。");
  if (!response.body) {
    const text = await response.text();
    if (text.length > maxBytes) throw tooLarge();
    return text;
  }
  const reader = response.body.getReader();
  const chunks: Uint8Array[] = [];
  let length = 0;
  try {
    for (;;) {
      const { done, value } = await reader.read();
      if (done) break;
      if (!value) throw new Error("消息服务响应无效。");
      length += value.byteLength;
      if (length > maxBytes) throw tooLarge();
      chunks.push(value);
    }
  } finally {
    await reader.cancel();
    reader.releaseLock();
  }
  const bytes = new Uint8Array(length);
  let offset = 0;
  for (const chunk of chunks) {
    bytes.set(chunk, offset);
    offset += chunk.byteLength;
  }
  return new TextDecoder("utf-8", { fatal: true }).decode(bytes);
}
