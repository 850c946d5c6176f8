import { CoreError } from "../kernel/CoreError";
import { type EndpointOptions, parseServerOrigin } from "../kernel/instance";
import type { ClientPlatform } from "../kernel/signInRecords";
import type { AvatarInput } from "./accountRecords";
import type { ClientMetricsReporter } from "./ClientMetrics";
import type { ApiClientOptions, SessionRevocationCapture } from "./contract";
import type { ApiFetch, UploadTransport } from "./http";
import { uploadWithFetch } from "./mediaBytes";

/** Names one sign-in by its object identity: two sign-ins of the same user have two of them. */
export interface SessionAuthority {
  readonly client: object;
  readonly generation: number;
  readonly serverOrigin: string;
  readonly userId: string;
  readonly instanceId: string | undefined;
}

export interface SignInSession {
  readonly accessToken: string;
  readonly expiresAt: number;
  readonly userId: string;
  readonly openImUserId: string;
  readonly authority: SessionAuthority;
  /** The server has refused the token. */
  rejected: boolean;
  revocation: SessionRevocationCapture | undefined;
}

/** The chat that media is uploaded for. */
export type MediaTarget = { readonly groupId: string } | { readonly recipientUserId: string };

/** Allows one upload. It stays inside the client. */
export interface UploadTicket {
  readonly token: string;
  readonly expiresAtMs: number;
  readonly family: "image" | "attachment";
  readonly target: MediaTarget;
}

const DEFAULT_TIMEOUT_MS = 15_000;
const DEFAULT_ORGANIZATION_TIMEOUT_MS = 60_000;

/** What all operations of one client share: the confirmed instance, the one sign-in, and how it ends. */
export class ApiCore {
  readonly serverOrigin: string;
  readonly endpoints: EndpointOptions;
  readonly platformName: ClientPlatform | undefined;
  readonly timeoutMs: number;
  readonly organizationTimeoutMs: number;
  readonly fetch: ApiFetch;
  readonly upload: UploadTransport;
  readonly now: () => number;
  /** Lets a capture be matched to the client that made it. */
  readonly identity: object = Object.freeze({});

  /** The instance last confirmed; it outlives every sign-in. */
  instanceId: string | undefined;
  nicknameLogin = false;
  collectsMetrics = false;

  session: SignInSession | undefined;
  readonly uploadTickets = new Map<string, UploadTicket>();
  /** Requests that the end of a sign-in must stop. */
  readonly tracked = new Set<AbortController>();
  lacksBuiltinStickers = false;
  metricsReporter: ClientMetricsReporter | undefined;

  readonly #onSessionExpired: ApiClientOptions["onAccountSessionExpired"];
  #generation = 0;

  constructor(options: ApiClientOptions) {
    this.endpoints = { allowInsecureHttp: options.allowInsecureHttp };
    this.serverOrigin = parseServerOrigin(options.serverOrigin, this.endpoints);
    this.platformName = options.platform;
    this.timeoutMs = positiveMs("timeoutMs", options.timeoutMs ?? DEFAULT_TIMEOUT_MS);
    this.organizationTimeoutMs = positiveMs(
      "chatOrganizationTimeoutMs",
      options.chatOrganizationTimeoutMs ?? options.timeoutMs ?? DEFAULT_ORGANIZATION_TIMEOUT_MS,
    );
    this.fetch = options.fetch ?? ((url, request) => globalThis.fetch(url, request));
    this.upload = options.uploadTransport ?? uploadWithFetch;
    this.now = options.now ?? Date.now;
    this.#onSessionExpired = options.onAccountSessionExpired;
  }

  /** A picture goes in one piece: there is time for a line that sends 32 KB in a second. */
  pictureTimeoutMs({ contentBase64 }: AvatarInput): number {
    return this.timeoutMs + contentBase64.length / 32;
  }

  get platform(): ClientPlatform {
    return this.platformName ?? "web";
  }

  /** Grows with every end of a sign-in; an answer that returns under another generation is dropped. */
  get generation(): number {
    return this.#generation;
  }

  /** The live sign-in; without one, or past its expiry, the user has to sign in again. */
  requireSession(): SignInSession {
    const { session } = this;
    if (session && session.expiresAt > this.now()) return session;
    this.expireSession();
    throw new CoreError("AUTH_REQUIRED", "登录已过期，请重新登录。");
  }

  beginSession(
    sessionData: Pick<SignInSession, "accessToken" | "expiresAt" | "userId" | "openImUserId">,
    instanceId: string | undefined,
  ): void {
    const authority = Object.freeze({
      client: this.identity,
      generation: this.#generation,
      serverOrigin: this.serverOrigin,
      userId: sessionData.userId,
      instanceId,
    });
    this.session = { ...sessionData, authority, rejected: false, revocation: undefined };
  }

  /** The spared signal belongs to the request that saw the refusal: it ends with its own failure. */
  resetSession(spared?: AbortSignal): void {
    this.lacksBuiltinStickers = false;
    this.metricsReporter?.dispose();
    this.metricsReporter = undefined;
    this.#generation += 1;
    this.session = undefined;
    this.uploadTickets.clear();
    for (const handle of [...this.tracked]) {
      if (handle.signal !== spared) handle.abort();
    }
  }

  /** Ends the sign-in and hands its revocation capture, if one was made, to whoever shows the sign-in form. */
  expireSession(spared?: AbortSignal): void {
    const revocation = this.session?.revocation;
    this.resetSession(spared);
    if (revocation) this.#onSessionExpired?.(revocation);
  }

  assertGeneration(generation: number, staleText: string): void {
    if (generation !== this.#generation) throw new CoreError("STALE_SESSION", staleText);
  }
}

function positiveMs(name: string, value: number): number {
  if (!Number.isFinite(value) || value <= 0) throw new RangeError(`${name} must be positive`);
  return value;
}
