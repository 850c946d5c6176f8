import { CoreError } from "../../core/kernel/CoreError";
import { sameInputs } from "../../lib/InputSteps";
import type { RelaySyncInput } from "../notifications/relay/RelaySessionState";
import type { SelectedServer } from "../ui/page/contracts";
import { canAccessAccountSettings } from "./account/accountAccess";
import { removeAccountTraces } from "./accountTraces";
import type { RootCore } from "./RootCore";

/** What the root does in builds that have a notification relay. */

/** The sign-in that a page was drawn for. */
export interface RelayLogin {
  readonly selected: SelectedServer;
  readonly scopeKey: string | undefined;
  readonly generation: number;
}

/** Without the consent the sign-in is not kept on the device either. */
export async function setRelayConsent(
  core: RootCore,
  { selected, scopeKey, generation }: RelayLogin,
  consent: boolean,
): Promise<void> {
  const assertSameLogin = () => {
    const { snapshot } = selected.session;
    const isSame =
      core.state.selected?.api === selected.api &&
      core.state.selected.session === selected.session &&
      scopeKey !== undefined &&
      snapshot.scope?.scopeKey === scopeKey &&
      snapshot.generation === generation;
    if (!isSame) throw new CoreError("STALE_SESSION", "此通知设置所属登录已结束。");
  };
  assertSameLogin();
  if (!consent) {
    await core.clearSavedLogin();
    core.change({ keepSignedIn: false });
  }
  assertSameLogin();
  await core.relay?.session.setConsent(consent);
}

/** A tapped notification can't be followed with the present sign-in. The tap waits for the next one. */
export async function reauthenticateForNotification(core: RootCore): Promise<void> {
  const { selected } = core.state;
  if (!selected) return;
  await core.run(async (operation) => {
    const scopeKey = selected.revocation?.scope.scopeKey;
    // Only the person's own sign-out forgets edits and joins whose outcome is unknown.
    await selected.session.logout({
      preserveTextEditIntents: true,
      preserveGroupJoinIntents: true,
    });
    selected.api.clearSession();
    await removeAccountTraces(core, scopeKey);
    await core.clearSavedLogin(operation.signal);
    if (!core.isCurrent(operation)) return;
    core.changeForm({ registering: false, password: "" });
    core.change({
      keepSignedIn: false,
      remotePushSetting: undefined,
      user: undefined,
      notice: "登录已过期，请重新登录；登录后将继续打开刚才的通知。",
    });
  });
}

/** Tells the relay session, on every change, which account is to be bound. */
export class RelayTargetFollower {
  readonly #core: RootCore;
  #last: readonly unknown[] = [];

  constructor(core: RootCore) {
    this.#core = core;
  }

  follow(): void {
    const { relay } = this.#core;
    if (!relay) return;
    const target = relayTarget(this.#core);
    const { api, scope, generation, enabled } = target ?? {};
    const inputs = target ? [api, scope?.scopeKey, generation, enabled] : [];
    if (sameInputs(this.#last, inputs)) return;
    this.#last = inputs;
    relay.session.sync(target);
  }
}

function relayTarget({ state, resumedApi }: RootCore): RelaySyncInput | undefined {
  const { selected, user, snapshot, remotePushSetting: setting } = state;
  if (!selected || !user || !snapshot?.scope || !canAccessAccountSettings(snapshot)) {
    return undefined;
  }
  const { api } = selected;
  const { scope, generation, phase } = snapshot;
  const isOfLogin =
    setting?.api === api &&
    setting.scopeKey === scope.scopeKey &&
    setting.generation === generation;
  if (!isOfLogin || setting.enabled === undefined) return undefined;
  const enabled = phase !== "failed" && setting.enabled;
  return { api, scope, generation, enabled, resumeExistingBinding: resumedApi === api };
}
