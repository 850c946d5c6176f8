import { jsonKey } from "../../lib/jsonKey";
import type { NativeRemotePushSyncInput } from "../notifications/push/remotePushSession";
import type { RootCore } from "./RootCore";
import type { RemotePushSetting } from "./RootState";

const ENDED_PHASES = new Set(["auth-expired", "failed", "logging-out", "cleanup-failed"]);

/** The signed-in app reports whether the account wants notifications. */
export function updateRemotePushEnabled(core: RootCore, enabled: boolean | undefined): void {
  const { selected, snapshot } = core.state;
  if (!selected || !snapshot?.scope) return;
  const { scope, generation } = snapshot;
  const setting = { api: selected.api, scopeKey: scope.scopeKey, generation, enabled };
  if (!isSameSetting(core.state.remotePushSetting, setting)) {
    core.change({ remotePushSetting: setting });
  }
}

/** Tells the push session, on every change, which account this device may be registered for. */
export class PushTargetFollower {
  readonly #core: RootCore;
  #key = "";

  constructor(core: RootCore) {
    this.#core = core;
  }

  follow(): void {
    const target = pushTarget(this.#core);
    const key = target ? jsonKey(target.scope.scopeKey, target.generation, target.enabled) : "";
    if (key === this.#key) return;
    this.#key = key;
    this.#core.device.pushSession.sync(target);
  }
}

function pushTarget({ state }: RootCore): NativeRemotePushSyncInput | undefined {
  const { selected, user, snapshot, remotePushSetting } = state;
  if (!selected || !user || !snapshot?.scope || ENDED_PHASES.has(snapshot.phase)) return undefined;
  const { api } = selected;
  const { scope, generation } = snapshot;
  const wanted = { api, scopeKey: scope.scopeKey, generation, enabled: true };
  return { api, scope, generation, enabled: isSameSetting(remotePushSetting, wanted) };
}

function isSameSetting(one: RemotePushSetting | undefined, other: RemotePushSetting): boolean {
  return (["api", "scopeKey", "generation", "enabled"] as const).every(
    (field) => one?.[field] === other[field],
  );
}
