import type { ApiClient, SessionRevocationCapture } from "../../core/api/contract";
import { isSessionRevocationCaptureFor } from "../../core/api/sessionRevocation";
import type { AccountScope } from "../../core/kernel/accountScope";
import {
  CoreError,
  isRegistrationPreparationFailure,
  isRegistrationResultUnknown,
} from "../../core/kernel/CoreError";
import { withDeadline } from "../../core/kernel/deadline";
import type { InstanceDescriptor } from "../../core/kernel/instance";
import type { AuthSession, User } from "../../core/kernel/signInRecords";
import type { SessionController } from "../../core/session/SessionController";
import type { SessionSnapshot } from "../../core/session/state/SessionSnapshot";
import type { RemotePushSession } from "../notifications/push/remotePushSession";
import type { SelectedServer } from "../ui/page/contracts";
import { canRetryFailedChat } from "./account/accountAccess";

const RELEASE_MS = 5000;

export interface SessionCleanupResult {
  readonly deviceConfirmed: boolean;
  readonly sessionConfirmed: boolean;
}

/** Releases the push device, then ends the server session. Never fails: what was not confirmed is false. */
export async function beginNativePushSessionCleanup(
  pushSession: RemotePushSession | undefined,
  api: ApiClient,
  scope: AccountScope | undefined,
  revocation: SessionRevocationCapture | undefined,
  cause: "logout" | "unmount",
): Promise<SessionCleanupResult> {
  const consume = pushSession?.captureSessionRevocationConsumer();
  const capture = revocationFor(api, scope, revocation, cause);
  if (capture && cause === "logout") pushSession?.armSessionRevocation(capture);

  const stopped = await withDeadline(async () => pushSession?.stop(), {
    timeoutMs: RELEASE_MS,
  }).catch(() => ({ confirmed: false }));
  const deviceConfirmed = stopped?.confirmed ?? true;
  if (!capture) return { deviceConfirmed, sessionConfirmed: false };
  try {
    const proof = await withDeadline((signal) => capture.revoke(signal), { timeoutMs: RELEASE_MS });
    consume?.(proof);
    return { deviceConfirmed, sessionConfirmed: true };
  } catch {
    return { deviceConfirmed, sessionConfirmed: false };
  }
}

function revocationFor(
  api: ApiClient,
  scope: AccountScope | undefined,
  given: SessionRevocationCapture | undefined,
  cause: "logout" | "unmount",
): SessionRevocationCapture | undefined {
  if (!scope) return undefined;
  try {
    const capture = given ?? (cause === "logout" ? api.captureSessionRevocation(scope) : undefined);
    return capture && isSessionRevocationCaptureFor(capture, api, scope) ? capture : undefined;
  } catch {
    // No live sign-in: nothing to revoke with.
    return undefined;
  }
}

/** The sign-in that is kept for the next launch. */
export type SavedLoginOwner = Pick<SelectedServer, "api" | "session">;

/** Whether a selection that goes away leaves its sign-in saved. */
export function retainNativeLoginOnUnmount(
  platform: string,
  selected: SavedLoginOwner,
  latest: SavedLoginOwner | undefined,
  saved: SavedLoginOwner | undefined,
): boolean {
  const isSelected = (other: SavedLoginOwner | undefined) =>
    other?.api === selected.api && other.session === selected.session;
  return (platform === "android" || platform === "ios") && isSelected(latest) && isSelected(saved);
}

export interface AuthenticationRequest {
  readonly registering: boolean;
  readonly registration: InstanceDescriptor["registration"];
  readonly credentials: {
    readonly username: string;
    readonly password: string;
    readonly displayName: string;
    readonly policyRevision?: number;
  };
  /** Only for a registration whose user name the server makes. */
  readonly requestId?: string | undefined;
  /** The same registration was sent before, and nobody knows what came of it. */
  readonly repeated?: boolean;
  readonly signal: AbortSignal;
}

export type AuthenticationOutcome =
  | { readonly kind: "authenticated"; readonly auth: AuthSession }
  | {
      readonly kind: "registration-closed" | "registration-pending" | "registration-unconfirmed";
      readonly cause: CoreError;
    };

/** Registrations that may still succeed are outcomes, so that the form stays as it is. */
export async function requestNativeAuthentication(
  api: Pick<ApiClient, "login" | "register">,
  { registering, registration, credentials, requestId, repeated, signal }: AuthenticationRequest,
): Promise<AuthenticationOutcome> {
  if (signal.aborted) throw new CoreError("REQUEST_CANCELLED", "操作已取消。");
  const { username, password, displayName, policyRevision } = credentials;
  if (!registering) {
    return { kind: "authenticated", auth: await api.login({ username, password }, signal) };
  }
  if (repeated && requestId === undefined) {
    // The account may be there by now, and nobody can register its name again.
    const auth = await api.login({ username, password }, signal).catch(unlessRefused);
    if (auth) return { kind: "authenticated", auth };
  }
  if (registration === "closed") {
    const cause = new CoreError("HTTP_ERROR", "此服务器已关闭注册。", {
      serverCode: "REGISTRATION_CLOSED",
    });
    return { kind: "registration-closed", cause };
  }
  const account = {
    password,
    displayName,
    ...(policyRevision !== undefined && { policyRevision }),
  };
  const input = requestId === undefined ? { ...account, username } : { ...account, requestId };
  try {
    return { kind: "authenticated", auth: await api.register(input, signal) };
  } catch (failure) {
    const kind = registrationOutcome(failure, requestId !== undefined);
    if (!kind) throw failure;
    return { kind, cause: failure as CoreError };
  }
}

function unlessRefused(failure: unknown): undefined {
  const isRefused =
    failure instanceof CoreError && failure.serverCode === "AUTH_INVALID_CREDENTIALS";
  if (!isRefused) throw failure;
}

function registrationOutcome(failure: unknown, isRepeatable: boolean) {
  if (!(failure instanceof CoreError)) return undefined;
  if (failure.serverCode === "REGISTRATION_CLOSED") return "registration-closed";
  if (failure.serverCode === "REGISTRATION_PENDING") return "registration-pending";
  if (isRepeatable && isRegistrationPreparationFailure(failure)) return "registration-pending";
  return isRegistrationResultUnknown(failure) ? "registration-unconfirmed" : undefined;
}

/** Connects again with fresh messaging credentials, as long as the session still shows that failure. */
export async function retryFailedNativeChat(
  api: ApiClient,
  instance: InstanceDescriptor,
  user: User,
  session: SessionController,
  snapshot: SessionSnapshot,
  signal: AbortSignal,
): Promise<"sign-in-required" | undefined> {
  const isCurrent = () => !signal.aborted && session.snapshot === snapshot;
  if (!canRetryFailedChat(snapshot) || !isCurrent()) return undefined;
  const switched = () => new CoreError("STALE_SESSION", "会话已切换。");

  const refresh = async () => {
    const ticket = api.captureSessionResumeTicket();
    const { scope } = snapshot;
    const belongs =
      ticket.userId === user.id &&
      ticket.instanceId === instance.instanceId &&
      ticket.serverOrigin === api.serverOrigin &&
      scope?.userId === ticket.userId &&
      scope.instanceId === ticket.instanceId &&
      scope.serverOrigin === ticket.serverOrigin;
    if (!belongs) throw switched();
    const im = await api.refreshImToken(signal);
    if (!isCurrent()) return undefined;
    if (api.captureSessionResumeTicket().accessToken !== ticket.accessToken) throw switched();
    return { accessToken: ticket.accessToken, expiresAt: ticket.expiresAt, user, im };
  };

  let auth: AuthSession | undefined;
  try {
    auth = await refresh();
  } catch (failure) {
    if (!isCurrent()) return undefined;
    if (failure instanceof CoreError && failure.code === "AUTH_REQUIRED") return "sign-in-required";
    throw failure;
  }
  if (auth) await session.connect({ serverOrigin: api.serverOrigin, instance, auth });
  return undefined;
}
