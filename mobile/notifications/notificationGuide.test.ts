import { expect, it } from "vitest";
import { asksForAutostart, openNotificationGuideSettings } from "./guideSettings";
import { createNotificationGuide } from "./notificationGuide";
import {
  androidNotificationMode,
  appliesToNotificationGuide,
  validateAndroidNotificationMode,
} from "./notificationMode";

// The first case meets every condition; the other two each break one, the provider and then the
// mode.
it("is for builds with a push service of the system", () => {
  expect(appliesToNotificationGuide("android", "remote", "native")).toBe(true);
  expect(appliesToNotificationGuide("android", "remote", "jpush")).toBe(false);
  expect(appliesToNotificationGuide("android", "background", "native")).toBe(false);
});

it("refuses build settings that contradict each other", () => {
  expect(androidNotificationMode("")).toBe("remote");
  expect(() => androidNotificationMode("Background")).toThrow("ANDROID_NOTIFICATION_MODE 无效");
  const background = { ANDROID_NOTIFICATION_MODE: "background" };
  const vendor = "NOTIFICATION_RELAY_JPUSH_OEM_KEY";
  expect(validateAndroidNotificationMode({ ...background, [vendor]: "" })).toBe("background");
  for (const setting of [vendor, "NOTIFICATION_RELAY_FCM_PROJECT_ID"]) {
    // Either setting is enough to clash with the background mode: the vendor key is found by its
    // prefix, the project id by its exact name.
    const contradicting = { ...background, [setting]: "x" };
    expect(() => validateAndroidNotificationMode(contradicting)).toThrow("不能同时启用");
  }
});

it("is shown once to every account of the device", async () => {
  const stored = new Map<string, string>();
  const guide = createNotificationGuide(
    {
      // A Map gives undefined for a missing key, where the store's answer is null.
      get: async (key) => stored.get(key) ?? null,
      set: async (key, text) => void stored.set(key, text),
    },
    async (text) => `digest of ${text}`,
  );
  await guide.markNotificationGuideSeen("ann");
  expect(await guide.hasSeenNotificationGuide("ann")).toBe(true);
  // The mark belongs to one account: ben has another key than ann.
  expect(await guide.hasSeenNotificationGuide("ben")).toBe(false);
});

it("knows phones that ask for autostart by their whole name", () => {
  // A manufacturer that merely begins with a known name doesn't count. The brand is enough by
  // itself, in capitals too.
  const phone = { apiLevel: 34, manufacturer: "Xiaomi Communications", brand: "other" };
  expect(asksForAutostart(phone)).toBe(false);
  expect(asksForAutostart({ ...phone, brand: "REDMI" })).toBe(true);
});

it("opens the nearest page of the system's settings that the phone has", async () => {
  const opened: string[] = [];
  // The phone has this one page; every other action throws, which makes the code try further.
  const pages = new Set(["android.settings.APP_NOTIFICATION_SETTINGS"]);
  const settings = {
    openIntent: async (action: string) => {
      if (!pages.has(action)) throw new Error("No such page");
      opened.push(action);
    },
    openApp: async () => void opened.push("app"),
  };
  // Without an application id the attempt ends at the app's own page; with one, the second call
  // gets to the notification settings.
  await openNotificationGuideSettings(settings, "autostart");
  await openNotificationGuideSettings(settings, "autostart", "chat.pelio.app");
  expect(opened).toEqual(["app", "android.settings.APP_NOTIFICATION_SETTINGS"]);
});
