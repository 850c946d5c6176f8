import type { OpenImLibrary } from "../../core/openim/library/library";
import { LogLevel } from "../../core/openim/library/values";
import type { ImLoginRequest } from "../../core/session/state/ImClient";
import { createAuthority } from "./authority";
import { recoverConnection } from "./connection";
import { bindLibraryEvents } from "./libraryEvents";
import type { AdapterCore } from "./state/AdapterCore";
import { prepareScopeDirectory } from "./state/accountDirectory";

/** Signs the library in. Connection and sync follow as events. */
export async function login(core: AdapterCore, request: ImLoginRequest): Promise<void> {
  assertCanLogin(core, request);
  const generation = beginSession(core, request);

  const library = await core.openLibrary();
  core.assertCurrent(generation);
  core.claimLibrary(library);
  const { files, sha256Hex } = core.device;
  const directory = await prepareScopeDirectory(request.scope, files, sha256Hex);
  core.assertCurrent(generation);

  core.initialized = true;
  await core.nativeCall(() =>
    library.initSDK({
      apiAddr: request.endpoints.apiUrl,
      wsAddr: request.endpoints.wsUrl,
      dataDir: directory,
      logFilePath: directory,
      logLevel: LogLevel.Error,
      isLogStandardOutput: false,
    }),
  );
  core.assertCurrent(generation);
  bindLibraryEvents(core);
  recoverInForeground(core, library, generation);
  followNetwork(core, library);
  followAlarm(core, library);

  core.loginStarted = true;
  const { userId, token } = request.im;
  await core.nativeCall(() => library.login({ userID: userId, token }));
  core.assertCurrent(generation);
  core.authority?.start();
}

function assertCanLogin(core: AdapterCore, { im, signal }: ImLoginRequest): void {
  if (!isStorableId(im.userId)) throw new Error("服务器返回的通讯账号标识不适合本机存储。");
  if (core.scope || core.initialized || core.cleanupRequired || core.teardown) {
    throw new Error("旧通讯会话尚未完整退出，已阻止登录其他账号。");
  }
  if (core.isLibraryTaken) throw new Error("另一通讯会话仍占用原生模块，请先完全退出。");
  if (signal.aborted) throw new Error("登录已取消。");
}

/** The library names files after the account, so an id must not lead anywhere else. */
function isStorableId(id: string): boolean {
  const hasLength = id.length >= 1 && id.length <= 256;
  return hasLength && id !== "." && id !== ".." && !/[/\\\u0000-\u001f\u007f]/.test(id);
}

function beginSession(core: AdapterCore, request: ImLoginRequest): number {
  const { scope, im, signal } = request;
  core.scope = scope;
  core.admissionSession = request;
  core.imUserId = im.userId;
  core.signal = signal;
  core.conversationActionsAbort = new AbortController();
  core.groupConfirmationAbort = new AbortController();
  core.generation += 1;
  const { generation, groupConfirmationAbort } = core;

  const authority = createAuthority(core, request, () => core.assertCurrent(generation));
  core.authority = authority;
  onAbort(core, signal, () => authority.dispose());
  onAbort(core, signal, () => groupConfirmationAbort.abort());
  const { appState } = core.device;
  if (authority.enabled && appState) {
    core.removers.push(appState.subscribe((active) => active && authority.notice()));
  }
  core.connectionRecovery.begin(signal);
  return generation;
}

function onAbort(core: AdapterCore, signal: AbortSignal, react: () => void): void {
  signal.addEventListener("abort", react, { once: true });
  core.removers.push(() => signal.removeEventListener("abort", react));
}

/** A phone may lose its connection while the app is away without the library noticing. */
function recoverInForeground(core: AdapterCore, library: OpenImLibrary, generation: number): void {
  const { appState } = core.device;
  if (!appState) return;
  let wasActive = appState.isActive();
  core.removers.push(
    appState.subscribe((active) => {
      const returned = active && !wasActive;
      wasActive = active;
      if (returned) tellOfBackground(core, library, false);
      if (!returned || !core.known.hasCompletedSync || !core.isCurrent(generation)) return;
      // The library goes on trying by itself when this one request fails.
      if (core.connectionRecovery.needsRecovery) recoverConnection(core).catch(() => undefined);
      else checkConnection(core, library);
    }),
  );
}

/** The device's own word counts at once: a socket notices a lost network only after a while. */
function followNetwork(core: AdapterCore, library: OpenImLibrary): void {
  const { network } = core.device;
  const stop = network?.subscribe((isConnected) => checkConnection(core, library, isConnected));
  if (stop) core.removers.push(stop);
}

/** From the first alarm out of the person's sight the connection rests with the phone. */
function followAlarm(core: AdapterCore, library: OpenImLibrary): void {
  const { onAlarm, appState } = core.device;
  const stop = onAlarm?.(() => {
    tellOfBackground(core, library, appState?.isActive() === false);
    checkConnection(core, library);
  });
  if (stop) core.removers.push(stop);
}

function tellOfBackground(core: AdapterCore, library: OpenImLibrary, isInBackground: boolean) {
  core.nativeMutation(() => library.setAppBackgroundStatus(isInBackground)).catch(() => undefined);
}

/** What the library finds follows as events; it goes on looking by itself. */
function checkConnection(core: AdapterCore, library: OpenImLibrary, isConnected = true): void {
  core.nativeMutation(() => library.networkStatusChanged(!isConnected)).catch(() => undefined);
}
