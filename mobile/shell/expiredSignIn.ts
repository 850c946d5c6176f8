import { CoreError } from "../../core/kernel/CoreError";
import type { User } from "../../core/kernel/signInRecords";
import type { SelectedServer } from "../ui/page/contracts";
import { removeLastTraces } from "./accountTraces";
import type { RootCore, RootOperation } from "./RootCore";

export const CLEANUP_UNCONFIRMED = "失效登录的本机清理未确认，请重试退出。（MOBILE-RELAY-05）";

const ASK_AGAIN_MS = 2000;

/**
 * Finds out that the sign-in of the account in use has ended. A device that slept may have missed it: then only
 * the messaging service refuses it, or a call fails because there is no sign-in any more.
 */
export class SignInWatch {
  readonly #core: RootCore;
  #wasRefused = false;
  #lastFailure: unknown;
  #inDoubt = false;
  #isAsking = false;

  constructor(core: RootCore) {
    this.#core = core;
  }

  /** The app was away: its sign-in may have ended meanwhile. */
  doubt(): void {
    this.#inDoubt = true;
    this.follow();
  }

  /** After every change of the root's state. */
  follow(): void {
    const core = this.#core;
    const { snapshot, failure, busy, selected, user } = core.state;
    const isRefused = snapshot?.phase === "auth-expired";
    if (isRefused && !this.#wasRefused) void forgetRefusedLogin(core);
    this.#wasRefused = isRefused;

    const lastFailure = [failure?.cause, snapshot?.error].find(isSignInMissing);
    if (lastFailure && lastFailure !== this.#lastFailure) this.#inDoubt = true;
    this.#lastFailure = lastFailure;

    if (busy) return;
    void handleExpiredSession(core);
    if (!this.#inDoubt) return;
    this.#inDoubt = false;
    if (!selected || !user) return;
    if (!isSignedIn(selected)) {
      void core.run((operation) => returnToExpiredAccount(core, selected, user, operation));
    } else if (isRefused) {
      void this.#ask(selected);
    }
  }

  /** The server that signed the person in has the last word; its refusal comes back as `expiredSession`. */
  async #ask(selected: SelectedServer): Promise<void> {
    // Whoever comes back to the app asks again.
    if (this.#isAsking || !this.#core.device.appState.isActive()) return;
    this.#isAsking = true;
    let hasAnswered = true;
    try {
      await selected.api.getAccountProfile();
    } catch {
      // The line is bad, or another call has heard the refusal first, without a word to the root.
      hasAnswered = false;
      if (isSignedIn(selected)) await new Promise((resolve) => setTimeout(resolve, ASK_AGAIN_MS));
    }
    this.#isAsking = false;
    if (!hasAnswered) this.doubt();
  }
}

function isSignInMissing(cause: unknown): boolean {
  return cause instanceof CoreError && cause.code === "AUTH_REQUIRED";
}

function isSignedIn({ api }: SelectedServer): boolean {
  try {
    api.captureSessionResumeTicket();
    return true;
  } catch {
    return false;
  }
}

/** The server has ended the sign-in of the account in use. */
async function handleExpiredSession(core: RootCore): Promise<void> {
  const { busy, selected, user, expiredSession: ended } = core.state;
  if (!ended || busy) return;
  core.change({ expiredSession: undefined });
  if (!selected || !user || ended !== selected.revocation) return;
  await core.run((operation) => returnToExpiredAccount(core, selected, user, operation));
}

/** Back to the form of the same server. Edits and joins of unknown outcome wait for the next sign-in. */
export async function returnToExpiredAccount(
  core: RootCore,
  selected: SelectedServer,
  user: User,
  operation: RootOperation,
): Promise<void> {
  core.acceptedPolicy = undefined;
  core.changeForm({
    registering: false,
    username: user.username,
    password: "",
    displayName: "",
    rememberAccount: core.selectedRecentServer?.rememberedUsername !== undefined,
  });
  core.change({
    expiredSelection: selected,
    keepSignedIn: false,
    remotePushSetting: undefined,
    policyReview: undefined,
    user: undefined,
  });
  try {
    await core.clearSavedLogin(operation.signal);
  } catch {
    if (core.isCurrent(operation)) {
      core.change({ notice: "本机保存的登录尚未确认清除，重新登录时会再试一次。" });
    }
  }
  await removeLastTraces(core, selected.revocation?.scope.scopeKey);
  if (!core.isCurrent(operation)) return;
  await selected.session.logout({
    preserveTextEditIntents: true,
    preserveGroupJoinIntents: true,
  });
}

/** The messaging service refuses the credentials: the saved sign-in goes, the signed-in app stays. */
async function forgetRefusedLogin(core: RootCore): Promise<void> {
  core.change({ keepSignedIn: false });
  await core.clearSavedLogin().catch(() => core.change({ notice: CLEANUP_UNCONFIRMED }));
}
