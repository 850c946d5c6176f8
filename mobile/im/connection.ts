import { withDeadline } from "../../core/kernel/deadline";
import { LoginStatus } from "../../core/openim/library/values";
import { refusedOutcome } from "../../core/openim/wireChecks";
import { type AdapterCore, NATIVE_CALL_TIMEOUT_MS } from "./state/AdapterCore";
import { LoginKnowledge } from "./state/LoginKnowledge";

/** Asks the library to look at its connection now. Progress follows as events. */
export async function recoverConnection(core: AdapterCore): Promise<void> {
  const { sdk, generation } = core.requireSession();
  await core.connectionRecovery.request(async () => {
    core.assertCurrent(generation);
    try {
      const answer = await core.nativeCall(() => sdk.networkStatusChanged());
      core.assertCurrent(generation);
      if (refusedOutcome(answer)) throw new Error("networkStatusChanged refused");
    } catch {
      core.assertCurrent(generation);
      throw new Error("恢复连接请求失败，请重试。");
    }
  });
}

export async function logout(core: AdapterCore): Promise<void> {
  core.authority?.dispose();
  core.teardown ??= endSession(core).finally(() => {
    core.teardown = undefined;
  });
  return core.teardown;
}

/** Ends the session completely, or leaves the adapter closed until a later logout succeeds. */
async function endSession(core: AdapterCore): Promise<void> {
  forgetSession(core);
  try {
    await withDeadline(() => Promise.allSettled([...core.pending]), {
      timeoutMs: NATIVE_CALL_TIMEOUT_MS,
    });
    await closeLibrary(core);
  } catch {
    throw new Error("通讯会话未能完整退出。已封锁切服；请重试退出，仍失败时完全关闭应用后再打开。");
  }
  core.scope = undefined;
  core.imUserId = undefined;
  core.signal = undefined;
  core.cleanupRequired = false;
  core.releaseLibrary();
}

/** From here on nothing of the old session is applied any more. */
function forgetSession(core: AdapterCore): void {
  core.generation += 1;
  core.known = new LoginKnowledge();
  core.incoming.clear();
  core.liveReception.reset();
  core.background.reset();
  // These have timers.
  core.gaps.reset();
  core.openBoundaries.clear();
  core.openQuotes.clear();
  core.conversationActionsAbort.abort();
  core.groupConfirmationAbort.abort();
  core.admissionSession = undefined;
  core.connectionRecovery.stop();
  core.cleanupRequired = true;
  for (const remove of core.removers.splice(0)) remove();

  core.authority = undefined;
}

async function closeLibrary(core: AdapterCore): Promise<void> {
  const { library } = core;
  if (!library) return;
  if (core.loginStarted) {
    const status = await core.nativeCall(() => library.getLoginStatus());
    if (status !== LoginStatus.Logout) await core.nativeCall(() => library.logout());
    core.loginStarted = false;
  }
  if (core.initialized) {
    await core.nativeCall(() => library.unInitSDK());
    core.initialized = false;
  }
}
