import { createAccountScope } from "../kernel/accountScope";
import { CoreError, toCoreError } from "../kernel/CoreError";
import { withDeadline } from "../kernel/deadline";
import {
  type InstanceDescriptor,
  parseInstanceDescriptor,
  supportsGroupMedia,
} from "../kernel/instance";
import { REFUSAL_TEXTS } from "../kernel/refusalTexts";
import type { SessionLease } from "../kernel/SessionScope";
import { type AuthSession, AuthSessionSchema } from "../kernel/signInRecords";
import { ConnectionWatcher } from "./ConnectionWatcher";
import { detach, EMPTY_SESSION, endSession } from "./connectionEnd";
import { clearGroupJoinIntents, restoreGroupJoins } from "./groups/groupJoins";
import { SdkInitialSyncTimer, SessionRecoveryTimer } from "./state/connectionTimers";
import type { SessionCore } from "./state/SessionCore";
import type { ConnectInput, LogoutOptions } from "./state/SessionSnapshot";
import { clearTextEditJournals, restoreTextEdits } from "./textEditRestore";

/** Takes the session over at once; the login itself waits for earlier connects and logouts. */
export async function connect(core: SessionCore, input: ConnectInput): Promise<void> {
  const instance = parseInstanceDescriptor(input.instance, core.options);
  const auth = AuthSessionSchema.parse(input.auth);
  if (auth.expiresAt <= Date.now()) {
    throw new CoreError("AUTH_REQUIRED", REFUSAL_TEXTS.AUTH_EXPIRED[0]);
  }
  const { instanceId } = instance;
  const scope = createAccountScope(
    { serverOrigin: input.serverOrigin, instanceId, userId: auth.user.id },
    core.options,
  );

  const lease = core.scope.begin(scope);
  core.lease = lease;
  core.ownOpenImUserId = auth.im.userId;
  detach(core);
  readCapabilities(core, instance, scope.scopeKey);
  core.groupHistory.bind(instanceId);
  core.publish({ ...EMPTY_SESSION, phase: "logging-in", generation: lease.generation, scope });
  return core.connectQueue.run(() => logIn(core, lease, instance, auth));
}

function readCapabilities(core: SessionCore, instance: InstanceDescriptor, scopeKey: string): void {
  const { connection } = core;
  const { capabilities } = instance;
  connection.admissionSupported = capabilities?.groupAdmissionProtocol === 1;
  connection.groupMentionsSupported = capabilities?.groupMentionsProtocol === 1;
  connection.groupMediaSupported = supportsGroupMedia(instance);
  connection.groupAvatarSupported =
    capabilities?.groupAvatarProtocol === 1 && connection.groupMediaSupported;
  connection.permanentMemberMuteAllowed = capabilities?.allowPermanentMemberMute !== false;
  if (capabilities?.clientMetricsProtocol !== 1) return;
  try {
    connection.metrics = core.options.captureMetrics?.(scopeKey);
  } catch {
    // Without a reporter nothing is measured.
  }
}

async function logIn(
  core: SessionCore,
  lease: SessionLease,
  instance: InstanceDescriptor,
  auth: AuthSession,
): Promise<void> {
  core.scope.assertCurrent(lease);
  await prepareLogin(core, lease, () => cleanSdk(core));
  await prepareLogin(core, lease, () => restoreTextEdits(core, lease));
  await prepareLogin(core, lease, () => restoreGroupJoins(core, lease));

  const { connection } = core;
  connection.sdkInitialSyncTimer = new SdkInitialSyncTimer(core.options.monotonicNow);
  connection.sessionRecoveryTimer = new SessionRecoveryTimer(core.options.monotonicNow);
  core.publish();
  core.scope.assertCurrent(lease);

  const watcher = new ConnectionWatcher(core, lease);
  try {
    connection.unsubscribeIm = core.im.subscribe(core.scope.guard(lease, watcher.handle));
    core.hasSdkSession = true;
    const { capabilities } = instance;
    const request = {
      scope: lease.scope,
      im: auth.im,
      endpoints: instance.im,
      ...(capabilities && { capabilities }),
      signal: lease.signal,
    };
    await withDeadline(() => core.im.login(request), {
      timeoutMs: core.timeoutMs,
      signal: lease.signal,
    });
    core.scope.assertCurrent(lease);
    watcher.loginResolved();
  } catch (failure) {
    const error = toCoreError(failure);
    if (core.scope.isCurrent(lease)) endSession(core, "failed", error);
    throw error;
  }
}

/** A step before the login: its failure stops the connect, and the next one starts over. */
async function prepareLogin(
  core: SessionCore,
  lease: SessionLease,
  step: () => Promise<void>,
): Promise<void> {
  try {
    await step();
  } catch (failure) {
    const error = toCoreError(failure);
    if (core.scope.isCurrent(lease)) {
      core.publish({ phase: error.code === "CLEANUP_FAILED" ? "cleanup-failed" : "failed", error });
    }
    throw error;
  }
  core.scope.assertCurrent(lease);
}

/** Ends a session that the messaging client may still hold; it is tried again until it succeeds. */
async function cleanSdk(core: SessionCore): Promise<void> {
  if (!core.hasSdkSession) return;
  try {
    await withDeadline(() => core.im.logout(), { timeoutMs: core.cleanupTimeoutMs });
  } catch {
    throw new CoreError("CLEANUP_FAILED", "会话清理失败，请重试退出。");
  }
  core.hasSdkSession = false;
}

export async function logout(core: SessionCore, options: LogoutOptions): Promise<void> {
  // A session that ended by itself has no lease left, but its account still has its journals.
  const scope = core.lease?.scope ?? core.current.scope;
  if (scope && core.options.textEditJournal && !options.preserveTextEditIntents) {
    core.textEditCleanupScopes.set(scope.scopeKey, { scope });
  }
  if (scope && core.options.groupJoinJournal && !options.preserveGroupJoinIntents) {
    core.groupJoinCleanupScopes.set(scope.scopeKey, { scope });
  }
  core.scope.invalidate();
  const { generation } = core.scope;
  core.lease = undefined;
  core.ownOpenImUserId = undefined;
  detach(core);
  core.publish({ ...EMPTY_SESSION, phase: "logging-out", generation });

  const journals = Promise.all([clearTextEditJournals(core), clearGroupJoinIntents(core)]);
  // Looked at below, after the messaging client; until then a failure is not unhandled.
  journals.catch(() => {});
  return core.connectQueue.run(async () => {
    try {
      await cleanSdk(core);
      await journals;
      if (core.scope.generation === generation) {
        core.publish({ phase: "signed-out", scope: undefined });
      }
    } catch (failure) {
      const error = toCoreError(failure, "CLEANUP_FAILED");
      if (core.scope.generation === generation) core.publish({ phase: "cleanup-failed", error });
      throw error;
    }
  });
}

const RECOVERABLE_PHASES = new Set(["ready", "reconnecting", "syncing"]);

/** Asks the messaging client to reconnect now. Callers of one interruption share one request. */
export function recoverConnection(core: SessionCore): Promise<void> {
  const { lease, connection } = core;
  const { phase, recoveryRevision } = core.current;
  if (!lease || lease !== connection.readyLease || !RECOVERABLE_PHASES.has(phase)) {
    return Promise.reject(new CoreError("IM_NOT_READY", "首次连接和同步完成后才能恢复当前会话。"));
  }
  const pending = connection.pendingRecovery;
  if (pending?.revision === recoveryRevision) return pending.task;
  if (pending) return recoverAfter(core, lease, pending.completion);
  return startRecovery(core, lease, recoveryRevision);
}

/** An older request still runs: it may bring the connection back by itself. */
async function recoverAfter(
  core: SessionCore,
  lease: SessionLease,
  earlier: Promise<void>,
): Promise<void> {
  const { recoveryRevision } = core.current;
  await core.run(lease, () => earlier.catch(() => {}));
  if (core.current.recoveryRevision > recoveryRevision) return;
  await recoverConnection(core);
}

function startRecovery(core: SessionCore, lease: SessionLease, revision: number): Promise<void> {
  const { connection } = core;
  const request = async () => {
    await null;
    core.scope.assertCurrent(lease);
    const result: unknown = await core.im.recoverConnection();
    if (result !== undefined) {
      throw new CoreError("INVALID_RESPONSE", "恢复连接请求的确认格式不正确。");
    }
    core.scope.assertCurrent(lease);
  };
  const completion = request();
  const task = core.wait(lease, completion).catch((failure: unknown) => {
    throw toCoreError(failure);
  });
  const pending = { lease, revision, completion, task };
  connection.pendingRecovery = pending;
  const forget = () => {
    if (connection.pendingRecovery === pending) connection.pendingRecovery = undefined;
  };
  completion.then(forget, forget);
  return task;
}
