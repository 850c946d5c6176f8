import { CoreError } from "../../../core/kernel/CoreError";

/** Whether a failure says that the person has to sign in again. */
export function notificationNeedsLogin(error: unknown): boolean {
  if (!(error instanceof CoreError)) return false;
  const { code, status } = error;
  return (
    code === "AUTH_REQUIRED" ||
    code === "STALE_SESSION" ||
    (code === "HTTP_ERROR" && status === 401)
  );
}
