import type { SessionSnapshot } from "../../../core/session/state/SessionSnapshot";

const RETRYABLE_FAILURES = new Set(["REQUEST_TIMEOUT", "IM_FAILURE", "NETWORK_ERROR"]);
const CONNECTED_PHASES = new Set(["logging-in", "connecting", "syncing", "ready", "reconnecting"]);

type ShownSession = Pick<SessionSnapshot, "phase" | "scope" | "error">;

export function canRetryFailedChat({ phase, scope, error }: ShownSession): boolean {
  return phase === "failed" && scope !== undefined && RETRYABLE_FAILURES.has(error?.code ?? "");
}

export function canAccessAccountSettings(snapshot: ShownSession): boolean {
  const isConnected = snapshot.scope !== undefined && CONNECTED_PHASES.has(snapshot.phase);
  return isConnected || canRetryFailedChat(snapshot);
}
