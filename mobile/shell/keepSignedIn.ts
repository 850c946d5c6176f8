import type { RootCore } from "./RootCore";

/** Saves the sign-in for the next launch, or forgets it. Fails with a text for the person. */
export async function updateKeepSignedIn(core: RootCore, enabled: boolean): Promise<void> {
  if (!enabled) {
    await core.clearSavedLogin();
    core.change({ keepSignedIn: false });
    return;
  }
  const { selected, user, snapshot } = core.state;
  const { backgroundOnly, sessionResume } = core.device;
  const isAllowed = backgroundOnly || core.state.relayView?.consent === true;
  if (!selected || !user || !isAllowed) throw new Error("请先同意当前账号的通知转发。");
  const { api, session } = selected;
  await sessionResume.save(api.captureSessionResumeTicket(), {
    ...(backgroundOnly ? { backgroundOnline: true } : { notificationRelay: true }),
    keepSignedInForNotifications: true,
  });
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
}
