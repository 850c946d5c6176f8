import type { ApiClient } from "../../core/api/contract";
import { type InstanceDescriptor, parseServerAddressInput } from "../../core/kernel/instance";
import {
  changedRecentServerIdentity,
  createRecentServer,
  type RecentServer,
} from "../../core/kernel/recentServers";
import type { SelectedServer } from "../ui/page/contracts";
import type { RootCore, RootOperation } from "./RootCore";
import { EMPTY_FORM, NO_MESSAGES } from "./RootState";
import { selectServer } from "./selection";

/** A server that has answered and that the person may enter. */
export interface ServerCandidate {
  readonly api: ApiClient;
  readonly instance: InstanceDescriptor;
  readonly recent: RecentServer;
  readonly allowInsecureHttp: boolean;
}

export interface PendingServerChange extends ServerCandidate {
  /** What the same address was when it was last entered. */
  readonly previous: RecentServer;
  /** Any operation after this one makes the question stale. */
  readonly operation: RootOperation;
}

/** Reads what the server at the typed address says about itself, and enters it. */
export async function discover(core: RootCore): Promise<void> {
  if (!canChooseServer(core)) return;
  await core.run(async (operation) => {
    const isCurrent = () => core.isCurrent(operation);
    const allowInsecureHttp = core.device.allowInsecureHttp && core.state.allowLocalHttp;
    const address = parseServerAddressInput(core.state.address, { allowInsecureHttp });
    const api = await core.createApi(address, allowInsecureHttp);
    const instance = await api.discover(operation.signal);
    if (!isCurrent()) return;
    const recent = createRecentServer(api.serverOrigin, instance, { allowInsecureHttp });
    const previous = changedRecentServerIdentity(core.state.recentServers.servers, recent);
    core.change({ address: api.serverOrigin });
    const candidate = { api, instance, recent, allowInsecureHttp };
    if (previous) core.change({ pendingChange: { ...candidate, previous, operation } });
    else await enterServer(core, candidate, isCurrent);
  });
}

export async function confirmPendingServer(core: RootCore): Promise<void> {
  const { pendingChange } = core.state;
  if (!pendingChange || !core.canUseServerPicker() || !core.isCurrent(pendingChange.operation)) {
    return;
  }
  await core.run(async (operation) => {
    core.change({ pendingChange: { ...pendingChange, operation } });
    await enterServer(core, pendingChange, () => core.isCurrent(operation));
  });
}

export function cancelPendingServer(core: RootCore): void {
  const { busy, pendingChange } = core.state;
  if (busy || !pendingChange) return;
  pendingChange.api.clearSession();
  core.supersede();
  core.change({ pendingChange: undefined, error: "", failure: undefined });
}

/** Only fills the address in: the server is looked at again before it is entered. */
export function chooseRecentServer(core: RootCore, { serverOrigin }: RecentServer): void {
  if (!canChooseServer(core)) return;
  // A plain http address could never be entered with the switch off.
  const allowLocalHttp = serverOrigin.startsWith("http:");
  core.change({ address: serverOrigin, allowLocalHttp, ...NO_MESSAGES });
}

export async function removeRecentServer(core: RootCore, server: RecentServer): Promise<void> {
  if (!canChooseServer(core)) return;
  await core.run(async () => {
    await core.device.passwords.forgetRememberedPassword(server);
    core.recentServers.remove(server.serverOrigin);
  });
}

export function backToServerPicker(core: RootCore, selected: SelectedServer): void {
  selected.api.clearSession();
  core.acceptedPolicy = undefined;
  core.changeForm(EMPTY_FORM);
  core.change({ user: undefined, policyReview: undefined, ...NO_MESSAGES });
  selectServer(core, undefined);
}

/** The device's back button before anybody is signed in. */
export function backOnSignIn(core: RootCore): void {
  const { busy, pendingChange, selected, snapshot } = core.state;
  const isLeaving = snapshot?.phase === "cleanup-failed" || snapshot?.phase === "logging-out";
  if (busy || isLeaving) return;
  if (pendingChange) cancelPendingServer(core);
  else if (selected) backToServerPicker(core, selected);
}

async function enterServer(
  core: RootCore,
  { api, instance, recent, allowInsecureHttp }: ServerCandidate,
  isCurrent: () => boolean,
): Promise<void> {
  const replaced = changedRecentServerIdentity(core.state.recentServers.servers, recent);
  if (replaced) {
    await core.device.passwords.forgetRememberedPassword(replaced);
    if (!isCurrent()) return;
  }
  const session = await core.device.createSession(api, allowInsecureHttp);
  if (!isCurrent()) return;
  core.recentServers.remember(recent);
  selectServer(core, { api, instance, session });
  core.changeForm(core.openedForm());
  core.change({ savedServerUsesHttp: false, pendingChange: undefined });
}

/** The recent servers are known, and no question about one is open. */
function canChooseServer(core: RootCore): boolean {
  const { recentServers, pendingChange } = core.state;
  return core.canUseServerPicker() && !recentServers.loading && !pendingChange;
}
