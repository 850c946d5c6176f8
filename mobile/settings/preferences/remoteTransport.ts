import type { SessionSnapshot } from "../../../core/session/state/SessionSnapshot";
import type { NativeRelayView } from "../../ui/page/notificationRelay";

type SignIn = Pick<SessionSnapshot, "scope" | "generation">;

/** Whether the relay forwards messages for this very sign-in. */
export function hasCurrentRemoteBinding(
  { scope, generation }: SignIn,
  view: NativeRelayView | undefined,
): boolean {
  const authorization = view?.authorization;
  return (
    view?.phase === "registered" &&
    view.consent === true &&
    authorization !== undefined &&
    authorization.scopeKey === scope?.scopeKey &&
    authorization.generation === generation
  );
}

/** Whether pushed messages are known to reach this phone now. */
export function usesHealthyRemoteTransport(
  signIn: SignIn,
  view: NativeRelayView | undefined,
  now: number = Date.now(),
): boolean {
  if (!view || !hasCurrentRemoteBinding(signIn, view)) return false;
  const { provider, fcmHealth } = view;
  if (provider === "apns" || provider === "jpush") return true;
  return fcmHealth?.phase === "available" && (fcmHealth.verifiedUntilMs ?? 0) > now;
}
