import type { ApiClient } from "../../core/api/contract";
import { createAccountScope } from "../../core/kernel/accountScope";
import { CoreError } from "../../core/kernel/CoreError";
import { withDeadline } from "../../core/kernel/deadline";
import type { User } from "../../core/kernel/signInRecords";
import type { SessionController } from "../../core/session/SessionController";
import type { SessionSnapshot } from "../../core/session/state/SessionSnapshot";
import { notificationNeedsLogin } from "../notifications/relay/notificationNeedsLogin";
import type { SelectedServer } from "../ui/page/contracts";
import { handleNativeSessionResumeFailure, type SavedLogin } from "./account/nativeSessionResume";
import { TAB_SIGN_IN } from "./account/tabEntries";
import { removeAbandonedPreviews, removeLastTraces } from "./accountTraces";
import { backOnSignIn } from "./discovery";
import { CLEANUP_UNCONFIRMED, returnToExpiredAccount } from "./expiredSignIn";
import { followKeptSignIn, saveSignIn } from "./keepSignedIn";
import { retryFailedNativeChat } from "./loginCleanup";
import { type RootCore, type RootOperation, SAVED_LOGIN_MS } from "./RootCore";
import { NO_MESSAGES } from "./RootState";
import { selectServer } from "./selection";
import { followTab, keepInTab, readFromTab } from "./tabSignIn";

/** The longest time that a restored sign-in has to open its connection before the app is drawn. */
const AHEAD_MS = 300;

/** Signs in with what the last run has saved. */
export async function restoreSavedLogin(core: RootCore): Promise<void> {
  const operation = core.supersede();
  core.change({ busy: true, ...NO_MESSAGES, resumeOutcome: undefined });
  const relay = await core.startRelay();
  const { backgroundOnly, tabStore } = core.device;
  if (backgroundOnly || relay || tabStore) await restore(core, operation);
  if (!core.isCurrent(operation)) return;
  core.change({ restoring: undefined, busy: false });
  void removeAbandonedPreviews(core);
}

/** After a restore that could not be confirmed. */
export async function retrySavedLogin(core: RootCore): Promise<void> {
  // The form of a server may stand open by now.
  if (core.state.resumeOutcome === "retained") backOnSignIn(core);
  if (core.canUseServerPicker() && !core.state.pendingChange) await restoreSavedLogin(core);
}

async function restore(core: RootCore, operation: RootOperation): Promise<void> {
  const { relayCleanup, allowInsecureHttp } = core.device;
  let found: FoundLogin | undefined;
  let api: ApiClient | undefined;
  try {
    // Nobody waits for a relay, which may not answer.
    void relayCleanup?.retry().then((isClean) => {
      if (isClean || !core.isCurrent(operation)) return;
      core.change({ notice: "旧通知转发解绑尚未确认，将在到期后失效。（MOBILE-RELAY-02）" });
    });
    found = await findLogin(core, operation);
    if (!core.isCurrent(operation)) return;
    if (!found) {
      void core.relay?.session.retryCleanup();
      return;
    }
    const { saved, isKept } = found;
    const { serverOrigin } = savedIdentity(saved);
    if (!allowInsecureHttp && serverOrigin.startsWith("http:")) {
      core.change({ savedServerUsesHttp: true });
      return;
    }
    core.change({ restoring: "found" });
    const scope = createAccountScope(savedIdentity(saved), { allowInsecureHttp });
    core.restoringScopeKey = scope.scopeKey;
    if (isKept && !(await mayRestore(core, operation, scope.scopeKey))) return;
    api = await core.createApi(serverOrigin, allowInsecureHttp);
    if (saved.kind === "expired") {
      throw new CoreError("AUTH_REQUIRED", "保存的登录已过期，请重新登录。");
    }
    core.pageSignIn = isKept ? undefined : { api, ticket: saved.ticket };
    const { instance, auth } = await api.restoreSession(saved.ticket, operation.signal);
    const session = await core.device.createSession(api, allowInsecureHttp);
    if (!core.isCurrent(operation)) {
      api.clearSession();
      return;
    }
    // Drawing the app would hold up the first steps of the connection.
    const connected = session.connect({ serverOrigin: api.serverOrigin, instance, auth });
    connected.catch(() => undefined);
    core.savedLogin = isKept ? { api, session } : undefined;
    await Promise.all([firstSteps(session), keepInTab(core, api)]);
    if (!core.isCurrent(operation)) {
      api.clearSession();
      followTab(core);
      await leaveUnseen(core, session);
      return;
    }
    const revocation = api.captureSessionRevocation(scope);
    core.resumedApi = api;
    core.restoringScopeKey = undefined;
    selectServer(core, { api, instance, session, revocation });
    core.changeForm({ password: "" });
    const restored = { user: auth.user, restoring: undefined };
    core.change({ ...restored, keepSignedIn: isKept, remotePushSetting: undefined });
    // Another window may have changed its mind meanwhile.
    void followKeptSignIn(core);
    if (isKept && auth.expiresAt > saved.ticket.expiresAt) {
      // The server lets it last longer by now. What can't be saved is tried with the next launch.
      saveSignIn(core, api).catch(() => undefined);
    }
    // The sign-in holds; a connection that fails is a matter of the signed-in app.
    await connected.catch((cause: unknown) => {
      if (core.isCurrent(operation)) core.change({ failure: { cause } });
    });
  } catch (failure) {
    api?.clearSession();
    const isRefused = failure instanceof CoreError && failure.code === "AUTH_REQUIRED";
    const isTabRefused = isRefused && found?.isKept === false;
    if (isTabRefused) core.device.tabStore?.remove(TAB_SIGN_IN);
    // Now the one that the device keeps has its turn.
    if (isTabRefused && (await keepsSignIn(core))) await restore(core, operation);
    else await endFailedRestore(core, operation, failure, found?.saved, api);
  }
}

interface FoundLogin {
  readonly saved: SavedLogin;
  /** The device keeps it for every window, not only for the next page in this one. */
  readonly isKept: boolean;
}

/** The sign-in of a browser's tab goes before the one that the device keeps. */
async function findLogin(
  core: RootCore,
  { signal }: RootOperation,
): Promise<FoundLogin | undefined> {
  const { sessionResume } = core.device;
  const read = () => sessionResume.readForLaunch("android");
  const reading = withDeadline(read, { signal, timeoutMs: SAVED_LOGIN_MS });
  reading.catch(() => undefined);
  const ticket = await readFromTab(core);
  if (!ticket) {
    const saved = await reading;
    return saved && { saved, isKept: true };
  }
  const kept = await reading.catch(() => undefined);
  const isKept = kept?.kind === "active" && kept.ticket.accessToken === ticket.accessToken;
  if (!isKept) sessionResume.leaveToOthers();
  return { saved: { kind: "active", ticket }, isKept };
}

async function keepsSignIn({ device }: RootCore): Promise<boolean> {
  return (await device.sessionResume.read("android").catch(() => undefined)) !== undefined;
}

/** Until the connection is on its way, or takes its time. */
async function firstSteps(session: SessionController): Promise<void> {
  let unsubscribe = () => {};
  await new Promise<void>((resolve) => {
    setTimeout(resolve, AHEAD_MS);
    unsubscribe = session.subscribe(({ phase }) => {
      if (phase !== "logging-in") resolve();
    });
  });
  unsubscribe();
}

/** Nobody waits for the restored sign-in any more. Edits and joins of unknown outcome wait for the next one. */
async function leaveUnseen({ device }: RootCore, session: SessionController): Promise<void> {
  await session
    .logout({ preserveTextEditIntents: true, preserveGroupJoinIntents: true })
    .catch(() => device.log("MOBILE-CLEANUP-FAILED: fully restart before reconnecting."));
}

/** With a relay, a sign-in is kept only for an account that has consented to it. */
async function mayRestore(
  core: RootCore,
  operation: RootOperation,
  scopeKey: string,
): Promise<boolean> {
  const { relay } = core;
  if (core.device.backgroundOnly || !relay) return core.isCurrent(operation);
  const consent = await relay.consent(scopeKey);
  if (!core.isCurrent(operation)) return false;
  if (consent !== false) return true;
  await core.clearSavedLogin();
  if (core.isCurrent(operation)) void relay.session.retryCleanup();
  return false;
}

async function endFailedRestore(
  core: RootCore,
  operation: RootOperation,
  failure: unknown,
  saved: SavedLogin | undefined,
  api: ApiClient | undefined,
): Promise<void> {
  const isCurrent = () => core.isCurrent(operation);
  const outcome = await handleNativeSessionResumeFailure(failure, isCurrent, core.clearSavedLogin);
  if (outcome === "superseded") return;
  if (outcome === "cleanup-failed") {
    core.change({ notice: CLEANUP_UNCONFIRMED });
    return;
  }
  if (outcome === "cleared") {
    void core.relay?.session.retryCleanup();
    const { allowInsecureHttp } = core.device;
    const scope = saved && createAccountScope(savedIdentity(saved), { allowInsecureHttp });
    void removeLastTraces(core, scope?.scopeKey);
  }
  const isGone = outcome === "cleared" && notificationNeedsLogin(failure);
  const selected =
    isGone && saved && api ? await sameServer(core, operation, saved, api) : undefined;
  if (!isCurrent()) return;
  core.change({
    keepSignedIn: false,
    user: undefined,
    resumeOutcome: outcome,
    expiredSelection: selected,
  });
  selectServer(core, selected);
  if (selected) core.changeForm(core.openedForm());
}

/** The server of the lost sign-in, when it still is the same one: its form is shown at once. */
async function sameServer(
  core: RootCore,
  { signal }: RootOperation,
  saved: SavedLogin,
  api: ApiClient,
): Promise<SelectedServer | undefined> {
  try {
    const instance = await api.discover(signal);
    const { serverOrigin, instanceId } = savedIdentity(saved);
    if (instance.instanceId !== instanceId || api.serverOrigin !== serverOrigin) return undefined;
    const session = await core.device.createSession(api, core.device.allowInsecureHttp);
    return { api, instance, session };
  } catch {
    // Away or another one by now: the person chooses a server.
    return undefined;
  }
}

const savedIdentity = (saved: SavedLogin) => (saved.kind === "active" ? saved.ticket : saved);

/** Fails with the failure of the attempt, which the signed-in app shows. */
export async function retryChat(
  core: RootCore,
  selected: SelectedServer,
  user: User,
  snapshot: SessionSnapshot,
): Promise<void> {
  if (core.state.busy) return;
  const operation = core.beginOperation();
  const { api, instance, session } = selected;
  try {
    const result = await retryFailedNativeChat(
      api,
      instance,
      user,
      session,
      snapshot,
      operation.signal,
    );
    const isWanted = core.isCurrent(operation) && session.snapshot === snapshot;
    if (result === "sign-in-required" && isWanted) {
      await returnToExpiredAccount(core, selected, user, operation);
    }
  } finally {
    if (core.isCurrent(operation)) core.change({ busy: false });
  }
}
