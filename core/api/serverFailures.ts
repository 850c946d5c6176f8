import { CoreError } from "../kernel/CoreError";
import { REFUSAL_TEXTS, refusalTexts } from "../kernel/refusalTexts";
import type { ApiError } from "../kernel/signInRecords";

export function serverRefusal(status: number, error: ApiError | undefined): CoreError {
  const [text] =
    refusalTexts(error?.code) ??
    (status === 413 ? REFUSAL_TEXTS.PAYLOAD_TOO_LARGE : ["服务器请求失败，请根据提示重试。"]);
  return new CoreError("HTTP_ERROR", text, refusalDetails(status, error));
}

export function refusalDetails(status: number, error: ApiError | undefined) {
  return { status, serverCode: error?.code, requestId: error?.requestId };
}

/** The answers by which a server says that a sign-in is over. */
export function isSessionDenial(
  status: number | undefined,
  serverCode: string | undefined,
): boolean {
  return (
    (status === 401 && (serverCode === "AUTH_EXPIRED" || serverCode === "AUTH_REQUIRED")) ||
    (status === 403 && serverCode === "ACCOUNT_DISABLED")
  );
}

export function isSessionDenialFailure(failure: unknown): boolean {
  return (
    failure instanceof CoreError &&
    failure.code === "HTTP_ERROR" &&
    isSessionDenial(failure.status, failure.serverCode)
  );
}

/** True for the answer of a server that does not know the route. */
export function isMissingRoute(failure: unknown): boolean {
  return (
    failure instanceof CoreError && failure.status === 404 && failure.serverCode === "NOT_FOUND"
  );
}
