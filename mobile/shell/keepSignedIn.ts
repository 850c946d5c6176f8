import type { ApiClient } from "../../core/api/contract";
import { isSameAccount } from "./account/nativeSessionResume";
import type { RootCore } from "./RootCore";

/** Saves the sign-in for the next launch, or forgets it. Fails with a text for the person. */
export async function updateKeepSignedIn(core: RootCore, enabled: boolean): Promise<void> {
  if (!enabled) {
    await core.clearSavedLogin(undefined, core.state.selected?.revocation?.scope);
    core.change({ keepSignedIn: false });
    return;
  }
  const { selected, user, snapshot } = core.state;
  const isAllowed = core.device.backgroundOnly || core.state.relayView?.consent === true;
  if (!selected || !user || !isAllowed) throw new Error("请先同意当前账号的通知转发。");
  const { api, session } = selected;
  await saveSignIn(core, api);
  const latest = core.state;
  const isSameLogin =
    latest.selected?.api === api &&
    latest.snapshot?.generation === snapshot?.generation &&
    session.snapshot.generation === snapshot?.generation;
  if (!isSameLogin) {
    await core.clearSavedLogin();
    throw new Error("保存登录的账号已变化。");
  }
  core.savedLogin = { api, session };
  core.change({ keepSignedIn: true });
  core.device.otherWindows.tell({ kind: "kept-sign-in" });
}

/** For a person who has agreed to it. */
export async function saveSignIn({ device }: RootCore, api: ApiClient): Promise<void> {
  await device.sessionResume.save(api.captureSessionResumeTicket(), {
    ...(device.backgroundOnly ? { backgroundOnline: true } : { notificationRelay: true }),
    keepSignedInForNotifications: true,
  });
}

/** The device keeps one sign-in, and any window of a browser may have changed it. */
export async function followKeptSignIn(core: RootCore): Promise<void> {
  const { selected, user } = core.state;
  const account = selected?.revocation?.scope;
  if (!user || !account) return;
  const { api, session } = selected;
  try {
    const ticket = await core.device.sessionResume.read("android");
    if (core.state.selected?.session !== session || !core.state.user) return;
    const isKept = ticket !== undefined && isSameAccount(ticket, account);
    const isOwn = isKept && ticket.accessToken === api.captureSessionResumeTicket().accessToken;
    core.savedLogin = isOwn ? { api, session } : undefined;
    core.change({ keepSignedIn: isKept });
  } catch {
    // The storage does not answer, or the sign-in has ended: whoever needs either says so.
  }
}
