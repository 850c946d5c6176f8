import type { ApiResponse, ByteStream } from "../../../core/api/http";
import {
  type NativeRelayLedgerEntry,
  NativeRelayLedgerEntrySchema,
  type RelayBindingReceipt,
  RelayBindingReceiptSchema,
  type RelayConfiguration,
  RelayConfigurationSchema,
} from "../../../core/api/relayRecords";
import { CoreError } from "../../../core/kernel/CoreError";
import { withDeadline } from "../../../core/kernel/deadline";
import { isUuid } from "../../../core/kernel/fields";

const TIMEOUT_MS = 5000;
const MAX_REQUEST_LENGTH = 8192;
const MAX_REPLY_BYTES = 16_384;

export interface RelayBindingRequest {
  /** What the home server allowed. */
  readonly grant: string;
  readonly token: string;
  readonly ownerSecret: string;
  readonly serverOrigin: string;
}

/** The notification relay as the device sees it. It takes one request at a time. */
export interface NativeRelayClient {
  readonly configuration: RelayConfiguration;
  /** Resolves when no request is on its way any more, also after the deadline of one has passed. */
  settled(): Promise<void>;
  bind(request: RelayBindingRequest, signal?: AbortSignal): Promise<RelayBindingReceipt>;
  /** Asks for a push to this device that proves that pushes arrive. */
  probe(entry: NativeRelayLedgerEntry, probeId: string, signal?: AbortSignal): Promise<void>;
  /** False when the relay does not confirm it, or is another one. */
  revoke(entry: NativeRelayLedgerEntry, signal?: AbortSignal): Promise<boolean>;
}

/** True when the relay pushes nothing for the binding any more. One that has expired needs no confirmation. */
export async function endBinding(
  relay: Pick<NativeRelayClient, "revoke"> | undefined,
  entry: NativeRelayLedgerEntry,
  signal: AbortSignal,
  now: number,
): Promise<boolean> {
  const isExpired = entry.expiresAtMs <= now;
  try {
    return (await relay?.revoke(entry, signal)) || isExpired;
  } catch (failure) {
    if (isExpired) return true;
    throw failure;
  }
}

export type RelayTransport = (
  url: string,
  request: {
    readonly method: "POST";
    readonly headers: Readonly<Record<string, string>>;
    readonly body: string;
    readonly redirect: "error";
    readonly credentials: "omit";
    readonly cache: "no-store";
    readonly signal: AbortSignal;
  },
) => Promise<Pick<ApiResponse, "status" | "redirected" | "type" | "body">>;

/** Undefined when the build names no relay, or not fully. */
export function parseNativeRelayConfiguration(value: unknown): RelayConfiguration | undefined {
  return RelayConfigurationSchema.safeParse(value).data;
}

export function createNativeRelayClient(
  given: RelayConfiguration,
  transport: RelayTransport,
): NativeRelayClient {
  const configuration = Object.freeze(RelayConfigurationSchema.parse(given));
  const post = new RelayRequests(configuration.relayOrigin, transport);
  const knows = ({ relayOrigin }: NativeRelayLedgerEntry) =>
    relayOrigin === configuration.relayOrigin;

  return {
    configuration,
    settled: () => post.settled(),

    async bind(request, signal) {
      return RelayBindingReceiptSchema.parse(await post.send("/v1/bindings", request, signal));
    },

    async probe(given, probeId, signal) {
      const entry = NativeRelayLedgerEntrySchema.parse(given);
      if (!knows(entry) || entry.provider !== "fcm" || !isUuid(probeId)) {
        throw new Error("通知探测归属未确认。");
      }
      const reply = await post.send("/v1/probe-device", { ...proofOf(entry), probeId }, signal);
      if (!isExactly(reply, "state", "accepted")) throw new Error("远程通知探测未被接受。");
    },

    async revoke(given, signal) {
      const entry = NativeRelayLedgerEntrySchema.parse(given);
      if (!knows(entry)) return false;
      try {
        const reply = await post.send("/v1/revoke-device", proofOf(entry), signal);
        return isExactly(reply, "revoked", true);
      } catch (failure) {
        // A relay that has forgotten the binding pushes nothing for it.
        if (failure instanceof CoreError && failure.status === 404) return true;
        throw failure;
      }
    },
  };
}

/** Names a binding and shows that the device may speak for it. */
function proofOf({ instanceId, bindingId, revision, ownerSecret, grant }: NativeRelayLedgerEntry) {
  return { instanceId, bindingId, revision, ownerSecret, grant };
}

function isExactly(reply: unknown, field: string, value: unknown): boolean {
  if (typeof reply !== "object" || reply === null || Array.isArray(reply)) return false;
  const [entry, ...others] = Object.entries(reply);
  return others.length === 0 && entry?.[0] === field && entry[1] === value;
}

class RelayRequests {
  readonly #origin: string;
  readonly #transport: RelayTransport;
  #inFlight: Promise<void> | undefined;

  constructor(origin: string, transport: RelayTransport) {
    this.#origin = origin;
    this.#transport = transport;
  }

  async settled(): Promise<void> {
    await this.#inFlight;
  }

  async send(path: string, request: object, signal: AbortSignal | undefined): Promise<unknown> {
    this.#assertFree();
    const body = JSON.stringify(request);
    if (body.length > MAX_REQUEST_LENGTH) throw new Error("通知转发请求超出限制。");
    const attempt = (inner: AbortSignal) => {
      this.#assertFree();
      const reply = this.#exchange(path, body, inner);
      const free = () => {
        this.#inFlight = undefined;
      };
      this.#inFlight = reply.then(free, free);
      return reply;
    };
    return withDeadline(attempt, { signal, timeoutMs: TIMEOUT_MS });
  }

  #assertFree(): void {
    if (this.#inFlight) throw new Error("通知转发请求仍未结束。");
  }

  async #exchange(path: string, body: string, signal: AbortSignal): Promise<unknown> {
    const response = await this.#transport(`${this.#origin}${path}`, {
      method: "POST",
      headers: { "content-type": "application/json", accept: "application/json" },
      body,
      redirect: "error",
      credentials: "omit",
      cache: "no-store",
      signal,
    });
    const { status } = response;
    if (response.redirected || response.type === "opaqueredirect") {
      throw new Error("通知转发响应归属未确认。");
    }
    // An answer of status 204 has no body by its nature.
    if (!response.body && status !== 204) throw new Error("通知转发响应不可读取。");
    const text = response.body ? await readText(response.body) : "";
    if (status !== 200) throw new CoreError("HTTP_ERROR", "通知转发结果未确认。", { status });
    try {
      return JSON.parse(text);
    } catch {
      throw new Error("通知转发响应格式无效。");
    }
  }
}

async function readText(body: ByteStream): Promise<string> {
  const reader = body.getReader();
  const decoder = new TextDecoder();
  let text = "";
  let byteCount = 0;
  for (;;) {
    const { done, value } = await reader.read();
    if (done) return text + decoder.decode();
    if (!value) continue;
    byteCount += value.byteLength;
    if (byteCount > MAX_REPLY_BYTES) {
      // The answer is refused whether or not the connection ends well.
      reader.cancel().catch(() => undefined);
      throw new Error("通知转发响应超出限制。");
    }
    text += decoder.decode(value, { stream: true });
  }
}
