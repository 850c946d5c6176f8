import type { RootCore } from "./RootCore";

/** What would go on showing the chats of an account that this device is signed out of. */
export async function removeAccountTraces(
  { device }: RootCore,
  scopeKey: string | undefined,
): Promise<void> {
  if (scopeKey === undefined) return;
  await Promise.all([
    device
      .clearChatPreviewFiles(scopeKey)
      .catch(() => device.log("Preview files could not be cleared.")),
    device
      .clearNotifications(scopeKey)
      .catch(() => device.log("Notifications could not be cleared.")),
  ]);
}

/** The same when a sign-in has ended by itself: another window may have one of its own to the account. */
export async function removeLastTraces(
  core: RootCore,
  scopeKey: string | undefined,
): Promise<void> {
  if (scopeKey === undefined || (await core.device.isOpenElsewhere(scopeKey))) return;
  await removeAccountTraces(core, scopeKey);
}

/** A closed app may have left pictures of chats. Without a sign-in nobody has a use for them. */
export async function removeAbandonedPreviews({ state, device }: RootCore): Promise<void> {
  if (state.user) return;
  try {
    if ((await device.sessionResume.read("android")) === undefined) {
      await device.clearAbandonedPreviews();
    }
  } catch {
    device.log("Preview files could not be cleared.");
  }
}
