/*
 * Checks which build settings are accepted, what they turn into and with which message the others
 * are refused. A second part checks that the cleanup of a stored relay binding loads its code just
 * when the ledger calls for it.
 */
import { expect, it, vi } from "vitest";
import { notificationSettings } from "./notificationSettings";
import { LEDGER_KEY } from "./relay/storedLedger";
import { createStoredRelayCleanup } from "./storedRelayCleanup";

it("a build without settings holds its own connection", () => {
  expect(notificationSettings({})).toMatchObject({ mode: "background", relay: undefined });
});

const relay = { relayOrigin: "https://relay.example", appId: "a.b", environment: "production" };
/**
 * Complete as far as the relay goes, but without a push service, so by itself it is one of the
 * refused cases below.
 */
const remote = {
  ANDROID_NOTIFICATION_MODE: "remote",
  NOTIFICATION_RELAY_ORIGIN: relay.relayOrigin,
  NOTIFICATION_RELAY_APP_ID: relay.appId,
  NOTIFICATION_RELAY_ENVIRONMENT: relay.environment,
};
const google = { NOTIFICATION_RELAY_ANDROID_GOOGLE_SERVICES_FILE: "google-services.json" };
const jpush = {
  NOTIFICATION_RELAY_PROVIDER: "jpush",
  NOTIFICATION_RELAY_JPUSH_APP_KEY: "0123456789abcdef01234567",
  NOTIFICATION_RELAY_JPUSH_CHANNEL: "main",
};

it("a build with a relay hands its settings on", () => {
  expect(notificationSettings({ ...remote, ...google })).toMatchObject({
    mode: "remote",
    provider: "native",
    relay,
  });
  // The jpush provider needs no Google services file.
  expect(notificationSettings({ ...remote, ...jpush })).toMatchObject({
    provider: "jpush",
    jpush: { appKey: jpush.NOTIFICATION_RELAY_JPUSH_APP_KEY, channel: "main" },
  });
});

// The first two rows name no mode, count as background and so clash with their push settings. The
// later rows get further one check at a time: the mode's name, the relay, then what the provider
// needs.
it.each([
  [{ NOTIFICATION_RELAY_PROVIDER: "jpush" }, "国内后台在线构建不能同时启用Android远程推送配置"],
  [{ NOTIFICATION_RELAY_JPUSH_OEM_KEY: "key" }, "国内后台在线构建不能同时启用Android远程推送配置"],
  [{ ANDROID_NOTIFICATION_MODE: "both" }, "ANDROID_NOTIFICATION_MODE 无效"],
  [{ ANDROID_NOTIFICATION_MODE: "remote" }, "needs NOTIFICATION_RELAY_ORIGIN"],
  [remote, "needs NOTIFICATION_RELAY_ANDROID_GOOGLE_SERVICES_FILE"],
  [{ ...remote, ...google, NOTIFICATION_RELAY_ORIGIN: "http://relay.example" }, "A relay needs"],
  [{ ...remote, ...google, NOTIFICATION_RELAY_PROVIDER: "other" }, "neither"],
  [{ ...remote, ...jpush, NOTIFICATION_RELAY_JPUSH_APP_KEY: "" }, "_JPUSH_APP_KEY"],
])("a build with the settings %j is refused", (settings, message) => {
  expect(() => notificationSettings(settings)).toThrow(message);
});

// Each row gives the read of the ledger, how often the cleanup is loaded, and what retry answers.
it.each<[string, () => Promise<string | null>, number, boolean]>([
  ["never had a binding", async () => null, 0, true],
  ["had one", async () => "[]", 1, true],
  ["can't be read", () => Promise.reject(new Error("Locked")), 0, false],
])("a device that %s loads what it needs alone", async (_, read, loads, isClean) => {
  const get = (key: string) => (key === LEDGER_KEY ? read() : Promise.resolve(null));
  const load = vi.fn(async () => ({ retry: async () => true }));
  // A ledger that can't be read must not pass for an absent one: retry answers false, though
  // nothing is loaded.
  expect(await createStoredRelayCleanup({ get }, load).retry()).toBe(isClean);
  expect(load).toHaveBeenCalledTimes(loads);
});
