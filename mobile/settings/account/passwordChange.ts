import type { ApiClient } from "../../../core/api/contract";
import { CoreError } from "../../../core/kernel/CoreError";

const MIN_LENGTH = 8;
export const MAX_PASSWORD_LENGTH = 128;
export const PASSWORD_RULE = "8–128 个字符";

export function isPasswordChangeReady(current: string, wanted: string, again: string): boolean {
  return (
    current.length >= MIN_LENGTH &&
    wanted.length >= MIN_LENGTH &&
    wanted.length <= MAX_PASSWORD_LENGTH &&
    wanted !== current &&
    wanted === again
  );
}

/** The server said no: the password is as it was. */
export function isPasswordRefusal(failure: unknown): boolean {
  return (
    failure instanceof CoreError &&
    failure.code === "HTTP_ERROR" &&
    failure.status !== undefined &&
    failure.status < 500
  );
}

type SignedInApi = Pick<ApiClient, "captureSessionResumeTicket">;

/**
 * Sign-ins whose password may have changed without a sure answer. Kept outside the page, so that leaving it while the
 * request is on its way does not hide that.
 */
const unconfirmed = new WeakMap<SignedInApi, string>();

export function markPasswordUnconfirmed(api: SignedInApi): void {
  const signIn = signInOf(api);
  if (signIn !== undefined) unconfirmed.set(api, signIn);
}

export function isPasswordUnconfirmed(api: SignedInApi): boolean {
  const marked = unconfirmed.get(api);
  return marked !== undefined && marked === signInOf(api);
}

function signInOf(api: SignedInApi): string | undefined {
  try {
    return api.captureSessionResumeTicket().accessToken;
  } catch {
    // Nobody is signed in any more.
    return undefined;
  }
}
