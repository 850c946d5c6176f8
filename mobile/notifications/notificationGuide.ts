/*
 * Keeps one mark for each account in the secure store, under a key that holds the digest of the
 * scopeKey and not the scopeKey itself.
 */
import type { SecureStoreDoor } from "../../platform/doors";

/** Remembers on this device which accounts have seen the guide to notifications. */
export function createNotificationGuide(
  store: Pick<SecureStoreDoor, "get" | "set">,
  sha256Hex: (text: string) => Promise<string>,
) {
  const guideKey = async (scopeKey: string) =>
    `velmar.notificationGuide.${await sha256Hex(scopeKey)}`;
  return {
    // Anything other than "1", a missing entry included, counts as not seen.
    hasSeenNotificationGuide: async (scopeKey: string): Promise<boolean> =>
      (await store.get(await guideKey(scopeKey))) === "1",
    markNotificationGuideSeen: async (scopeKey: string): Promise<void> =>
      store.set(await guideKey(scopeKey), "1"),
  };
}
