import type { PhoneFacts, SystemSettingsDoor } from "../../platform/doors";

/** Phones whose system starts an app in the background only after the person allowed it by hand. */
export function asksForAutostart({ manufacturer, brand }: PhoneFacts): boolean {
  return [manufacturer, brand].some((name) => /^(xiaomi|redmi|poco)$/i.test(name));
}

/** Opens the page of the system's settings that comes closest to what the person looks for. */
export async function openNotificationGuideSettings(
  settings: SystemSettingsDoor,
  target: "notifications" | "autostart",
  packageName?: string,
): Promise<void> {
  const opens = (action: string, extras?: Readonly<Record<string, string>>) =>
    settings.openIntent(action, extras).then(
      () => true,
      // Not every phone has this page.
      () => false,
    );
  if (target === "autostart" && (await opens("miui.intent.action.OP_AUTO_START"))) return;
  if (packageName !== undefined) {
    const extras = { "android.provider.extra.APP_PACKAGE": packageName };
    if (await opens("android.settings.APP_NOTIFICATION_SETTINGS", extras)) return;
  }
  await settings.openApp();
}
