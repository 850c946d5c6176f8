import { CoreError } from "../../core/kernel/CoreError";
import type { NativeRelaySession } from "../notifications/relay/NativeRelaySession";
import type { SelectedServer } from "../ui/page/contracts";
import { removeAccountTraces } from "./accountTraces";
import {
  beginNativePushSessionCleanup,
  retainNativeLoginOnUnmount,
  type SessionCleanupResult,
} from "./loginCleanup";
import type { RootCore } from "./RootCore";
import { selectServer } from "./selection";
import { leaveInTab } from "./tabSignIn";

/** The person signs out, in every window. */
export async function logout(core: RootCore): Promise<void> {
  const { otherWindows, signOuts, log } = core.device;
  const notice = await leaveAccount(core, async (scopeKey) => {
    // Whoever is just being loaded finds the one, or hears the other.
    await signOuts?.add(scopeKey).catch(() => log("Sleeping tabs could not be told."));
    otherWindows.tell({ kind: "signed-out", scopeKey });
  });
  if (notice) core.change({ notice });
}

/** The person has signed out in another window of this browser. */
export function followSignOut(core: RootCore, scopeKey: string): void {
  const { user, selected, expiredSelection, restoring, resumeOutcome } = core.state;
  // The server may have told this window first, which then asks for the password.
  const isShown = user !== undefined || expiredSelection === selected;
  // How it went is told where the person signed out: a sign-in that both windows shared ends only once.
  if (isShown && selected?.revocation?.scope.scopeKey === scopeKey) void leaveAccount(core);
  const mayRestore = restoring || resumeOutcome === "retained";
  if (!mayRestore || core.restoringScopeKey !== scopeKey) return;
  core.restoringScopeKey = undefined;
  leaveInTab(core);
  core.device.tabStore?.clear();
  core.change({ resumeOutcome: undefined });
  // Otherwise it only waits, and somebody may be signing in to another account.
  if (!restoring) return;
  core.supersede();
  core.change({ restoring: undefined, busy: false });
}

/** Nothing on this device or on the server may go on for the account. Gives what could not be confirmed. */
export async function leaveAccount(
  core: RootCore,
  tellOthers: (scopeKey: string) => Promise<void> = async () => undefined,
): Promise<string | undefined> {
  const { selected, user, signingOut } = core.state;
  // Whatever else is running ends: a connection that does not come about must not hold a person.
  if (!selected || signingOut) return undefined;
  const { relay } = core;
  relay?.taps?.clear();
  const operation = core.beginOperation();
  try {
    await core.clearSavedLogin(operation.signal, selected.revocation?.scope);
  } catch {
    if (!core.isCurrent(operation)) return undefined;
    const cause = new CoreError("CLEANUP_FAILED", "会话清理失败，请重试退出。");
    core.change({ failure: { cause }, busy: false });
    return undefined;
  }
  if (!core.isCurrent(operation)) return undefined;

  const { api, session, revocation } = selected;
  const scopeKey = session.snapshot.scope?.scopeKey ?? revocation?.scope.scopeKey;
  if (user && scopeKey) void tellOthers(scopeKey);
  const { pushSession } = core.device;
  const relayRelease = releaseRelay(relay?.session);
  const release = beginNativePushSessionCleanup(
    pushSession,
    api,
    revocation?.scope,
    revocation,
    "logout",
  );
  core.changeForm({ password: "", registering: false });
  core.change({
    keepSignedIn: false,
    remotePushSetting: undefined,
    user: undefined,
    signingOut: true,
  });

  const hasLoggedOut = await session.logout().then(
    () => true,
    () => false,
  );
  await core.device
    .forgetUnsent(user?.openImUserId)
    .catch(() => core.device.log("What was never sent could not be removed."));
  await removeAccountTraces(core, scopeKey);
  const released = await release;
  const relayIsReleased = await relayRelease(released.sessionConfirmed);
  if (!core.isCurrent(operation)) return undefined;
  core.change({ busy: false, signingOut: false });
  if (!hasLoggedOut) {
    const error = "会话未完整退出，暂时无法切换服务器。请重试退出；仍失败时完全关闭应用后再打开。";
    core.change({ error });
    return undefined;
  }
  core.changeForm({ username: "", displayName: "", password: "" });
  selectServer(core, undefined);
  return releaseNotice(released, relayIsReleased);
}

/** Begins at once. What it gives ends the release, with the grants gone when the server session has ended. */
function releaseRelay(
  session: NativeRelaySession | undefined,
): (sessionConfirmed: boolean) => Promise<boolean> {
  if (!session) return async () => true;
  const forgetGrants = session.captureSessionRevocationConsumer();
  const release = session.stop().then((isClean) => isClean && session.retryCleanup());
  return async (sessionConfirmed) => {
    if (sessionConfirmed) forgetGrants();
    const isReleased = await release;
    return isReleased || (sessionConfirmed && session.retryCleanup());
  };
}

function releaseNotice(
  { deviceConfirmed, sessionConfirmed }: SessionCleanupResult,
  relayIsReleased: boolean,
): string {
  if (!sessionConfirmed) {
    return deviceConfirmed
      ? "本机已退出；服务器会话撤销未确认，原凭据将在过期后失效。"
      : "本机已退出；通知设备解绑和服务器会话撤销未确认，原绑定将在到期后失效。（MOBILE-PUSH-02）";
  }
  if (!deviceConfirmed) return "服务器已确认退出；通知设备解绑尚未确认。（MOBILE-PUSH-02）";
  return relayIsReleased
    ? ""
    : "本机已退出；旧通知转发解绑尚未确认，将在到期后失效。（MOBILE-RELAY-02）";
}

/** Lets go of a server that is no longer selected. Nobody waits: what fails is logged. */
export function releaseSelectedServer(core: RootCore, left: SelectedServer): void {
  const { pushSession, log } = core.device;
  const relay = core.relay?.session;
  const isKept = retainNativeLoginOnUnmount("android", left, core.state.selected, core.savedLogin);
  core.supersede();

  const reportDevice = () => log("MOBILE-PUSH-02: device cleanup was not confirmed.");
  if (isKept) {
    if (!relay?.detachForResume(left.api)) void relay?.stop();
    pushSession.stop().then(({ confirmed }) => confirmed || reportDevice(), reportDevice);
  } else {
    const { api, revocation } = left;
    const forgetGrants = relay?.captureSessionRevocationConsumer();
    void relay?.stop().then((isClean) => {
      if (!isClean) log("MOBILE-RELAY-02: device forwarding cleanup was not confirmed.");
    });
    void beginNativePushSessionCleanup(
      pushSession,
      api,
      revocation?.scope,
      revocation,
      "unmount",
    ).then(({ deviceConfirmed, sessionConfirmed }) => {
      if (revocation && sessionConfirmed) {
        forgetGrants?.();
        void relay?.retryCleanup();
      }
      if (!deviceConfirmed) reportDevice();
      if (revocation && !sessionConfirmed) {
        log("MOBILE-SESSION-02: server session revocation was not confirmed.");
      }
    });
  }
  // Only the person's own sign-out forgets edits and joins whose outcome is unknown.
  left.session
    .logout({ preserveTextEditIntents: true, preserveGroupJoinIntents: true })
    .catch(() => log("MOBILE-CLEANUP-FAILED: fully restart before reconnecting."));
}
